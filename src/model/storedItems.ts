import { array, bool, int, number, optional, string } from "../core/schema.ts";
import type { Schema } from "../core/schema.ts";
import { intMap } from "../core/sortedMap.ts";
import { NestedItems } from "../core/storage.ts";
import type { StorageKey, StoredItem } from "../core/storage.ts";
import { UUID } from "../core/uuid.ts";
import { CartState } from "./checkout/cartState.ts";
import { EditedDraft } from "./checkout/editedDraft.ts";
import { FulfillmentTimeId, NewOrderTab } from "./checkout/orderDraft.ts";
import { DeliveryPaymentMethod } from "./delivery/deliveryJob.ts";
import { CreateDeliveryJobRequest } from "./delivery/deliveryRequests.ts";
import { AutoTripsMode, DeliveryJobFilter } from "./delivery/deliverySettings.ts";
import { CashDrawerTrigger, FiscalConnection, WkfAuth } from "./fiscal/fiscalConnection.ts";
import { OrderId, PrinterId, RestaurantId, ServingAreaId } from "./ids.ts";
import type { StaffId } from "./ids.ts";
import { KdsTimerSettings, OrderSortBy } from "./kitchen/boardSettings.ts";
import { MenuProductsOrder, TileLayout } from "./menu/tileSettings.ts";
import { MenuFulfillmentMethod } from "./menu/vocabulary.ts";
import { OrderOrigin } from "./orders/origin.ts";
import { PaymentMethod } from "./orders/payment.ts";
import { SeenOrder } from "./orders/seenOrder.ts";
import { ServingArea } from "./orders/servingArea.ts";
import { DineInLocation } from "./places.ts";
import { BluetoothDeviceInfo, DesktopPrinterInfo, PrintBackend } from "./printing/hostPrinters.ts";
import { CallerRestaurant } from "./staff/callerRestaurant.ts";
import { StaffInfo } from "./staff/staffInfo.ts";
import {
  LegacyLiveOrdersConfiguration,
  LiveOrdersConfiguration,
  TakeawayConnectionSettings,
} from "./takeaway/takeawayRecords.ts";

// Everything that a device keeps. A row is its key, the schema of its value, and the value while there is none. Where that
// depends on the device, its reader adds it: `persistentRef({ ...userItems.drawerOpened, initial }, userStorage)`.

function kept<T>(schema: Schema<T>): { readonly schema: Schema<T> };
function kept<T>(schema: Schema<T>, initial: NoInfer<T>): { readonly schema: Schema<T>; readonly initial: T };
function kept(schema: Schema<unknown>, ...initial: readonly unknown[]): object {
  return initial.length === 0 ? { schema } : { schema, initial: initial[0] };
}
/** Kept as it is, not as JSON. */
const plainText = {};

type Keyed<Rows> = { readonly [Name in keyof Rows]: Rows[Name] & { readonly key: StorageKey } };
const table = <Rows extends { readonly [key: string]: object }>(rows: Rows): Keyed<Rows> =>
  Object.fromEntries(Object.entries(rows).map(([key, row]) => [key, { ...row, key }])) as Keyed<Rows>;

/** In `userStorage`: each person's own. */
export const userItems = table({
  autoTrips: kept(AutoTripsMode, { tag: "OnlyAuto" }),
  delivery: kept(NestedItems),
  draftOrder: kept(NestedItems),
  drawerOpened: kept(bool),
  editedOrder: kept(EditedDraft),
  enableAutostart: kept(bool, true),
  enableSounds: kept(bool, true),
  enableVekCaller: kept(bool, false),
  /** Of delivery jobs. */
  filter: kept(DeliveryJobFilter, { tag: "Today" }),
  /** Those that were there when the terminal looked last. */
  externallyConfirmedOrders: kept(array(OrderId)),
  "fiscalPrinter:autoPrintEnabled": kept(bool, false),
  "fiscalPrinter:cashDrawerOpenTriggers": kept(array(CashDrawerTrigger), [{ tag: "ReceiptPrintedTrigger" }]),
  "fiscalPrinter:connection": kept(optional(FiscalConnection), undefined),
  kdsTimerSettings: kept(KdsTimerSettings, { showRequestedTime: true, showRemainingTime: false }),
  menuProductsOrder: kept(MenuProductsOrder, { tag: "Alphabetic" }),
  orderArchiveData: kept(NestedItems),
  /** Of the kitchen's cards. */
  orderSortBy: kept(OrderSortBy, { tag: "SortByOrderedAt" }),
  "print:autoPrint": kept(bool, true),
  "print:invoicesNumCopiesKey": kept(int, 1),
  "print:numCopiesKey": kept(int, 1),
  "print:printInvoices": kept(bool, false),
  /** Jobs that are on paper and may still be in their printer's queue. */
  "print:printedJobs": kept(intMap(PrinterId, array(int)), new Map()),
  "print:printer": kept(optional(BluetoothDeviceInfo), undefined),
  "print:printer:electron": kept(optional(DesktopPrinterInfo), undefined),
  printer: kept(optional(PrintBackend)),
  "printing-management-banner-dismissed": kept(bool, false),
  seenExternallyRejectedOrders: kept(array(SeenOrder), []),
  /** The room that the floor plan shows. */
  "ServingLocations.Screen.areaTab": kept(optional(ServingArea), undefined),
  servingLocationsZoom: kept(intMap(ServingAreaId, number), new Map()),
  "takeawayIntegration:configuration": kept(optional(TakeawayConnectionSettings), undefined),
  /** Of the first version, only read. */
  "takeawayIntegration:liveOrdersConfiguration": kept(optional(LegacyLiveOrdersConfiguration)),
  "takeawayIntegration:liveOrdersConfigurationV2": kept(LiveOrdersConfiguration),
  /** Of earlier versions; they move into the protected storage. */
  "takeawayIntegration:liveOrdersTokens": plainText,
  tileLayout: kept(TileLayout, { tag: "SectionsOnLeft" }),
  vekCallerRestaurant: kept(CallerRestaurant),
  "wkf:configuration": kept(optional(WkfAuth), undefined),
});

