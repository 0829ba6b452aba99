/*
 * Translates the ids in a cart key into the menu's names, photos and schedules, ready to be put
 * into words. The key's tag decides the path: a custom product needs no lookup, while products and
 * the elements of a combo both end up as ProductDetails. Parameters and modifier groups go through
 * the same two helpers at either level, for the whole and for a part. A choice that the menu no
 * longer has stops the query, whereas a vanished modifier item is passed over.
 */
import { sortByReferenceOrder } from "../../core/arrays.ts";
import { multiSetEmpty, multiSetFromOccurrences } from "../../core/multiSet.ts";
import type { MultiSet } from "../../core/multiSet.ts";
import { lookupOrderedMap } from "../../core/orderedMap.ts";
import { sortedEntries } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import type { CartComboKey, CartProductKey, CartProductPartKey, ProductKey } from "../../model/menu/cartKeys.ts";
import type { LocalizedText } from "../../model/menu/localizedText.ts";
import type { CustomParameterValues, ItemId, Photo } from "../../model/menu/vocabulary.ts";
import type { WeeklyAvailability } from "../../model/menu/weeklyAvailability.ts";
import type { MenuEnv } from "./menuEnv.ts";
import { modifierDefaultSelection, modifierSectionItems } from "./menuLookup.ts";
import {
  queryAvailabilitySchedule,
  queryCombo,
  queryCustomParameter,
  queryModifier,
  queryProduct,
} from "./menuQuery.ts";
import type { QueriedMenu } from "./menuQuery.ts";
import { modifierChanges } from "./modifierChanges.ts";
import type { ItemCount } from "./modifierChanges.ts";
import { fromInternalParameterValues, isPossible } from "./parametric.ts";
import type { ParameterValues } from "./parametric.ts";

/**
 * Both names keep their translations; no language is chosen here.
 */
export interface ParameterChoiceDetails {
  readonly parameter: LocalizedText;
  readonly choice: LocalizedText;
}
export type NamedCount = readonly [item: LocalizedText, count: number];
/** A modifier group as chosen, compared with what it holds by default. */
export interface ModifierDetails {
  readonly includedItems: readonly NamedCount[];
  readonly addedItems: readonly NamedCount[];
  readonly removedItems: readonly NamedCount[];
}
/**
 * One part of a product, such as a half of a pizza. A combo's element has exactly one.
 */
interface ProductPartDetails {
  readonly name: LocalizedText;
  readonly image: Photo | undefined;
  readonly customParameters: readonly ParameterChoiceDetails[];
  readonly modifiers: readonly ModifierDetails[];
  /** When it is served, unless that is always. */
  readonly availability: WeeklyAvailability | undefined;
}
/**
 * Describes a product line or one element of a combo, so that both can be shown in the same way.
 */
export interface ProductDetails {
  /** Of the whole product, as are the modifiers here. */
  readonly customParameters: readonly ParameterChoiceDetails[];
  readonly modifiers: readonly ModifierDetails[];
  readonly parts: readonly ProductPartDetails[];
  /**
   * With several parts, the category of the first one's product.
   */
  readonly productCategoryId: MenuEntityId;
  /**
   * For a combo's element this names the combo, so its elements share one id.
   */
  readonly itemId: ItemId;
  /**
   * The chosen values by id, beside the names resolved from them above.
   */
  readonly customParametersMap: CustomParameterValues;
}
/** What a cart line is, in the menu's names; of a combo each chosen element. */
export type CartItemDetails =
  | { readonly tag: "CustomItemDetails"; readonly name: string }
  | { readonly tag: "ProductItemDetails"; readonly contents: ProductDetails }
  | { readonly tag: "ComboItemDetails"; readonly contents: readonly ProductDetails[] };

export function resolveCartItemDetails(menu: QueriedMenu, env: MenuEnv, key: ProductKey): CartItemDetails {
  // Built from the order's circumstances alone. The custom parameters chosen in the key are not
  // among them, so a group that depends on the size, say, counts as possible.
  const known = fromInternalParameterValues(env.params);
  switch (key.tag) {
    case "CustomProduct":
      // The name was typed into the key itself, and the menu has no entry to look up.
      return { tag: "CustomItemDetails", name: key.contents.name };
    case "MenuProduct":
      return { tag: "ProductItemDetails", contents: resolveProductDetails(menu, known, key.contents) };
    case "MenuCombo":
      return { tag: "ComboItemDetails", contents: resolveComboDetails(menu, known, key.contents) };
  }
}

function resolveProductDetails(menu: QueriedMenu, known: ParameterValues, key: CartProductKey): ProductDetails {
  const products = key.parts.map(({ productId }) => queryProduct(menu, productId));
  // Joins the orders of all parts' products; the set keeps an id where it first occurs. From [a,
  // b] and [b, c] comes a, b, c.
  const order = new Set(products.flatMap(({ nonDivisibleModifiersOrder }) => nonDivisibleModifiersOrder));
  // What was chosen for the whole is resolved here once; each part then resolves its own choices.
  return {
    customParameters: resolveParameterChoices(menu, key.customParameters),
    modifiers: resolveModifiers(menu, known, key.modifiers, [...order]),
    parts: key.parts.map((part) => resolvePartDetails(menu, known, part)),
    productCategoryId: products[0]!.category,
    itemId: { tag: "ProductItem", contents: key.parts[0].productId },
    customParametersMap: key.customParameters,
  };
}

