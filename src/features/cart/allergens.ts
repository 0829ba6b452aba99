import { SortedSet } from "../../core/sortedMap.ts";
import type { CartProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import { Allergen } from "../../model/menu/vocabulary.ts";
import { modifierSectionItems } from "./menuLookup.ts";

/** What the dish declares as chosen: its products' allergens and those of the chosen items, traces included. */
export function cartProductAllergens(
  { modifiers, products }: Catalogue,
  { modifiers: ofWhole, parts }: CartProductKey,
): ReadonlySet<Allergen> {
  const ofItems = [ofWhole, ...parts.map((part) => part.modifiers)].flatMap((selections) =>
    [...selections].flatMap(([id, selection]) => {
      const modifier = modifiers.get(id);
      const items = modifier && modifierSectionItems(modifier);
      return [...selection.keys()].map((item) => items?.get(item)?.allergens);
    }),
  );
  const declared = [...ofItems, ...parts.map(({ productId }) => products.get(productId)?.allergens)];
  return new SortedSet(
    Allergen,
    declared.flatMap((allergens) => [...(allergens?.keys() ?? [])]),
  );
}
