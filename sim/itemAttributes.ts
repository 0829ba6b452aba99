/*
 * Translates the names in an order's line into the identifiers of a menu. Names go through named,
 * which gives one pair or none, and flatMap joins the results, so an unknown name vanishes
 * together with what hangs on it while the rest of the line stays. Quantities, values and VAT
 * rates come from the order and not from the menu.
 */
import type { MenuEntityId } from "../src/core/uuid.ts";
import { localizedTextFor } from "../src/model/menu/localizedText.ts";
import type { LocalizedText } from "../src/model/menu/localizedText.ts";
import type { MenuDocument } from "../src/model/menu/menuDocument.ts";
import type { ItemInfo, ModifierDescription, ModifierItemDescription } from "../src/model/orders/item.ts";
import type { ParameterDescription } from "../src/model/orders/item.ts";
import type { ItemAttributes, ModifierAttributes, ParameterAttributes } from "../src/model/orders/itemAttributes.ts";

interface Named {
  readonly id: MenuEntityId;
  readonly name: string;
}
/** What has this name among the menu's entries. */
const named = <T extends { readonly name: LocalizedText | string }>(
  entries: Iterable<readonly [MenuEntityId, T]>,
  name: string,
): readonly [Named, T][] => {
  // A localized name is compared by its "PL" text, so the order must carry that wording to be
  // found.
  const nameOf = (entry: T): string =>
    typeof entry.name === "string" ? entry.name : localizedTextFor("PL", entry.name);
  // If two entries share a name, the first one wins.
  const found = [...entries].find(([, entry]) => nameOf(entry) === name);
  return found ? [[{ id: found[0], name }, found[1]]] : [];
};

/** An order's line in the menu's identifiers. What the menu doesn't know any more is left out. */
export function itemAttributesOf(menu: MenuDocument | undefined, { description }: ItemInfo): ItemAttributes {
  // Without a menu there is nothing to look names up in, and only product lines are translated.
  if (menu === undefined || description.tag !== "ProductDescription") return { tag: "NoAttributes" };
  const { categories, customParameters, modifiers, products } = menu.catalogue;

  // A parameter needs both its own name and its choice found; if either is missing, the pair is
  // left out.
  const parametersOf = (list: readonly ParameterDescription[]): readonly ParameterAttributes[] =>
    list.flatMap((described) =>
      named(customParameters, described.parameter).flatMap(([parameter, { choices }]) =>
        named(choices.entries, described.choice).map(([choice]) => ({
          parameter: { id: { tag: "CustomParameter" as const, contents: parameter.id }, name: parameter.name },
          choice: { id: { tag: "CustomParameterChoice" as const, contents: choice.id }, name: choice.name },
        })),
      ),
    );
  const modifiersOf = (list: readonly ModifierDescription[]): readonly ModifierAttributes[] =>
    list.flatMap((described) =>
      named(modifiers, described.modifier).map(([modifier, { sections }]) => {
        // Items are searched across the sections of this modifier only, so the same item name
        // under another modifier can't match.
        const items = sections.flatMap((section) => section.items.entries);
        // An unknown item drops out alone; its modifier and the other items stay.
        const itemsOf = (taken: readonly ModifierItemDescription[]) =>
          taken.flatMap(({ modifierItem, quantity, value }) =>
            named(items, modifierItem).map(([item]) => ({ modifierItem: item, quantity, value, variant: [] })),
          );
        return {
          modifier,
          addedItems: itemsOf(described.addedItems),
          includedItems: itemsOf(described.includedItems),
          removedItems: itemsOf(described.removedItems),
          value: described.value,
          vatRate: described.vatRate,
        };
      }),
    );

  // A product part stays only if both its product and its category are found.
  return {
    tag: "ProductAttributes",
    modifiers: modifiersOf(description.modifiers),
    parameters: parametersOf(description.parameters),
    productParts: description.productParts.flatMap((part) =>
      named(products, part.product).flatMap(([product]) =>
        named(categories, part.category ?? "").map(([category]) => ({
          category,
          product,
          modifiers: modifiersOf(part.modifiers),
          parameters: parametersOf(part.parameters),
          value: part.value,
          variant: [],
          vatRate: part.vatRate,
        })),
      ),
    ),
    vatRate: description.vatRate,
  };
}
