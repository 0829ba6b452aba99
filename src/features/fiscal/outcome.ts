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
}

/** The device, or the action itself, refuses: ends the task. */
export class Refusal extends Error {
  readonly dialog: FiscalTaskError;
  constructor(dialog: FiscalTaskError) {
    super(dialog.error);
    this.dialog = dialog;
  }
}
