/*
 * Describes the choices of a select, alone or in groups, and draws them as the page's control. In
 * the control a choice is known by its position, such as "2" or "1/0", and not by its key. A ref
 * translates between that position and the selected key, looking it up in the current entries each
 * time. When the entries change, the options are built anew in a slot and the control is then set
 * to the position that the key has now.
 */
import { equal } from "../../core/schema.ts";
import type { Schema } from "../../core/schema.ts";
import { naturalCompare } from "../../core/naturalSort.ts";
import { combine, forEachDyn } from "../dynamic.ts";
import type { Dynamic } from "../dynamic.ts";
import { Ref } from "../ref.ts";
import { el, getParentNode, text } from "./builder.ts";
import type { Prop } from "./builder.ts";
import { bindValueOnChange } from "./inputs.ts";
import { attr, attrWhen } from "./props.ts";
import { newSlot } from "./slot.ts";

export interface SelectOption<K> {
  readonly key: K;
  readonly label: string;
  readonly disabled: boolean;
}
interface SelectGroup<K> {
  readonly label: string;
  readonly disabled: boolean;
  readonly options: readonly SelectOption<K>[];
}
/** One choice, or a titled group of them; a disabled group disables its choices. */
export type SelectEntry<K> =
  | ({ readonly tag: "Option" } & SelectOption<K>)
  | ({ readonly tag: "OptionGroup" } & SelectGroup<K>);

const sameOption = <K>(sameKey: (a: K, b: K) => boolean, a: SelectOption<K>, b: SelectOption<K>): boolean =>
  a.disabled === b.disabled && a.label === b.label && sameKey(a.key, b.key);
/**
 * Entries of different kinds are never equal, and the choices of a group must match in order as
 * well.
 */
export function eqSelectEntry<K>(sameKey: (a: K, b: K) => boolean, a: SelectEntry<K>, b: SelectEntry<K>): boolean {
  if (a.tag === "Option") return b.tag === "Option" && sameOption(sameKey, a, b);
  // The lengths are compared before the choices: otherwise a group would equal a longer one that
  // starts with the same choices, and the index into b could run past its end.
  return (
    b.tag === "OptionGroup" &&
    a.disabled === b.disabled &&
    a.label === b.label &&
    a.options.length === b.options.length &&
    a.options.every((option, i) => sameOption(sameKey, option, b.options[i]!))
  );
}

/**
 * Only keys change. Labels, order and disabled flags stay, so each choice keeps its position.
 */
export function mapSelectEntry<A, B>(f: (key: A) => B, entry: SelectEntry<A>): SelectEntry<B> {
  if (entry.tag === "Option") return { ...entry, key: f(entry.key) };
  return { ...entry, options: entry.options.map((option) => ({ ...option, key: f(option.key) })) };
}

export const selectEntryLabel = (entry: SelectEntry<unknown>): string => entry.label;

/** All choices in their order, those of a disabled group disabled. */
export const selectEntryOptions = <K>(entries: readonly SelectEntry<K>[]): readonly SelectOption<K>[] =>
  entries.flatMap((entry) => {
    if (entry.tag === "Option") return [{ key: entry.key, label: entry.label, disabled: entry.disabled }];
    // An enabled group leaves its choices as they are, so one that is disabled by itself stays
    // disabled.
    return entry.options.map((option) => (entry.disabled ? { ...option, disabled: true } : option));
  });

export const findSelectOption = <K>(
  matches: (option: SelectOption<K>) => boolean,
  entries: readonly SelectEntry<K>[],
): SelectOption<K> | undefined => selectEntryOptions(entries).find(matches);

/** Entries, and the choices of each group, in the natural order of their labels. */
export function sortSelectEntries<K>(entries: readonly SelectEntry<K>[]): readonly SelectEntry<K>[] {
  // Sorts a copy, as sort works in place and the caller's list must not change. Groups take their
  // place among the single choices by their own label.
  const sorted = <T extends { readonly label: string }>(items: readonly T[]): readonly T[] =>
    [...items].sort((a, b) => naturalCompare(a.label, b.label));
  return sorted(entries).map((entry) =>
    entry.tag === "Option" ? entry : { ...entry, options: sorted(entry.options) },
  );
}

