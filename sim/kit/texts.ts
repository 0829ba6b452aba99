import { el, text } from "../../src/fennic/dom/builder.ts";
import { withClass } from "../../src/fennic/dom/props.ts";
import { headline5, headlinePrimary, hint, paragraph, section } from "../../src/ui/elements.ts";
import { multilineText, warningLine } from "../../src/ui/textLines.ts";
import type { Demos } from "./page.ts";

const sample = (classText: string): void =>
  el("div", [withClass(classText)], () => text(`${classText}: two pizzas for table 12`));
const samples = (classTexts: readonly string[]) => (): void =>
  section([withClass("u-base-padding")], () => classTexts.forEach(sample));

export const demos: Demos = {
  Headlines: () =>
    section([withClass("u-base-padding")], () => {
      headlinePrimary(() => text("Primary headline"));
      headline5(() => text("Headline 5"));
      paragraph(() => text("A paragraph in the ordinary size."));
      hint(() => text("A hint"));
    }),
  Colours: samples([
    "u-text-secondary-color",
    "u-text-hint",
    "u-text-muted",
    "u-color-warning",
    "u-color-success",
    "u-color-error",
    "u-line-through",
    "u-inactive",
  ]),
  Lines: () =>
    section([withClass("u-base-padding")], () => {
      const long = "A very long name of a dish with everything that the kitchen has to offer on this day. ".repeat(4);
      el("div", [withClass("u-text-truncate")], () => text(long));
      el("div", [withClass("u-row-text-truncate-2-lines u-base-margin-y")], () => text(long));
      warningLine(() => text("The portal's order couldn't be read in full"));
      multilineText("Ring twice,\nthen wait at the gate");
    }),
  "Rich text": () =>
    section([withClass("u-base-padding s-content")], () => {
      el("h3", [], () => text("Customer service"));
      el("p", [], () => {
        text("Monday to Friday, 8 to 18: ");
        el("a", [(link) => link.setAttribute("href", "tel:+48123456789")], () => text("+48 12 345 67 89"));
      });
    }),
};
