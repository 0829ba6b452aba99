import type { Schema } from "../core/schema.ts";
import { el } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { newChoiceRef } from "../fennic/choiceRef.ts";
import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { Ref } from "../fennic/ref.ts";
import { choiceFieldWithLabels } from "../form/fieldOperations.ts";
import { mdcRadioListDialog } from "../form/mdcRadio.ts";
import { makeSimpleDialog } from "./dialog.ts";
import { formDialog } from "./formDialog.ts";

interface SelectDialog<K> {
  readonly keys: Schema<K>;
  readonly options: Dynamic<readonly K[]>;
  readonly initialValue: K;
  readonly display: (value: K) => string;
  /** Every one is, unless given. */
  readonly isValid?: (value: K) => boolean;
  /** Gets the confirmed value, and closes the dialog. */
  readonly selected: (value: K) => void;
  readonly closeDialog: () => void;
  readonly title?: string | undefined;
  /** Stands above the list. */
  readonly description?: () => void;
  /** On the button that selects; "Confirm" unless given. */
  readonly confirm?: string;
  readonly testId: string;
}

/** The body of a dialog that picks one value from a short list. */
export function selectDialog<K>(settings: SelectDialog<K>): void {
  const { keys, options, initialValue, display, isValid = () => true, selected, closeDialog } = settings;
  const { title, description, testId, ...labels } = settings;
  const choice = newChoiceRef(keys, options, initialValue);
  const chosen = choice.currentChoice;
  const dialog = {
    ...labels,
    title,
    submit: () => selected(chosen.read()),
    close: closeDialog,
    testId: "SelectDialog",
    canSubmit: chosen.dynamic.map(isValid),
  };
  el("div", [withClass("mdc-dialog mdc-dialog--open")], () =>
    formDialog(dialog, () => {
      description?.();
      const field = choiceFieldWithLabels(choice, display, keys);
      mdcRadioListDialog({ field, groupName: "select-dialog-group", testId });
    }),
  );
}

export interface ValueDialog<K> extends Pick<SelectDialog<K>, "keys" | "display" | "testId" | "title"> {
  readonly value: Ref<K>;
  /** As they are when the dialog opens. */
  readonly options: () => readonly K[];
}
/** Made with the screen; the returned function lets people choose what the ref holds. */
export const valueDialog = <K>({ value, options, ...dialog }: ValueDialog<K>): (() => void) =>
  makeSimpleDialog((closeDialog) =>
    selectDialog({
      ...dialog,
      options: constDyn(options()),
      initialValue: value.read(),
      selected(chosen) {
        value.write(chosen);
        closeDialog();
      },
      closeDialog,
    }),
  );
