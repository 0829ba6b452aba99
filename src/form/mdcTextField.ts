import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { el, text } from "../fennic/dom/builder.ts";
import type { Attributes, Prop } from "../fennic/dom/builder.ts";
import { bindMdcValid, bindMdcValue, material, withMdcComponent } from "../fennic/dom/materialComponent.ts";
import { attr, attrs, dynAttrs, dynClassUnless, dynClassWhen, onDomEvent, withClass } from "../fennic/dom/props.ts";
import type { TextInput } from "./fieldOperations.ts";
import { formGroupField } from "./formLayout.ts";
import { errorLine } from "./widgetParts.ts";
import { fieldIdAttr, formInput, formTextArea } from "./widgets.ts";

export interface TextFieldOptions {
  readonly field: TextInput;
  readonly label?: string;
  /** Which keys a phone offers. */
  readonly inputMode?: "decimal" | "email" | "numeric" | "tel" | "url";
  readonly props?: readonly Prop[];
  /** For the control itself, which `disabled` only styles. */
  readonly inputProps?: readonly Prop[];
  readonly valid?: Dynamic<boolean>;
  readonly disabled?: Dynamic<boolean>;
  /** What the entered number counts; it stands at the field's end. */
  readonly unit?: string;
  /** The control, made with the given props. */
  readonly widget?: (props: readonly Prop[]) => void;
}

/** The kit's text field around any text control; without a line for errors. */
export function mdcTextFieldFrame({
  field,
  label,
  widget,
  inputMode,
  props = [],
  inputProps = [],
  valid = constDyn(true),
  disabled = constDyn(false),
  unit,
}: TextFieldOptions & Required<Pick<TextFieldOptions, "label" | "widget">>): void {
  const component = withMdcComponent(material.MDCTextField, (textField) => {
    bindMdcValid(textField, valid);
    bindMdcValue(textField, field.displayedValue);
  });
  const own = [
    withClass("mdc-text-field mdc-ripple-upgraded"),
    dynClassUnless(valid, "mdc-text-field--invalid"),
    dynClassWhen(disabled, "mdc-text-field--disabled"),
    component,
    onDomEvent("focusout", () => field.onTouch()),
    fieldIdAttr(field),
    ...(unit === undefined ? [] : [withClass("mdc-text-field--with-trailing-icon")]),
  ];
  el("label", [...own, ...props], () => {
    const keys = inputMode === undefined ? [] : [attr("inputmode", inputMode)];
    widget([withClass("mdc-text-field__input"), ...keys, ...inputProps]);
    el("span", [withClass("mdc-floating-label")], () => text(label));
    if (unit !== undefined) el("span", [withClass("mdc-text-field__icon")], () => text(unit));
    el("span", [withClass("mdc-line-ripple")]);
  });
}

export function mdcTextField(options: TextFieldOptions): void {
  const { field, inputProps = [] } = options;
  const spokenErrors = field.displayedErrors.map((messages): Attributes =>
    messages.length === 0 ? {} : { "aria-invalid": "true", "aria-description": messages.join(" ") },
  );
  mdcTextFieldFrame({
    label: "",
    valid: field.displayedErrors.map((messages) => messages.length === 0),
    widget: (props) => formInput(field, props),
    ...options,
    inputProps: [...inputProps, dynAttrs(spokenErrors)],
  });
  errorLine(
    field,
    "mdc-text-field-helper-line",
    "mdc-text-field-helper-text mdc-text-field-helper-text--validation-msg mdc-text-field-helper-text--persistent",
  );
}

/** A text field in its place within a group. */
export const groupTextField = (options: TextFieldOptions, ...size: readonly Prop[]): void =>
  formGroupField(size, () => mdcTextField(options));

interface TextAreaOptions extends Omit<TextFieldOptions, "inputProps"> {
  readonly label: string;
  readonly rows?: number;
}
/** A text of several lines. It shows no errors. */
export const mdcTextArea = ({ props = [], rows = 2, ...options }: TextAreaOptions): void =>
  mdcTextFieldFrame({
    widget: (own) => formTextArea(options.field, [...own, attrs({ rows: `${rows}`, cols: "40" })]),
    ...options,
    props: [...props, withClass("mdc-text-field--textarea-fix textarea-fix js-textarea-fix")],
  });

export const requiredSignClass = withClass("mdc-text-field--with-required-sign");
export const requiredSignClassWhen = (isRequired: Dynamic<boolean>): Prop =>
  dynClassWhen(isRequired, "mdc-text-field--with-required-sign");
