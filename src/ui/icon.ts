import { el, rawHtml, text } from "../fennic/dom/builder.ts";
import type { Prop } from "../fennic/dom/builder.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import { attrs, dynClassUnless, dynClassWhen, withClass } from "../fennic/dom/props.ts";
import { constDyn, Dynamic } from "../fennic/dynamic.ts";
import { ariaHidden } from "./attributes.ts";
import type { Icon } from "./icons.ts";

/** What the icon shows, for callers with an element of their own of the class "material-icons". */
export function iconMarkup({ kind, value }: Icon): void {
  if (kind === "RawSvg") rawHtml(value);
  else text(value); // a glyph may come from outside
}

/** Hidden from screen readers: a word must stand beside it, or its button have a name. */
export function iconWith(props: readonly Prop[], shown: Icon | Dynamic<Icon>): void {
  const current = shown instanceof Dynamic ? shown : constDyn(shown);
  const isText = current.map(({ kind }) => kind === "TextIcon");
  const own = [dynClassUnless(isText, "material-icons"), dynClassWhen(isText, "u-material-icon-text"), ariaHidden];
  el("span", [...own, ...props], () => dynWidgetWith(current, iconMarkup));
}
export const icon = (shown: Icon | Dynamic<Icon>): void => iconWith([], shown);

/** An icon that stands for words of its own. */
export const titledIcon = (shown: Icon, title: string, classText = ""): void =>
  el("span", [attrs({ role: "img", title })], () => iconWith([withClass(`md-18 u-va-middle ${classText}`)], shown));
