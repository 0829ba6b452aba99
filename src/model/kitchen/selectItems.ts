import type { MenuEntityId } from "../../core/uuid.ts";
import type { Locale } from "../../i18n/locale.ts";
import type { RestaurantId } from "../ids.ts";
import type { Catalogue } from "../menu/catalogue.ts";
import { localizedTextFor } from "../menu/localizedText.ts";
import type { LocalizedText } from "../menu/localizedText.ts";
import type { ItemInfo } from "../orders/item.ts";
import type { OrderInfoFulfillment } from "../orders/orderInfo.ts";
import type { Printables } from "../printing/printer.ts";
import type { DisplayConfig } from "./displayConfig.ts";
import type {
  AdditionalProductsInPrintedOrder,
  EveryOtherProduct,
  EveryPackagingContainer,
  KnownEntities,
  ProductSelection,
  SelectionFulfillment,
} from "./productSelection.ts";

// Order lines carry names, not ids: they find their place in the restaurant's catalogue by normalised names.

/** Letters beyond ASCII count as one and the same: sources of orders spell them differently. */
export const normalizeCatalogueName = (name: string): string =>
  name
    .trim()
    .toLowerCase()
    .replace(/[^\0-\x7f]/gu, "_");

export interface CatalogueQueryArgs {
  readonly restaurantId: RestaurantId;
  readonly locale: Locale;
  readonly catalogue: Catalogue;
}

type Named = ReadonlyMap<MenuEntityId, { readonly name: LocalizedText }>;

/** Finds entries by name; of several with the same one the one with the greatest id. */
class CatalogueTables {
  readonly args: CatalogueQueryArgs;
  #categories: ReadonlyMap<string, MenuEntityId> | undefined;
  #products: ReadonlyMap<string, MenuEntityId> | undefined;
  #containers: ReadonlyMap<string, MenuEntityId> | undefined;
  constructor(args: CatalogueQueryArgs) {
    this.args = args;
  }
  #byLocalizedName(entries: Named) {
    return byName(entries, ({ name }) => [localizedTextFor(this.args.locale, name)]);
  }
  category(name: string): MenuEntityId | undefined {
    this.#categories ??= byName(this.args.catalogue.categories, (category) => [category.name]);
    return this.#categories.get(normalizeCatalogueName(name));
  }
  product(name: string): MenuEntityId | undefined {
    const { products } = this.args.catalogue;
    this.#products ??= this.#byLocalizedName(products);
    return this.#products.get(normalizeCatalogueName(name)) ?? findInAnyLanguage(products, name);
  }
  packagingContainer(name: string): MenuEntityId | undefined {
    const { packagingContainers: containers } = this.args.catalogue;
    this.#containers ??= this.#byLocalizedName(containers);
    return this.#containers.get(normalizeCatalogueName(name)) ?? findInAnyLanguage(containers, name);
  }
}
const byName = <T>(entries: ReadonlyMap<MenuEntityId, T>, names: (entry: T) => readonly string[]) =>
  new Map([...entries].flatMap(([id, entry]) => names(entry).map((name) => [normalizeCatalogueName(name), id])));

const inAnyLanguage = new WeakMap<Named, ReadonlyMap<string, MenuEntityId>>();
/** A line is named in the language of its customer, or of the terminal that took it: not always in this one's. */
function findInAnyLanguage(entries: Named, name: string): MenuEntityId | undefined {
  const known = inAnyLanguage.get(entries) ?? byName(entries, ({ name: texts }) => [...texts.values()]);
  inAnyLanguage.set(entries, known);
  return known.get(normalizeCatalogueName(name));
}

/** A question about a catalogue. Asked together, questions share the tables, which are built when first needed. */
export type CatalogueQuery<T> = (tables: CatalogueTables) => T;
export const runCatalogueQuery = <T>(args: CatalogueQueryArgs, query: CatalogueQuery<T>): T =>
  query(new CatalogueTables(args));

/** Where a record of the type S keeps its choice of dishes. */
export interface ProductSelectionSource<S> {
  readonly products: (selection: S) => readonly ProductSelection[];
  readonly otherProducts: (selection: S) => readonly EveryOtherProduct[];
  readonly packagingContainers: (selection: S) => readonly EveryPackagingContainer[];
  readonly additionalProducts: (selection: S) => readonly AdditionalProductsInPrintedOrder[];
  readonly includedCategories: (selection: S) => KnownEntities;
  readonly includedProducts: (selection: S) => KnownEntities;
}
const nothingKnown: KnownEntities = new Map();

export const printablesSelectionSource: ProductSelectionSource<Printables> = {
  products: (printables) => printables.printedOrdersWithProducts,
  otherProducts: (printables) => printables.printedOtherProducts ?? [],
  packagingContainers: (printables) => printables.printedPackagingContainers ?? [],
  additionalProducts: (printables) => printables.additionalProductsInPrintedOrder ?? [],
  includedCategories: (printables) => printables.includedCategories ?? nothingKnown,
  includedProducts: (printables) => printables.includedProducts ?? nothingKnown,
};
export const kdsProductSelectionSource: ProductSelectionSource<DisplayConfig> = {
  products: (config) => config.products,
  otherProducts: (config) => config.otherProducts,
  packagingContainers: () => [],
  additionalProducts: (config) => config.additionalProducts ?? [],
  includedCategories: (config) => config.includedCategories ?? nothingKnown,
  includedProducts: (config) => config.includedProducts ?? nothingKnown,
};

