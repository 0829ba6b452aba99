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

export interface FormRadioOptions<K> {
  readonly field: SelectLike<K>;
  readonly groupName: string;
  readonly option: SelectOption<K>;
  readonly props?: readonly Prop[];
}
export function formRadioInput<K>({ field, groupName, option, props = [] }: FormRadioOptions<K>): void {
  const isChosen = isSelected(field, option.key);
  /** A radio tells only that it was chosen. The kit's list repeats that of the present choice when it is built. */
  const onChange = (): void => {
    if (!isChosen.read()) field.selectWriteValue(option.key);
  };
  const own = [
    attrs({ type: "radio", name: groupName }),
    dynProp("checked", isChosen),
    onDomEvent("change", onChange),
    onDomEvent("blur", () => field.selectTouch()),
  ];
  el("input", [...own, ...props]);
}
export const isSelected = <K>({ keys, selectReadValue }: SelectLike<K>, key: K): Dynamic<boolean> =>
  selectReadValue.map((selected) => selected !== undefined && equal(keys, selected.key, key));

export type BindText = (text: Ref<string>) => Prop;
export interface FormTextOptions {
  readonly field: TextInput;
  readonly tag: "input" | "textarea";
  readonly bind: BindText;
  readonly props?: readonly Prop[];
}
export function formTextWidget({ field, tag, bind, props = [] }: FormTextOptions): void {
  const own = [
    bind(controlRef(field.displayedValue, (entered) => field.onChange(entered))),
    dynAttr("placeholder", field.placeholder),
    onDomEvent("blur", () => field.onTouch()),
  ];
  el(tag, [...own, ...props]);
}
/** Takes the text when the user has finished. */
export const formInputOnChange = (field: TextInput, props?: readonly Prop[]): void =>
  formTextWidget({ field, tag: "input", bind: bindValueOnChange, props: props ?? [] });
/** Takes the text at every keystroke. */
export const formInputOnInput = (field: TextInput, props?: readonly Prop[]): void =>
  formTextWidget({ field, tag: "input", bind: bindValueOnInput, props: props ?? [] });
export const formTextArea = (field: TextInput, props?: readonly Prop[]): void =>
  formTextWidget({ field, tag: "textarea", bind: bindValueOnChange, props: props ?? [] });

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
  const own = [attr("type", "date"), showDate(shown), onDomEvent("blur", touchRefLike)];
  const listen = onDomEvent("change", ({ target }) => onChange((target as HTMLInputElement).value));
  el("input", [...own, listen, ...props]);
}

/** Half a date reads as the empty text; to write that would also wipe the half that is there. */
const showDate =
  (shown: Dynamic<string>): Prop =>
  (element) =>
    forEachDyn((now) => {
      const input = element as HTMLInputElement;
      if (input.value !== now) input.value = now;
    }, shown);

export const formCheckbox = ({ displayedValue, onChange }: CheckboxInput, props: readonly Prop[] = []): void =>
  el("input", [attr("type", "checkbox"), bindCheckedRef(controlRef(displayedValue, onChange)), ...props]);

/** Tells outside test drivers which case a variant has; whoever uses it is built anew when that changes. */
export function variantTagMarker<C extends Cases>(variant: VariantForm<C>): void {
  const tag = variantTag(variant).read();
  if (tag === undefined) return;
  const marks = { style: "display: none;", "data-field-type": "info", "data-field-value": tag };
  el("div", [attrs(marks), fieldIdAttr(variant.tag)]);
}
