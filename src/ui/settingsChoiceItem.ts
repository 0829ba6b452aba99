import type { Schema } from "../core/schema.ts";
import { constDyn } from "../fennic/dynamic.ts";
import type { Ref } from "../fennic/ref.ts";
import { translateText } from "../i18n/texts.ts";
import { makeSimpleDialog } from "./dialog.ts";
import { selectDialog } from "./selectDialog.ts";
import { settingsNavigationItem } from "./settingsItems.ts";

export interface SettingsChoiceItem<K> {
  readonly id: string;
  readonly title: string;
  readonly value: Ref<K>;
  readonly keys: Schema<K>;
  readonly options: readonly K[];
  readonly display: (value: K) => string;
  /** How outside test drivers name the dialog. */
  readonly dialogId: string;
}
/** A row that shows which of a few values is set, and opens a dialog with all of them. */
export function settingsChoiceItem<K>(item: SettingsChoiceItem<K>): void {
  const { id, title, value, keys, options, display, dialogId } = item;
  const choose = makeSimpleDialog((closeDialog) =>
    selectDialog({
      keys,
      options: constDyn(options),
      initialValue: value.read(),
      display,
      isValid: () => true,
      selected(chosen) {
        value.write(chosen);
        closeDialog();
      },
      closeDialog,
      title: undefined,
      description() {},
      confirm: translateText("generic.confirm"),
      testId: dialogId,
    }),
  );
  settingsNavigationItem({ id, title, secondary: value.dynamic.map(display), run: choose });
}
