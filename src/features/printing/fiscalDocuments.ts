import type { Result } from "../../core/result.ts";
import type { PrintCommand } from "../../model/printing/printCommand.ts";
import type { DeviceLink } from "../fiscal/deviceTask.ts";
import { elzabCommand, runElzabTask } from "../fiscal/elzab/elzabPrinter.ts";
import type { ElzabLink } from "../fiscal/elzab/elzabPrinter.ts";
import { novitusNonFiscalPrintout, runNovitusTask } from "../fiscal/novitus/novitusPrinter.ts";
import type { FiscalTaskError } from "../fiscal/outcome.ts";
import { posnetForms, runPosnetTask } from "../fiscal/posnet/posnetPrinter.ts";
import type { FiscalPrinterConnection } from "./dispatch/printDocument.ts";
import { posnetFormCommands, printNonFiscalOnElzab, printNonFiscalOnNovitus } from "./nonFiscalPrintout.ts";

/** Prints a document that isn't fiscal, on the printer at the other end. */
export const documentTasks = (document: readonly PrintCommand[]) => ({
  posnet: (link: DeviceLink): Promise<void> => posnetFormCommands(document, posnetForms(link)),
  novitus: (link: DeviceLink): Promise<void> =>
    printNonFiscalOnNovitus(document, (lines) => novitusNonFiscalPrintout(link, lines)),
  elzab: (link: ElzabLink): Promise<void> => printNonFiscalOnElzab(document, (text) => elzabCommand(link, text)),
});

/** Prints a document once. It waits until the printer has done with receipts and whatever else it is at. */
export function printNonFiscal(
  connection: FiscalPrinterConnection,
  document: readonly PrintCommand[],
  signal: AbortSignal,
): Promise<Result<void, FiscalTaskError>> {
  const tasks = documentTasks(document);
  const updateStatus = (): void => {};
  switch (connection.tag) {
    case "POSNET":
      return runPosnetTask(connection, updateStatus, tasks.posnet, signal);
    case "Novitus":
      return runNovitusTask(connection, updateStatus, tasks.novitus, signal);
    case "ElZab":
      return runElzabTask(connection, updateStatus, tasks.elzab, signal);
  }
}
