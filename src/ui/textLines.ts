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

const turnsDirection = /[\u0590-\u08ff\u200f\u202a-\u202e\u2066-\u2069\ufb1d-\ufdff\ufe70-\ufefc]/;
/**
 * A text from outside that stands in a line with others: the direction in which it is written ends with it. Marks of its
 * own for that could end the isolation early, or outlast it.
 */
export const isolated = (value: string): string =>
  turnsDirection.test(value) ? `\u2068${value.replaceAll(/[\u2066-\u2069]/g, "")}\u2069` : value;

/** A text with its own line breaks. */
export const multilineText = (value: string): void =>
  value.split("\n").forEach((line, i) => {
    if (i > 0) lineBreak();
    text(line);
  });
