/*
 * Works out which promotions an order qualifies for, and splits its units into the groups that
 * each promotion could be applied to. Both paths find their units through `matchingUnits`. For the
 * groups, units are first sorted from dearest to cheapest, and the grouping functions rely on that
 * order when they take required units from the front and prizes from the back. The resulting items
 * say where a promotion could go; choosing among them happens elsewhere.
 */
import { additiveSum } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { compareValues, equal, optional } from "../../../core/schema.ts";
import { SortedSet } from "../../../core/sortedMap.ts";
import { MenuEntityId } from "../../../core/uuid.ts";
import { CustomParameterValues, ItemId } from "../../../model/menu/vocabulary.ts";
import type { ProductFilter } from "../../../model/promotions/promotion.ts";
import type { EnginePromotion } from "./enginePromotion.ts";
import { newPromotionalItem, unitOrder } from "./promotionalItem.ts";
import type { EngineOrder, EngineProduct, EngineProductItem, EnginePromotionalItem } from "./promotionalItem.ts";

type Units = readonly EngineProductItem[];

/**
 * A product without an item id, category or value for the parameter doesn't match the filter that
 * asks for it.
 */
function matchesProductFilter(product: EngineProduct, filter: ProductFilter): boolean {
  const { customParameters, isCombo, itemId, productCategoryId } = product;
  switch (filter.tag) {
    case "ItemIdFilter":
      return itemId !== undefined && filter.contents.some((id) => equal(ItemId, id, itemId));
    case "ProductCategoryIdFilter":
      return productCategoryId !== undefined && filter.contents.includes(productCategoryId);
    case "ParameterValueFilter": {
      const [parameter, choices] = filter.contents;
      const chosen = customParameters.get(parameter);
      return chosen !== undefined && choices.includes(chosen);
    }
    case "AnyComboFilter":
      return isCombo;
  }
}

/** The units that a promotion asks for. */
function matchingUnits({ productItems }: EngineOrder, filters: readonly ProductFilter[]): Units {
  // Units of one product share the object, so each product is tested once against the filters,
  // however many units it has.
  const products = [...new Set(productItems.map(({ product }) => product))];
  const matching = new Set(
    products.filter((product) => filters.some((filter) => matchesProductFilter(product, filter))),
  );
  // Filtering the original list keeps its order, which the grouping below depends on.
  return productItems.filter(({ product }) => matching.has(product));
}

/**
 * Adds up units, not lines, so a dish ordered twice counts twice. Discounts play no part here.
 */
export const orderSubtotal = ({ productItems }: EngineOrder): Money =>
  additiveSum(productItems.map(({ product }) => product.productPrice));

/** The promotions that the order qualifies for. */
export function applicablePromotions(
  order: EngineOrder,
  promotions: readonly EnginePromotion[],
): readonly EnginePromotion[] {
  const subtotal = orderSubtotal(order);
  return promotions.filter(({ conditions, promotionType }) => {
    if (promotionType === "InformationOnly") return false;
    if (conditions.tag === "ProductPromotion") {
      const { numRequiredItems, productFilter } = conditions.contents;
      // An empty filter list matches no unit, so such a promotion qualifies only if it requires
      // none.
      return matchingUnits(order, productFilter).length >= numRequiredItems;
    }
    switch (conditions.contents.tag) {
      case "Loyalty":
      case "FirstOrder":
      case "Never":
        return false;
      case "CartValue":
        // A subtotal equal to the minimum is enough.
        return subtotal >= conditions.contents.minCartValue;
      case "HasCoupon":
      case "Always":
        return true;
    }
  });
}

const categoryOrder = optional(MenuEntityId);
const itemOrder = optional(ItemId);
/**
 * The arguments of the price are swapped to put the dearest first. The other criteria separate
 * products of equal price, so that the grouping doesn't hang on the order of the cart's lines.
 */
