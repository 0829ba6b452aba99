import type { Result } from "../../core/result.ts";
import { abortable } from "../../core/task.ts";
import type { Task } from "../../core/task.ts";
import { hostTimer, withTimeout } from "../../core/timer.ts";
import { socketReceiveUntil, socketSendText, withTcpSocket } from "../../device/tcpSocket.ts";
import type { TcpAddress } from "../../device/tcpSocket.ts";
import { inWindowTurn } from "../../device/windowLocks.ts";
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

/** What a device says of a receipt that it has issued. */
export interface IssuedReceipt {
  readonly number?: string | undefined;
  readonly url?: string;
}
/** What a device tells while it prints a receipt. */
export interface ReceiptProgress {
  /** From here on the receipt may come out, whatever is heard of it. */
  readonly closing: () => void;
  /** It is closed: whatever fails later, it must not be printed again. */
  readonly issued: (receipt?: IssuedReceipt) => void;
}

/** What the receipt action needs to know of a family of devices. */
export interface ReceiptDevice<Link> {
  readonly printerType: string;
  readonly discounts: ReceiptDiscountMode;
  /** Refuses while a receipt is open. */
  readonly refuseWhenBusy?: (link: Link) => Promise<void>;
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

const lastTurns = new Map<string, Promise<unknown>>();
/** A printer serves one connection: each task waits until all earlier ones at its address have ended. */
function inPrinterTurn<T>({ host, port }: TcpAddress, task: Task<T>, signal: AbortSignal): Promise<T> {
  const name = `fiscalPrinter:${host}:${port}`;
  const turn = (lastTurns.get(name) ?? Promise.resolve()).then(() => inWindowTurn(name, task, signal));
  lastTurns.set(
    name,
    turn.catch(() => {}),
  );
  return abortable(turn, signal);
}

/** Connects to a device and runs the task: a refusal ends it with its dialog, what else is raised passes on. */
export async function runDeviceTask<T>(
  address: TcpAddress,
  updateStatus: (text: string) => void,
  task: (link: DeviceLink) => Promise<T>,
  signal: AbortSignal,
): Promise<Result<T, FiscalTaskError>> {
  const results: T[] = [];
  const connect: Task<void> = (inTurn) =>
    withTcpSocket(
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
      inTurn,
    );
  try {
    await inPrinterTurn(address, connect, signal);
  } catch (error) {
    if (error instanceof Refusal) return { ok: false, error: error.dialog };
    if (results.length === 0) throw error;
    console.error(error); // only the connection didn't close well: what was printed is printed
  }
  return { ok: true, value: results[0] as T };
}
