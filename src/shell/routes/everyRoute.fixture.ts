/*
 * Pairs addresses with the route values they stand for, as sample data that tests go through in
 * both directions. Each key is a text that reads into the value next to it. Keys without JSON are
 * also the exact text that toURL writes, so their parameters are sorted by name and form-encoded,
 * with "+" for a space and "%2B" for a plus sign. Keys with JSON only have to read back. A new
 * screen needs at least one entry here, because the address test compares the tags with the names
 * in routes.
 */
import { Day } from "../../core/day.ts";
import { DeliveryJobId, OrderId, PrinterId, RestaurantId, ServingAreaId, StaffId, TripId } from "../../model/ids.ts";
import type { Route } from "./route.ts";

/**
 * Order 5 goes with restaurant 7: as the numbers differ, a mix-up of the two parameters would
 * show. In a query it reads "orderId=5", while in the JSON of ServingLocations it is a bare number
 * after its quoted label.
 */
const orderId = OrderId(5);
/**
 * Fills required parameters, as in EditOrder, and the optional ones of NewOrder and
 * CategoryReport. NewOrder has the label mRestaurantId, which is therefore also the name in its
 * address, whereas CategoryReport has plain restaurantId.
 */
const restaurantId = RestaurantId(7);
/**
 * Given to AddNetworkPrinter but left out of AddFiscalPrinter: the two screens share one optional
 * parameter, so together they cover it with and without a value. Where a restaurant goes along,
 * the printer comes first, since "printerId" sorts before "restaurantId".
 */
const printerId = PrinterId(3);
/**
 * A staff identifier that goes under two labels: driverId in StaffReport and DriverSettlements,
 * staffId in WaiterSettlements. The label decides the name in the address, so the same value is
 * written "driverId=40" or "staffId=40".
 */
const driverId = StaffId(40);
/**
 * Stands in the address as this very text, with nothing to encode. Used for both from and to, it
 * makes a range of a single day.
 */
const day = Day("2024-03-05");
/**
 * Without as const the tag would widen to string and no longer fit the union in Route. In an
 * address it is JSON text, form-encoded: the part "number":12 becomes "%22number%22%3A12".
 */
const dineInLocation = { tag: "Table", number: 12 } as const;
/**
 * An absent value has two written forms. As a parameter it is left out, so AddPrinter without a
 * query has no printerType; inside JSON it is null, as for mServingAreaId. An empty text is
 * something else: "SearchOrders?vatId=" gives the vatId "" and not this.
 */
const none = undefined;