/** Within `delivery`: the delivery that is being entered. */
export const deliveryDraftItems = table({
  "address.apartmentNumber": kept(string, ""),
  "address.city": kept(string, ""),
  "address.floor": kept(string, ""),
  "address.street": kept(string, ""),
  "address.stretNumber": kept(string, ""), // so written in drafts that exist
  customerRemarks: kept(string, ""),
  "deliveryRef.externalId": kept(string, ""),
  "deliveryRef.source": kept(optional(string), undefined),
  deliveryTime: kept(FulfillmentTimeId, { tag: "ASAP", minutes: 60 }),
  name: kept(string, ""),
  note: kept(string, ""),
  paymentDue: kept(string, ""),
  paymentMethod: kept(optional(DeliveryPaymentMethod), { tag: "Cash" }),
  phone: kept(string, ""),
  restaurant: kept(RestaurantId),
  /** What has been sent of it and may have arrived. */
  sent: kept(CreateDeliveryJobRequest),
  value: kept(string, ""),
});

/** Within `draftOrder`: the order that is being entered. The backend keeps them with the order and gives them back. */
export const orderDraftItems = table({
  addedLastOrder: kept(bool, false),
  apartmentNumber: kept(string),
  cartState: kept(CartState),
  /** A number for each change of the placed order: the next one has seen those that it names. */
  changes: kept(array(UUID), []),
  city: kept(string),
  /** As typed. */
  deliveryPrice: kept(string),
  dineInLocation: kept(optional(DineInLocation), undefined),
  floor: kept(string),
  forceCustomDeliveryPrice: kept(bool, false),
  fulfillmentMethod: kept(MenuFulfillmentMethod),
  fulfillmentTime: kept(FulfillmentTimeId, { tag: "ASAP", minutes: 60 }),
  origin: kept(OrderOrigin),
  paymentMethod: kept(PaymentMethod),
  phone: kept(optional(string)),
  street: kept(string),
  streetNumber: kept(string),
  tab: kept(NewOrderTab, "TabMenu"),
  table: kept(optional(int), undefined),
  userName: kept(string),
  userNote: kept(optional(string)),
  vatId: kept(optional(string)),
});

/** Within `orderArchiveData`: for all lists of orders. */
export const orderListItems = table({
  fulfillmentMethodFilter: kept(optional(MenuFulfillmentMethod), undefined),
});

/** In `globalStorage`: for everybody who uses the device. */
export const deviceItems = table({
  authToken: kept(string),
  backendUrlOverride: plainText,
  /** In milliseconds, as the backend's answers have shown. */
  clockAhead: kept(number),
  deviceId: plainText,
  envOverride: plainText,
  liveOrdersConfirmForReal: plainText,
  staffInfo: kept(StaffInfo),
});

/** Holds `userStorage`. */
export const userStorageItem = (staffId: StaffId): StoredItem<NestedItems> => ({
  key: `user_${staffId}` as StorageKey,
  schema: NestedItems,
});

/** What earlier versions kept for the whole device and is each person's now. */
export const formerDeviceKeys = [
  "cartState",
  "enableSounds",
  "filter",
  "autoTrips",
  "drawerOpened",
  "draftOrder",
  "delivery",
  "enableVekCaller",
  "forceCustomDeliveryPrice",
  "tileLayout",
  "orderSortBy",
  "fiscalPrinter:connection",
  "fiscalPrinter:autoPrintEnabled",
  "fiscalPrinter:cashDrawerEnabled",
  "fiscalPrinter:cashDrawerOpenTriggers",
  "printer",
  "print:printer",
  "print:printer:electron",
  "print:autoPrint",
  "print:numCopiesKey",
  "lastPrinterAddress",
].map((key) => key as StorageKey);
