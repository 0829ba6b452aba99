import { el } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { attachMdcComponent, material } from "../fennic/dom/materialComponent.ts";
import { attr, dynClassWhen, onDomClick, onDomClickRun, withClass } from "../fennic/dom/props.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { CheckboxInput } from "../form/fieldOperations.ts";
import { mdcCheckbox } from "../form/mdcCheckbox.ts";
import type { MdcCheckboxOptions } from "../form/mdcCheckbox.ts";
import { runAction } from "./action.ts";
import type { Action } from "./action.ts";
import { kitFieldIdAttr } from "./attributes.ts";
import { listColCheckboxLabel } from "./elements.ts";
import { linkElement } from "./link.ts";
import type { LinkTarget } from "./link.ts";

const row = withClass("mdc-list-item list__item");
const ripple = attachMdcComponent(material.MDCRipple);

/** A row that leads somewhere. */
export function listItemLink<T = undefined>(target: LinkTarget, body: () => T): T;
export function listItemLink<T = undefined>(target: LinkTarget, props: readonly Prop[], body: () => T): T;
export function listItemLink<T>(target: LinkTarget, first: readonly Prop[] | (() => T), second?: () => T): T {
  return typeof first === "function"
    ? linkElement(target, [row, ripple], first)
    : linkElement(target, [row, ripple, ...first], second!);
}

/** A row that does something. */
export function listItemButton<T = undefined>(action: Action, body: () => T): T;
export function listItemButton<T = undefined>(action: Action, props: readonly Prop[], body: () => T): T;
export function listItemButton<T>(action: Action, first: readonly Prop[] | (() => T), second?: () => T): T {
  const own = [
    row,
    withClass("list__item--btn"),
    onDomClickRun(() => runAction(action, undefined)),
    attr("type", "button"),
    ripple,
    kitFieldIdAttr(action),
  ];
  return typeof first === "function" ? el("button", own, first) : el("button", [...own, ...first], second);
}

export const listItemSelectedWhen = (flag: Dynamic<boolean>): Prop => dynClassWhen(flag, "list__item--selected");

interface ListCheckboxOptions extends Omit<MdcCheckboxOptions, "field"> {
  /** What it ticks, for screen readers: no words belong to the box itself. */
  readonly name?: string;
}
/** A checkbox in a row that can be touched itself: only the box hears the click. */
export function listCheckbox(field: CheckboxInput, options: ListCheckboxOptions = {}): void {
  const { name, props = [], ...others } = options;
  const nameInput: Prop = (box) => {
    if (name !== undefined) box.querySelector("input")!.setAttribute("aria-label", name);
  };
  listColCheckboxLabel([onDomClick((event) => event.stopPropagation())], () =>
    mdcCheckbox({ ...others, props: [nameInput, ...props], field }),
  );
}
