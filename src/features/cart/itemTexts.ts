/*
 * Words resolved cart item details as one text for the name and one for the description. The kind
 * of item decides the shape: parts are joined with a slash, the elements of a combo with a plus,
 * and a typed-in item keeps its name as it is. Removed items don't show up in either text.
 */
import type { Locale } from "../../i18n/locale.ts";
import { localizedTextFor } from "../../model/menu/localizedText.ts";
import type {
  CartItemDetails,
  ModifierDetails,
  NamedCount,
  ParameterChoiceDetails,
  ProductDetails,
} from "./itemDetails.ts";

const partNames = (locale: Locale, { parts }: ProductDetails): string =>
  parts.map(({ name }) => localizedTextFor(locale, name)).join(" / ");

/** "Margherita / Salami", of a combo "Burger + Cola" */
export function cartItemDetailsName(locale: Locale, details: CartItemDetails): string {
  switch (details.tag) {
    case "CustomItemDetails":
      return details.name;
    case "ProductItemDetails":
      return partNames(locale, details.contents);
    case "ComboItemDetails":
      return details.contents.map((element) => partNames(locale, element)).join(" + ");
  }
}

/** What was chosen, such as "Large, 2x Ham"; of a divided product part by part: "Large; Margherita: Ham; Salami: Olives" */
export function cartItemDetailsDescription(locale: Locale, details: CartItemDetails): string {
  // Combos and typed-in items get an empty description.
  if (details.tag !== "ProductItemDetails") return "";
  const { customParameters, modifiers, parts } = details.contents;
  const itemText = ([name, count]: NamedCount): string =>
    `${count > 1 ? `${count}x ` : ""}${localizedTextFor(locale, name)}`;
  const choiceTexts = (choices: readonly ParameterChoiceDetails[]): readonly string[] =>
    choices.map(({ choice }) => localizedTextFor(locale, choice));
  // Within each group the defaults that were kept come before what was added.
  const itemTexts = (groups: readonly ModifierDetails[]): readonly string[] =>
    groups.flatMap(({ addedItems, includedItems }) => [...includedItems, ...addedItems].map(itemText));
  // Empty pieces are dropped first, so a part without choices leaves no stray comma.
  const joined = (pieces: readonly string[]): string => pieces.filter((piece) => piece !== "").join(", ");

  const ofWhole = joined([...choiceTexts(customParameters), ...itemTexts(modifiers)]);
  const ofParts = parts.map((part) =>
    joined([choiceTexts(part.customParameters).join(" / "), ...itemTexts(part.modifiers)]),
  );
  // A single part needs no heading, so its pieces simply follow the whole's: "42 cm" and "Cream,
  // Ham" give "42 cm, Cream, Ham".
  if (parts.length === 1) return joined([ofWhole, ...ofParts]);
  return ofWhole + parts.map(({ name }, i) => `; ${localizedTextFor(locale, name)}: ${ofParts[i]!}`).join("");
}
