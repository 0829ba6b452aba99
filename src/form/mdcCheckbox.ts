/*
 * Builds Material switches and checkboxes around the native input that `formCheckbox` binds to a
 * field. The markup outside the input is decoration, kept in step by classes that follow the field
 * or by the attached Material component. The dialog list reuses the same checkbox for a multiple
 * choice: it gives each option a boolean `Ref` whose reads and writes go through the one shared
 * list of chosen keys.
 */
import { equal } from "../core/schema.ts";
import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { el, rawHtml, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attachMdcComponent, material } from "../fennic/dom/materialComponent.ts";
import { attr, dynAttrWhen, dynClassWhen, dynProp, withClass } from "../fennic/dom/props.ts";
import { Ref } from "../fennic/ref.ts";
import { checkboxInput } from "./fieldOperations.ts";
import type { CheckboxInput, MultiSelectLike } from "./fieldOperations.ts";
import { dialogOptions, dynOptions } from "./widgetParts.ts";
import { fieldIdAttr, formCheckbox } from "./widgets.ts";

const never = constDyn(false);

interface MdcSwitchOptions {
  readonly field: CheckboxInput;
  readonly disabled?: Dynamic<boolean>;
}
/**
 * Attaches no Material component, so the classes for checked and disabled have to follow the field
 * and `disabled` here.
 */
export function mdcSwitchField({ field, disabled = never }: MdcSwitchOptions): void {
  const own = [
    withClass("mdc-switch"),
    dynClassWhen(field.displayedValue, "mdc-switch--checked"),
    dynClassWhen(disabled, "mdc-switch--disabled"),
    fieldIdAttr(field),
  ];
  const control = [withClass("mdc-switch__native-control"), attr("role", "switch")];
  el("div", own, () => {
    el("div", [withClass("mdc-switch__track")]);
    // The input sits inside the thumb. It gets `disabled` as an attribute of its own, because the
    // class on the outer element changes only the look.
    el("div", [withClass("mdc-switch__thumb-underlay")], () =>
      el("div", [withClass("mdc-switch__thumb")], () =>
        formCheckbox(field, [...control, dynAttrWhen(disabled, "disabled", "disabled")]),
      ),
    );
  });
}

const checkmark =
  '<svg class="mdc-checkbox__checkmark" viewBox="0 0 24 24">' +
  '<path class="mdc-checkbox__checkmark-path" fill="none" d="M1.73,12.91 8.1,19.28 22.79,4.59"/></svg>';

export interface MdcCheckboxOptions extends MdcSwitchOptions {
  readonly indeterminate?: Dynamic<boolean>;
  readonly props?: readonly Prop[];
}
/**
 * Extra `props` go to the outer element, not to the input.
 */
export function mdcCheckbox({ field, disabled = never, indeterminate = never, props = [] }: MdcCheckboxOptions): void {
  const own = [withClass("mdc-checkbox"), attachMdcComponent(material.MDCCheckbox), fieldIdAttr(field)];
  el("div", [...own, ...props], () => {
    // `indeterminate` is set as a property because HTML has no attribute for it. It affects only
    // how the box is shown; the field's value stays true or false.
    formCheckbox(field, [
      withClass("mdc-checkbox__native-control"),
      dynProp("indeterminate", indeterminate),
      dynAttrWhen(disabled, "disabled", "disabled"),
    ]);
    el("div", [withClass("mdc-checkbox__background")], () => {
      rawHtml(checkmark);
      el("div", [withClass("mdc-checkbox__mixedmark")]);
    });
  });
}

/**
 * The label encloses the input, so a click on the text toggles it without an id to link them.
 */
export const mdcCheckboxLabelled = (label: string, field: CheckboxInput): void =>
  el("label", [withClass("mdc-form-field")], () => {
    mdcCheckbox({ field });
    el("span", [], () => text(label));
  });

/** A row with a checkbox for each option, as dialogs show them. */
export function mdcCheckboxListDialog<K>(field: MultiSelectLike<K>): void {
  const { keys, mSelectReadValue, mSelectWriteValue } = field;
  const chosen = (key: K): Ref<boolean> => {
    // Keys are compared by their schema, as an equal key may be another object in the list of
    // chosen ones.
    const isChosen = mSelectReadValue.map((all) => all.some((other) => equal(keys, other, key)));
    return new Ref(isChosen, (f) => {
      // Reads the choice at the time of writing, so ticks made in other rows since this one was
      // built are kept.
      const all = mSelectReadValue.read();
      const first = all.findIndex((other) => equal(keys, other, key));
      // `f` gets whether the key is chosen and returns whether it should be. With "a", "b", "c"
      // chosen, unticking "b" finds index 1 and leaves "a", "c"; ticking it again puts it at the
      // end. Unticking a key that isn't chosen gives index -1, which removes nothing.
      mSelectWriteValue(f(first >= 0) ? [...all, key] : all.filter((_, i) => i !== first));
    });
  };
  el("div", [withClass("mdc-list"), dialogOptions], () =>
    dynOptions(keys, field.mSelectGetOptions, (options) =>
      options.forEach(({ key, label, disabled }) =>
        el("label", [withClass("mdc-list-item")], () => {
          el("span", [withClass("u-flex-grow")], () => text(label));
          // An option's `disabled` is a plain boolean, so it is wrapped in the constant `Dynamic`
          // that the checkbox expects.
          el("div", [withClass("mdc-list-item__meta")], () =>
            mdcCheckbox({ field: checkboxInput(chosen(key)), disabled: constDyn(disabled) }),
          );
        }),
      ),
    ),
  );
}
