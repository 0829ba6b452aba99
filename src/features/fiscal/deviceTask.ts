import type { Result } from "../../core/result.ts";
import { hostTimer, withTimeout } from "../../core/timer.ts";
import { withPrinterConnection } from "../../device/printerConnection.ts";
import { socketReceiveUntil, socketSendText } from "../../device/tcpSocket.ts";
import type { TcpAddress } from "../../device/tcpSocket.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../model/fiscal/fiscalReceipt.ts";
import { Refusal, Silence } from "./outcome.ts";
import type { FiscalTaskError } from "./outcome.ts";

/** One connection, for one task. */
export interface DeviceLink {
  /** A byte for each character. */
  readonly send: (text: string) => Promise<void>;
  /** What comes in up to the end of that text. Raises "Connection error" after so many milliseconds. */
  readonly receive: (end: string, limit: number) => Promise<string>;
  readonly updateStatus: (text: string) => void;
}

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

/** What the receipt action needs to know of a family of devices. */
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
  readonly storeFailed: (text: string) => FiscalTaskError;
}

/** Connects to a device and runs the task: a refusal ends it with its dialog, what else is raised passes on. */
export async function runDeviceTask<T>(
  address: TcpAddress,
  updateStatus: (text: string) => void,
  task: (link: DeviceLink) => Promise<T>,
  signal: AbortSignal,
): Promise<Result<T, FiscalTaskError>> {
  try {
    const value = await withPrinterConnection(
      address,
      (connection, running) => {
        const send = (text: string): Promise<void> => socketSendText(text, connection, running);
        async function receive(end: string, limit: number): Promise<string> {
          const reply = await withTimeout(
            hostTimer,
            limit,
            (waiting) => socketReceiveUntil(end, connection, waiting),
            running,
          );
          if (reply === undefined) throw new Silence(translateText("print.errors.connectionError"));
          return reply;
        }
        return task({ send, receive, updateStatus });
      },
      signal,
    );
    return { ok: true, value };
  } catch (error) {
    if (error instanceof Refusal) return { ok: false, error: error.dialog };
    throw error;
  }
}
