import {
  hasDevelopmentFeature,
  hasPermission,
  mayAccessInvoices,
  mayEditInvoices,
} from "../../model/staff/permissions.ts";
import type { RestaurantInfo, StaffInfo } from "../../model/staff/staffInfo.ts";
import type { NavigationItem } from "../drawer/navigationItems.ts";
import type { Route, RouteName, RouteOf } from "./route.ts";

/** What a staff member may see, from roles, permissions and what the restaurants have switched on. */
function rightsOf(staff: StaffInfo) {
  const anyRestaurant = (has: (restaurant: RestaurantInfo) => boolean): boolean => staff.restaurants.some(has);
  const { isOrderManager, isDeliveryBillingAgent } = staff;
  const delivery = anyRestaurant((restaurant) => restaurant.vekDeliveryEnabled);
  const pos = anyRestaurant((restaurant) => restaurant.posEnabled);
  const dispatcher = delivery && staff.isDispatcher;
  const driver = delivery && staff.isDriver;
  return {
    nothing: true,
    orders: isOrderManager,
    orderDetails: isOrderManager || dispatcher || driver || isDeliveryBillingAgent || staff.isDeliveryBillingManager,
    tables: isOrderManager && anyRestaurant((restaurant) => restaurant.vekServingLocationsEnabled),
    till: pos && isOrderManager,
    kitchen: pos && hasPermission(staff, "Kds_Access") && anyRestaurant((restaurant) => restaurant.vekKdsEnabled),
    newInvoice: mayAccessInvoices(staff),
    changedInvoice: mayEditInvoices(staff),
    delivery,
    dispatcher,
    driver,
    driverOrDispatcher: driver || dispatcher,
    unassignedJobs: dispatcher || (delivery && hasPermission(staff, "Driver_DeliveryJobsAssignSelf")),
    unassignedTrips: dispatcher || (delivery && hasPermission(staff, "Driver_TripsAssignSelf")),
    salesReport: pos && isDeliveryBillingAgent && hasPermission(staff, "BillingAgent_SalesReport"),
    categoryReport: pos && isDeliveryBillingAgent && hasPermission(staff, "BillingAgent_CategoryReport"),
    waiterSettlements: pos && isOrderManager && isDeliveryBillingAgent && hasDevelopmentFeature(staff, "Settlements"),
  };
}
type Right = keyof ReturnType<typeof rightsOf>;

/** What the device's own back button does. */
type BackAction =
  | { readonly tag: "GoBack" | "MoveToBackground" | "DoNothing" }
  | { readonly tag: "GoLateral"; readonly route: Route };
const back: BackAction = { tag: "GoBack" };
const toBackground: BackAction = { tag: "MoveToBackground" };
const stay: BackAction = { tag: "DoNothing" };
const to = (route: Route): BackAction => ({ tag: "GoLateral", route });
const home = (staff: StaffInfo): BackAction => to(initialRoute(staff));
const dashboard = to({ tag: "Dashboard" });
const dashboardIfAllowed = (staff: StaffInfo): BackAction =>
  canAccessRoute(staff, { tag: "Dashboard" }) ? dashboard : toBackground;

interface Rule<R extends Route> {
  readonly needs: Right | ((route: R, staff: StaffInfo) => Right);
  readonly back: BackAction | ((staff: StaffInfo, route: R) => BackAction);
  /** The drawer's entry that is marked on this screen; without one, that of the screen it was opened from stays so. */
  readonly item: NavigationItem | undefined | ((route: R) => NavigationItem | undefined);
}

const newOrderItems = { Delivery: "NewDeliveryOrder", Takeaway: "NewTakeawayOrder", DineIn: "NewDineInOrder" } as const;
const printer = { needs: "nothing", back, item: "Settings" } as const;
const kitchenSettings = { needs: "kitchen", back, item: "Settings" } as const;

