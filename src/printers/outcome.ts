import { errorText } from "../core/errorText.ts";
import { translateText } from "../i18n/texts.ts";

/** What a task of a fiscal device leaves to be seen: nothing, or something that staff read and close. */
export type FiscalTaskResult =
  | { readonly tag: "ResultNone" }
  | { readonly tag: "ResultContent"; readonly content: () => void };

/** Why a task failed, in the user's language. */
export interface FiscalTaskError {
  readonly title: string;
  /** What to do about it. */
  readonly message: string;
  /** The technical detail. */
  readonly error: string;
  /** What staff can choose instead of trying again; the task runs again after it, and goes on from there. */
  readonly otherwise?: { readonly label: string; readonly testId: string; readonly choose: () => void };
}

/** The device, or the action itself, refuses: ends the task. */
export class Refusal extends Error {
  readonly dialog: FiscalTaskError;
  constructor(dialog: FiscalTaskError) {
    super(dialog.error);
    this.dialog = dialog;
  }
}
/** The same of a device that may have obeyed: its answer is lost, or can't be read. */
export class UnclearOutcome extends Refusal {}
/** It will obey once somebody lets it go on, and says nothing then. */
export class OnHold extends UnclearOutcome {}

/** The printer refuses, or is in no state to go on. */
export const deviceFailure = (error: string): FiscalTaskError => ({
  title: translateText("print.errors.deviceError"),
  message: translateText("print.messages.checkQueue"),
  error,
});
/** Nothing has reached the printer. */
export const genericFailure = (text: string): FiscalTaskError => ({
  title: translateText("print.errors.generic"),
  message: text,
  error: text,
});

/** What staff see of whatever has ended a task. What isn't a refusal comes from the connection. */
export const failureOf = (error: unknown): FiscalTaskError =>
  error instanceof Refusal
    ? error.dialog
    : {
        title: translateText("print.errors.connectionError"),
        message: translateText("print.messages.checkPrinterOn"),
        error: errorText(error),
      };
