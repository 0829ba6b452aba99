import { expect, test } from "vitest";
import { StaffId } from "../../model/ids.ts";
import type { DevelopmentFeature, Permission } from "../../model/staff/permissions.ts";
import type { RestaurantInfo, StaffInfo } from "../../model/staff/staffInfo.ts";
import { testRestaurant, testStaff } from "../../model/staff/testStaff.fixture.ts";
import { everyRoute } from "./everyRoute.fixture.ts";
import type { Route } from "./route.ts";
import { backActionOfRoute, canAccessRoute, initialRoute, navigationItemForRoute } from "./routeRules.ts";

type Flags<T> = { [K in keyof T]: T[K] extends boolean ? K : never }[keyof T];
interface Person {
  /** Each stands for a restaurant where only this is switched on. */
  readonly restaurants?: readonly Flags<RestaurantInfo>[];
  readonly roles?: readonly Flags<StaffInfo>[];
  readonly permissions?: readonly Permission[];
  readonly features?: readonly DevelopmentFeature[];
}
const person = ({ restaurants = [], roles = [], permissions = [], features = [] }: Person): StaffInfo =>
  testStaff({
    staffId: StaffId(40), // whom the routes of `everyRoute` name
    permissions,
    developmentFeatures: features,
    restaurants: restaurants.map((name) => testRestaurant({ [name]: true })),
    ...Object.fromEntries(roles.map((role) => [role, true])),
  });

/** The screen with what its rules look at: "Trips MyTrips", "StaffReport own". */
function named(route: Route): string {
  const mode = "mode" in route && typeof route.mode === "string" ? [route.mode] : [];
  const whose = "driverId" in route && route.driverId !== undefined ? ["own"] : [];
  return [route.tag, ...mode, ...whose].join(" ");
}
const openTo = (staff: StaffInfo): ReadonlySet<string> =>
  new Set(
    Object.values(everyRoute)
      .filter((route) => canAccessRoute(staff, route))
      .map(named),
  );

const list = (names: string): readonly string[] => names.split(", ");
const forEverybody = [
  ...list("Help, Licenses, Settings, ReportError, ManualReceipt, Sandbox"),
  ...list("AddPrinter, AddBluetoothPrinter, AddSystemPrinter, AddFiscalPrinter, AddNetworkPrinter, PrinterDetails"),
  ...list("EditBluetoothPrinter, EditSystemPrinter, PrinterEditDishes, EditPrintoutSettings"),
];
const orders = [
  "IncomingOrderList",
  "CurrentOrders",
  "PlannedOrders",
  "ArchivedOrders",
  "CancelledOrders",
  "SearchOrders",
];
const till = ["NewOrder", "NewPhoneOrder Delivery", "NewDineInOrder", "EditDineInOrder", "EditOrder", "SplitOrder"];
const deliveries = [
  "IncomingOrderDetails",
  "AssignDeliveryJobsToTrip",
  "DeliveryJobDetails",
  "TripDetails",
  "DriverSettlements",
  "DriverSettlements own",
];
const billing = ["BillingAgent_SalesReport", "BillingAgent_CategoryReport"] as const;

