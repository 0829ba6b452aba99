import { el, text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { lineBreak } from "./elements.ts";
import { iconWith } from "./icon.ts";
import { iconWarning } from "./icons.ts";

/** A line that warns, with its icon in front. */
export const warningLine = (content: () => void): void =>
  el("div", [withClass("mdc-typography--body2 u-color-warning")], () => {
    iconWith([withClass("md-18 u-va-middle")], iconWarning);
    text("\u{a0}");
    content();
  });

/** A text with its own line breaks. */
export const multilineText = (value: string): void =>
  value.split("\n").forEach((line, i) => {
    if (i > 0) lineBreak();
    text(line);
  });
