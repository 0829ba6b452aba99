import { onCleanup } from "../core/environment.ts";
import type { Day } from "../core/day.ts";
import { hostTimer } from "../core/timer.ts";
import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { el, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { scheduleTimeout } from "../fennic/dom/later.ts";
import { bindMdcValid, layoutMdcComponent, material, withMdcComponent } from "../fennic/dom/materialComponent.ts";
import { attr, attrWhen, dynClassUnless, withClass, withClassWhen } from "../fennic/dom/props.ts";
import type { RefLike, SelectLike } from "./fieldOperations.ts";
import { errorLine } from "./widgetParts.ts";
import { dateFieldValueDay, fieldIdAttr, formDateInput, formSelect } from "./widgets.ts";
import type { DateFieldValue } from "./widgets.ts";

interface FrameOptions {
  readonly props?: readonly Prop[];
  readonly valid?: Dynamic<boolean>;
  readonly outlined?: boolean;
}
interface MdcSelectOptions<K> extends FrameOptions {
  readonly field: SelectLike<K>;
  readonly label: string;
}

export function mdcSelect<K>(options: MdcSelectOptions<K>): void {
  const { field, label, props = [], valid = constDyn(true), outlined = false } = options;
  const component = withMdcComponent(material.MDCSelect, (select) => {
    bindMdcValid(select, valid);
    // The outline can be measured only once the select is in the page.
    const layout = scheduleTimeout(0, () => layoutMdcComponent(select));
    onCleanup(() => hostTimer.cancelTimeout(layout));
  });
  el("div", [withClass("mdc-select"), outlinedClass(outlined), component, fieldIdAttr(field)], () => {
    el("i", [withClass("mdc-select__dropdown-icon")]);
    formSelect(field, [withClass("mdc-select__native-control"), attr("aria-label", label), ...props]);
    labelPart(label, outlined);
  });
}

/** A select with its field's messages; `valid` stays the caller's. */
export function mdcSelectField<K>(options: MdcSelectOptions<K>): void {
  mdcSelect(options);
  errorLine(
    options.field,
    "mdc-select-helper-line",
    "mdc-select-helper-text mdc-select-helper-text--validation-msg mdc-select-helper-text--persistent",
  );
}

/** Fields of another type than `Day` say how a day becomes their value. */
type MdcDateSelectOptions<T> = FrameOptions & {
  readonly field: RefLike<T>;
  readonly label?: string;
} & ([T] extends [Day] ? { readonly dates?: DateFieldValue<T> } : { readonly dates: DateFieldValue<T> });

export function mdcDateSelect<T = Day>(options: MdcDateSelectOptions<T>): void {
  const { field, label = "", props = [], valid = constDyn(true), outlined = false } = options;
  const dates = options.dates ?? (dateFieldValueDay as unknown as DateFieldValue<T>);
  const own = [
    withClass("form-group form-field mdc-select"),
    dynClassUnless(valid, "mdc-select--invalid"),
    outlinedClass(outlined),
    fieldIdAttr(field),
  ];
  el("div", own, () => {
    const control = [withClass("mdc-select__native-control datepicker"), attrWhen(label !== "", "aria-label", label)];
    formDateInput(field, dates, [...control, ...props]);
    labelPart(label, outlined);
  });
}

const outlinedClass = (outlined: boolean): Prop => withClassWhen(outlined, "mdc-select--outlined");

/** The label in its outline, or above its line; an empty one leaves no gap. */
function labelPart(label: string, outlined: boolean): void {
  const labelled = (classText: string) => el("label", [withClass(classText)], () => text(label));
  if (!outlined) {
    if (label !== "") labelled("mdc-floating-label");
    return el("div", [withClass("mdc-line-ripple")]);
  }
  el("div", [withClass("mdc-notched-outline mdc-notched-outline--notched mdc-notched-outline--upgraded")], () => {
    el("div", [withClass("mdc-notched-outline__leading")]);
    if (label !== "") {
      el("div", [withClass("mdc-notched-outline__notch")], () =>
        labelled("mdc-floating-label mdc-floating-label--float-above"),
      );
    }
    el("div", [withClass("mdc-notched-outline__trailing")]);
  });
}
