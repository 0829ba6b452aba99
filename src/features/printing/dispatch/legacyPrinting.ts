import type { Task } from "../../../core/task.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { FiscalConnection } from "../../../model/fiscal/fiscalConnection.ts";
import type { PrintBackend } from "../../../model/printing/hostPrinters.ts";
import type { PrintCommand } from "../../../model/printing/printCommand.ts";
import type { PrinterLock } from "../printerLock.ts";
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

/** Runs the task, or says that another one is printing. */
async function whenPrinterIdle(
  lock: PrinterLock,
  onBusy: (text: string) => void,
  task: Task<void>,
  signal: AbortSignal,
): Promise<void> {
  const run = await lock.tryRun(task, signal);
  if (!run) onBusy(translateText("print.errors.deviceIsPrinting"));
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
 * with a fiscal printer: there tickets wait until receipts and other tickets are through.
 */
async function printWithLegacySettings(env: LegacyPrintEnv, job: PrintJob, signal: AbortSignal): Promise<void> {
  const { printBackend, printerLock } = env.printSettings;
  const backend = printBackend.read();
  if (!backend) return;
  if (backend.tag === "FiscalPrinter") return printOnBackend(env, backend, job, signal);
  const sayBusy = (text: string): void => void printerError(env.openMessageBox, text);
  await whenPrinterIdle(printerLock, sayBusy, (running) => printOnBackend(env, backend, job, running), signal);
}

export const printDocumentWithLegacySettings = (
  env: LegacyPrintEnv,
  document: readonly PrintCommand[],
  signal: AbortSignal,
): Promise<void> => printWithLegacySettings(env, { document, copies: env.printSettings.numCopies.read() }, signal);

export const printInvoiceWithLegacySettings = (
  env: LegacyPrintEnv,
  { document }: { readonly document: readonly PrintCommand[] },
  signal: AbortSignal,
): Promise<void> =>
  printWithLegacySettings(env, { document, copies: env.printSettings.invoicesNumCopies.read() }, signal);
