import { sameItems } from "../core/arrays.ts";
import { equal } from "../core/schema.ts";
import type { Schema } from "../core/schema.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { el, text } from "../fennic/dom/builder.ts";
import { dynWidgetWithUniq } from "../fennic/dom/dynWidget.ts";
import { withClass } from "../fennic/dom/props.ts";
import { selectEntryOptions } from "../fennic/dom/select.ts";
import type { SelectEntry, SelectOption } from "../fennic/dom/select.ts";
import { afterPress } from "./afterPress.ts";
import type { Field } from "./fieldOperations.ts";

/** A field's messages below each other, in the classes of the control that they belong to; nothing while there are none. */
export const errorLine = ({ displayedErrors }: Field, lineClass: string, messageClass = ""): void =>
  dynWidgetWithUniq(sameItems, afterPress(displayedErrors), (messages) => {
    if (messages.length === 0) return;
    el("div", [withClass(lineClass)], () =>
      messages.forEach((message) => el("div", [withClass(messageClass)], () => text(message))),
    );
  });

/** A list of options in a dialog: its rows use the full width. */
export const dialogOptions = withClass("dialog-options list-auto-height list-auto-height--slim");

/** What is shown of a field's options, groups opened; built anew only when they really change. */
export function dynOptions<K>(
  keys: Schema<K>,
  entries: Dynamic<readonly SelectEntry<K>[]>,
  render: (options: readonly SelectOption<K>[]) => void,
): void {
  const same = (a: SelectOption<K>, b: SelectOption<K> | undefined): boolean =>
    b !== undefined && a.label === b.label && a.disabled === b.disabled && equal(keys, a.key, b.key);
  dynWidgetWithUniq(
    (a, b) => a.length === b.length && a.every((option, i) => same(option, b[i])),
    entries.map((current) => selectEntryOptions(current)),
    render,
  );
}
