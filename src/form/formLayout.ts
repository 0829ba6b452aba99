/*
 * Supplies the elements and class modifiers that forms are laid out with. elementMaker binds a tag
 * to its classes and returns a function that takes a body, or props and then a body; the modifiers
 * are props to hand in there. The remaining helpers deal with submitting.
 */
import { el } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attr, onDomEvent, withClass } from "../fennic/dom/props.ts";

/** Makes an element with classes of its own; the caller's props, if any, come before the body. */
export interface ElementMaker {
  <T = undefined>(body: () => T): T;
  <T = undefined>(props: readonly Prop[], body: () => T): T;
}
export const elementMaker = (tag: string, classText: string): ElementMaker => {
  // Built once for each maker and shared by all elements that it creates.
  const own = withClass(classText);
  // The type of the first argument decides: a function is the body, an array holds props.
  // formGroup([formGroupDense], body) thus calls el with the maker's own classes first and
  // formGroupDense after them.
  return <T>(first: readonly Prop[] | (() => T), second?: () => T): T =>
    typeof first === "function" ? el(tag, [own], first) : el(tag, [own, ...first], second);
};

export const formElement = elementMaker("form", "form");
export const formSection = elementMaker("div", "form__section");
export const sectionHeadline = elementMaker("h2", "form__section-headline");
export const formHeading = elementMaker("h2", "form__heading");
export const formCaption = elementMaker("div", "form__caption");
export const formGroup = elementMaker("div", "form__group");
export const formGroupField = elementMaker("div", "form__group-field");

export const sectionSeparateHeadline = withClass("form__section--separate-headline");
export const sectionNoBorderTop = withClass("form__section--no-border-top");
export const formGroupDense = withClass("form__group--dense");
export const formGroupNoWrap = withClass("form__group--no-wrap");
export const groupFieldWide = withClass("form__group-field--wide");
export const groupFieldTight = withClass("form__group-field--tight");
export const groupFieldNoGrow = withClass("form__group-field--no-grow");
export const groupFieldFull = withClass("form__group-field--full");
export const groupFieldExtraTight = withClass("form__group-field--extra-tight");
export const groupFieldBasis = withClass("form__group-field--basis");

export const onSubmitPrevent = (submit: () => void): Prop =>
  onDomEvent("submit", (event) => {
    // Comes before the callback, so that the browser's own submission, which would load a page, is
    // stopped even if the callback throws.
    event.preventDefault();
    submit();
  });
/** Lets the Enter key submit a form that has no other submit button. */
export const hiddenSubmitButton = (): void =>
  el("button", [attr("type", "submit"), attr("style", "visibility: hidden; position: absolute;")]);
