/*
 * Lists the screens in one table and derives the route type and its schema from it. The
 * parameters, each joining a schema with a way to write and read address text, are set up first
 * and then put under labels in the table. A screen with an empty list is nothing but its tag, one
 * with a record has those labels as fields, and Sandbox, with a list of one, has its value under
 * contents. The address code takes its fields from the same table.
 */
import { Day } from "../../core/day.ts";
import { enumeration, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { DeliveryJobsMode, TripDetailsVia, TripsMode } from "../../features/delivery/routeModes.ts";
import { InvoiceEditMode } from "../../features/invoices/invoiceEditMode.ts";
import { ServingLocationsMode } from "../../features/till/tables/servingLocationsMode.ts";
import { DeliveryJobId, OrderId, PrinterId, RestaurantId, StaffId, TripId } from "../../model/ids.ts";
import { MenuFulfillmentMethod } from "../../model/menu/vocabulary.ts";
import { DineInLocation } from "../../model/places.ts";
import { BluetoothDeviceInfo, DesktopPrinterInfo } from "../../model/printing/hostPrinters.ts";
import { PrinterType } from "../../model/printing/printer.ts";
import { boolParam, idParam, jsonParam, listParam, optionalParam, textParam } from "./routeParam.ts";

/** The demonstrations of the developers' page. */
export const allSandboxPages = [
  "ListDemo",
  "StatusDemo",
  "GUSCompanyDataDemo",
  "AffAsyncErrorHandling",
  "ProgressBar",
] as const;
export const SandboxPage = enumeration(allSandboxPages);
export type SandboxPage = TypeOf<typeof SandboxPage>;

/**
 * The shorthand in the table turns this constant's name into the label and so into the name in the
 * address: renaming it would break addresses such as "EditOrder?orderId=5&restaurantId=7".
 */
const orderId = idParam(OrderId);
const restaurantId = idParam(RestaurantId);
const printerId = idParam(PrinterId);
const staffId = idParam(StaffId);
/**
 * Stays a required parameter, since listParam needs items that always have a text: jobs 3 and 4
 * become "3,4".
 */
const deliveryJobId = idParam(DeliveryJobId);
const fulfillmentMethod = textParam(MenuFulfillmentMethod);
const dineInLocation = jsonParam(DineInLocation);
/**
 * Left out, it reads as undefined, but a text that is there must still parse, or the whole address
 * gives no route. NewOrder uses this name as its label; the reports use restaurantId.
 */
const mRestaurantId = optionalParam(restaurantId);
const mPrinterId = optionalParam(printerId);
const mStaffId = optionalParam(staffId);
const mDay = optionalParam(textParam(Day));

/** Every screen with its parameters. The names are those of the addresses: type, equality and address follow from here. */
export const routes = {
  IncomingOrderList: [],
  IncomingOrderDetails: { orderId, restaurantId },
  CurrentOrders: [],
  PlannedOrders: [],
  ArchivedOrders: [],
  CancelledOrders: [],
  SearchOrders: { vatId: optionalParam(textParam(string)) },
  ServingLocations: { mode: jsonParam(ServingLocationsMode) },
  NewOrder: { fulfillmentMethod, mRestaurantId },
  NewPhoneOrder: { mode: fulfillmentMethod, restaurantId },
  NewDineInOrder: { dineInLocation, restaurantId },
  EditDineInOrder: { dineInLocation, orderId, restaurantId },
  EditOrder: { orderId, restaurantId },
  SplitOrder: { orderId, restaurantId, returnToServingLocations: boolParam },
  Help: [],
  Licenses: [],
  Settings: [],
  KdsSettings: [],
  KdsDisplaySettings: [],
  KitchenEditDishes: { restaurantId },
  AddPrinter: { printerType: optionalParam(textParam(PrinterType)) },
  PrinterDetails: { printerId },
  PrinterEditDishes: { printerId, restaurantId },
  AddBluetoothPrinter: { printer: jsonParam(BluetoothDeviceInfo) },
  EditBluetoothPrinter: { printerId },
  AddSystemPrinter: { printer: jsonParam(DesktopPrinterInfo) },
  EditSystemPrinter: { printerId },
  AddFiscalPrinter: { printerId: mPrinterId },
  AddNetworkPrinter: { printerId: mPrinterId },
  EditPrintoutSettings: { printerId, restaurantId },
  EditInvoice: { mode: textParam(InvoiceEditMode), orderId, restaurantId },
  ReportError: [],
  Kitchen: [],
  Dashboard: [],
  DeliveryJobs: { mode: textParam(DeliveryJobsMode) },
  AssignDeliveryJobsToTrip: { deliveryJobs: listParam(deliveryJobId), goBack: boolParam },
  DeliveryJobDetails: { id: deliveryJobId },
  NewDelivery: [],
  TripDetails: { id: idParam(TripId), via: optionalParam(textParam(TripDetailsVia)) },
  Trips: { mode: textParam(TripsMode) },
  Drivers: [],
  StaffReport: { driverId: mStaffId, from: mDay, to: mDay },
  SalesReport: { day: mDay, restaurantId: mRestaurantId },
  CategoryReport: { from: mDay, restaurantId: mRestaurantId, to: mDay },
  WaiterSettlements: { day: mDay, restaurantId: mRestaurantId, staffId: mStaffId },
  DriverSettlements: { driverId: mStaffId },
  ManualReceipt: [],
  Sandbox: [optionalParam(textParam(SandboxPage))],
} as const;

const route = sum(routes);
export type Route = SumOf<typeof route>;
/**
 * The sum needs a constant of its own: were Route made from it directly, its type annotation would
 * refer back to itself.
 */
export const Route: Schema<Route> = route;

export type RouteName = Route["tag"];
/**
 * With "Trips" for N this is the member with that tag and its mode; a union of names gives the
 * union of their members.
 */
export type RouteOf<N extends RouteName> = Extract<Route, { readonly tag: N }>;
