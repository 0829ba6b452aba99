import { valueDialog } from "./selectDialog.ts";
import type { ValueDialog } from "./selectDialog.ts";
import { settingsNavigationItem } from "./settingsItems.ts";

interface SettingsChoiceItem<K> extends Omit<ValueDialog<K>, "options" | "testId" | "title"> {
  readonly id: string;
  readonly title: string;
  readonly options: readonly K[];
  /** How outside test drivers name the dialog. */
  readonly dialogId: string;
  /** The dialog has none of its own, unless given. */
  readonly dialogTitle?: string;
}
/** A row that shows which of a few values is set, and opens a dialog with all of them. */
export function settingsChoiceItem<K>(item: SettingsChoiceItem<K>): void {
  const { id, title, value, keys, options, display, dialogId, dialogTitle } = item;
  const choose = valueDialog({ value, keys, options: () => options, display, testId: dialogId, title: dialogTitle });
  settingsNavigationItem({ id, title, secondary: value.dynamic.map(display), run: choose });
}
