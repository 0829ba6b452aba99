/*
 * Tests the order in which promotions are taken, the equality of promotions and the decoding of
 * promotions and coupon answers. Small builders decode conditions from JSON, so the values have
 * the shape that the schemas produce. Tests on whole promotions start from one complete fixture
 * and replace single top-level fields of it.
 */
import { expect, test } from "vitest";
import { decodeJsonValue } from "../../core/jsonText.ts";
import { equal, unsafeDecode } from "../../core/schema.ts";
import type { Json } from "../../core/schema.ts";
import { menuIds as ids, wholePromotion } from "../menu/wholeMenu.fixture.ts";
import { comparePromotionConditions, Promotion, PromotionConditions } from "./promotion.ts";
import { GetActivePromotionsResponse } from "./promotionRequests.ts";

const products = (productFilter: Json, numRequiredItems = 1): PromotionConditions =>
  unsafeDecode(PromotionConditions, {
    tag: "ProductPromotion",
    contents: { numRequiredItems, productFilter, repeatable: false },
  });
const cart = (condition: Json): PromotionConditions =>
  unsafeDecode(PromotionConditions, { tag: "CartPromotion", contents: condition });
const items = (...contents: readonly Json[]): Json => ({ tag: "ItemIdFilter", contents });
const pizza = { tag: "ProductItem", contents: ids.margherita };
const combo = { tag: "ComboItem", contents: ids.combo };

test("promotions are taken by their conditions: products first, a cart value last", () => {
  // Written in the expected order: no filter comes before any filter, a list before the longer one
  // that it begins, and then the kind of filter decides.
  const ordered = [
    products([]),
    products([items(pizza)]),
    products([items(pizza), { tag: "AnyComboFilter" }]),
    products([items(pizza, combo)]),
    products([items(combo)]),
    products([{ tag: "ProductCategoryIdFilter", contents: [ids.pizzas] }]),
    products([{ tag: "ParameterValueFilter", contents: [ids.size, [ids.large]] }]),
    products([{ tag: "AnyComboFilter" }]),
    cart({ tag: "FirstOrder" }),
    cart({ tag: "Loyalty" }),
    cart({ tag: "HasCoupon" }),
    cart({ tag: "Always" }),
    cart({ tag: "Never" }),
    cart({ tag: "CartValue", minCartValue: 20 }),
    cart({ tag: "CartValue", minCartValue: 30 }),
  ];
  // The sort starts from the reversed list. Sorting is stable, so two neighbours that compared as
  // 0 would stay reversed and fail the test.
  expect([...ordered].reverse().sort(comparePromotionConditions)).toEqual(ordered);
});

test("conditions that are taken together still differ", () => {
  const [one, two] = [products([items(pizza)]), products([items(pizza)], 2)];
  // The filters are the same and the required numbers, 1 and 2, aren't looked at, so the
  // comparison gives 0 while `equal` still tells the two apart.
  expect(comparePromotionConditions(one, two)).toBe(0);
  expect(equal(PromotionConditions, one, two)).toBe(false);
});

test("a promotion differs by any field, but its consumers are a set", () => {
  const promotion = unsafeDecode(Promotion, wholePromotion);
  // The spread replaces whole top-level fields, and the result is decoded again before it is
  // compared.
  const isSame = (change: Json): boolean =>
    equal(Promotion, promotion, unsafeDecode(Promotion, { ...wholePromotion, ...(change as object) }));
  expect(isSame({ enabledMenuConsumers: ["VEK", "VEK"] })).toBe(true);
  expect(isSame({ imageUrl: null })).toBe(false);
});

// The error gives the path to the fault. In the second row the amount sits under `contents`, but
// "CartValue" has a named field, so `minCartValue` is what is found missing.
test.each<readonly [Json, string]>([
  [{ combineTo: [8] }, "at .combineTo: Expected Object"],
  [
    { conditions: { tag: "CartPromotion", contents: { tag: "CartValue", contents: 30 } } },
    "at .conditions: at .minCartValue: Expected Number",
  ],
  [{ availableAt: "Anywhere" }, 'at .availableAt: Invalid enum tag value: "Anywhere"'],
])("%# is refused", (change, error) => {
  expect(decodeJsonValue(Promotion, { ...wholePromotion, ...(change as object) })).toEqual({ ok: false, error });
});

// Any `Left` makes the answer a failure, even beside a `Right`, and what it holds isn't passed on
// as an error.
test.each<readonly [Json, unknown]>([
  [{ Left: null }, { ok: false, error: undefined }],
  [
    { Left: [], Right: [] },
    { ok: false, error: undefined },
  ],
  [{ Right: [] }, { ok: true, value: [] }],
])("a coupon's answer %j", (json, answer) => {
  expect(unsafeDecode(GetActivePromotionsResponse, json)).toEqual(answer);
});
