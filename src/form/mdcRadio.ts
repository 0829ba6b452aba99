import { el, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attachMdcComponent, material } from "../fennic/dom/materialComponent.ts";
import { attr, attrWhen, dynAttrWhen, onDomClick, withClass, withClassWhen } from "../fennic/dom/props.ts";
import { toOptionId } from "../fennic/dom/select.ts";
import type { SelectOption } from "../fennic/dom/select.ts";
import type { SelectLike } from "./fieldOperations.ts";
import { formCaption, formGroup, formGroupField } from "./formLayout.ts";
import { dialogOptions, dynOptions, errorLine } from "./widgetParts.ts";
import { fieldIdAttr, formRadioInput, isSelected } from "./widgets.ts";

interface MdcRadioOptions<K> {
  readonly field: SelectLike<K>;
  readonly groupName: string;
  readonly option: SelectOption<K>;
  readonly props?: readonly Prop[];
  readonly inputProps?: readonly Prop[];
}
export function mdcRadio<K>({ field, groupName, option, props = [], inputProps = [] }: MdcRadioOptions<K>): void {
  const control = [withClass("mdc-radio__native-control"), attr("id", `${groupName}-${option.label}`)];
  el("div", [withClass("mdc-radio"), ...props], () => {
    formRadioInput({ field, groupName, option, props: [...control, ...inputProps] });
    el("div", [withClass("mdc-radio__background")], () => {
      el("div", [withClass("mdc-radio__outer-circle")]);
      el("div", [withClass("mdc-radio__inner-circle")]);
    });
    el("div", [withClass("mdc-radio__ripple")]);
  });
}

/** Puts each radio with its label into an element of the caller's. */
type Wrapper = (content: () => void) => void;
const bare: Wrapper = (content) => content();

interface RadioLabelledOptions<K> {
  readonly field: SelectLike<K>;
  readonly groupName: string;
  readonly option: SelectOption<K>;
  readonly wrapper?: Wrapper;
}
export function mdcRadioLabelled<K>({ field, groupName, option, wrapper = bare }: RadioLabelledOptions<K>): void {
  const { key, label, disabled } = option;
  const own = [withClass("mdc-form-field"), attachMdcComponent(material.MDCRadio)];
  wrapper(() =>
    el("label", [...own, withClassWhen(disabled, "mdc-switch--disabled")], () => {
      mdcRadio({
        field,
        groupName,
        option,
        props: [withClassWhen(disabled, "mdc-radio--disabled"), attr("data-option-id", toOptionId(field.keys, key))],
        inputProps: [attrWhen(disabled, "disabled", "true")],
      });
      text(label);
    }),
  );
}

export const mdcRadioGroupOptions = <K>(options: Omit<RadioLabelledOptions<K>, "option">): void =>
  dynOptions(options.field.keys, options.field.selectGetOptions, (all) =>
    all.forEach((option) => mdcRadioLabelled({ ...options, option })),
  );

interface RadioGroupOptions<K> {
  readonly field: SelectLike<K>;
  /** The field's id, unless given. */
  readonly groupName?: string;
  readonly wrapper?: Wrapper;
  readonly label?: string;
  readonly groupModifiers?: readonly Prop[];
}
export function mdcRadioGroupField<K>(options: RadioGroupOptions<K>): void {
  const { field, groupName = field.fieldId, wrapper = formGroupField, label = "", groupModifiers = [] } = options;
  const group = label === "" ? [] : [attr("role", "radiogroup"), attr("aria-label", label)];
  formGroup([...groupModifiers, fieldIdAttr(field), attr("data-field-type", "radioGroup"), ...group], () => {
    if (label !== "") formCaption([attr("aria-hidden", "true")], () => text(label)); // it is the group's name
    errorLine(field, "form__error-message");
    mdcRadioGroupOptions({ field, groupName, wrapper });
  });
}

interface RadioListOptions<K> {
  readonly field: SelectLike<K>;
  readonly groupName: string;
  readonly testId: string;
  readonly props?: readonly Prop[];
  readonly itemProps?: readonly Prop[];
  readonly renderLabel?: (key: K, label: string) => void;
}

/** What is touched beside the radio and its label counts for them, too. */
const chooseInRow = onDomClick(({ target, currentTarget }) => {
  if (!(target as Element).closest("input, label")) (currentTarget as Element).querySelector("input")!.click();
});

/** A row for each option. The radios themselves are what the keyboard and screen readers use. */
export function mdcRadioList<K>(options: RadioListOptions<K>): void {
  const { field, groupName, testId, props = [], itemProps = [], renderLabel = (_, label) => text(label) } = options;
  const { keys, selectGetOptions } = field;
  const item = (option: SelectOption<K>, i: number): void => {
    const id = `${groupName}-${i}`;
    const own = [
      withClass("mdc-list-item"),
      attr("role", "presentation"),
      dynAttrWhen(isSelected(field, option.key), "data-option-selected", ""),
      chooseInRow,
      ...itemProps,
      attr("data-option-id", toOptionId(keys, option.key)),
    ];
    el("li", own, () => {
      el("div", [withClass("mdc-list-item__graphic")], () =>
        mdcRadio({
          field,
          groupName,
          option,
          props: [attr("data-field-id", `${testId}.${id}`)],
          inputProps: [attr("id", id)],
        }),
      );
      el("label", [withClass("mdc-list-item__text"), attr("for", id)], () => renderLabel(option.key, option.label));
    });
  };
  const own = [withClass("mdc-list list"), attr("role", "radiogroup"), fieldIdAttr(field)];
  el("ul", [...own, attr("data-field-type", "radioGroup"), ...props], () =>
    dynOptions(keys, selectGetOptions, (all) => all.forEach(item)),
  );
}

/** The same as dialogs show it. */
export const mdcRadioListDialog = <K>({ props = [], ...options }: RadioListOptions<K>): void =>
  mdcRadioList({ ...options, props: [dialogOptions, ...props] });