const rules: { readonly [N in RouteName]: Rule<RouteOf<N>> } = {
  IncomingOrderList: { needs: "orders", back: to({ tag: "CurrentOrders" }), item: "IncomingOrders" },
  IncomingOrderDetails: { needs: "orderDetails", back, item: undefined },
  CurrentOrders: { needs: "orders", back: toBackground, item: "CurrentOrders" },
  PlannedOrders: { needs: "orders", back: toBackground, item: "PlannedOrders" },
  ArchivedOrders: { needs: "orders", back: to({ tag: "IncomingOrderList" }), item: "ArchivedOrders" },
  CancelledOrders: { needs: "orders", back, item: undefined },
  SearchOrders: { needs: "orders", back, item: undefined },
  ServingLocations: {
    needs: "tables",
    back,
    item: ({ mode }) => (mode.tag === "Preview" ? "ServingLocations" : "NewDineInOrder"),
  },
  // These six hear of the button themselves.
  NewOrder: { needs: "till", back: stay, item: ({ fulfillmentMethod }) => newOrderItems[fulfillmentMethod] },
  NewPhoneOrder: { needs: "till", back: stay, item: undefined },
  NewDineInOrder: { needs: "till", back: stay, item: undefined },
  EditDineInOrder: { needs: "till", back: stay, item: undefined },
  EditOrder: { needs: "till", back: stay, item: undefined },
  SplitOrder: { needs: "till", back: stay, item: undefined },
  Help: { needs: "nothing", back: home, item: "Help" },
  Licenses: { needs: "nothing", back, item: "Licenses" },
  Settings: { needs: "nothing", back: home, item: "Settings" },
  KdsSettings: kitchenSettings,
  KdsDisplaySettings: kitchenSettings,
  KitchenEditDishes: kitchenSettings,
  AddPrinter: printer,
  PrinterDetails: printer,
  PrinterEditDishes: printer,
  AddBluetoothPrinter: printer,
  EditBluetoothPrinter: printer,
  AddSystemPrinter: printer,
  EditSystemPrinter: printer,
  AddFiscalPrinter: printer,
  AddNetworkPrinter: printer,
  EditPrintoutSettings: printer,
  EditInvoice: {
    needs: ({ mode }) => (mode === "CreateInvoice" ? "newInvoice" : "changedInvoice"),
    back,
    item: undefined,
  },
  ReportError: { needs: "nothing", back, item: undefined },
  Kitchen: { needs: "kitchen", back, item: "Kitchen" },
  Dashboard: { needs: "dispatcher", back: toBackground, item: "Dashboard" },
  DeliveryJobs: {
    needs: ({ mode }) => (mode === "UnassignedJobs" ? "unassignedJobs" : "dispatcher"),
    back: dashboard,
    item({ mode }) {
      if (mode === "UnassignedJobs") return "UnassignedDeliveryJobs";
      return mode === "AssignedJobs" ? "AssignedDeliveryJobs" : undefined;
    },
  },
  AssignDeliveryJobsToTrip: { needs: "delivery", back, item: undefined },
  DeliveryJobDetails: { needs: "delivery", back, item: undefined },
  NewDelivery: { needs: "dispatcher", back: to({ tag: "DeliveryJobs", mode: "UnassignedJobs" }), item: "NewDelivery" },
  TripDetails: { needs: "delivery", back, item: undefined },
  Trips: {
    needs({ mode }) {
      if (mode === "MyTrips") return "driver";
      return mode === "UnassignedTrips" ? "unassignedTrips" : "dispatcher";
    },
    back: dashboardIfAllowed,
    item: ({ mode }) => (mode === "AllTrips" || mode === "ChooseTrip" ? undefined : mode),
  },
  Drivers: { needs: "dispatcher", back: dashboard, item: "Drivers" },
  StaffReport: {
    needs: ({ driverId }, { staffId }) => (driverId === staffId ? "driverOrDispatcher" : "dispatcher"),
    back,
    item: ({ driverId, from, to: end }) => (driverId !== undefined && !from && !end ? "MyReports" : "Reports"),
  },
  SalesReport: { needs: "salesReport", back, item: "SalesReport" },
  CategoryReport: { needs: "categoryReport", back, item: "CategoryReport" },
  WaiterSettlements: {
    needs: "waiterSettlements",
    back,
    item: ({ day, restaurantId, staffId }) =>
      staffId !== undefined && !day && restaurantId === undefined ? "MyWaiterSettlements" : "WaiterSettlements",
  },
  DriverSettlements: {
    needs: "delivery",
    back: (staff, { driverId }) =>
      driverId !== undefined ? to({ tag: "DriverSettlements", driverId: undefined }) : dashboardIfAllowed(staff),
    item: ({ driverId }) => (driverId !== undefined ? "MyDriverSettlements" : "DriverSettlements"),
  },
  ManualReceipt: { needs: "nothing", back, item: "ManualReceipt" },
  Sandbox: { needs: "nothing", back: stay, item: "Sandbox" },
};
const ruleOf = (route: Route): Rule<Route> => rules[route.tag] as Rule<Route>;

/** Whether this person may open the screen. */
export function canAccessRoute(staff: StaffInfo, route: Route): boolean {
  const { needs: right } = ruleOf(route);
  return rightsOf(staff)[typeof right === "string" ? right : right(route, staff)];
}

/** Where a session starts. */
export function initialRoute(staff: StaffInfo): Route {
  const wanted: readonly Route[] = [
    { tag: "Dashboard" },
    { tag: "IncomingOrderList" },
    { tag: "Trips", mode: "MyTrips" },
    { tag: "Kitchen" },
  ];
  return wanted.find((route) => canAccessRoute(staff, route)) ?? { tag: "Help" };
}

/** What the device's back button does on the screen while the drawer is closed. */
export function backActionOfRoute(staff: StaffInfo, route: Route): BackAction {
  const { back: action } = ruleOf(route);
  return typeof action === "function" ? action(staff, route) : action;
}

export function navigationItemForRoute(route: Route): NavigationItem | undefined {
  const { item } = ruleOf(route);
  return typeof item === "function" ? item(route) : item;
}
