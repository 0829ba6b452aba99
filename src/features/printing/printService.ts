import type { Result } from "../../core/result.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { PrinterId, RestaurantId } from "../../model/ids.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { TitledDocument } from "../../model/printing/printCommand.ts";
import type { Printer, PrinterForAccount } from "../../model/printing/printer.ts";
import type { Parts } from "../../stores/owedWork.ts";
import type { LegacyPrintSettings } from "./service/legacyPrintSettings.ts";

/** Where an order belongs, and what its ticket needs of that restaurant. */
export interface OrderPrintRequest {
  readonly restaurantId: RestaurantId;
  readonly catalogue: Catalogue;
  readonly siteUrl: string | undefined;
  /** The printers that have had theirs, where it may take more than one start. */
  readonly parts?: Parts | undefined;
}
interface OrderChangePrintRequest extends OrderPrintRequest {
  readonly new: OrderInfo;
  readonly old: OrderInfo;
}

export interface Report extends TitledDocument {
  readonly kind: "DriverAndTripReports" | "SalesReports" | "CategoryReports";
  /** Whose printers it goes to; absent: to all that print such reports. */
  readonly restaurants: readonly RestaurantId[] | undefined;
}

/** A call that changes a printer; it gets the printer's present record, absent when there is no such printer. */
type PrinterChange<T> = (printer: Printer | undefined, signal: AbortSignal) => Promise<Result<T, string>>;

/**
 * The one entry to printing. The backend keeps the account's printers, or else this device has one way to print of its
 * own. Whatever waits fails when printing does, after staff have been told; the caller only logs that.
 */
export interface PrintService {
  /** Loads the list of printers again. */
  readonly performPrinterSync: () => void;
  /** Looks at once for what other terminals want printed here. */
  readonly performPrintJobsSync: () => void;
  /** Prints what has changed, on the printers that it concerns. */
  readonly printOrderChange: (change: OrderChangePrintRequest, signal: AbortSignal) => Promise<void>;
  readonly printOrder: (request: OrderPrintRequest, order: OrderInfo, signal: AbortSignal) => Promise<void>;
  readonly printReport: (report: Report, signal: AbortSignal) => Promise<void>;
  /** Prints an invoice, if any printer is there for those of the restaurant. */
  readonly printInvoice: (
    id: RestaurantId,
    invoice: TitledDocument,
    signal: AbortSignal,
    parts?: Parts,
  ) => Promise<void>;
  /** The same in the background. Absent while no printer prints invoices of the restaurant. */
  readonly mPrintInvoiceD: (id: RestaurantId) => Dynamic<((invoice: TitledDocument) => void) | undefined>;
  /** Prints a document once on this printer of the account, whatever else it prints; nothing when there is no such printer. */
  readonly printOnPrinter: (id: PrinterId, document: TitledDocument, signal: AbortSignal) => Promise<void>;
  readonly legacyPrintSettings: LegacyPrintSettings;
  /** Whether accepted orders are printed without being asked for. */
  readonly autoPrint: Dynamic<boolean>;
  readonly hasPrinterManagementFeature: boolean;
  /** Whether there is anything to print orders on. */
  readonly voucherPrintersAvailable: Dynamic<boolean>;
  readonly lookupPrinter: (id: PrinterId) => Dynamic<Printer | undefined>;
  readonly lookupAccountPrinter: (id: PrinterId) => Dynamic<PrinterForAccount | undefined>;
  readonly filterPrinters: (isIn: (printer: PrinterForAccount) => boolean) => Dynamic<readonly PrinterForAccount[]>;
  /**
   * Runs a call that changes the printer after all earlier changes of it have ended, and gives its result once the list
   * shows it. It goes on when the screen that wanted it is gone.
   */
  readonly changePrinter: <T>(id: PrinterId, call: PrinterChange<T>) => Promise<Result<T, string>>;
}
