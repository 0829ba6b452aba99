import { TZLabel, utcToLocalDateTime } from "../src/core/localDateTime.ts";
import { string } from "../src/core/schema.ts";
import { SortedSet } from "../src/core/sortedMap.ts";
import { AccountId } from "../src/core/uuid.ts";
import { CompanyId, StaffId, TerminalId } from "../src/model/ids.ts";
import type { RestaurantId } from "../src/model/ids.ts";
import type { Coordinates } from "../src/model/places.ts";
import { allDevelopmentFeatures, allPermissions } from "../src/model/staff/permissions.ts";
import type { DevelopmentFeature, Permission } from "../src/model/staff/permissions.ts";
import type { RestaurantInfo } from "../src/model/staff/staffInfo.ts";
import { deliveryZones } from "./customers.ts";
import { sampleRestaurantId } from "./sampleIds.ts";
import { sampleMenu } from "./sampleMenu.ts";
import { promotionIds } from "./samplePromotions.ts";
import { seedDeliveries } from "./seedDeliveries.ts";
import { seedOrders } from "./seedOrders.ts";
import { bistroId, bistroMenu, iceCreamId, iceCreamMenu } from "./smallMenus.ts";
import { seedPrinters } from "./subjects/printing.ts";
import { servingArea } from "./subjects/servingAreas.ts";
import { seedTill } from "./subjects/till.ts";
import { emptyWorld } from "./world.ts";
import type { StaffMember, World, WorldOptions } from "./world.ts";

const accountId = AccountId(77);
const timezone = TZLabel("Europe/Warsaw");

/** A zone's outline: a polygon around the restaurant. */
const around = ({ lat, lon }: Coordinates, metres: number): readonly Coordinates[] =>
  Array.from({ length: 12 }, (_, i) => {
    const angle = (i * Math.PI) / 6;
    return { lat: lat + (metres * Math.cos(angle)) / 111_320, lon: lon + (metres * Math.sin(angle)) / 71_500 };
  });

const restaurant = (
  fields: Pick<RestaurantInfo, "id" | "name" | "address" | "coordinates" | "orderNumberPrefix"> &
    Partial<RestaurantInfo>,
  switches: boolean,
): RestaurantInfo => ({
  city: "Kraków",
  companyId: CompanyId(9),
  country: "PL",
  currency: "PLN",
  customOrigins: [],
  deliveryAreas: [],
  logoUrl: undefined,
  renderNewMenu: true,
  renderOldMenu: false,
  siteUrl: undefined,
  tablesCount: undefined,
  timezone,
  enableCoupons: switches,
  fiscalizationEnabled: switches,
  posEnabled: switches,
  vekAutomaticCrossSellingEnabled: switches,
  vekCallerEnabled: switches,
  vekCourierMarketEnabled: switches,
  vekCrossSellingEnabled: switches,
  vekDeliveryEnabled: switches,
  vekInvoicingEnabled: switches,
  vekKdsEnabled: switches,
  vekManualCrossSellingEnabled: switches,
  vekServingLocationsEnabled: switches,
  vekTakeawayViaLiveOrdersEnabled: switches,
  ...fields,
});

const pizzeriaAt = { lat: 50.0637, lon: 19.9331 };
const restaurants: readonly RestaurantInfo[] = [
  restaurant(
    {
      id: sampleRestaurantId,
      name: "Pizzeria Pod Platanem",
      address: "Krupnicza 14",
      coordinates: pizzeriaAt,
      orderNumberPrefix: "P",
      customOrigins: ["Instagram", "Food truck"],
      deliveryAreas: deliveryZones.map(({ name, upTo }) => ({ areaName: name, area: around(pizzeriaAt, upTo) })),
      siteUrl: "https://pod-platanem.example.com",
      tablesCount: 12,
    },
    true,
  ),
  restaurant(
    {
      id: bistroId,
      name: "Bistro Zakątek",
      address: "Józefa 22",
      coordinates: { lat: 50.0508, lon: 19.9467 },
      orderNumberPrefix: "B",
      siteUrl: "https://zakatek.example.com",
      enableCoupons: true,
      posEnabled: true,
      vekKdsEnabled: true,
      vekServingLocationsEnabled: true,
    },
    false,
  ),
  restaurant(
    {
      id: iceCreamId,
      name: "Lodziarnia Śnieżka",
      address: "Planty 3",
      coordinates: { lat: 50.0612, lon: 19.9339 },
      orderNumberPrefix: "L",
    },
    false,
  ),
];

