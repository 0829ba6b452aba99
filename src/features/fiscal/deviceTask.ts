import type { Result } from "../../core/result.ts";
import { withTimeout } from "../../core/task.ts";
import { hostTimer } from "../../core/timer.ts";
import { socketReceiveUntil, socketSendText, withTcpSocket } from "../../device/tcpSocket.ts";
import type { TcpAddress } from "../../device/tcpSocket.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../model/fiscal/fiscalReceipt.ts";
import { Refusal } from "./outcome.ts";
import type { FiscalTaskError } from "./outcome.ts";

/** One connection, for one task. */
export interface DeviceLink {
  /** A byte for each character. */
  readonly send: (text: string) => Promise<void>;
  /** What comes in up to the end of that text. Raises "Connection error" after so many milliseconds. */
  readonly receive: (end: string, limit: number) => Promise<string>;
  readonly updateStatus: (text: string) => void;
}

/** What the receipt action needs to know of a family of devices. */
export interface ReceiptDevice<Link> {
  readonly printerType: string;
  readonly discounts: ReceiptDiscountMode;
  readonly refuseWhenBusy?: (link: Link) => Promise<void>;
  /** Calls `issued` when the receipt is closed: whatever fails later, it must not be printed again. */
  readonly print: (
    link: Link,
    receipt: FiscalReceipt,
    issued: () => void,
  ) => Promise<{ readonly number?: string | undefined; readonly url?: string; readonly shown?: () => void }>;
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
  const results: T[] = [];
  try {
    await withTcpSocket(
      address,
      async (connection, running) => {
        const send = (text: string): Promise<void> => socketSendText(text, connection, running);
        async function receive(end: string, limit: number): Promise<string> {
          const reply = await withTimeout(
            hostTimer,
            limit,
            (waiting) => socketReceiveUntil(end, connection, waiting),
            running,
          );
          if (reply === undefined) throw new Error(translateText("print.errors.connectionError"));
          return reply;
        }
        results.push(await task({ send, receive, updateStatus }));
      },
      signal,
    );
  } catch (error) {
    if (error instanceof Refusal) return { ok: false, error: error.dialog };
    if (results.length === 0) throw error;
    console.error(error); // only the connection didn't close well: what was printed is printed
  }
  return { ok: true, value: results[0] as T };
}
