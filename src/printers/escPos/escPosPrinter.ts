import { debugLog } from "../../core/log.ts";
import type { Task } from "../../core/task.ts";
import { delay, hostTimer, withTimeout } from "../../core/timer.ts";
import type { BluetoothSerial } from "../../device/mobileDevice.ts";
import { withPrinterConnection } from "../../device/printerConnection.ts";
import { socketSendBytes } from "../../device/tcpSocket.ts";
import type { ReceiveBuffer, TcpAddress } from "../../device/tcpSocket.ts";
import { inWindowTurn } from "../../device/windowLocks.ts";
import type { BytePrinter } from "./escPos.ts";

type PrinterAction<T> = (printer: BytePrinter, signal: AbortSignal) => T | Promise<T>;

class NoAnswer extends Error {}
/** A call that the host never answers would keep all later tickets waiting. */
async function answered(call: Task<void>, complaint: string, signal: AbortSignal): Promise<void> {
  const run = async (running: AbortSignal) => {
    await call(running);
    return "answered";
  };
  if (!(await withTimeout(hostTimer, 30_000, run, signal))) throw new NoAnswer(complaint);
}
const takesNoData = "The printer doesn't take the data";

/** Waits until the printer ends the connection, and fails when it breaks it off. */
function endOf({ socket }: ReceiveBuffer): Promise<void> {
  const { onClose } = socket;
  const end = new Promise<void>((resolve, reject) => {
    socket.onClose = (hadError) => {
      onClose?.(hadError);
      if (hadError) reject(new Error("The printer broke off the connection"));
      else resolve();
    };
  });
  end.catch(() => {}); // while nobody waits for it, the next write fails by itself
  return end;
}

/** Connects to a receipt printer in the network. */
export const withNetworkEscPosPrinter = <T>(
  address: TcpAddress,
  action: PrinterAction<T>,
  signal: AbortSignal,
): Promise<T> =>
  withPrinterConnection(
    address,
    async (connection, running) => {
      const end = endOf(connection);
      let sentBytes = 0;
      const send: BytePrinter["send"] = (bytes, sending) => {
        sentBytes += bytes.length;
        return answered((writing) => socketSendBytes(bytes, connection, writing), takesNoData, sending);
      };
      const result = await action({ send }, running);
      // Sent bytes have only left this device: a printer that refuses them says so a moment later.
      if (sentBytes > 0) await withTimeout(hostTimer, 300, () => end, running);
      return result;
    },
    signal,
  );

// Bluetooth: the device has one connection, and whoever connects or disconnects cuts the others.

export const inBluetoothTurn = <T>(task: Task<T>, signal: AbortSignal): Promise<T> =>
  inWindowTurn("bluetooth", task, signal);

const log = (text: string): void => debugLog(`[Print.Bluetooth] ${text}`);

/** Connects to a Bluetooth device in turn and disconnects again, however the action ends. */
export function withBluetoothConnection<T>(
  bluetooth: Pick<BluetoothSerial, "connect" | "disconnect">,
  address: string,
  action: Task<T>,
  signal: AbortSignal,
): Promise<T> {
  async function disconnect(): Promise<void> {
    const { signal: own } = new AbortController(); // also after a kill
    await answered((running) => bluetooth.disconnect(running), "Disconnection timeout", own);
    log(`Printer ${address} disconnected`);
  }
  const disconnectAfterFailure = (): Promise<void> =>
    disconnect().catch((error: unknown) => console.error("[Print.Bluetooth] Failed to disconnect", error));

  return inBluetoothTurn(async (running) => {
    try {
      await answered((connecting) => bluetooth.connect(address, connecting), "Connection timeout", running);
    } catch (error) {
      // It may still open, and would then occupy the printer.
      if (error instanceof NoAnswer || running.aborted) await disconnectAfterFailure();
      throw error;
    }
    log(`Printer ${address} connected`);
    let result: T;
    try {
      result = await action(running);
    } catch (error) {
      await disconnectAfterFailure();
      throw error;
    }
    await disconnect();
    return result;
  }, signal);
}

/** Connects to a Bluetooth receipt printer, and gives it time to print before it disconnects. */
export async function withBluetoothPrinter<T>(
  bluetooth: BluetoothSerial,
  address: string,
  action: PrinterAction<T>,
  signal: AbortSignal,
): Promise<T> {
  log("Ensuring Bluetooth enabled");
  // Before its turn: the user may be asked.
  await answered((enabling) => bluetooth.enable(enabling), "Bluetooth isn't turned on", signal);
  log("Bluetooth enabled");
  const send: BytePrinter["send"] = async (bytes, sending) => {
    log(`Sending ${bytes.length} bytes`);
    await answered((writing) => bluetooth.write(bytes, writing), takesNoData, sending);
    log("Data Sent");
  };
  const printThenWait: Task<T> = async (running) => {
    const result = await action({ send }, running);
    log("Waiting 3s for printer processing");
    await delay(hostTimer, 3000, running);
    log("3s for printer processing passed");
    return result;
  };
  return withBluetoothConnection(bluetooth, address, printThenWait, signal);
}