test.each<{ who: string; is: Person; starts: string; opens: readonly string[] }>([
  { who: "nobody in particular", is: {}, starts: "Help", opens: [] },
  {
    who: "an order manager without a restaurant",
    is: { roles: ["isOrderManager"], permissions: ["Invoices_Access", "Kds_Access"] },
    starts: "IncomingOrderList",
    opens: [...orders, "IncomingOrderDetails"],
  },
  {
    who: "an order manager with till and tables",
    is: {
      restaurants: ["posEnabled", "vekServingLocationsEnabled"],
      roles: ["isOrderManager"],
      permissions: ["Invoices_Access"],
    },
    starts: "IncomingOrderList",
    opens: [...orders, "IncomingOrderDetails", ...till, "ServingLocations", "EditInvoice CreateInvoice"],
  },
  {
    who: "a cook, whose restaurants share the switches",
    is: { restaurants: ["posEnabled", "vekKdsEnabled"], permissions: ["Kds_Access"] },
    starts: "Kitchen",
    opens: ["Kitchen", "KdsSettings", "KdsDisplaySettings", "KitchenEditDishes"],
  },
  {
    who: "a dispatcher",
    is: { restaurants: ["vekDeliveryEnabled"], roles: ["isDispatcher"] },
    starts: "Dashboard",
    opens: [
      ...deliveries,
      ...list("Dashboard, NewDelivery, Drivers, StaffReport, StaffReport own"),
      ...list("DeliveryJobs UnassignedJobs, DeliveryJobs AssignedJobs, DeliveryJobs AwaitingJobs"),
      ...list("Trips UnassignedTrips, Trips AllTrips"),
    ],
  },
  {
    who: "a driver",
    is: { restaurants: ["vekDeliveryEnabled"], roles: ["isDriver"] },
    starts: "Trips MyTrips",
    opens: [...deliveries, "Trips MyTrips", "StaffReport own"],
  },
  {
    who: "a driver who takes jobs and trips",
    is: {
      restaurants: ["vekDeliveryEnabled"],
      roles: ["isDriver"],
      permissions: ["Driver_DeliveryJobsAssignSelf", "Driver_TripsAssignSelf"],
    },
    starts: "Trips MyTrips",
    opens: [
      ...deliveries,
      ...list("Trips MyTrips, StaffReport own, DeliveryJobs UnassignedJobs, Trips UnassignedTrips"),
    ],
  },
  {
    who: "a driver and dispatcher where nothing is delivered",
    is: { restaurants: ["posEnabled"], roles: ["isDriver", "isDispatcher"] },
    starts: "Help",
    opens: [],
  },
  {
    who: "a billing agent",
    is: { restaurants: ["posEnabled"], roles: ["isDeliveryBillingAgent"], permissions: billing },
    starts: "Help",
    opens: ["IncomingOrderDetails", "SalesReport", "CategoryReport"],
  },
  {
    who: "a billing agent who also manages orders",
    is: {
      restaurants: ["posEnabled"],
      roles: ["isDeliveryBillingAgent", "isOrderManager"],
      permissions: ["Invoices_Access", "Invoices_Edit"],
      features: ["Settlements"],
    },
    starts: "IncomingOrderList",
    opens: [
      ...orders,
      ...till,
      ...list("IncomingOrderDetails, WaiterSettlements, EditInvoice CreateInvoice, EditInvoice EditInvoice"),
    ],
  },
])("$who starts at $starts", ({ is, starts, opens }) => {
  const staff = person(is);
  expect(openTo(staff)).toEqual(new Set([...forEverybody, ...opens]));
  expect(named(initialRoute(staff))).toBe(starts);
});

test("the device's back button", () => {
  const driver = person({ restaurants: ["vekDeliveryEnabled"], roles: ["isDriver"] });
  const dispatcher = person({ restaurants: ["vekDeliveryEnabled"], roles: ["isDispatcher"] });
  const dashboard = { tag: "GoLateral", route: { tag: "Dashboard" } };
  const background = { tag: "MoveToBackground" };
  const cases: readonly (readonly [StaffInfo, address: string, object])[] = [
    [driver, "TripDetails?id=9", { tag: "GoBack" }],
    [driver, "Trips?mode=MyTrips", background],
    [dispatcher, "Trips?mode=AllTrips", dashboard],
    [driver, "DeliveryJobs?mode=UnassignedJobs", dashboard], // although it's closed to drivers
    [driver, "DriverSettlements", background],
    [driver, "DriverSettlements?driverId=40", { tag: "GoLateral", route: everyRoute["DriverSettlements"] }],
    [driver, "Help", { tag: "GoLateral", route: { tag: "Trips", mode: "MyTrips" } }],
    [dispatcher, "Settings", dashboard],
    [dispatcher, "EditOrder?orderId=5&restaurantId=7", { tag: "DoNothing" }],
  ];
  for (const [staff, address, action] of cases) expect(backActionOfRoute(staff, everyRoute[address]!)).toEqual(action);
});

test("the drawer's entry follows the form of the route", () => {
  const marked = (tag: Route["tag"]) =>
    Object.values(everyRoute)
      .filter((route) => route.tag === tag)
      .map(navigationItemForRoute);
  expect(marked("ServingLocations")).toEqual(["ServingLocations", "ServingLocations", "NewDineInOrder"]);
  expect(marked("NewOrder")).toEqual(["NewTakeawayOrder", "NewDineInOrder"]);
  expect(marked("DeliveryJobs")).toEqual(["UnassignedDeliveryJobs", "AssignedDeliveryJobs", undefined]);
  expect(marked("Trips")).toEqual(["MyTrips", "UnassignedTrips", undefined]);
  expect(marked("StaffReport")).toEqual(["Reports", "MyReports", "Reports"]);
  expect(marked("WaiterSettlements")).toEqual(["WaiterSettlements", "MyWaiterSettlements"]);
  expect(marked("DriverSettlements")).toEqual(["DriverSettlements", "MyDriverSettlements"]);
  expect(marked("KdsDisplaySettings")).toEqual(["Settings"]);
  expect(marked("IncomingOrderDetails")).toEqual([undefined]);
});
