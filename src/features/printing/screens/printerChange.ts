import type { Backend } from "../../../backend/backend.ts";
import type { Result } from "../../../core/result.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { PrinterId } from "../../../model/ids.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import type { Session } from "../../session.ts";
import type { PrintService } from "../printService.ts";

export interface PrinterChangeEnv extends Pick<Session, "accountId"> {
  readonly backend: Pick<Backend, "editPrinter" | "getPrintersForAccount">;
  readonly print: Pick<PrintService, "changePrinter">;
  readonly printerId: PrinterId;
}
type Changed = Promise<Result<unknown, string>>;

/**
 * Runs a call with the printer's record as the backend has it: other terminals change printers too, and what this one has of
 * them may be older.
 */
export const changeNewestPrinter = (
  { accountId, backend, print, printerId }: PrinterChangeEnv,
  call: (printer: Printer, signal: AbortSignal) => Changed,
): Changed =>
  print.changePrinter(printerId, async (_, signal) => {
    const answer = await backend.getPrintersForAccount({ accountId }, signal);
    if (!answer.ok) return answer;
    const newest = answer.value.printersForAccount.find(({ printer }) => printer.id === printerId);
    if (!newest) return { ok: false, error: translateText("views.settings.printing.printerNotFound") };
    return call(newest.printer, signal);
  });

/** The whole record goes back, with what the function has changed. */
export const editPrinter = (env: PrinterChangeEnv, change: (printer: Printer) => Printer): Changed =>
  changeNewestPrinter(env, (printer, signal) => env.backend.editPrinter({ printer: change(printer) }, signal));
