/*
 * Checks how promotions are spread over the units of an order, before anything is assigned.
 * `distributePromotions` is tested for the grouping of units, the numbering of items and the
 * product filters, and `applicablePromotions` for the conditions an order must meet. Results are
 * compared as readable names instead of keys.
 */
import { expect, test } from "vitest";
import { categories, parameters, sizes } from "../../../../sim/sampleIds.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import { MenuEntityId } from "../../../core/uuid.ts";
import type { ProductFilter } from "../../../model/promotions/promotion.ts";
import { applicablePromotions, distributePromotions } from "./distribution.ts";
import { line, ofCart, ofProducts, order, percent, unitName } from "./engine.fixture.ts";
import { sourceUnits, targetUnits } from "./promotionalItem.ts";
import type { EnginePromotionalItem } from "./promotionalItem.ts";

/**
 * Writes the units that may get the prize, then "for", then those required. With nothing required
 * the text ends in "for ", which the expected strings keep.
 */
const namesOf = (item: EnginePromotionalItem): string =>
  [targetUnits(item), sourceUnits(item)].map((units) => units.map(unitName).join(", ")).join(" for ");

/** Units of these prices, named by them: two of 10 are "10 1" and "10 2". */
const priced = (...prices: readonly number[]) =>
  order(...[...new Set(prices)].map((price) => line(`${price}`, price, prices.filter((p) => p === price).length)));

// The columns are name, number of required items, repeatable, prices and expected groups. For "one
// of three", seven units make two groups: the last 5 goes with 50 and 40, the other 5 with 30 and
// 20, and 10 is left over. A promotion that isn't repeatable makes at most one group, whose prize
// may go to each unit at the lowest remaining price. Asking for 0 items acts like asking for 1.
test.each<readonly [string, number, boolean, readonly number[], readonly string[]]>([
  ["the cheapest for the dearest", 2, true, [10, 30, 20, 25, 15], ["10 1 for 30 1", "15 1 for 25 1"]],
  ["one of three", 3, true, [5, 5, 10, 20, 30, 40, 50], ["5 2 for 50 1, 40 1", "5 1 for 30 1, 20 1"]],
  ["each by itself", 1, true, [10, 20], ["20 1 for ", "10 1 for "]],
  ["each by itself, asked for none", 0, true, [10, 20], ["20 1 for ", "10 1 for "]],
  ["once, for any of the cheapest", 3, false, [10, 10, 30, 40, 50], ["10 1, 10 2 for 50 1, 40 1"]],
  ["once, for any at all", 1, false, [9, 9, 9], ["9 1, 9 2, 9 3 for "]],
  ["too few", 3, false, [40, 50], []],
])("a promotion goes to %s", (_, numRequiredItems, repeatable, prices, expected) => {
  const promotion = ofProducts(1, percent(10), { numRequiredItems, repeatable });
  expect(distributePromotions(priced(...prices), [promotion]).map(namesOf)).toEqual(expected);
});

// The promotion of each dish yields items 1 and 2, and the one of the cart goes on with 3 instead
// of starting again.
test("items are counted through all promotions, and all start switched off", () => {
  const each = ofProducts(2, percent(10), { repeatable: true });
  const items = distributePromotions(priced(10, 20), [each, ofCart(7, percent(5), { tag: "Always" })]);
  expect(items.map((item) => [item.promotionalItemId, item.promotion.promotionId])).toEqual([
    [1, 2],
    [2, 2],
    [3, 7],
  ]);
  expect(new Set(items.map(({ selection }) => selection.tag))).toEqual(new Set(["AutoDisabled"]));
});

test("equal dishes of two lines that differ in their notes count as the same units", () => {
  // Units are numbered within a dish, so the keys of the first line's two colas recur among the
  // second line's three. The target is a set, which leaves three of five.
  const items = distributePromotions(order(line("Cola", 9, 2), line("Cola", 9, 3)), [ofProducts(1, percent(10))]);
  expect(items.map(namesOf)).toEqual(["Cola 1, Cola 2, Cola 3 for "]);
});

/**
 * Both share one id and differ in the tag alone, so a filter for one must not match the other.
 */
const [margherita, combo] = [
  { tag: "ProductItem", contents: categories.starters },
  { tag: "ComboItem", contents: categories.starters },
] as const;
test.each<readonly [ProductFilter, readonly string[]]>([
  [{ tag: "ItemIdFilter", contents: [margherita] }, ["Pizza"]],
  [{ tag: "ItemIdFilter", contents: [combo] }, ["Set"]],
  [{ tag: "ProductCategoryIdFilter", contents: [categories.pizza, categories.drinks] }, ["Pizza", "Cola"]],
  [{ tag: "ParameterValueFilter", contents: [parameters.size, [sizes.large]] }, ["Pizza"]],
  [{ tag: "ParameterValueFilter", contents: [parameters.size, [sizes.small]] }, []],
  [{ tag: "AnyComboFilter" }, ["Set"]],
])("%j", (filter, expected) => {
  const customParameters = new SortedMap(MenuEntityId, [[parameters.size, sizes.large]]);
  // The last dish has no category, and none of the filters below is expected to match it.
  const dishes = order(
    line("Pizza", 30, 1, { customParameters, itemId: margherita }),
    line("Cola", 9, 1, { productCategoryId: categories.drinks }),
    line("Set", 50, 1, { isCombo: true, itemId: combo, productCategoryId: undefined }),
    line("Typed in", 5, 1, { productCategoryId: undefined }),
  );
  // Repeatable, so that every matching unit gets an item of its own, the dearest first: "Pizza" at
  // 30 comes before "Cola" at 9.
  const items = distributePromotions(dishes, [
    ofProducts(1, percent(10), { productFilter: [filter], repeatable: true }),
  ]);
  expect(items.map(namesOf)).toEqual(expected.map((name) => `${name} 1 for `));
});

test("what the order doesn't qualify for isn't offered", () => {
  // The subtotal is 10 + 20 = 30, so a minimum of 30 is met and one of 30.01 isn't; likewise two
  // units satisfy promotion 9 but not 10. The minimum values are read from a priced unit to get
  // them as `Money`.
  const promotions = [
    ofCart(1, percent(10), { tag: "FirstOrder" }),
    ofCart(2, percent(10), { tag: "Loyalty" }),
    ofCart(3, percent(10), { tag: "HasCoupon" }),
    ofCart(4, percent(10), { tag: "Always" }),
    ofCart(5, percent(10), { tag: "Never" }),
    ofCart(6, percent(10), { tag: "CartValue", minCartValue: priced(30).productItems[0]!.product.productPrice }),
    ofCart(7, percent(10), { tag: "CartValue", minCartValue: priced(30.01).productItems[0]!.product.productPrice }),
    ofCart(8, percent(10), { tag: "Always" }, { promotionType: "InformationOnly" }),
    ofProducts(9, percent(10), { numRequiredItems: 2 }),
    ofProducts(10, percent(10), { numRequiredItems: 3 }),
  ];
  // "HasCoupon" passes like "Always", whereas "FirstOrder" and "Loyalty" are turned down whatever
  // the order holds.
  expect(applicablePromotions(priced(10, 20), promotions).map(({ promotionId }) => promotionId)).toEqual([3, 4, 6, 9]);
});
