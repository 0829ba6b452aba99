import { text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { combine, constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { translateText } from "../i18n/texts.ts";
import type { Action } from "./action.ts";
import { disabledWhen } from "./attributes.ts";
import { dialogButton, submitButton } from "./buttons.ts";
import { dialogActions, dialogContent, dialogTitle, formDialogSurface } from "./dialog.ts";

interface FormDialog {
  readonly title: string | undefined;
  readonly submit: () => void;
  readonly close: Action;
  /** Further actions, between Cancel and the button that submits. */
  readonly others?: () => void;
  /** Names the button that submits: "TESTID.submit". */
  readonly testId: string;
  /** On that button; "Confirm" unless given. */
  readonly confirm?: string;
  readonly confirmProps?: readonly Prop[];
  readonly canSubmit?: Dynamic<boolean>;
  /** The call that the dialog has started is under way: nothing can be pressed. */
  readonly isRunning?: Dynamic<boolean>;
}

/** What a dialog holds that asks for something and has one next step. */
export function formDialog(options: FormDialog, content: () => void): void {
  const { title, submit, close, testId, confirm = translateText("generic.confirm") } = options;
  const { confirmProps = [], canSubmit = constDyn(true), isRunning = constDyn(false), others } = options;
  formDialogSurface(submit, () => {
    if (title !== undefined) dialogTitle(() => text(title));
    dialogContent(content);
    dialogActions(() => {
      dialogButton(close, [disabledWhen(isRunning)], () => text(translateText("generic.cancel")));
      others?.();
      const isDisabled = disabledWhen(combine(canSubmit, isRunning, (can, runs) => !can || runs));
      const props = [withClass("mdc-dialog__button mdc-button--raised"), isDisabled, ...confirmProps];
      submitButton(testId, props, () => text(confirm));
    });
  });
}
