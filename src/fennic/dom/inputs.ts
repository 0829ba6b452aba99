import { constDyn, forEachDyn, holdDyn } from "../dynamic.ts";
import type { Dynamic } from "../dynamic.ts";
import { leftmost, neverEvent, subscribeEvent } from "../event.ts";
import type { Event } from "../event.ts";
import type { Ref } from "../ref.ts";
import { domEvent, elDynAttrNS } from "./builder.ts";
import type { Attributes, Prop } from "./builder.ts";
import { combineProps, dynProp, onDomEvent } from "./props.ts";

type TextControl = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const bindValue = (type: "input" | "change", ref: Ref<string>): Prop =>
  combineProps(
    dynProp("value", ref.dynamic),
    onDomEvent(type, ({ target }) => ref.write((target as TextControl).value)),
  );
/** The control shows the text and writes it at every keystroke. */
export const bindValueOnInput = (ref: Ref<string>): Prop => bindValue("input", ref);
/** The control shows the text and writes it when the user has finished. */
export const bindValueOnChange = (ref: Ref<string>): Prop => bindValue("change", ref);
export const bindCheckedRef = (ref: Ref<boolean>): Prop =>
  combineProps(
    dynProp("checked", ref.dynamic),
    onDomEvent("change", ({ target }) => ref.write((target as HTMLInputElement).checked)),
  );

const inputElement = (attributes: Dynamic<Attributes | undefined>): HTMLInputElement =>
  elDynAttrNS(undefined, "input", attributes)[0] as HTMLInputElement;

interface InputTextOptions {
  readonly initialValue: string;
  readonly attributes: Dynamic<Attributes | undefined>;
  readonly setValue: Event<string>;
}
interface InputText {
  readonly element: HTMLInputElement;
  readonly value: Dynamic<string>;
  readonly setValue: Event<string>;
}
/** A text input with what has been typed into it or written by `setValue`. */
export function inputText({ initialValue, attributes, setValue }: InputTextOptions): InputText {
  const element = inputElement(attributes);
  element.value = initialValue;
  subscribeEvent((value) => {
    element.value = value;
  }, setValue);
  const typed = domEvent(() => element.value, "input", element);
  return { element, value: holdDyn(initialValue, leftmost([typed, setValue])), setValue };
}

/** A text input and its text as of the last "change". */
export function inputTextOnChange(initialValue: string, attributes: Attributes): Dynamic<string> {
  const { element } = inputText({ initialValue, attributes: constDyn(attributes), setValue: neverEvent });
  return holdDyn(
    element.value,
    domEvent(() => element.value, "change", element),
  );
}

const checkedChanges = (element: HTMLInputElement): Event<boolean> =>
  domEvent(() => element.checked, "change", element);

export function inputCheckbox(initial: boolean, attributes: Attributes): Dynamic<boolean> {
  const own: Attributes = initial ? { type: "checkbox", checked: "checked" } : { type: "checkbox" };
  return holdDyn(initial, checkedChanges(inputElement(constDyn({ ...own, ...attributes }))));
}

export type CheckableKind = "checkbox" | "radio";

/** A checkbox or radio that shows the given state, once there is one; gives what the user makes of it. */
export function checkableInput(
  kind: CheckableKind,
  checked: Dynamic<boolean | undefined>,
  attributes: Dynamic<Attributes | undefined>,
): Event<boolean> {
  const element = inputElement(attributes.map((given) => given && { type: kind, ...given }));
  forEachDyn((now) => {
    if (now !== undefined) element.checked = now;
  }, checked);
  return checkedChanges(element);
}
export const checkboxInputEvent = (
  checked: Dynamic<boolean | undefined>,
  attributes: Dynamic<Attributes | undefined>,
): Event<boolean> => checkableInput("checkbox", checked, attributes);
