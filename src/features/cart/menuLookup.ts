import { multiSetFromOccurrences } from "../../core/multiSet.ts";
import type { MultiSet } from "../../core/multiSet.ts";
import { SortedMap, SortedSet } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import type { CartProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import type { Modifier, ModifierItem } from "../../model/menu/modifier.ts";
import { ParameterId } from "../../model/menu/parametric.ts";
import type { CatalogueProduct } from "../../model/menu/product.ts";
import type { MenuFulfillmentMethod } from "../../model/menu/vocabulary.ts";
import type { ItemCount } from "./modifierChanges.ts";
import { fromInternalParameterValues, isPossible, parametricParameters } from "./parametric.ts";

/** The category's modifier groups, then the product's own. */
export const allProductModifiers = (
  { categories }: Catalogue,
  { category, productModifiers }: CatalogueProduct,
): readonly MenuEntityId[] => [...(categories.get(category)?.categoryModifiers ?? []), ...productModifiers];

type ParameterIds = ReadonlySet<ParameterId>;
/** Remembers what is found for as long as the catalogue is in use: every tile and cart line asks again and again. */
function oncePerCatalogue(find: (catalogue: Catalogue, id: MenuEntityId) => Iterable<ParameterId>) {
  const found = new WeakMap<Catalogue, Map<MenuEntityId, ParameterIds>>();
  return (catalogue: Catalogue, id: MenuEntityId): ParameterIds => {
    const known = found.get(catalogue) ?? new Map<MenuEntityId, ParameterIds>();
    found.set(catalogue, known);
    const parameters = known.get(id) ?? new SortedSet(ParameterId, find(catalogue, id));
    known.set(id, parameters);
    return parameters;
  };
}

/** What a modifier group depends on; one that the catalogue lacks, on nothing. */
const modifierParameters = oncePerCatalogue((catalogue, id) => {
  const modifier = catalogue.modifiers.get(id);
  if (modifier === undefined) return [];
  const { availableWhen, sections, userEditableWhen } = modifier;
  const items = sections.flatMap((section) => section.items.entries.map(([, item]) => item));
  return [availableWhen, userEditableWhen, ...items.flatMap((item) => [item.availableWhen, item.price])].flatMap(
    parametricParameters,
  );
});

/** What a product depends on, with its modifier groups; one that the catalogue lacks, on nothing. */
export const productParameters = oncePerCatalogue((catalogue, id) => {
  const product = catalogue.products.get(id);
  if (product === undefined) return [];
  const category = catalogue.categories.get(product.category);
  const settings = [...product.modifierSettings.values()].map(({ inputRequired }) => inputRequired);
  return [
    ...[product.price, product.variants, ...(category ? [category.divisibleV2] : []), ...settings].flatMap(
      parametricParameters,
    ),
    ...allProductModifiers(catalogue, product).flatMap((modifier) => [...modifierParameters(catalogue, modifier)]),
  ];
});

/** The items of all sections in their order; of a repeated one the first. */
export function modifierSectionItems({ sections }: Modifier): ReadonlyMap<MenuEntityId, ModifierItem> {
  const items = new Map<MenuEntityId, ModifierItem>();
  for (const section of sections) {
    for (const [id, item] of section.items.entries) if (!items.has(id)) items.set(id, item);
  }
  return items;
}

/** What the group holds by default, in the order of its items. */
export const modifierDefaultSelection = (modifier: Modifier): readonly ItemCount[] =>
  [...modifierSectionItems(modifier)].flatMap(([id, { defaultSelection }]) =>
    defaultSelection > 0 ? [[id, defaultSelection] as const] : [],
  );

/** What a product holds of a group by default: its own settings go before the group's. */
export const defaultItemsOf = (
  { modifierSettings }: CatalogueProduct,
  id: MenuEntityId,
  modifier: Modifier,
): MultiSet<MenuEntityId> =>
  multiSetFromOccurrences(modifierSettings.get(id)?.defaultItems ?? modifierDefaultSelection(modifier));

export const productDefaultModifierSelections = (
  catalogue: Catalogue,
  product: CatalogueProduct,
): CartProductKey["modifiers"] =>
  new SortedMap(
    MenuEntityId,
    allProductModifiers(catalogue, product).flatMap((id) => {
      const modifier = catalogue.modifiers.get(id);
      return modifier ? [[id, defaultItemsOf(product, id, modifier)] as const] : [];
    }),
  );

/** Whether the parameter is chosen for each part of a divided product. */
export const isParameterOfParts = ({ customParameters }: Catalogue, id: MenuEntityId): boolean =>
  customParameters.get(id)?.divisible ?? false;

/** Whether the product can exist for such an order at all. */
export const productAvailableForFulfillment = (
  method: MenuFulfillmentMethod,
  { variants }: CatalogueProduct,
): boolean =>
  isPossible(
    variants,
    fromInternalParameterValues(
      new Map([[{ tag: "FulfillmentMethod" }, { tag: "FulfillmentMethodChoice", contents: method }]]),
    ),
  );
