import "./orders.css";
import { el, text } from "../../fennic/dom/builder.ts";
import { attr, withClass } from "../../fennic/dom/props.ts";
import type { ItemDescription, ModifierDescription, ParameterDescription } from "../../model/orders/item.ts";
import { modifierItemText } from "../../model/orders/orderTexts.ts";
import { lineBreak } from "../../ui/elements.ts";
import { iconWith } from "../../ui/icon.ts";
import { iconAdd, iconLooks, iconNotes, iconRemove } from "../../ui/icons.ts";
import type { Icon } from "../../ui/icons.ts";
import { multilineText } from "../../ui/textLines.ts";

// What an order's line is, besides its name. Details and kitchen cards show it alike.

/** An icon in a line of text, with a space that keeps it there. */
export function lineIcon(shown: Icon, classText = ""): void {
  iconWith([withClass(`md-18 u-va-middle ${classText}`.trim())], shown);
  text("\u{a0}");
}

const choicesLine = (parameters: readonly ParameterDescription[]): void =>
  parameters.forEach(({ choice, parameter }, i) => {
    if (i > 0) text(", ");
    el("span", [withClass("item-choice"), attr("title", parameter)], () => text(choice));
  });

/** A text, or the choices of a product; the category stands on a line of its own. */
export function itemCategoryAndChoices(showCategory: boolean, description: ItemDescription): void {
  switch (description.tag) {
    case "FreebieDescription":
      return multilineText(description.freebie);
    case "TextDescription":
      return multilineText(description.description);
    case "NoDescription":
      return;
    case "ProductDescription": {
      const { parameters, productParts } = description;
      const [first] = productParts;
      if (showCategory && first?.category) {
        text(first.category);
        lineBreak();
      }
      // Each part of several shows its own choices.
      choicesLine(first && productParts.length === 1 ? [...parameters, ...first.parameters] : parameters);
    }
  }
}

const modifierLines = ({ addedItems, modifier, removedItems }: ModifierDescription): void =>
  el("div", [attr("title", modifier)], () => {
    for (const item of removedItems) {
      el("div", [withClass("u-color-error")], () => {
        lineIcon(iconRemove);
        text(modifierItemText(item));
      });
    }
    for (const item of addedItems) {
      el("div", [], () => {
        lineIcon(iconAdd);
        text(modifierItemText(item));
      });
    }
  });

/** What was taken out of a product and what was added; for one of several parts, part by part. */
export function itemModifierList(description: ItemDescription): void {
  if (description.tag !== "ProductDescription") return;
  const { modifiers, productParts } = description;
  modifiers.forEach(modifierLines);
  productParts.forEach((part, i) => {
    if (productParts.length > 1) {
      el("div", [withClass("item-part")], () => {
        lineIcon(iconLooks, i % 2 === 0 ? "item-part__left" : "item-part__right");
        text(part.product);
      });
      el("div", [], () => choicesLine(part.parameters));
    }
    part.modifiers.forEach(modifierLines);
  });
}

export function itemNoteLine(note: string): void {
  lineIcon(iconNotes);
  text(note);
}
