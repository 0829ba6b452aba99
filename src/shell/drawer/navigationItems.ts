import type { StaffId } from "../../model/ids.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import type { Route } from "../routes/route.ts";
import { canAccessRoute } from "../routes/routeRules.ts";
import type { NavigationItem } from "../routes/routeRules.ts";

const routes: { readonly [Item in NavigationItem]: Route | ((own: StaffId) => Route) } = {
  IncomingOrders: { tag: "IncomingOrderList" },
  CurrentOrders: { tag: "CurrentOrders" },
  PlannedOrders: { tag: "PlannedOrders" },
  ArchivedOrders: { tag: "ArchivedOrders" },
  ServingLocations: { tag: "ServingLocations", mode: { tag: "Preview", mServingAreaId: undefined } },
  Kitchen: { tag: "Kitchen" },
  SalesReport: { tag: "SalesReport", day: undefined, restaurantId: undefined },
  CategoryReport: { tag: "CategoryReport", from: undefined, restaurantId: undefined, to: undefined },
  Help: { tag: "Help" },
  Licenses: { tag: "Licenses" },
  Settings: { tag: "Settings" },
  NewDeliveryOrder: { tag: "NewOrder", fulfillmentMethod: "Delivery", mRestaurantId: undefined },
  NewTakeawayOrder: { tag: "NewOrder", fulfillmentMethod: "Takeaway", mRestaurantId: undefined },
  NewDineInOrder: { tag: "NewOrder", fulfillmentMethod: "DineIn", mRestaurantId: undefined },
  NewDelivery: { tag: "NewDelivery" },
  UnassignedDeliveryJobs: { tag: "DeliveryJobs", mode: "UnassignedJobs" },
  AssignedDeliveryJobs: { tag: "DeliveryJobs", mode: "AssignedJobs" },
  MyTrips: { tag: "Trips", mode: "MyTrips" },
  UnassignedTrips: { tag: "Trips", mode: "UnassignedTrips" },
  AssignedTrips: { tag: "Trips", mode: "AssignedTrips" },
  Drivers: { tag: "Drivers" },
  Reports: { tag: "StaffReport", driverId: undefined, from: undefined, to: undefined },
  MyReports: (own) => ({ tag: "StaffReport", driverId: own, from: undefined, to: undefined }),
  Dashboard: { tag: "Dashboard" },
  MyWaiterSettlements: (own) => ({ tag: "WaiterSettlements", day: undefined, restaurantId: undefined, staffId: own }),
  WaiterSettlements: { tag: "WaiterSettlements", day: undefined, restaurantId: undefined, staffId: undefined },
  MyDriverSettlements: (own) => ({ tag: "DriverSettlements", driverId: own }),
  DriverSettlements: { tag: "DriverSettlements", driverId: undefined },
  ManualReceipt: { tag: "ManualReceipt" },
  CashDrawerOpen: { tag: "ManualReceipt" }, // for its rights: the entry itself leads nowhere
  Sandbox: { tag: "Sandbox", contents: undefined },
};

/** Where an entry of the drawer leads. */
export function navigationItemRoute(own: StaffId, item: NavigationItem): Route {
  const route = routes[item];
  return typeof route === "function" ? route(own) : route;
}

/** Whether this person may open at least one of the entries. */
export const canOpenAny = (staff: StaffInfo, items: readonly NavigationItem[]): boolean =>
  items.some((item) => canAccessRoute(staff, navigationItemRoute(staff.staffId, item)));
