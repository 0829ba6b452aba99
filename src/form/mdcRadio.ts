import { el, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attachMdcComponent, material, withMdcComponent } from "../fennic/dom/materialComponent.ts";
import { attr, attrWhen, dynAttr, withClass, withClassWhen } from "../fennic/dom/props.ts";
import { toOptionId } from "../fennic/dom/select.ts";
import type { SelectOption } from "../fennic/dom/select.ts";
import { dynChanges } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import type { SelectLike } from "./fieldOperations.ts";
import { formCaption, formGroup, formGroupField } from "./formLayout.ts";
import { dynOptions, errorLine } from "./widgetParts.ts";
import { fieldIdAttr, formRadioInput, isSelected } from "./widgets.ts";

export interface MdcRadioOptions<K> {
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
export type Wrapper = (content: () => void) => void;
const bare: Wrapper = (content) => content();

export interface RadioLabelledOptions<K> {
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

export interface RadioGroupOptions<K> {
  readonly field: SelectLike<K>;
  readonly wrapper?: Wrapper;
  readonly label?: string;
  readonly groupModifiers?: readonly Prop[];
}
export function mdcRadioGroupField<K>(options: RadioGroupOptions<K>): void {
  const { field, wrapper = formGroupField, label = "", groupModifiers = [] } = options;
  formGroup([...groupModifiers, fieldIdAttr(field), attr("data-field-type", "radioGroup")], () => {
    if (label !== "") formCaption(() => text(label));
    errorLine(field, "form__error-message");
    mdcRadioGroupOptions({ field, groupName: field.fieldId, wrapper });
  });
}

/** What the list and its items call themselves; every item is a radio, whatever the role. */
export type ListRole = "RadioRole" | "CheckboxRole";
const roles = {
  RadioRole: { list: "radiogroup", item: "radio" },
  CheckboxRole: { list: "group", item: "checkbox" },
} as const;

export interface RadioListOptions<K> {
  readonly field: SelectLike<K>;
  readonly groupName: string;
  readonly testId: string;
  readonly listRole: ListRole;
  readonly props?: readonly Prop[];
  readonly itemProps?: readonly Prop[];
  readonly renderLabel?: (key: K, label: string) => void;
}
export function mdcRadioList<K>(options: RadioListOptions<K>): void {
  const { field, groupName, testId, listRole, props = [], itemProps = [] } = options;
  const { renderLabel = (_, label) => text(label) } = options;
  const { keys, selectGetOptions } = field;
  let itemRole: string = roles.RadioRole.item; // until the kit has its list: it looks for a box in each item called one

  function items(all: readonly SelectOption<K>[]): void {
    const selected = all.findIndex(({ key }) => isSelected(field, key).read());
    all.forEach((option, i) => {
      const id = `${groupName}-${i}`;
      const own = [
        withClass("mdc-list-item"),
        attr("role", itemRole),
        dynAttr("aria-checked", isSelected(field, option.key).map(String)),
        ...itemProps,
        attr("data-option-id", toOptionId(keys, option.key)),
        attrWhen(i === Math.max(selected, 0), "tabindex", "0"),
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
    });
  }

  // The kit looks at the first item to learn what kind of list it has.
  const component = withMdcComponent(material.MDCList, (list) => {
    itemRole = roles[listRole].item;
    for (const item of list.listElements) item.setAttribute("role", itemRole);
    subscribeEvent(() => list.layout(), dynChanges(selectGetOptions));
  });
  const own = [withClass("mdc-list list"), component, attr("role", roles[listRole].list), fieldIdAttr(field)];
  el("ul", [...own, attr("data-field-type", "radioGroup"), ...props], () => dynOptions(keys, selectGetOptions, items));
}