interface Person {
  readonly name: string;
  readonly fullName: string;
  readonly job: string;
  readonly pin: number;
  readonly restaurants?: readonly RestaurantId[];
  readonly roles?: Partial<StaffMember["info"]>;
  readonly permissions?: readonly Permission[];
  readonly features?: readonly DevelopmentFeature[];
}
const both = [sampleRestaurantId, bistroId];
const people: readonly Person[] = [
  {
    name: "manager",
    fullName: "Anna Nowak",
    job: "Order manager with every right",
    pin: 42,
    restaurants: [...both, iceCreamId],
    roles: {
      isOrderManager: true,
      isDispatcher: true,
      isDeliveryBillingAgent: true,
      isDeliveryBillingManager: true,
      canEditInvoices: true,
      kdsAccess: true,
    },
    permissions: allPermissions,
    features: allDevelopmentFeatures.filter((feature) => !feature.endsWith("DeliveryJobs")),
  },
  {
    name: "waiter",
    fullName: "Ola Mazur",
    job: "Waiter: orders and tables",
    pin: 7,
    roles: { isOrderManager: true },
    permissions: ["Invoices_Access"],
    features: ["DineInLocations", "PrinterManagement"],
  },
  {
    name: "cook",
    fullName: "Piotr Zieliński",
    job: "Cook: the kitchen display",
    pin: 1234,
    roles: { kdsAccess: true },
    permissions: ["Kds_Access"],
    features: ["PrinterManagement"],
  },
  {
    name: "dispatcher",
    fullName: "Ewa Wójcik",
    job: "Dispatcher: orders, drivers and trips",
    pin: 2345,
    restaurants: [sampleRestaurantId],
    roles: { isOrderManager: true, isDispatcher: true },
    features: ["Preorder", "PrinterManagement"],
  },
  {
    name: "driver",
    fullName: "Tomasz Kamiński",
    job: "Driver who takes trips by himself",
    pin: 3456,
    restaurants: [sampleRestaurantId],
    roles: { isDriver: true },
    permissions: ["Driver_TripsAssignSelf", "Driver_DeliveryJobsAssignSelf"],
  },
  {
    name: "courier",
    fullName: "Kasia Lewandowska",
    job: "Driver who is given trips",
    pin: 4567,
    restaurants: [sampleRestaurantId],
    roles: { isDriver: true },
  },
  {
    name: "billing",
    fullName: "Marek Dąbrowski",
    job: "Billing agent: reports and settlements",
    pin: 5678,
    roles: { isDeliveryBillingAgent: true },
    permissions: ["BillingAgent_SalesReport", "BillingAgent_CategoryReport"],
  },
  {
    name: "admin",
    fullName: "Jan Kowalczyk",
    job: "Administrator of the staff",
    pin: 6789,
    roles: { isAdmin: true, isOrderManager: true },
    features: ["PrinterManagement", "Settlements"],
  },
  {
    name: "till",
    fullName: "Kasa przy barze",
    job: "Shared account: asks for a PIN (7 or 42)",
    pin: 0,
    roles: { isOrderManager: true, isSharedAccount: true },
    features: ["DineInLocations", "PrinterManagement"],
  },
  { name: "guest", fullName: "Zofia Maj", job: "Nobody with rights", pin: 7890 },
];