export const selectionFulfillmentOfOrder = ({ tag }: Pick<OrderInfoFulfillment, "tag">): SelectionFulfillment =>
  tag === "DineIn" ? "DineIn" : "TakeawayAndDelivery";

/** Whose choice of dishes counts, and for which kind of order. */
export interface AppliedSelection<S> {
  readonly source: ProductSelectionSource<S>;
  readonly selection: S;
  readonly fulfillment: Pick<OrderInfoFulfillment, "tag">;
}

type Rule = { readonly restaurant: RestaurantId; readonly fulfillmentMethod: SelectionFulfillment | undefined };
const appliesTo =
  (restaurantId: RestaurantId, fulfillment: AppliedSelection<unknown>["fulfillment"]) =>
  ({ restaurant, fulfillmentMethod }: Rule): boolean =>
    restaurant === restaurantId &&
    (fulfillmentMethod === undefined || fulfillmentMethod === selectionFulfillmentOfOrder(fulfillment));

/** The categories that a line's parts name, and its product's own; none when the catalogue knows none of them. */
function categoriesOfLine(tables: CatalogueTables, { name, description }: ItemInfo): readonly MenuEntityId[] {
  const { products, categories } = tables.args.catalogue;
  const parts = description.tag === "ProductDescription" ? description.productParts : [];
  const named = parts.flatMap(({ category }) => (category === undefined ? [] : (tables.category(category) ?? [])));
  const product = tables.product(name);
  const own = product === undefined ? undefined : products.get(product)?.category;
  return own !== undefined && categories.has(own) ? [...named, own] : named;
}

/**
 * Whether the line is chosen. What the choice hasn't seen yet, because it was saved before the dish was added, counts as
 * chosen; a line that the catalogue doesn't know at all is chosen with the "other products".
 */
function isSelected<S>(tables: CatalogueTables, applied: AppliedSelection<S>): (item: ItemInfo) => boolean {
  const { source, selection, fulfillment } = applied;
  const { restaurantId } = tables.args;
  const applies = appliesTo(restaurantId, fulfillment);
  const rules = source.products(selection).filter(applies);
  const products = new Set(rules.flatMap((rule) => (rule.tag === "SingleProduct" ? rule.product : [])));
  const chosenCategories = new Set(rules.flatMap((rule) => (rule.tag === "SingleProduct" ? [] : rule.category)));
  const withOthers = source.otherProducts(selection).some(applies);
  const withContainers = source.packagingContainers(selection).some(applies);
  const knownProducts = source.includedProducts(selection).get(restaurantId);
  const knownCategories = source.includedCategories(selection).get(restaurantId);
  return (item) => {
    const product = tables.product(item.name);
    const categories = categoriesOfLine(tables, item);
    const isContainer = tables.packagingContainer(item.name) !== undefined;
    if (product === undefined && categories.length === 0 && !isContainer) return withOthers;
    return (
      (product !== undefined && (products.has(product) || !knownProducts?.has(product))) ||
      categories.some((category) => chosenCategories.has(category)) ||
      (categories.length > 0 && !categories.some((category) => knownCategories?.has(category))) ||
      (isContainer && withContainers)
    );
  };
}

/** Whether the line, unless it is chosen itself, is listed briefly on the printout. */
function isAdditional<S>(tables: CatalogueTables, applied: AppliedSelection<S>): (item: ItemInfo) => boolean {
  const { source, selection, fulfillment } = applied;
  const rules = source.additionalProducts(selection).filter(appliesTo(tables.args.restaurantId, fulfillment));
  const listed = new Set(rules.map(({ category }) => category));
  return (item) => categoriesOfLine(tables, item).some((category) => listed.has(category));
}

interface Partition<T> {
  readonly yes: readonly T[];
  readonly no: readonly T[];
}
const partition = <T>(items: readonly T[], test: (item: T) => boolean): Partition<T> => {
  const answers = items.map(test);
  return { yes: items.filter((_, i) => answers[i]), no: items.filter((_, i) => !answers[i]) };
};

export const isItemInProductSelection =
  <S>(applied: AppliedSelection<S>, item: ItemInfo): CatalogueQuery<boolean> =>
  (tables) =>
    isSelected(tables, applied)(item);

export const partitionSelectedItems =
  <S>(applied: AppliedSelection<S>, items: readonly ItemInfo[]): CatalogueQuery<Partition<ItemInfo>> =>
  (tables) =>
    partition(items, isSelected(tables, applied));

/** For the lines that aren't selected. */
export const partitionAdditionalProducts =
  <S>(applied: AppliedSelection<S>, items: readonly ItemInfo[]): CatalogueQuery<Partition<ItemInfo>> =>
  (tables) =>
    partition(items, isAdditional(tables, applied));

/** Whether a product or category existed when the choice was last saved. */
type ExplicitlyIncluded = <S>(
  saved: Omit<AppliedSelection<S>, "fulfillment">,
  restaurant: RestaurantId,
  id: MenuEntityId,
) => boolean;
export const productExplicitlyIncluded: ExplicitlyIncluded = ({ source, selection }, restaurant, id) =>
  source.includedProducts(selection).get(restaurant)?.has(id) ?? false;
export const categoryExplicitlyIncluded: ExplicitlyIncluded = ({ source, selection }, restaurant, id) =>
  source.includedCategories(selection).get(restaurant)?.has(id) ?? false;