const compareProducts = (a: EngineProduct, b: EngineProduct): number =>
  compareValues(b.productPrice, a.productPrice) ||
  categoryOrder.compare(a.productCategoryId, b.productCategoryId) ||
  itemOrder.compare(a.itemId, b.itemId) ||
  CustomParameterValues.compare(a.customParameters, b.customParameters) ||
  compareValues(a.isCombo, b.isCombo);
/** Dearest first. */
const productItemOrder = (a: EngineProductItem, b: EngineProductItem): number =>
  (a.product === b.product ? 0 : compareProducts(a.product, b.product)) ||
  unitOrder.compare(a.productItemKey, b.productItemKey);

/** One use of a promotion: the units that may get the prize, and those that it requires. */
type Group = readonly [prizes: Units, required: Units];

/** The dearest units pay for the prizes of the cheapest. */
function repeatableGroups(size: number, units: Units): readonly Group[] {
  // The general formula would make the same groups but from the cheapest up; here the dearest
  // comes first, and with it the lowest item number.
  if (size === 1) return units.map((unit) => [[unit], []]);
  // With 30, 25, 20, 15, 10 and a size of 2 there are two groups: 10 for 30 and 15 for 25.
  // Required units advance from the front by size - 1 per group while prizes move in from the
  // back. As the groups use at most all units, the two ends don't overlap, and a remainder stays
  // in the middle.
  return Array.from({ length: Math.floor(units.length / size) }, (_, i) => [
    [units[units.length - 1 - i]!],
    units.slice(i * (size - 1), (i + 1) * (size - 1)),
  ]);
}

/** The prize may go to any of the cheapest units that are left. */
function singleGroup(size: number, units: Units): readonly Group[] {
  // For a size of 3 and the prices 50, 40, 30, 10, 10, the units of 50 and 40 are required, and
  // both tens may get the prize.
  const rest = units.slice(size - 1);
  const cheapest = rest.at(-1)?.product.productPrice;
  const prizes = rest.filter(({ product }) => product.productPrice === cheapest);
  // With fewer units than the size nothing is left for a prize, so there is no group.
  return prizes.length === 0 ? [] : [[prizes, units.slice(0, size - 1)]];
}

const keysOf = (units: Units) => units.map(({ productItemKey }) => productItemKey);

/** One item for each time that a promotion can be applied, all of them off. */
export function distributePromotions(
  order: EngineOrder,
  promotions: readonly EnginePromotion[],
): readonly EnginePromotionalItem[] {
  // Copied before sorting, since `sort` works in place and would reorder the caller's list.
  const dearestFirst = { ...order, productItems: [...order.productItems].sort(productItemOrder) };
  const targetsOf = ({ conditions }: EnginePromotion): readonly Pick<EnginePromotionalItem, "target" | "source">[] => {
    if (conditions.tag === "CartPromotion") return [{ target: { tag: "TargetCart" }, source: { tag: "NoSource" } }];
    const { numRequiredItems, productFilter, repeatable } = conditions.contents;
    const groups = repeatable ? repeatableGroups : singleGroup;
    // A required number of 0 is raised to 1, because a size of 0 would divide by zero and give
    // negative slice bounds.
    return groups(Math.max(1, numRequiredItems), matchingUnits(dearestFirst, productFilter)).map(
      ([prizes, required]) => ({
        target: { tag: "TargetProductItems", contents: new SortedSet(unitOrder, keysOf(prizes)) },
        source: { tag: "SourceProductItems", contents: keysOf(required) },
      }),
    );
  };
  // Numbered after flattening, so ids run from 1 through all promotions and are unique within the
  // result. They depend on the order of promotions and groups.
  return promotions
    .flatMap((promotion) => targetsOf(promotion).map((targets) => ({ promotion, ...targets })))
    .map((item, i) => newPromotionalItem(order.assignmentMode, { ...item, promotionalItemId: i + 1 }));
}
