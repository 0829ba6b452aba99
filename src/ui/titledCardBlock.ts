import { el, text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { iconWith } from "./icon.ts";
import type { Icon } from "./icons.ts";

/** A paragraph of a card under a small heading with an icon. */
export function titledCardBlock(shown: Icon, title: string, content: () => void): void {
  el("h2", [withClass("mdc-typography--subtitle2 u-mt0 u-mb0")], () => {
    iconWith([withClass("md-18 u-va-middle")], shown);
    text(`\u{a0}${title}`);
  });
  el("p", [withClass("u-mt0")], content);
}
