/*
 * Turns cart lines into the products and extras to be packed, and leaves the choice and cost of
 * containers to `packagingOfCart`. A line's key becomes at most one entry, repeated for each unit.
 * The entries of all lines go into a single call, so that small things from different lines can
 * share a container.
 */
import type { Money } from "../../core/money.ts";
import { multiSetToArray } from "../../core/multiSet.ts";
import { lookupOrderedMap } from "../../core/orderedMap.ts";
import { sortedEntries, SortedMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import type { CartProductKey, ProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import type { CartLine } from "./cart.ts";
import { packagingOfCart } from "./packaging.ts";
import type { PackagingEntry, PackedContainer } from "./packaging.ts";

/**
 * An item chosen three times gives three extras, since each unit takes up room of its own.
 */
const chosenExtras = (modifiers: CartProductKey["modifiers"]): PackagingEntry["modifiers"] =>
  sortedEntries(MenuEntityId, modifiers).flatMap(([modifier, selection]) =>
    multiSetToArray(selection).map((modifierItem) => ({ modifier, modifierItem })),
  );

/** What one unit of a line packs; what was typed in at the till takes no container. */
function entryOf({ combos }: Catalogue, key: ProductKey): readonly PackagingEntry[] {
  switch (key.tag) {
    case "CustomProduct":
      return [];
    case "MenuProduct": {
      // Modifiers of the whole product are joined to those of each part, so two halves pack them
      // twice, while the halves themselves stay in one entry and share a box.
      const { modifiers, parts } = key.contents;
      return [
        {
          products: parts.map(({ productId }) => productId),
          modifiers: parts.flatMap((part) =>
            chosenExtras(new SortedMap(MenuEntityId, [...modifiers, ...part.modifiers])),
          ),
        },
      ];
    }
    case "MenuCombo": {
      // Undefined when the menu lacks the combo. Then, as with an unknown element or choice, no
      // product is packed for it, but the chosen extras still count.
      const combo = combos.get(key.contents.comboId);
      const elements = sortedEntries(MenuEntityId, key.contents.elements);
      return [
        {
          products: elements.flatMap(([id, { comboChoiceId }]) => {
            const element = combo && lookupOrderedMap(id, combo.elements);
            return (element && lookupOrderedMap(comboChoiceId, element.choices)?.product) ?? [];
          }),
          modifiers: elements.flatMap(([, { modifiers }]) => chosenExtras(modifiers)),
        },
      ];
    }
  }
}

/** The containers that the lines need, and what they cost together. */
export const cartPackaging = (
  catalogue: Catalogue,
  lines: readonly CartLine[],
): readonly [containers: readonly PackedContainer[], cost: Money] =>
  packagingOfCart(
    catalogue,
    lines.flatMap(({ key, quantity }) => {
      // Worked out once for the line, then repeated: a quantity of 3 gives three equal entries,
      // and 0 gives none.
      const entry = entryOf(catalogue, key);
      return Array.from({ length: quantity }, () => entry).flat();
    }),
  );
