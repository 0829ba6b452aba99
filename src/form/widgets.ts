import { Day } from "../core/day.ts";
import { decode, equal } from "../core/schema.ts";
import { forEachDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { el } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { bindCheckedRef, bindValueOnChange, bindValueOnInput } from "../fennic/dom/inputs.ts";
import { attr, attrs, dynAttr, dynProp, onDomEvent } from "../fennic/dom/props.ts";
import { selectElement } from "../fennic/dom/select.ts";
import type { SelectOption } from "../fennic/dom/select.ts";
import { Ref } from "../fennic/ref.ts";
import { translateText } from "../i18n/texts.ts";
import { requiredError } from "./field.ts";
import { getFieldId, selectInput } from "./fieldOperations.ts";
import type { CheckboxInput, RefLike, SelectLike, TextInput } from "./fieldOperations.ts";
import { variantTag } from "./variantForm.ts";
import type { Cases, VariantForm } from "./variantForm.ts";
import { formErrorOf } from "./value.ts";

/** A control's side of a field: each edit becomes one call. */
const controlRef = <T>(shown: Dynamic<T>, onChange: (value: T) => void): Ref<T> =>
  new Ref(shown, (f) => onChange(f(shown.read())));

export const fieldIdAttr = (field: Parameters<typeof getFieldId>[0]): Prop => attr("data-field-id", getFieldId(field));

export function formSelect<K>(field: SelectLike<K>, props: readonly Prop[] = []): void {
  const { onChange, displayedValue, displayedOptions, onTouch } = selectInput(field);
  selectElement({
    keys: field.keys,
    props: [onDomEvent("blur", onTouch), ...props],
    entries: displayedOptions,
    selection: controlRef(displayedValue, onChange),
  });
}

interface FormRadioOptions<K> {
  readonly field: SelectLike<K>;
  readonly groupName: string;
  readonly option: SelectOption<K>;
  readonly props?: readonly Prop[];
}
export function formRadioInput<K>({ field, groupName, option, props = [] }: FormRadioOptions<K>): void {
  const own = [
    attrs({ type: "radio", name: groupName }),
    dynProp("checked", isSelected(field, option.key)),
    onDomEvent("change", () => field.selectWriteValue(option.key)), // a radio tells only that it was chosen
    onDomEvent("blur", () => field.selectTouch()),
  ];
  el("input", [...own, ...props]);
}
export const isSelected = <K>({ keys, selectReadValue }: SelectLike<K>, key: K): Dynamic<boolean> =>
  selectReadValue.map((selected) => selected !== undefined && equal(keys, selected.key, key));

export function formTextWidget(tag: "input" | "textarea", field: TextInput, props: readonly Prop[]): void {
  const { displayedValue, isLive = false, onChange, onTouch, placeholder } = field;
  const bind = isLive ? bindValueOnInput : bindValueOnChange;
  const own = [
    bind(controlRef(displayedValue, (entered) => onChange(entered))),
    dynAttr("placeholder", placeholder),
    onDomEvent("blur", () => onTouch()),
    ...(isLive ? [onDomEvent("change", () => onTouch())] : []), // the Enter key finishes a text, too
  ];
  el(tag, [...own, ...props]);
}
export const formInput = (field: TextInput, props: readonly Prop[] = []): void => formTextWidget("input", field, props);
export const formTextArea = (field: TextInput, props: readonly Prop[] = []): void =>
  formTextWidget("textarea", field, props);

/** How a date input's day becomes a field's value. */
export interface DateFieldValue<T> {
  fromMaybeDate(day: Day | undefined): { readonly value: T } | undefined;
  toMaybeDate(value: T): Day | undefined;
}
export const dateFieldValueDay: DateFieldValue<Day> = {
  fromMaybeDate: (value) => value && { value },
  toMaybeDate: (day) => day,
};
export const dateFieldValueWrappedDay = <T>(wrap: (day: Day) => T, unwrap: (value: T) => Day): DateFieldValue<T> => ({
  fromMaybeDate: (day) => day && { value: wrap(day) },
  toMaybeDate: unwrap,
});

export function formDateInput<T>(field: RefLike<T>, dates: DateFieldValue<T>, props: readonly Prop[] = []): void {
  const { readRefLike, writeRefLike, touchRefLike } = field;
  function onChange(entered: string): void {
    const parsed = decode(Day, entered);
    const read = parsed.ok
      ? dates.fromMaybeDate(parsed.value)
      : entered === ""
        ? dates.fromMaybeDate(undefined)
        : undefined;
    if (read) return writeRefLike({ tag: "Valid", value: read.value, editValue: entered });
    const error = entered === "" ? requiredError() : formErrorOf(translateText("_common.form.errors.invalid"));
    writeRefLike({ tag: "Invalid", error, lastValid: undefined, editValue: entered });
  }
  const shown = readRefLike.map((held) => (held && dates.toMaybeDate(held.value)) ?? "");
  el("input", [attr("type", "date"), dateEntry(shown, onChange), onDomEvent("blur", touchRefLike), ...props]);
}

const editingKeys: readonly string[] = ["ArrowUp", "ArrowDown", "Backspace", "Delete"];
/** The space bar and Alt with an arrow open the calendar. */
const isTypingKey = ({ key, altKey }: KeyboardEvent): boolean =>
  !altKey && (key.length === 1 ? key !== " " : editingKeys.includes(key));

/**
 * Shows a day and takes the next one when it is complete. A day from the calendar is so at once, a typed one on Enter or when
 * the field is left: each digit on the way makes some date, too.
 */
const dateEntry =
  (shown: Dynamic<string>, take: (entered: string) => void): Prop =>
  (element) => {
    const input = element as HTMLInputElement;
    let isTyping = false;
    let isTaken = true;
    // Half a date reads as the empty text; to write that would also wipe the half that is there.
    const show = (now: string): void => {
      if (!isTyping && isTaken && input.value !== now) input.value = now;
    };
    const takeNow = (): void => {
      isTaken = true;
      take(input.value);
    };
    const finish = (): void => {
      isTyping = false;
      if (isTaken) show(shown.read());
      else takeNow();
    };
    const listen = [
      onDomEvent("keydown", (event) => {
        if (event.key === "Enter") finish();
        else if (event.key !== "Tab") isTyping = isTypingKey(event);
      }),
      onDomEvent("pointerdown", () => void (isTyping = false)), // opens the calendar
      onDomEvent("change", () => {
        if (isTyping) isTaken = false;
        else takeNow();
      }),
      onDomEvent("blur", finish),
    ];
    for (const prop of listen) prop(element);
    forEachDyn(show, shown);
  };

export const formCheckbox = ({ displayedValue, onChange }: CheckboxInput, props: readonly Prop[] = []): void =>
  el("input", [attr("type", "checkbox"), bindCheckedRef(controlRef(displayedValue, onChange)), ...props]);

/** Tells outside test drivers which case a variant has; whoever uses it is built anew when that changes. */
export function variantTagMarker<C extends Cases>(variant: VariantForm<C>): void {
  const tag = variantTag(variant).read();
  if (tag === undefined) return;
  const marks = { style: "display: none;", "data-field-type": "info", "data-field-value": tag };
  el("div", [attrs(marks), fieldIdAttr(variant.tag)]);
}