/** For tests: every screen with its address, in each form that the rules tell apart and with optional parameters or without. */
export const everyRoute: { readonly [address: string]: Route } = {
  IncomingOrderList: { tag: "IncomingOrderList" },
  "IncomingOrderDetails?orderId=5&restaurantId=7": { tag: "IncomingOrderDetails", orderId, restaurantId },
  CurrentOrders: { tag: "CurrentOrders" },
  PlannedOrders: { tag: "PlannedOrders" },
  ArchivedOrders: { tag: "ArchivedOrders" },
  CancelledOrders: { tag: "CancelledOrders" },
  SearchOrders: { tag: "SearchOrders", vatId: none },
  "SearchOrders?vatId=": { tag: "SearchOrders", vatId: "" },
  "SearchOrders?vatId=50%25+%2B+%C4%85%26%27%2a": { tag: "SearchOrders", vatId: "50% + ą&'*" },
  "ServingLocations?mode=%7B%22tag%22%3A%22Preview%22%2C%22mServingAreaId%22%3Anull%7D": {
    tag: "ServingLocations",
    mode: { tag: "Preview", mServingAreaId: none },
  },
  "ServingLocations?mode=%7B%22tag%22%3A%22Preview%22%2C%22mServingAreaId%22%3A2%7D": {
    tag: "ServingLocations",
    mode: { tag: "Preview", mServingAreaId: ServingAreaId(2) },
  },
  "ServingLocations?mode=%7B%22tag%22%3A%22Change%22%2C%22restaurantId%22%3A7%2C%22orderId%22%3A5%7D": {
    tag: "ServingLocations",
    mode: { tag: "Change", orderId, restaurantId },
  },
  "NewOrder?fulfillmentMethod=Takeaway": { tag: "NewOrder", fulfillmentMethod: "Takeaway", mRestaurantId: none },
  "NewOrder?fulfillmentMethod=DineIn&mRestaurantId=7": {
    tag: "NewOrder",
    fulfillmentMethod: "DineIn",
    mRestaurantId: restaurantId,
  },
  "NewPhoneOrder?mode=Delivery&restaurantId=7": { tag: "NewPhoneOrder", mode: "Delivery", restaurantId },
  "NewDineInOrder?dineInLocation=%7B%22tag%22%3A%22Table%22%2C%22number%22%3A12%7D&restaurantId=7": {
    tag: "NewDineInOrder",
    dineInLocation,
    restaurantId,
  },
  "EditDineInOrder?dineInLocation=%7B%22tag%22%3A%22Table%22%2C%22number%22%3A12%7D&orderId=5&restaurantId=7": {
    tag: "EditDineInOrder",
    dineInLocation,
    orderId,
    restaurantId,
  },
  "EditOrder?orderId=5&restaurantId=7": { tag: "EditOrder", orderId, restaurantId },
  "SplitOrder?orderId=5&restaurantId=7&returnToServingLocations=true": {
    tag: "SplitOrder",
    orderId,
    restaurantId,
    returnToServingLocations: true,
  },
  Help: { tag: "Help" },
  Licenses: { tag: "Licenses" },
  Settings: { tag: "Settings" },
  KdsSettings: { tag: "KdsSettings" },
  KdsDisplaySettings: { tag: "KdsDisplaySettings" },
  "KitchenEditDishes?restaurantId=7": { tag: "KitchenEditDishes", restaurantId },
  AddPrinter: { tag: "AddPrinter", printerType: none },
  "AddPrinter?printerType=VoucherNetwork": { tag: "AddPrinter", printerType: "VoucherNetwork" },
  "PrinterDetails?printerId=3": { tag: "PrinterDetails", printerId },
  "PrinterEditDishes?printerId=3&restaurantId=7": { tag: "PrinterEditDishes", printerId, restaurantId },
  "AddBluetoothPrinter?printer=%7B%22name%22%3Anull%2C%22address%22%3A%22AA%3A01%22%7D": {
    tag: "AddBluetoothPrinter",
    printer: { address: "AA:01", name: none },
  },
  "EditBluetoothPrinter?printerId=3": { tag: "EditBluetoothPrinter", printerId },
  "AddSystemPrinter?printer=%7B%22systemName%22%3A%22hp-1%22%2C%22name%22%3A%22HP+50%25%22%7D": {
    tag: "AddSystemPrinter",
    printer: { name: "HP 50%", systemName: "hp-1" },
  },
  "EditSystemPrinter?printerId=3": { tag: "EditSystemPrinter", printerId },
  AddFiscalPrinter: { tag: "AddFiscalPrinter", printerId: none },
  "AddNetworkPrinter?printerId=3": { tag: "AddNetworkPrinter", printerId },
  "EditPrintoutSettings?printerId=3&restaurantId=7": { tag: "EditPrintoutSettings", printerId, restaurantId },
  "EditInvoice?mode=CreateInvoice&orderId=5&restaurantId=7": {
    tag: "EditInvoice",
    mode: "CreateInvoice",
    orderId,
    restaurantId,
  },
  "EditInvoice?mode=EditInvoice&orderId=5&restaurantId=7": {
    tag: "EditInvoice",
    mode: "EditInvoice",
    orderId,
    restaurantId,
  },
  ReportError: { tag: "ReportError" },
  Kitchen: { tag: "Kitchen" },
  Dashboard: { tag: "Dashboard" },
  "DeliveryJobs?mode=UnassignedJobs": { tag: "DeliveryJobs", mode: "UnassignedJobs" },
  "DeliveryJobs?mode=AssignedJobs": { tag: "DeliveryJobs", mode: "AssignedJobs" },
  "DeliveryJobs?mode=AwaitingJobs": { tag: "DeliveryJobs", mode: "AwaitingJobs" },
  "AssignDeliveryJobsToTrip?deliveryJobs=3%2C4&goBack=true": {
    tag: "AssignDeliveryJobsToTrip",
    deliveryJobs: [DeliveryJobId(3), DeliveryJobId(4)],
    goBack: true,
  },
  "DeliveryJobDetails?id=3": { tag: "DeliveryJobDetails", id: DeliveryJobId(3) },
  NewDelivery: { tag: "NewDelivery" },
  "TripDetails?id=9": { tag: "TripDetails", id: TripId(9), via: none },
  "TripDetails?id=9&via=DeliveryFinished": { tag: "TripDetails", id: TripId(9), via: "DeliveryFinished" },
  "Trips?mode=MyTrips": { tag: "Trips", mode: "MyTrips" },
  "Trips?mode=UnassignedTrips": { tag: "Trips", mode: "UnassignedTrips" },
  "Trips?mode=AllTrips": { tag: "Trips", mode: "AllTrips" },
  Drivers: { tag: "Drivers" },
  StaffReport: { tag: "StaffReport", driverId: none, from: none, to: none },
  "StaffReport?driverId=40": { tag: "StaffReport", driverId, from: none, to: none },
  "StaffReport?driverId=40&from=2024-03-05&to=2024-03-05": { tag: "StaffReport", driverId, from: day, to: day },
  "SalesReport?day=2024-03-05": { tag: "SalesReport", day, restaurantId: none },
  "CategoryReport?from=2024-03-05&restaurantId=7&to=2024-03-05": {
    tag: "CategoryReport",
    from: day,
    restaurantId,
    to: day,
  },
  WaiterSettlements: { tag: "WaiterSettlements", day: none, restaurantId: none, staffId: none },
  "WaiterSettlements?staffId=40": { tag: "WaiterSettlements", day: none, restaurantId: none, staffId: driverId },
  DriverSettlements: { tag: "DriverSettlements", driverId: none },
  "DriverSettlements?driverId=40": { tag: "DriverSettlements", driverId },
  ManualReceipt: { tag: "ManualReceipt" },
  Sandbox: { tag: "Sandbox", contents: none },
  "Sandbox?_=ListDemo": { tag: "Sandbox", contents: "ListDemo" },
};
