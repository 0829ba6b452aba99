/*
 * Turns the flat maps of a catalogue into a list of categories, each with its products, and
 * answers small questions about the result. Products are first grouped by category id, then each
 * category picks up its group, and finally both levels are sorted by name. The helpers at the end
 * read only the finished view, so whatever was dropped while building it is missing from their
 * answers too.
 */
import { naturalCompare } from "../../core/naturalSort.ts";
import { SortedSet } from "../../core/sortedMap.ts";
import { MenuEntityId } from "../../core/uuid.ts";
import type { Locale } from "../../i18n/locale.ts";
import type { Catalogue } from "./catalogue.ts";
import { localizedTextFor } from "./localizedText.ts";
import type { CatalogueCategory, CatalogueProduct } from "./product.ts";

interface ProductInView {
  readonly id: MenuEntityId;
  readonly product: CatalogueProduct;
  readonly translatedName: string;
}
interface CategoryInView {
  readonly id: MenuEntityId;
  readonly category: CatalogueCategory;
  /**
   * A category's name is one plain string, the same in every locale, unlike the translated names
   * of products.
   */
  readonly name: string;
  readonly products: readonly ProductInView[];
}
/** A catalogue as people pick dishes from it: categories with their products, both in the order of their names. */
export interface CatalogueView {
  readonly categories: readonly CategoryInView[];
}

/**
 * Names are upper-cased once per item and not in each comparison, which makes the order ignore
 * case. The first `map` makes a new array, so sorting leaves the caller's untouched, and items
 * with equal names keep their order.
 */
const sortedByName = <T>(name: (item: T) => string, items: readonly T[]): readonly T[] =>
  items
    .map((item) => ({ item, upperCased: name(item).toUpperCase() }))
    .sort((a, b) => naturalCompare(a.upperCased, b.upperCased))
    .map(({ item }) => item);

/** Categories without products don't appear, nor do products whose category the catalogue lacks. */
export function categoriesWithProducts(locale: Locale, catalogue: Catalogue): CatalogueView {
  const groups = new Map<MenuEntityId, ProductInView[]>();
  for (const [id, product] of catalogue.products) {
    const group = groups.get(product.category) ?? [];
    groups.set(product.category, group);
    group.push({ id, product, translatedName: localizedTextFor(locale, product.name) });
  }
  const categories = [...catalogue.categories].flatMap(([id, category]) => {
    const products = groups.get(id);
    // The empty array makes `flatMap` drop the category. Groups whose category id isn't in the
    // catalogue are simply never asked for.
    if (products === undefined) return [];
    return { id, category, name: category.name, products: sortedByName((item) => item.translatedName, products) };
  });
  return { categories: sortedByName(({ name }) => name, categories) };
}

/**
 * Gives 0 for a category that isn't in the view, whether it has no products or doesn't exist.
 */
export const categoryProductCount = (view: CatalogueView, category: MenuEntityId): number =>
  view.categories.find(({ id }) => id === category)?.products.length ?? 0;

/**
 * The set is ordered by id, not by name as the view is.
 */
export const catalogueViewProductIds = (view: CatalogueView): ReadonlySet<MenuEntityId> =>
  new SortedSet(
    MenuEntityId,
    view.categories.flatMap(({ products }) => products.map(({ id }) => id)),
  );

export const catalogueViewCategoryIds = (view: CatalogueView): ReadonlySet<MenuEntityId> =>
  new SortedSet(
    MenuEntityId,
    view.categories.map(({ id }) => id),
  );
