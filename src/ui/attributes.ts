import { onCleanup } from "../core/environment.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { scheduleTimeout } from "../fennic/dom/later.ts";
import { attr, combineProps, dynAttrUnless, dynAttrWhen, onDomEvent } from "../fennic/dom/props.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { fieldIdOf } from "./action.ts";
import type { Action } from "./action.ts";

// Names by which outside test drivers find an element; nothing here reads them.
export const dataFieldId = (id: string): Prop => attr("data-field-id", id);
export const kitFieldIdAttr = <X>(action: Action<X>): Prop => dataFieldId(fieldIdOf(action));
export const dataTestId = (id: string): Prop => attr("data-testid", id);
export const testIdAttr = (id: string): Prop => attr("testid", id);

export const tabIndex = (index: number): Prop => attr("tabindex", `${index}`);
/** For what only repeats, as a picture, the words beside it. */
export const ariaHidden = attr("aria-hidden", "true");
/** The name of an element that shows none, such as a button with only an icon. */
export const ariaLabel = (name: string): Prop => attr("aria-label", name);
export const noTextTransform = attr("style", "text-transform: none;");

export const disabledWhen = (flag: Dynamic<boolean>): Prop => dynAttrWhen(flag, "disabled", "true");
/** Hides the element and keeps its place. */
export const visibleWhen = (flag: Dynamic<boolean>): Prop => dynAttrUnless(flag, "style", "visibility: hidden;");

const focusElement = (element: HTMLElement): void => element.focus();
/** Takes the input focus once the element stands in the page. */
export const autofocus: Prop = (element) => void scheduleTimeout(0, () => focusElement(element));

/** Lets the keyboard scroll a box: while there is more in it than it shows, it takes the focus. */
export const scrollable: Prop = (box) => {
  const observer = new ResizeObserver(() => {
    const isCut = box.scrollHeight > box.clientHeight + 1 || box.scrollWidth > box.clientWidth + 1;
    if (isCut) box.tabIndex = 0;
    else box.removeAttribute("tabindex");
  });
  for (const element of [box, ...box.children]) observer.observe(element);
  onCleanup(() => observer.disconnect());
};

/** Lets the keyboard use an element that is no button by itself: Enter and the space bar click it. */
export const pressable: Prop = combineProps(
  attr("role", "button"),
  tabIndex(0),
  onDomEvent("keydown", (event) => {
    if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
    event.preventDefault(); // the space bar would scroll
    (event.currentTarget as HTMLElement).click();
  }),
);

/** On a text field: the browser would offer what was entered of other customers. */
export const unaided = attr("autocomplete", "off");