/** A choice's key as text, also for outside test drivers: a text is itself, an absent key nothing. */
export function toOptionId<K>(keys: Schema<K>, key: K): string {
  if (key === undefined) return "";
  if (typeof key === "string") return key;
  // Takes off the outermost wrapper only: "(Just 5)" becomes "5" and "(Just (Just 5))" becomes
  // "(Just 5)". Other texts stay whole, and the s flag lets the key contain line breaks.
  return keys.show(key).replace(/^\(Just (.*)\)$/s, "$1");
}

/** A choice's key; absent for the entry that stands for no choice. */
export type SelectedKey<K> = { readonly key: K } | undefined;

interface SelectElementOptions<K> {
  readonly keys: Schema<K>;
  readonly props: readonly Prop[];
  readonly entries: Dynamic<readonly SelectEntry<SelectedKey<K>>[]>;
  readonly selection: Ref<SelectedKey<K>>;
}

/** The page's select. Its selection shows again after a change of the entries, as long as one of them still has the key. */
export function selectElement<K>({ keys, props, entries, selection }: SelectElementOptions<K>): void {
  // If either side is absent, they match only when both are. Present keys are compared through the
  // schema, since the objects that hold them may differ for the same key.
  const same = (a: SelectedKey<K>, b: SelectedKey<K>): boolean =>
    a === undefined || b === undefined ? a === b : equal(keys, a.key, b.key);
  // If two choices have the same key, the first one is shown.
  const textOf = (selected: SelectedKey<K>, now: readonly SelectEntry<SelectedKey<K>>[]): string =>
    optionTexts(now).find(([, key]) => same(key, selected))?.[0] ?? "";
  // A position that isn't in the entries gives undefined, the same as the entry for no choice.
  const keyOf = (value: string, now: readonly SelectEntry<SelectedKey<K>>[]): SelectedKey<K> =>
    optionTexts(now).find(([own]) => own === value)?.[1];

  // With the entries A and B and the selection B, the text is "1". If the entries become B and A,
  // the text turns to "0" while the selection stays untouched.
  const value = new Ref(combine(selection.dynamic, entries, textOf), (change) => {
    // The old text and the new one are both resolved against this one reading of the entries, so a
    // position can't be looked up in a different list.
    const now = entries.read();
    selection.modify((selected) => keyOf(change(textOf(selected, now)), now));
  });
  // The value attribute carries the position, for the control itself; the key goes into
  // data-option-id, where it can be read from outside.
  const option = (option: SelectOption<SelectedKey<K>>, place: string): void =>
    el(
      "option",
      [
        attrWhen(option.disabled, "disabled", "disabled"),
        attr("value", place),
        attr("data-option-id", option.key ? toOptionId(keys, option.key.key) : ""),
      ],
      () => text(option.label),
    );
  const options = (now: readonly SelectEntry<SelectedKey<K>>[]): void =>
    now.forEach((entry, i) => {
      if (entry.tag === "Option") return option(entry, `${i}`);
      // The disabled flag goes on the group alone, as the browser then disables everything inside
      // it; the choices keep their own flags.
      const own = [attr("label", entry.label), attrWhen(entry.disabled, "disabled", "disabled")];
      el("optgroup", own, () => entry.options.forEach((choice, j) => option(choice, `${i}/${j}`)));
    });

  el("select", [...props, bindValueOnChange(value)], () => {
    // Inside this callback the parent node is the select that is being built, which is what the
    // cast relies on.
    const select = getParentNode() as HTMLSelectElement;
    const slot = newSlot();
    forEachDyn((now) => {
      slot.replace(() => options(now));
      // Has to follow the replacement: fresh options lose the earlier choice, and a select can
      // only take a value that one of its options has.
      select.value = value.read();
    }, entries);
  });
}

/** Each choice's text in the control, which tells its position, with its key. */
const optionTexts = <K>(entries: readonly SelectEntry<K>[]): readonly (readonly [string, K])[] =>
  entries.flatMap((entry, i): (readonly [string, K])[] =>
    entry.tag === "Option" ? [[`${i}`, entry.key]] : entry.options.map((choice, j) => [`${i}/${j}`, choice.key]),
  );
