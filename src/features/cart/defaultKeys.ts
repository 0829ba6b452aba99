/*
 * Makes cart keys from the menu's defaults, for products, products of several parts and combos,
 * and fills gaps in stored keys. The work is done in defaultProductChoices, which divides
 * parameters and modifier groups into those of a part and those of the whole. The callers differ
 * in where they put the two: a product keeps them apart, a combo element merges them, and a split
 * product shares the whole's choices among its parts. Inputs are left unchanged; results are new
 * maps.
 */
import type { NonEmpty } from "../../core/containers.ts";
import { lookupOrderedMap } from "../../core/orderedMap.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import type { CartComboElementKey, CartComboKey, CartProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import type { CatalogueCombo } from "../../model/menu/combo.ts";
import type { CatalogueProduct } from "../../model/menu/product.ts";
import type { CustomParameterValues } from "../../model/menu/vocabulary.ts";
import { allProductModifiers, defaultItemsOf, isParameterOfParts, productParameters } from "./menuLookup.ts";
import { customParameterIds, fromCustomParameterValues, isPossible } from "./parametric.ts";

// What a tap on a tile puts into the cart. Only the tile's own parameters are known here: whatever depends on the
// order's circumstances counts as possible.

export type ProductEntry = readonly [id: MenuEntityId, product: CatalogueProduct];
type Choices = Pick<CartProductKey, "customParameters" | "modifiers">;

type Entries<T> = readonly (readonly [MenuEntityId, T])[];
/** The entries of both; the later ones win. */
const joined = <T>(first: Iterable<readonly [MenuEntityId, T]>, later: Iterable<readonly [MenuEntityId, T]>) =>
  new SortedMap(MenuEntityId, [...first, ...later]);
/**
 * The defaults go first so that existing choices win. An entry counts as a whole: an empty
 * selection replaces the default items and is not filled up with them.
 */
const completed = (choices: Choices, defaults: Choices): Choices => ({
  customParameters: joined(defaults.customParameters, choices.customParameters),
  modifiers: joined(defaults.modifiers, choices.modifiers),
});

interface ProductChoices {
  /** Made for each part of a divided product. */
  readonly divisible: Choices;
  /**
   * Kept once on the key, however many parts there are.
   */
  readonly nondivisible: Choices;
  /** Staff must be asked before the product can be added. */
  readonly requiresCreator: boolean;
}

/**
 * Collects the parameters and groups with their defaults, then splits them by whether they belong
 * to a part.
 */
function defaultProductChoices(
  catalogue: Catalogue,
  [id, product]: ProductEntry,
  given: CustomParameterValues,
): ProductChoices {
  // Holds the given values without the defaults added below. A group that depends on an open
  // parameter therefore counts as possible, even if the default choice would rule it out.
  const known = fromCustomParameterValues(given);
  const missing = customParameterIds(productParameters(catalogue, id)).filter((parameter) => !given.has(parameter));
  // A parameter without a default choice gets no entry, but stays in missing and so still leads to
  // a question.
  const usual = missing.flatMap((parameter) => {
    const choice = catalogue.customParameters.get(parameter)?.defaultChoice;
    return choice === undefined ? [] : [[parameter, choice] as const];
  });
  // Ids that the menu no longer has are dropped along with groups that can't become available.
  const groups = allProductModifiers(catalogue, product).flatMap((group) => {
    const modifier = catalogue.modifiers.get(group);
    return modifier && isPossible(modifier.availableWhen, known) ? [{ group, modifier }] : [];
  });
  // Either the group itself or the product's settings for it can demand input.
  const asksForInput = groups.some(({ group, modifier }) => {
    const settings = product.modifierSettings.get(group);
    return isPossible(modifier.userInputRequiredWhen, known) || (settings && isPossible(settings.inputRequired, known));
  });

  // The two can't overlap, as the usual values are for parameters that weren't given. Given values
  // stay even if the product doesn't depend on them.
  const customParameters = [...given, ...usual];
  const choicesWhere = (divisible: boolean): Choices => ({
    customParameters: new SortedMap(
      MenuEntityId,
      customParameters.filter(([parameter]) => isParameterOfParts(catalogue, parameter) === divisible),
    ),
    modifiers: new SortedMap(
      MenuEntityId,
      groups
        .filter(({ modifier }) => modifier.divisible === divisible)
        .map(({ group, modifier }) => [group, defaultItemsOf(product, group, modifier)]),
    ),
  });
  return {
    divisible: choicesWhere(true),
    nondivisible: choicesWhere(false),
    requiresCreator: asksForInput || missing.length > 0,
  };
}

