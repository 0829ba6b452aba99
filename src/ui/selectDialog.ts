import type { Schema } from "../core/schema.ts";
import { el, text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { newChoiceRef } from "../fennic/choiceRef.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { choiceFieldWithLabels } from "../form/fieldOperations.ts";
import { mdcRadioList } from "../form/mdcRadio.ts";
import { translateText } from "../i18n/texts.ts";
import { disabledWhen } from "./attributes.ts";
import { mdcTextButton, submitButton } from "./buttons.ts";
import { dialogActions, dialogContent, dialogTitle, formDialogSurface } from "./dialog.ts";

export interface SelectDialog<K> {
  readonly keys: Schema<K>;
  readonly options: Dynamic<readonly K[]>;
  readonly initialValue: K;
  readonly display: (value: K) => string;
  readonly isValid: (value: K) => boolean;
  /** Gets the confirmed value, and closes the dialog. */
  readonly selected: (value: K) => void;
  readonly closeDialog: () => void;
  readonly title: string | undefined;
  /** Stands above the list. */
  readonly description: () => void;
  readonly confirm: string;
  readonly testId: string;
}

/** The body of a dialog that picks one value from a short list. */
export function selectDialog<K>(settings: SelectDialog<K>): void {
  const { keys, options, initialValue, display, isValid, selected, closeDialog } = settings;
  const { title, description, confirm, testId } = settings;
  const choice = newChoiceRef(keys, options, initialValue);
  const chosen = choice.currentChoice;
  const button = withClass("mdc-dialog__button");
  el("div", [withClass("mdc-dialog mdc-dialog--open")], () =>
    formDialogSurface(
      () => selected(chosen.read()),
      () => {
        if (title !== undefined) dialogTitle(() => text(title));
        dialogContent(() => {
          description();
          mdcRadioList({
            field: choiceFieldWithLabels(choice, display, keys),
            groupName: "select-dialog-group",
            testId,
            props: [withClass("dialog-options list-auto-height list-auto-height--slim")],
          });
        });
        dialogActions(() => {
          mdcTextButton(closeDialog, [button], () => text(translateText("generic.cancel")));
          const isInvalid = chosen.dynamic.map((value) => !isValid(value));
          submitButton("SelectDialog", [button, disabledWhen(isInvalid)], () => text(confirm));
        });
      },
    ),
  );
}
