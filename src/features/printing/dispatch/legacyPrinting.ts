import { translateText } from "../../../i18n/texts.ts";
import type { FiscalConnection } from "../../../model/fiscal/fiscalConnection.ts";
import type { PrintBackend } from "../../../model/printing/hostPrinters.ts";
import {
  desktopPrintOnSelectedPrinter,
  printNonFiscalOnFiscalPrinter,
  printOnBluetoothPrinter,
  webPrint,
} from "./printDocument.ts";
import type { DispatchEnv, PrintJob } from "./printDocument.ts";
import { printerError, reportPrintConfigurationError } from "./printErrors.ts";

export interface LegacyPrintEnv extends DispatchEnv {
  /** This terminal's own fiscal device. */
  readonly fiscalConnection: () => FiscalConnection | undefined;
}

function printOnBackend(env: LegacyPrintEnv, { tag }: PrintBackend, job: PrintJob, signal: AbortSignal): Promise<void> {
  switch (tag) {
    case "WebPrint":
      return webPrint(env.trackEvent, job.document, signal);
    case "BluetoothPrinter": {
      const address = env.printSettings.selectedBluetoothPrinter.read()?.address;
      return printOnBluetoothPrinter(env, { ...job, address, encoding: "AsciiTransliteration" }, signal);
    }
    case "ElectronPrint":
      return desktopPrintOnSelectedPrinter(env, job, signal);
    case "FiscalPrinter": {
      const connection = env.fiscalConnection();
      if (connection) return printNonFiscalOnFiscalPrinter(env, { ...job, connection }, signal);
      const problem = "No fiscal printer configured yet it's selected as print backend";
      throw reportPrintConfigurationError(env.openMessageBox, problem);
    }
  }
}

/**
 * Prints in the way that this device is set to; nothing when it is set to none. Whoever finds the device busy is told, except
 * with a fiscal printer: there everything waits until receipts and tickets are through.
 */
export async function printWithLegacySettings(env: LegacyPrintEnv, job: PrintJob, signal: AbortSignal): Promise<void> {
  const { printBackend, printerLock } = env.printSettings;
  const backend = printBackend.read();
  if (!backend) return;
  if (backend.tag === "FiscalPrinter") return printOnBackend(env, backend, job, signal);
  const run = await printerLock.tryRun((running) => printOnBackend(env, backend, job, running), signal);
  if (!run) printerError(env.openMessageBox, translateText("print.errors.deviceIsPrinting"));
}

/**
 * A ticket finds no device busy, nor does it keep one from receipts: in a rush the next orders are accepted while the last one is
 * being printed. Where only one printout can be under way it waits for its turn there.
 */
export async function printTicketWithLegacySettings(
  env: LegacyPrintEnv,
  ticket: Omit<PrintJob, "copies">,
  signal: AbortSignal,
): Promise<void> {
  const { numCopies, printBackend } = env.printSettings;
  const backend = printBackend.read();
  if (backend) await printOnBackend(env, backend, { ...ticket, copies: numCopies.read() }, signal);
}
