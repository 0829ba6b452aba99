import type { Day } from "../core/day.ts";
import type { Result } from "../core/result.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../model/fiscal/fiscalReceipt.ts";
import type { PrinterId } from "../model/ids.ts";
import type { ReceiptType } from "../model/orders/sideRecords.ts";
import type { PrintCommand } from "../model/printing/printCommand.ts";
import type { Printer } from "../model/printing/printer.ts";
import type { FiscalTaskError, FiscalTaskResult } from "./outcome.ts";

/** What a device says of a receipt that it has issued. */
export interface IssuedReceipt {
  readonly number?: string | undefined;
  readonly url?: string;
}
/** What a device tells while it prints a receipt. */
export interface ReceiptProgress {
  /** From here on the receipt may come out, whatever is heard of it. */
  readonly closing: () => Promise<void>;
  /** It is closed: whatever fails later, it must not be printed again. */
  readonly issued: (receipt?: IssuedReceipt) => Promise<void>;
}

/** What the receipt action needs to know of a make. */
export interface ReceiptDevice<Link> {
  readonly printerType: string;
  readonly discounts: ReceiptDiscountMode;
  /** Refuses what would fail anyway, before the order counts as one that may have its receipt. */
  readonly refuseAhead?: (link: Link, receipt: FiscalReceipt) => Promise<void>;
  /** Cancels the open receipt, if there is one. */
  readonly cancelOpen?: (link: Link) => Promise<void>;
  /** The number of the last receipt that the device has issued. */
  readonly lastNumber?: (link: Link) => Promise<string | undefined>;
  readonly print: (
    link: Link,
    receipt: FiscalReceipt,
    progress: ReceiptProgress,
  ) => Promise<IssuedReceipt & { readonly shown?: () => void }>;
  /** Does what a failure has left undone of an issued receipt; false when that is nothing. */
  readonly finish?: (link: Link) => Promise<boolean>;
  readonly openDrawer?: (link: Link) => Promise<void>;
  readonly reserveFailed: (text: string) => FiscalTaskError;
}

/** What a device needs of the terminal that prints on somebody else's paper. */
export interface PaperEnv {
  readonly device: Pick<MobileDevice, "bluetooth" | "fetch">;
  readonly lookupPrinter: (id: PrinterId) => Dynamic<Printer | undefined>;
}

/** All that the terminal asks of one make of fiscal printers, over a link in the make's own language. */
export interface Driver<Address, Link = never> {
  /** Connects and runs the task: a refusal ends it with its dialog, what else is raised passes on. */
  run<T>(
    address: Address,
    updateStatus: (text: string) => void,
    task: (link: Link) => Promise<T>,
    signal: AbortSignal,
  ): Promise<Result<T, FiscalTaskError>>;
  /** For one receipt, in as many runs as it takes. */
  readonly receiptDevice: (type: ReceiptType) => ReceiptDevice<Link>;
  /** Prints what isn't fiscal. */
  readonly printDocument: (link: Link, document: readonly PrintCommand[]) => Promise<void>;
  readonly openCashDrawer: (link: Link) => Promise<void>;
  readonly dailyReport: (link: Link, day: Day) => Promise<void>;
  readonly testConnection: (link: Link) => Promise<unknown>;
  readonly cancelReceipt: (link: Link) => Promise<void>;
}
/** Whoever doesn't know the make can't look into its links, and only hands them on, from `run` to the rest. */
export const newDriver = <Address, Link>(driver: Driver<Address, Link>): Driver<Address> =>
  driver as unknown as Driver<Address>;
/** For a device that has nothing to do there. */
export const nothing = async (): Promise<void> => {};

/** A device, while an action runs. */
export interface FiscalDevice<Link> {
  /** Runs a task over a connection of its own. Rejects with a `Refusal`, or with what else has ended it. */
  readonly connect: <T>(task: (link: Link) => Promise<T>) => Promise<T>;
  readonly updateStatus: (text: string) => void;
  /** Where it is. */
  readonly address: string;
}
export type FiscalTask<Link = never> = (device: FiscalDevice<Link>, signal: AbortSignal) => Promise<FiscalTaskResult>;
/** The task for a device of that make. */
export type FiscalTasks = (driver: Driver<never>) => FiscalTask;
