import type { Result } from "../core/result.ts";
import { hostTimer, withTimeout } from "../core/timer.ts";
import { withPrinterConnection } from "../device/printerConnection.ts";
import { socketReceiveUntil, socketSendText } from "../device/tcpSocket.ts";
import type { TcpAddress } from "../device/tcpSocket.ts";
import { translateText } from "../i18n/texts.ts";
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
          if (reply === undefined) throw new Error(translateText("print.errors.connectionError"));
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
