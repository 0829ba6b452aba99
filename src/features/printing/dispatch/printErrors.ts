import { errorText } from "../../../core/errorText.ts";
import { delay, hostTimer } from "../../../core/timer.ts";
import { captureUserReportedErrorMessage } from "../../../device/crashReports.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { Parts } from "../../../stores/owedWork.ts";
import { simpleMessage } from "../../../ui/messageBox.ts";
import type { Message } from "../../../ui/messageBox.ts";

export type OpenMessageBox = (message: Message) => void;

/** A failure that a box has already shown to staff. */
export class ShownError extends Error {}

function show(open: OpenMessageBox, title: string, message: string): ShownError {
  open(simpleMessage({ title, message }));
  return new ShownError(message);
}

/** A print that has gone on for so long that nobody waits any more. It may still come out: `end` tells. */
export class UnansweredPrint extends Error {
  readonly end: Promise<void>;
  constructor(end: Promise<void>) {
    super("The printer doesn't answer");
    this.end = end;
  }
}

// Each shows its box and gives what is to be thrown.

export const printerError = (open: OpenMessageBox, message: string): ShownError =>
  show(open, translateText("print.errors.generic"), message);

export const reportPrintConfigurationError = (open: OpenMessageBox, message: string): ShownError =>
  show(open, "Configuration error", message);

export function reportPrintInternalError(open: OpenMessageBox, message: string): ShownError {
  captureUserReportedErrorMessage(message, undefined, {});
  return show(open, "Internal error", message);
}

/** Shows at the lower edge of the window what has failed, and the titles of the printouts that didn't come out. */
export type ShowFailure = (text: string, titles: readonly string[]) => void;

export const showPrintingFailed = (show: ShowFailure, error: unknown, ...titles: readonly string[]): void =>
  show(translateWith("print.errors.printingFailed", { details: errorText(error) }), titles);

/** For what is printed by itself: nobody may be there, and one box keeps all that has failed until it is read. */
export const showUntilRead =
  (open: OpenMessageBox): ShowFailure =>
  (text, titles) =>
    open({ ...simpleMessage({ title: undefined, message: `${text} (${titles.join(", ")})` }), joins: true });

/** Till then an owed printout that has failed stays owed, since a restart would hide the message. Nothing else waits. */
export async function timeToRead(owed: Parts | undefined, signal: AbortSignal): Promise<void> {
  if (owed) await delay(hostTimer, 5000, signal);
}
