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
/** The entries of each name, by ascending id. */
type ByName = ReadonlyMap<string, readonly MenuEntityId[]>;

/** Finds entries by name; of several with the same one the one with the greatest id. */
class CatalogueTables {
  readonly args: CatalogueQueryArgs;
  #categories: ByName | undefined;
  #products: ByName | undefined;
  #containers: ByName | undefined;
  constructor(args: CatalogueQueryArgs) {
    this.args = args;
  }
  #byLocalizedName(entries: Named) {
    return byName(entries, ({ name }) => [localizedTextFor(this.args.locale, name)]);
  }
  category(name: string): MenuEntityId | undefined {
    this.#categories ??= byName(this.args.catalogue.categories, (category) => [category.name]);
    return lastNamed(this.#categories, name);
  }
  /** With a category only a dish of that. */
  product(name: string, category?: MenuEntityId): MenuEntityId | undefined {
    const { products } = this.args.catalogue;
    this.#products ??= this.#byLocalizedName(products);
    const isWanted = (id: MenuEntityId): boolean => category === undefined || products.get(id)!.category === category;
    return lastNamed(this.#products, name, isWanted) ?? lastNamed(inAnyLanguage(products), name, isWanted);
  }
  packagingContainer(name: string): MenuEntityId | undefined {
    const { packagingContainers: containers } = this.args.catalogue;
    this.#containers ??= this.#byLocalizedName(containers);
    return lastNamed(this.#containers, name) ?? lastNamed(inAnyLanguage(containers), name);
  }
}
function byName<T>(entries: ReadonlyMap<MenuEntityId, T>, names: (entry: T) => readonly string[]): ByName {
  const found = new Map<string, MenuEntityId[]>();
  for (const [id, entry] of entries) {
    for (const name of names(entry).map(normalizeCatalogueName)) {
      const namesakes = found.get(name);
      if (namesakes) namesakes.push(id);
      else found.set(name, [id]);
    }
  }
  return found;
}
const lastNamed = (entries: ByName, name: string, isWanted: (id: MenuEntityId) => boolean = () => true) =>
  entries.get(normalizeCatalogueName(name))?.filter(isWanted).at(-1);

const allLanguages = new WeakMap<Named, ByName>();
/** A line is named in the language of its customer, or of the terminal that took it: not always in this one's. */
function inAnyLanguage(entries: Named): ByName {
  const known = allLanguages.get(entries) ?? byName(entries, ({ name: texts }) => [...texts.values()]);
  allLanguages.set(entries, known);
  return known;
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

/** A dish as far as the catalogue knows it: at least one of the two. */
interface KnownDish {
  readonly product: MenuEntityId | undefined;
  readonly category: MenuEntityId | undefined;
}

/**
 * What the catalogue knows of a line's dish, or of each half. Dishes of several categories may have one name: the category that
 * the line names decides. A dish that isn't in it has left the menu since, or gone elsewhere.
 */
function dishesOfLine(tables: CatalogueTables, { name, description }: ItemInfo): readonly KnownDish[] {
  const { products, categories } = tables.args.catalogue;
  const named = (names: readonly string[], within?: MenuEntityId): readonly KnownDish[] =>
    names.flatMap((one) => {
      const product = tables.product(one, within);
      if (product === undefined) return [];
      const { category } = products.get(product)!;
      return { product, category: categories.has(category) ? category : undefined };
    });
  const parts = description.tag === "ProductDescription" ? description.productParts : [];
  if (parts.length === 0) return named([name]);
  return parts.flatMap((part) => {
    const names = [part.product, name];
    const category = part.category === undefined ? undefined : tables.category(part.category);
    if (category === undefined) return named(names);
    const there = named(names, category);
    return there.length > 0 ? there : [{ product: undefined, category }, ...named(names)];
  });
}

/**
 * Whether the line is chosen. What the choice hasn't seen yet, because it was saved before the dish was added, counts as
 * chosen; a line that the catalogue doesn't know at all is chosen with the "other products".
 */
function isSelected<S>(tables: CatalogueTables, applied: AppliedSelection<S>): (item: ItemInfo) => boolean {
  const { source, selection, fulfillment } = applied;
  const { restaurantId, catalogue } = tables.args;
  const applies = appliesTo(restaurantId, fulfillment);
  const rules = source.products(selection).filter(applies);
  const products = new Set(rules.flatMap((rule) => (rule.tag === "SingleProduct" ? rule.product : [])));
  const chosenCategories = new Set(rules.flatMap((rule) => (rule.tag === "SingleProduct" ? [] : rule.category)));
  const withOthers = source.otherProducts(selection).some(applies);
  const withContainers = source.packagingContainers(selection).some(applies);
  const knownProducts = source.includedProducts(selection).get(restaurantId);
  const knownCategories = source.includedCategories(selection).get(restaurantId);

  const hasProduct = (id: MenuEntityId): boolean => products.has(id) || !knownProducts?.has(id);
  const hasCategory = (id: MenuEntityId): boolean => chosenCategories.has(id) || !knownCategories?.has(id);
  /** For a dish that has left the menu: it may be one that was chosen. Better twice than nowhere. */
  const hasSomeOf = (wanted: MenuEntityId | undefined): boolean =>
    [...catalogue.products].some(([id, { category }]) => category === wanted && hasProduct(id)) ||
    [...products].some((id) => !catalogue.products.has(id));
  return (item) => {
    const dishes = dishesOfLine(tables, item);
    const isContainer = tables.packagingContainer(item.name) !== undefined;
    if (dishes.length === 0 && !isContainer) return withOthers;
    return (
      (isContainer && withContainers) ||
      dishes.some(
        ({ product, category }) =>
          (category !== undefined && hasCategory(category)) ||
          (product === undefined ? hasSomeOf(category) : hasProduct(product)),
      )
    );
  };
}

/** Whether the line, unless it is chosen itself, is listed briefly on the printout. */
function isAdditional<S>(tables: CatalogueTables, applied: AppliedSelection<S>): (item: ItemInfo) => boolean {
  const { source, selection, fulfillment } = applied;
  const rules = source.additionalProducts(selection).filter(appliesTo(tables.args.restaurantId, fulfillment));
  const listed = new Set<MenuEntityId | undefined>(rules.map(({ category }) => category));
  return (item) => dishesOfLine(tables, item).some(({ category }) => listed.has(category));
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
