import { array, bool, enumeration, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { AccountId } from "../../core/uuid.ts";
import { PrinterId, RestaurantId, TerminalId } from "../ids.ts";
import {
  AdditionalProductsInPrintedOrder,
  EveryOtherProduct,
  EveryPackagingContainer,
  KnownEntities,
  ProductSelection,
} from "../kitchen/productSelection.ts";
import { OrderFormat } from "./orderFormat.ts";

export const allPrinterTypes = ["FiscalNetwork", "VoucherNetwork", "System", "Bluetooth"] as const;
/** The kinds of printer that can be added, one for each way to reach one. */
export const PrinterType = enumeration(allPrinterTypes);
export type PrinterType = TypeOf<typeof PrinterType>;

/** The command set of a fiscal printer that prints plain printouts. */
export const PrinterProtocol = enumeration(["Posnet", "Novitus", "Elzab"]);
export type PrinterProtocol = TypeOf<typeof PrinterProtocol>;

const printerInfo = sum({
  FiscalNetworkPrinter: { host: string, port: int, protocol: PrinterProtocol },
  VoucherNetworkPrinter: { charactersPerLine: int, host: string, port: int },
  SystemPrinter: { ident: string },
  BluetoothPrinter: { ident: string },
});
/** How a printer is reached. `ident` is its name in the operating system or its Bluetooth address. */
export type PrinterInfo = SumOf<typeof printerInfo>;
export const PrinterInfo: Schema<PrinterInfo> = printerInfo;

const printables = sum({
  Printables: {
    additionalProductsInPrintedOrder: optional(array(AdditionalProductsInPrintedOrder)),
    includedCategories: optional(KnownEntities),
    includedProducts: optional(KnownEntities),
    printedOrdersWithProducts: array(ProductSelection),
    printedOtherProducts: optional(array(EveryOtherProduct)),
    printedPackagingContainers: optional(array(EveryPackagingContainer)),
    printsCategoryReports: optional(bool),
    /** How many copies; absent and 0 mean none. */
    printsInvoices: optional(int),
    printsReports: optional(bool),
    printsSalesReports: optional(bool),
  },
});
/** What a printer prints. */
export type Printables = SumOf<typeof printables>;
export const Printables: Schema<Printables> = printables;
/** What a new printer prints. */
export const printsNothing: Printables = {
  tag: "Printables",
  additionalProductsInPrintedOrder: undefined,
  includedCategories: undefined,
  includedProducts: undefined,
  printedOrdersWithProducts: [],
  printedOtherProducts: undefined,
  printedPackagingContainers: undefined,
  printsCategoryReports: undefined,
  printsInvoices: undefined,
  printsReports: undefined,
  printsSalesReports: undefined,
};

const printer = record({
  accountId: AccountId,
  copies: int,
  id: PrinterId,
  info: PrinterInfo,
  name: string,
  orderFormat: optional(OrderFormat),
  printables: Printables,
  /** Absent: every restaurant of the account. */
  restaurants: optional(array(RestaurantId)),
  terminalId: optional(TerminalId),
});
export interface Printer extends TypeOf<typeof printer> {}
export const Printer: Schema<Printer> = printer;

/** Only the backend knows whether the terminal that asks operates the printer. */
const printerForAccount = record({ operatedByThisTerminal: bool, printer: Printer });
export interface PrinterForAccount extends TypeOf<typeof printerForAccount> {}
export const PrinterForAccount: Schema<PrinterForAccount> = printerForAccount;
