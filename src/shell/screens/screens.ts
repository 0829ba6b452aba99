import { loadCrashReports } from "../../device/crashReports.ts";
import { loadFiscalParts } from "../../features/fiscal/fiscalActions.ts";
import { loadPrintoutParts } from "../../features/printing/printoutParts.ts";
import { loadAllTexts } from "../../i18n/texts.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Main } from "../main/main.ts";
import type { Route, RouteName } from "../routes/route.ts";
import * as orderScreens from "./orders.ts";
import type { Screens } from "./screenRows.ts";

// All screens together are more script than a start should wait for. Most people start with the orders.
const delivery = () => import("./delivery.ts");
const general = () => import("./general.ts");
const kitchen = () => import("./kitchen.ts");
const orderDetails = () => import("./orderDetails.ts");
const orders = async () => orderScreens;
const printers = () => import("./printers.ts");
const reports = () => import("./reports.ts");
const till = () => import("./till.ts");

type Groups = { readonly [Name in RouteName]: () => Promise<{ readonly rows: Screens<Name> }> };
const groups: Groups = {
  IncomingOrderList: orders,
  IncomingOrderDetails: orderDetails,
  CurrentOrders: orders,
  PlannedOrders: orders,
  ArchivedOrders: orders,
  CancelledOrders: orders,
  SearchOrders: orders,
  ServingLocations: till,
  NewOrder: till,
  NewPhoneOrder: till,
  NewDineInOrder: till,
  EditDineInOrder: till,
  EditOrder: till,
  SplitOrder: till,
  Help: general,
  Licenses: general,
  Settings: general,
  KdsSettings: kitchen,
  KdsDisplaySettings: kitchen,
  KitchenEditDishes: kitchen,
  AddPrinter: printers,
  PrinterDetails: printers,
  PrinterEditDishes: printers,
  AddBluetoothPrinter: printers,
  EditBluetoothPrinter: printers,
  AddSystemPrinter: printers,
  EditSystemPrinter: printers,
  AddFiscalPrinter: printers,
  AddNetworkPrinter: printers,
  EditPrintoutSettings: printers,
  EditInvoice: reports,
  ReportError: general,
  Kitchen: kitchen,
  Dashboard: delivery,
  DeliveryJobs: delivery,
  AssignDeliveryJobsToTrip: delivery,
  DeliveryJobDetails: delivery,
  NewDelivery: delivery,
  TripDetails: delivery,
  Trips: delivery,
  Drivers: delivery,
  StaffReport: delivery,
  SalesReport: reports,
  CategoryReport: reports,
  WaiterSettlements: reports,
  DriverSettlements: delivery,
  ManualReceipt: till,
  Sandbox: general,
};

type Screen = (route: Route, main: Main) => PageLayout;
const loaded = new Map<string, Screen>();

/** What shows the route, once its group has been loaded. */
export const loadedScreen = ({ tag }: Route): Screen | undefined => loaded.get(tag);

export async function loadScreen({ tag }: Pick<Route, "tag">): Promise<Screen> {
  const { rows } = await groups[tag]();
  for (const [name, screen] of Object.entries(rows)) loaded.set(name, screen as Screen);
  return loaded.get(tag)!;
}

/**
 * Fetches what isn't there yet, so that screens, languages, printouts and receipts need no network later. What fails is
 * tried when needed.
 */
export async function loadAllScreens(): Promise<void> {
  const parts = [loadPrintoutParts, loadFiscalParts, loadAllTexts]; // staff need the screens first, other languages last
  const loads = new Set<() => Promise<unknown>>([loadCrashReports, ...Object.values(groups), ...parts]);
  for (const load of loads) await load().catch(() => {});
}
