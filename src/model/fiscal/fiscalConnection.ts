import { array, bool, int, make, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { PrinterId, RestaurantId, VatId } from "../ids.ts";
import { BluetoothDeviceInfo } from "../printing/hostPrinters.ts";

const wkfAuth = record({ orgNip: string, vendorDeviceId: string, vendorId: string });
/** What a virtual cash register knows this terminal by. */
export interface WkfAuth extends TypeOf<typeof wkfAuth> {}
export const WkfAuth: Schema<WkfAuth> = wkfAuth;

const nonFiscalPrinterRef = sum({
  ManagedEscPosPrinterRef: [PrinterId],
  NotManagedBtEscPosPrinterRef: [BluetoothDeviceInfo],
});
/** The receipt printer that prints for a virtual cash register. */
export type NonFiscalPrinterRef = SumOf<typeof nonFiscalPrinterRef>;
/** Earlier versions stored the bare id of a managed printer. */
export const NonFiscalPrinterRef: Schema<NonFiscalPrinterRef> = make<NonFiscalPrinterRef>({
  ...nonFiscalPrinterRef,
  read: (json, form) =>
    typeof json === "number"
      ? { tag: "ManagedEscPosPrinterRef", contents: PrinterId.read(json, form) }
      : nonFiscalPrinterRef.read(json, form),
});

const networkPrinter = { cashDrawerEnabled: optional(bool), host: string, port: int };
const fiscalConnection = sum({
  POSNET: networkPrinter,
  Novitus: networkPrinter,
  ElZab: networkPrinter,
  /** The virtual cash register. */
  WKF: { auth: optional(WkfAuth), host: string, nonFiscalPrinter: optional(NonFiscalPrinterRef), port: int },
  /** Only pretends to print. */
  Dummy: [],
});
/** The terminal's fiscal device. */
export type FiscalConnection = SumOf<typeof fiscalConnection>;
export const FiscalConnection: Schema<FiscalConnection> = fiscalConnection;

const cashDrawerTrigger = sum({ ReceiptPrintedTrigger: [], OrderArchivedTrigger: [], ButtonClickedTrigger: [] });
/** A moment at which the cash drawer opens. */
export type CashDrawerTrigger = SumOf<typeof cashDrawerTrigger>;
export const CashDrawerTrigger: Schema<CashDrawerTrigger> = cashDrawerTrigger;
export const allCashDrawerTriggers: readonly CashDrawerTrigger[] = [
  { tag: "ReceiptPrintedTrigger" },
  { tag: "OrderArchivedTrigger" },
  { tag: "ButtonClickedTrigger" },
];

const getWkfConfigRequest = record({ restaurantIds: array(RestaurantId) });
export interface GetWkfConfigRequest extends TypeOf<typeof getWkfConfigRequest> {}
export const GetWkfConfigRequest: Schema<GetWkfConfigRequest> = getWkfConfigRequest;

const getWkfConfigResponse = record({ orgNip: VatId, vendorId: string });
export interface GetWkfConfigResponse extends TypeOf<typeof getWkfConfigResponse> {}
export const GetWkfConfigResponse: Schema<GetWkfConfigResponse> = getWkfConfigResponse;