interface DefaultProductKey {
  readonly productKey: CartProductKey;
  /** The item creator must ask first, and starts with this key. */
  readonly requiresCreator: boolean;
}

/**
 * The result has exactly one part, which the functions below rely on when they read parts[0] or
 * join parts.
 */
export function defaultProductKey(
  catalogue: Catalogue,
  product: ProductEntry,
  given: CustomParameterValues,
): DefaultProductKey {
  const { divisible, nondivisible, requiresCreator } = defaultProductChoices(catalogue, product, given);
  return { productKey: { ...nondivisible, parts: [{ productId: product[0], ...divisible }] }, requiresCreator };
}

/** The key of a product with these parts. What is chosen for the whole of it comes from the first that has it. */
export function defaultSplitProductKey(
  catalogue: Catalogue,
  products: NonEmpty<ProductEntry>,
  given: CustomParameterValues,
): CartProductKey {
  // Each product is first keyed as if it were sold alone; with a single product that key is the
  // result.
  const [first, ...others] = products.map((product) => defaultProductKey(catalogue, product, given).productKey);
  // The key gathered so far wins over the next product, and the parts are appended in the given
  // order.
  return others.reduce((key, other) => ({ ...completed(key, other), parts: [...key.parts, ...other.parts] }), first!);
}

/** Elements without a default choice that the menu still has are left out. */
export function defaultComboKey(
  catalogue: Catalogue,
  [comboId, { elements }]: readonly [MenuEntityId, CatalogueCombo],
  given: CustomParameterValues,
): CartComboKey {
  const chosen = elements.entries.flatMap(([id, { choices, defaultChoice }]): Entries<CartComboElementKey> => {
    const choice = defaultChoice && lookupOrderedMap(defaultChoice, choices);
    const product = choice && catalogue.products.get(choice.product);
    if (!defaultChoice || !choice || !product) return [];
    // The choice's own values win: if small is given and the choice says large, the element
    // becomes large.
    const values = joined(given, choice.customParameterValues);
    const { divisible, nondivisible } = defaultProductChoices(catalogue, [choice.product, product], values);
    // Parameters and groups fall on one side or the other, so this merge loses nothing.
    return [[id, { comboChoiceId: defaultChoice, ...completed(nondivisible, divisible) }]];
  });
  return { comboId, elements: new SortedMap(MenuEntityId, chosen) };
}

/** A stored key with the defaults of whatever the menu has got since. */
export function completeProductKey(catalogue: Catalogue, key: CartProductKey): CartProductKey {
  // The defaults are worked out with no values given, so the parameters stored in the key don't
  // narrow which groups are added.
  const defaultsOf = (productId: MenuEntityId): CartProductKey | undefined => {
    const product = catalogue.products.get(productId);
    return product && defaultProductKey(catalogue, [productId, product], new Map()).productKey;
  };
  const [first, ...others] = key.parts;
  const ofWhole = defaultsOf(first.productId);
  // Without the first product there is nothing to take the whole's defaults from, and the key is
  // returned as it is.
  if (ofWhole === undefined) return key;
  const completePart = (part: CartProductKey["parts"][0]): CartProductKey["parts"][0] => {
    const defaults = defaultsOf(part.productId);
    // A later part whose product is gone stays untouched while the others are completed.
    return defaults ? { ...part, ...completed(part, defaults.parts[0]) } : part;
  };
  return { ...completed(key, ofWhole), parts: [completePart(first), ...others.map(completePart)] };
}