function resolveComboDetails(
  menu: QueriedMenu,
  known: ParameterValues,
  { comboId, elements }: CartComboKey,
): readonly ProductDetails[] {
  const combo = queryCombo(menu, comboId);
  // Goes through the combo's elements and not the key's, so the menu decides the order. An element
  // in the key that the combo no longer has is never reached.
  return combo.elements.entries.flatMap(([id, { choices }]) => {
    const element = elements.get(id);
    // A combo may be stored without some element, for example one that had no default choice.
    if (element === undefined) return [];
    // Here a missing choice can't be skipped, because the product is known only through it.
    const choice = lookupOrderedMap(element.comboChoiceId, choices) ?? menu.stop("Combo choice not found");
    const { category, nonDivisibleModifiersOrder } = queryProduct(menu, choice.product);
    const { customParameters, modifiers } = element;
    // An element's key doesn't separate whole and part, so both levels get the same parameters and
    // modifiers. They differ in the order of the groups: the whole uses the product's order for
    // undivided groups, the part that for divided ones.
    return {
      customParameters: resolveParameterChoices(menu, customParameters),
      modifiers: resolveModifiers(menu, known, modifiers, nonDivisibleModifiersOrder),
      parts: [resolvePartDetails(menu, known, { productId: choice.product, customParameters, modifiers })],
      productCategoryId: category,
      itemId: { tag: "ComboItem", contents: comboId },
      customParametersMap: customParameters,
    };
  });
}

function resolvePartDetails(menu: QueriedMenu, known: ParameterValues, part: CartProductPartKey): ProductPartDetails {
  const { availabilitySchedule, divisibleModifiersOrder, name, photo } = queryProduct(menu, part.productId);
  // A product without a schedule leaves availability undefined and needs no schedule lookup.
  return {
    name,
    image: photo,
    customParameters: resolveParameterChoices(menu, part.customParameters),
    modifiers: resolveModifiers(menu, known, part.modifiers, divisibleModifiersOrder),
    availability: availabilitySchedule && queryAvailabilitySchedule(menu, availabilitySchedule).availability,
  };
}

/**
 * Listed in the order of the parameters' ids, so equal values give equal lists.
 */
const resolveParameterChoices = (menu: QueriedMenu, values: CustomParameterValues): readonly ParameterChoiceDetails[] =>
  sortedEntries(MenuEntityId, values).map(([id, choiceId]) => {
    const { choices, name } = queryCustomParameter(menu, id);
    // The stored id may point to a choice that was removed. Leaving it out would describe the item
    // wrongly, so the query stops.
    const choice = lookupOrderedMap(choiceId, choices) ?? menu.stop("Parameter choice not found");
    return { parameter: name, choice: choice.name };
  });

/**
 * Groups are taken in id order and then arranged by the product's order. An undefined result
 * becomes an empty list, which flatMap drops.
 */
const resolveModifiers = (
  menu: QueriedMenu,
  known: ParameterValues,
  selections: CartProductKey["modifiers"],
  order: readonly MenuEntityId[],
): readonly ModifierDetails[] =>
  sortByReferenceOrder(([id]) => id, order, sortedEntries(MenuEntityId, selections)).flatMap(
    ([id, selection]) => resolveModifierDetails(menu, known, id, selection) ?? [],
  );

/** Nothing for a group that can't be had now or that stays hidden. */
function resolveModifierDetails(
  menu: QueriedMenu,
  known: ParameterValues,
  id: MenuEntityId,
  selection: MultiSet<MenuEntityId>,
): ModifierDetails | undefined {
  const modifier = queryModifier(menu, id);
  // Possible is enough: a group whose condition can't be decided from the known circumstances is
  // still shown.
  if (modifier.displayMode === "ModifierHidden" || !isPossible(modifier.availableWhen, known)) return undefined;
  const items = modifierSectionItems(modifier);
  // The group's own defaults, also where the product's settings have others.
  const defaults = modifier.exchangePolicy === "NotIncluded" ? multiSetEmpty : modifierDefaultSelection(modifier);
  // For a group with the policy NotIncluded the selection is compared with an empty set. The item
  // keys hand over the order of the group's sections.
  const changes = modifierChanges(multiSetFromOccurrences(defaults), selection, [...items.keys()]);
  const named = (counts: readonly ItemCount[]): readonly NamedCount[] =>
    counts.flatMap(([item, count]) => {
      const held = items.get(item);
      // An item that has left the group is skipped with its count. The pair is wrapped once more
      // because flatMap removes one level; otherwise name and count would become separate entries.
      return held ? [[held.name, count] as const] : [];
    });
  return {
    includedItems: named(changes.included),
    addedItems: named(changes.added),
    removedItems: named(changes.removed),
  };
}
