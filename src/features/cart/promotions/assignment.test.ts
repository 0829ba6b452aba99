/*
 * Runs whole carts through the promotion engine and compares what each promotion ends up doing.
 * The fixture builds orders and promotions and turns the result into strings such as "1 on Pizza
 * 1: -5": promotion, unit and change in price, without a unit where it applies to the cart. The
 * cases cover amounts and rounding, which promotions go together, and which dish gets which
 * discount.
 */
import { expect, test } from "vitest";
import { categories } from "../../../../sim/sampleIds.ts";
import { moneyFromNumber } from "../../../core/money.ts";
import type { Prize } from "../../../model/promotions/promotion.ts";
import { applied, line, off, ofCart, ofProducts, order, percent, run } from "./engine.fixture.ts";
import type { EnginePromotion } from "./enginePromotion.ts";
import type { EngineOrder } from "./promotionalItem.ts";

const always = { tag: "Always" } as const;
/**
 * The minimum is compared with what is left after the dishes' discounts: two pizzas of 26 less 5
 * make 47 and miss 50, two of 27.5 less 5 make exactly 50 and reach it.
 */
const from = (amount: number) => ({ tag: "CartValue", minCartValue: moneyFromNumber(amount) }) as const;
/**
 * A prize of one free dish. Its value shows up as a positive amount, unlike a discount.
 */
const free = (name: string, value: number): Prize => ({
  tag: "Freeby",
  contents: [{ productName: name, productValue: moneyFromNumber(value), vatRate: undefined }],
});
/**
 * Spread over the conditions of a dish promotion, so that it accepts drinks as well as pizzas.
 */
const pizzasAndDrinks = {
  productFilter: [{ tag: "ProductCategoryIdFilter", contents: [categories.pizza, categories.drinks] }],
} as const;
const cola = (price: number, quantity = 1) => line("Cola", price, quantity, { productCategoryId: categories.drinks });
const pizza = (price: number, quantity = 1) => line("Pizza", price, quantity);

// In the first case the prices 30, 25, 20, 15 and 10 form two pairs: 10 is halved against 30, and
// 15 against 25, while 20 stays over. In the greedy case promotion 1 is taken first and admits
// just 2 beside it, for 3 in total, though 2, 3 and 4 together would bring 9. Where two promotions
// can't be combined, 1 names 2 but not the reverse, so one side's consent isn't enough. Where
// another promotion requires a dish, two discounts of 3 win over one of 4 that would bind both
// dishes.
test.each<readonly [string, EngineOrder, readonly EnginePromotion[], readonly string[]]>([
  [
    "half off every second pizza",
    order(pizza(30), line("Salami", 25), line("Tonno", 20), line("Hawaii", 15), line("Calzone", 10)),
    [ofProducts(1, percent(50), { numRequiredItems: 2, repeatable: true })],
    ["1 on Calzone 1: -5", "1 on Hawaii 1: -7.5"],
  ],
  ["no more than the dish costs", order(pizza(10)), [ofProducts(1, off(15))], ["1 on Pizza 1: -10"]],
  ["the amount itself", order(pizza(10)), [ofProducts(1, off(5))], ["1 on Pizza 1: -5"]],
  ["exact halves to even, down", order(pizza(0.01)), [ofProducts(1, percent(50))], ["1 on Pizza 1: 0"]],
  ["exact halves to even, up", order(pizza(0.03)), [ofProducts(1, percent(50))], ["1 on Pizza 1: -0.02"]],
  ["what isn't an exact half in doubles", order(pizza(0.05)), [ofProducts(1, percent(10))], ["1 on Pizza 1: -0.01"]],
  ["at most all of it", order(pizza(8)), [ofCart(1, percent(150), always)], ["1: -8"]],
  ["a surcharge", order(pizza(8)), [ofCart(1, percent(-20), always)], ["1: 1.6"]],
  ["what a free dish is worth", order(pizza(8)), [ofCart(1, free("Tiramisu", 21), always)], ["1: 21"]],
  [
    "cart discounts, each of the whole subtotal",
    order(pizza(50, 2)),
    [ofCart(1, percent(10), always, { beside: [2] }), ofCart(2, percent(20), always, { beside: [1] })],
    ["1: -10", "2: -20"],
  ],
  [
    "the first of two that can't be combined",
    order(pizza(50)),
    [ofCart(1, percent(10), always, { beside: [2] }), ofCart(2, percent(20), always)],
    ["1: -5"],
  ],
  [
    "the greedy choice, though another would be larger",
    order(pizza(10)),
    [
      ofCart(1, off(1), always, { beside: [2] }),
      ofCart(2, off(2), always, { beside: [1, 3, 4] }),
      ofCart(3, off(3), always, { beside: [2, 4] }),
      ofCart(4, off(4), always, { beside: [2, 3] }),
    ],
    ["1: -1", "2: -2"],
  ],
  [
    "nothing for a minimum value that the dishes' discounts undercut",
    order(pizza(26, 2)),
    [ofCart(1, off(9), from(50), { beside: [2] }), ofProducts(2, off(5), {}, { beside: [1] })],
    ["1: -", "2 on Pizza 2: -5"],
  ],
  [
    "a minimum value just reached",
    order(pizza(27.5, 2)),
    [ofCart(1, off(9), from(50), { beside: [2] }), ofProducts(2, off(5), {}, { beside: [1] })],
    ["1: -9", "2 on Pizza 2: -5"],
  ],
  [
    "as many dishes as possible",
    order(pizza(20), cola(20)),
    [ofProducts(1, percent(50), pizzasAndDrinks), ofProducts(2, percent(10))],
    ["1 on Cola 1: -10", "2 on Pizza 1: -2"],
  ],
  [
    "one dish twice, if the promotions allow it",
    order(pizza(20)),
    [ofProducts(1, percent(50), {}, { beside: [2] }), ofProducts(2, percent(10), {}, { beside: [1] })],
    ["1 on Pizza 1: -10", "2 on Pizza 1: -2"],
  ],
  [
    "not the dishes that another one requires",
    order(pizza(30), line("Salami", 20)),
    [ofProducts(1, off(4), { numRequiredItems: 2 }), ofProducts(2, off(3), { repeatable: true })],
    ["2 on Pizza 1: -3", "2 on Salami 1: -3"],
  ],
  [
    "only what is on by itself at the till",
    order(pizza(10)),
    [ofCart(1, off(1), always, { autoAssignable: true, posAutoAssignable: false }), ofCart(2, off(2), always)],
    ["2: -2"],
  ],
  [
    "no dish discount beside a cart discount that excludes it",
    order(pizza(10)),
    [ofProducts(1, off(1)), ofCart(2, off(2), always)],
    ["2: -2"],
  ],
  [
    "ten dish discounts at most",
    order(pizza(1, 11)),
    [ofProducts(1, percent(100), { repeatable: true })],
    Array.from({ length: 10 }, (_, i) => `1 on Pizza ${i + 1}: -1`),
  ],
])("promotions bring %s", (_, cart, promotions, expected) => {
  // Compares the full list in order, so a promotion that should stay off must be missing from it,
  // and an extra or reordered one fails the case.
  expect(applied(run(cart, promotions))).toEqual(expected);
});
