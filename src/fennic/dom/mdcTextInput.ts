/*
 * Keeps what was entered as a result plus a flag for whether an error may show, held together in
 * one ref, and draws a Material text field on it. Typing writes the raw text into that ref as a
 * good value. The invalid look and the message come from a second dynamic, the validation that the
 * caller passes in. The readers here map or rebuild on either kind of dynamic, so a write to the
 * ref is enough to bring the page up to date.
 */
import type { Result } from "../../core/result.ts";
import { dynChanges } from "../dynamic.ts";
import type { Dynamic } from "../dynamic.ts";
import { filterMapEvent } from "../event.ts";
import type { Event } from "../event.ts";
import { newRef } from "../ref.ts";
import type { Ref } from "../ref.ts";
import { addDomListener, el, elWithNode, text } from "./builder.ts";
import { dynWidgetWith } from "./dynWidget.ts";
import { bindMdcValid, bindMdcValue, material, withMdcComponent } from "./materialComponent.ts";
import { attr, dynClassWhen, withClass } from "./props.ts";

/** Whether an error may show yet. A result from several inputs shows it as soon as one of them does. */
export type ErrorVisibility = "ErrorsHidden" | "ErrorsShown";
/**
 * Hidden gives way to whatever the other side is, so it can serve as the start value when many are
 * combined.
 */
export const combineVisibility = (a: ErrorVisibility, b: ErrorVisibility): ErrorVisibility =>
  a === "ErrorsShown" ? a : b;

/** What has been entered or made of it: a value, an error, or nothing yet. */
export interface InputState<E, T> {
  /**
   * Undefined is neither a value nor an error: such a state counts as not failing, and none of the
   * widgets below draw anything for it.
   */
  readonly result: Result<T, E> | undefined;
  readonly visibility: ErrorVisibility;
}
export type InputValue<E, T> = Dynamic<InputState<E, T>>;
type InputStateRef<E, T> = Ref<InputState<E, T>>;

/**
 * The error type is never, so the state fits an input with errors of any type.
 */
const holding = <T>(value: T, visibility: ErrorVisibility): InputState<never, T> => ({
  result: { ok: true, value },
  visibility,
});
export const newInputState = <E, T>(value: T): InputStateRef<E, T> =>
  newRef<InputState<E, T>>(holding(value, "ErrorsHidden"));
/**
 * The error takes the place of the value, so from here on inputValueOrEmpty gives its empty value
 * until a new one is set.
 */
export const setInputError = <E, T>(ref: InputStateRef<E, T>, error: E): void =>
  ref.write({ result: { ok: false, error }, visibility: "ErrorsShown" });
export const setInputValueWith = <E, T>(ref: InputStateRef<E, T>, value: T, visibility: ErrorVisibility): void =>
  ref.write(holding(value, visibility));
export const setInputValueQuiet = <E, T>(ref: InputStateRef<E, T>, value: T): void =>
  setInputValueWith(ref, value, "ErrorsHidden");
export const setInputValueShown = <E, T>(ref: InputStateRef<E, T>, value: T): void =>
  setInputValueWith(ref, value, "ErrorsShown");
export const inputStateDynamic = <E, T>(ref: InputStateRef<E, T>): InputValue<E, T> => ref.dynamic;

/**
 * The test is on ok and not on the value itself, so a good but falsy value such as 0 is kept.
 */
export const inputValueOrEmpty = <E, T>(empty: T, ref: InputStateRef<E, T>): Dynamic<T> =>
  ref.dynamic.map(({ result }) => (result?.ok ? result.value : empty));

/**
 * Both conditions count: an error that is still hidden makes inputNotFailing true.
 */
const showsError = ({ result, visibility }: InputState<unknown, unknown>): boolean =>
  result?.ok === false && visibility === "ErrorsShown";
export const inputShowsError = (value: InputValue<unknown, unknown>): Dynamic<boolean> => value.map(showsError);
export const inputNotFailing = (value: InputValue<unknown, unknown>): Dynamic<boolean> =>
  value.map((state) => !showsError(state));

/** Occurs at each change to a value, whether errors would show or not. */
export const inputValidValues = <E, T>(value: InputValue<E, T>): Event<T> =>
  filterMapEvent(({ result }) => (result?.ok ? result : undefined), dynChanges(value)).map((valid) => valid.value);

/**
 * An error with the other visibility builds nothing, so for the same value at most one of
 * whenShownError and whenHiddenError draws.
 */
const whenError = <E>(wanted: ErrorVisibility, value: InputValue<E, unknown>, render: (error: E) => void): void =>
  dynWidgetWith(value, ({ result, visibility }) => {
    if (result?.ok === false && visibility === wanted) render(result.error);
  });
export const whenShownError = <E>(value: InputValue<E, unknown>, render: (error: E) => void): void =>
  whenError("ErrorsShown", value, render);
export const whenHiddenError = <E>(value: InputValue<E, unknown>, render: (error: E) => void): void =>
  whenError("ErrorsHidden", value, render);
/**
 * Visibility plays no part here; a good value is drawn in either case.
 */
export const whenInputValid = <T>(value: InputValue<unknown, T>, render: (value: T) => void): void =>
  dynWidgetWith(value, ({ result }) => {
    if (result?.ok) render(result.value);
  });

interface MdcTextInputOptions<E> {
  readonly label: string;
  readonly fieldId: string;
  readonly type: "text" | "password";
  readonly inputMode: "numeric" | "text";
  readonly text: InputStateRef<E, string>;
  /** What the text is worth; its error stands under the field. */
  readonly validation: InputValue<string, unknown>;
}

/** A text field for a short entry outside a form, such as a PIN. It doesn't complain before the user has typed. */
export function mdcTextInput<E>(options: MdcTextInputOptions<E>): void {
  const { label, fieldId, type, inputMode, text: entered, validation } = options;
  // The component gets its validity from validation but its text from entered. An entry that fails
  // validation therefore stays in the field as it was typed.
  const field = withMdcComponent(material.MDCTextField, (component) => {
    bindMdcValid(component, inputNotFailing(validation));
    bindMdcValue(component, inputValueOrEmpty("", entered));
  });
  const invalid = dynClassWhen(inputShowsError(validation), "mdc-text-field--invalid");
  el("div", [], () => {
    el(
      "label",
      [withClass("mdc-text-field mdc-ripple-upgraded"), invalid, field, attr("data-field-id", fieldId)],
      () => {
        const props = [withClass("mdc-text-field__input"), attr("type", type), attr("inputmode", inputMode)];
        const [input] = elWithNode("input", props);
        // The first keystroke turns visibility to shown: typing 1 writes the good value "1" with
        // ErrorsShown. The message appears only if validation carries that visibility on along
        // with its own error.
        addDomListener("input", input, () => setInputValueShown(entered, input.value));
        el("span", [withClass("mdc-floating-label")], () => text(label));
        el("span", [withClass("mdc-line-ripple")]);
      },
    );
    // Stands beside the label and not inside it, so the message isn't part of the field's
    // clickable area.
    whenShownError(validation, (error) =>
      el("div", [withClass("mdc-text-field-helper-line")], () =>
        el("div", [withClass(messageClasses)], () => text(error)),
      ),
    );
  });
}
/**
 * Read only when an error is drawn, after the module has been evaluated, so it can be declared
 * below its use.
 */
const messageClasses =
  "mdc-text-field-helper-text mdc-text-field-helper-text--validation-msg mdc-text-field-helper-text--persistent";
