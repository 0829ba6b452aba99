import { additiveNegate } from "../../../core/money.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import type {
  DiscountInfo,
  ItemInfo,
  ModifierDescription,
  ParameterDescription,
  ProductPartDescription,
} from "../../../model/orders/item.ts";
import { modifierItemText } from "../../../model/orders/orderTexts.ts";
import { fontSettingsOfTextStyle, styleOfTextStyle } from "../../../model/printing/orderFormat.ts";
import type { OrderFormatSection, TextStyle } from "../../../model/printing/orderFormat.ts";
import {
  checkboxElements,
  defaultStyle,
  emptyLine,
  printLine,
  sideBySide,
  textContent,
  textLines,
  wrappedTextLines,
} from "../../../model/printing/printCommand.ts";
import type { PrintCommand, PrintElement, Style } from "../../../model/printing/printCommand.ts";

type Document = readonly PrintCommand[];
type ItemsSection = Extract<OrderFormatSection, { tag: "Items" }>;
export type ItemsSectionOptions = Omit<ItemsSection, "tag" | "separatorOnTop">;
type NameOptions = Pick<ItemsSectionOptions, "textStyle" | "showItemCategory">;

const choicesOf = (parameters: readonly ParameterDescription[]): readonly string[] =>
  parameters.map(({ choice }) => choice);

const modifierTexts = ({ removedItems, addedItems }: ModifierDescription): readonly string[] => [
  ...removedItems.map((item) => `    - ${modifierItemText(item)}`),
  ...addedItems.map((item) => `    + ${modifierItemText(item)}`),
];

/** The parts of a divided product under their numbers; the only part of any other one is the product itself. */
const partTexts = (parts: readonly ProductPartDescription[]): readonly string[] =>
  parts.flatMap(({ product, parameters, modifiers }, index) => {
    const title = `    ${index + 1}. ${[product, ...choicesOf(parameters)].join(", ")}`;
    return [...(parts.length > 1 ? [title] : []), ...modifiers.flatMap(modifierTexts)];
  });

function orderItemNameAndContent(
  { textStyle, showItemCategory }: NameOptions,
  { name, description }: ItemInfo,
): { readonly name: string; readonly content: Document } {
  const style = styleOfTextStyle(textStyle);
  switch (description.tag) {
    case "ProductDescription": {
      const { productParts, parameters, modifiers } = description;
      const [firstPart, ...otherParts] = productParts;
      const category = showItemCategory ? firstPart?.category : undefined;
      const ownChoices = firstPart && otherParts.length === 0 ? firstPart.parameters : [];
      const fullName = [name, ...choicesOf([...parameters, ...ownChoices])].join(", ");
      return {
        name: category === undefined ? fullName : `${category} - ${fullName}`,
        content: [...modifiers.flatMap(modifierTexts), ...partTexts(productParts)].flatMap((line) =>
          textLines(style, line),
        ),
      };
    }
    case "FreebieDescription":
      return { name, content: wrappedTextLines(style, description.freebie) };
    case "TextDescription":
      return { name, content: wrappedTextLines(style, description.description) };
    case "NoDescription":
      return { name, content: [] };
  }
}

const quantityAndName = (style: Style, elements: readonly PrintElement[], text: string): PrintCommand => ({
  tag: "Simple",
  contents: { tag: "WordWrap", contents: [style, [...elements, ...textContent(text)]] },
});

/** A discount as a negative amount. */
export const discountLines = (currency: Currency, textStyle: TextStyle, { name, value }: DiscountInfo): Document => [
  ...emptyLine,
  ...sideBySide(
    fontSettingsOfTextStyle(textStyle),
    [...textContent(" "), { tag: "Percent" }, ...textContent(`  ${name}`)],
    textContent(formatMoney(currency, additiveNegate(value))),
  ),
];

export function orderItemLines(currency: Currency, options: ItemsSectionOptions, item: ItemInfo): Document {
  const { textStyle, showSquareBeforeItem, showItemPrice } = options;
  const { quantity, note, subtotal, discounts } = item;
  const style = styleOfTextStyle(textStyle);
  const { name, content } = orderItemNameAndContent(options, item);
  const price = textContent(formatMoney(currency, subtotal));
  return [
    ...emptyLine,
    quantityAndName(style, showSquareBeforeItem ? checkboxElements : [], ` ${quantity}x ${name}`),
    ...(note === undefined ? [] : textLines(style, `    ! ${note}`)),
    ...content,
    ...(showItemPrice ? printLine({ ...style, alignment: "AlignRight" }, price) : []),
    ...discounts.flatMap((discount) => discountLines(currency, textStyle, discount)),
  ];
}

/** A product that others prepare, briefly. */
export const otherProductLines = (options: NameOptions, item: ItemInfo): Document => [
  ...emptyLine,
  quantityAndName(defaultStyle, checkboxElements, ` ${item.quantity}x ${orderItemNameAndContent(options, item).name}`),
];