function staffMember(person: Person, index: number, startOfDayOffset: number): StaffMember {
  const { name, fullName, job, pin, roles = {}, permissions = [], features = [] } = person;
  const number = index + 1;
  return {
    name,
    job,
    pin,
    loginCode: String(1000 + number),
    restaurantIds: person.restaurants ?? both,
    info: {
      accountId,
      staffId: StaffId(number),
      terminalId: TerminalId(900 + number),
      username: name,
      fullName,
      email: `${name}@example.com`,
      phone: `+485001001${String(number).padStart(2, "0")}`,
      country: "PL",
      timezone,
      startOfDayOffset,
      canEditInvoices: false,
      isAdmin: false,
      isDeliveryBillingAgent: false,
      isDeliveryBillingManager: false,
      isDispatcher: false,
      isDriver: false,
      isOrderManager: false,
      isSharedAccount: false,
      kdsAccess: false,
      permissions: new SortedSet(string, permissions),
      developmentFeatures: new SortedSet(string, features),
      supportAdmin: { email: "support@example.com", fullName: "Julia Sadowska", phone: "+48225550100" },
      vekDeliveryBillingEnabled: true,
      vekDeliveryEnabled: true,
      vekDeliveryLocationTrackingEnabled: true,
      vekNotDeliveredReasons: [
        { guilty: "Customer", reason: "Nikt nie otworzył" },
        { guilty: "Customer", reason: "Klient odmówił przyjęcia" },
        { guilty: "Driver", reason: "Zły adres" },
        { guilty: "Restaurant", reason: "Niekompletne zamówienie" },
        { guilty: "Unknown", reason: undefined },
      ],
      vekTelEnabled: true,
      ...roles,
    },
  };
}

function addServingAreas(world: World): void {
  const table = (name: string, x: number, y: number, diameter?: number) => ({
    name,
    description: diameter === undefined ? "4 osoby" : "2 osoby",
    position: { x, y },
    shape:
      diameter === undefined
        ? ({ tag: "Rectangle", width: 120, height: 80 } as const)
        : ({ tag: "Circle", diameter } as const),
  });
  const room = [
    table("1", 40, 40),
    table("2", 220, 40),
    table("3", 400, 40),
    table("Okno", 60, 200, 90),
    table("5", 240, 200, 90),
  ];
  const terrace = [table("T1", 40, 40, 80), table("T2", 180, 40, 80), table("T3", 320, 40, 80)];
  world.servingAreas.set(bistroId, [
    servingArea(world, bistroId, 1, "Sala", room),
    servingArea(world, bistroId, 2, "Ogródek", terrace),
    servingArea(world, bistroId, 3, "Piwnica", []),
  ]);
}

function addDrivers(world: World): void {
  for (const { info, restaurantIds } of world.staff.all().filter((member) => member.info.isDriver)) {
    const { staffId, fullName, phone } = info;
    const updatedAt = world.now();
    world.drivers.set(staffId, {
      staffId,
      name: fullName,
      phoneNumber: phone,
      restaurantIds,
      onDuty: true,
      updatedAt,
    });
    world.driverPositions.set(staffId, {
      accuracy: 12,
      altitude: undefined,
      bearing: 45 * staffId,
      coordinates: { lat: pizzeriaAt.lat + 0.002 * (staffId - 4), lon: pizzeriaAt.lon + 0.004 },
      isFromMockProvider: undefined,
      mockLocationsEnabled: undefined,
      provider: "gps",
      speed: 7,
      time: updatedAt,
    });
  }
}

/** Three restaurants with their people, and some days of orders behind them. */
export function createWorld(options: WorldOptions = {}): World {
  const world = emptyWorld(options, accountId);
  for (const one of restaurants) world.restaurants.set(one.id, one);
  const hour = Math.floor(utcToLocalDateTime(world.now(), timezone).time / 3_600_000);
  // The restaurant's day begins at four. For whoever starts just before, what is due in an hour would be hidden as tomorrow's.
  const dayBegins = hour === 2 || hour === 3 ? 7 : 4;
  for (const [i, person] of people.entries()) world.staff.set(StaffId(i + 1), staffMember(person, i, dayBegins));
  world.menus.set(sampleRestaurantId, sampleMenu);
  world.menus.set(bistroId, bistroMenu);
  world.menus.set(iceCreamId, iceCreamMenu);
  world.coupons.set("PIZZA10", { restaurantId: sampleRestaurantId, promotionId: promotionIds.tenPercent });
  addServingAreas(world);
  addDrivers(world);
  seedOrders(world);
  seedDeliveries(world);
  seedPrinters(world);
  seedTill(world);
  return world;
}
