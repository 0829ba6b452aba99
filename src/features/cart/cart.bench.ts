import { expect, test } from "vitest";
import { ratio } from "../../../scripts/ratio.ts";
import { entities, entityId, promotion, words, zloty } from "../../../sim/menuParts.ts";
import { categories, dishes, drinks, pizzas, sampleRestaurantId } from "../../../sim/sampleIds.ts";
import { sampleMenu } from "../../../sim/sampleMenu.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import { PromotionId } from "../../model/ids.ts";
import type { Promotion } from "../../model/promotions/promotion.ts";
import { cartItemCount, emptyCart } from "./cart.ts";
import { dishKey, menuWith, orderedFrom, withMore } from "./cart.fixture.ts";

const ids = Array.from({ length: 12 }, (_, i) => PromotionId(i + 1));
/** Nine for dishes, which compete for them, and three for the cart, which go with everything. */
const promotions = ids.map((id, i): Promotion => {
  const isOfCart = i >= 9;
  const category = [categories.pizza, categories.pasta, categories.drinks][i % 3]!;
  return promotion(id, sampleRestaurantId, words(`Promotion ${id}`), {
    combineTo: { tag: "PromotionIdFilter", contents: isOfCart ? ids : ids.slice(9) },
    conditions: isOfCart
      ? { tag: "CartPromotion", contents: { tag: "CartValue", minCartValue: zloty(20 * i) } }
      : {
          tag: "ProductPromotion",
          contents: {
            numRequiredItems: 1 + (i % 4),
            productFilter: [{ tag: "ProductCategoryIdFilter", contents: [category, categories.drinks] }],
            repeatable: i % 4 === 1,
          },
        },
    enableAutoselectPos: true,
    prize: { tag: "PercentageDiscount", contents: 10 },
  });
});

const usual = [...sampleMenu.catalogue.products];
const copies = Array.from({ length: 1500 - usual.length }, (_, i) => {
  return [entityId(1000, i), usual[i % usual.length]![1]] as const;
});
const menu = menuWith(promotions, { ...sampleMenu.catalogue, products: entities([...usual, ...copies]) });
const context = orderedFrom(menu);

const cartOf = (products: readonly MenuEntityId[], quantity: number) =>
  products.reduce((cart, id) => withMore(context, cart, dishKey(menu.catalogue, id), { more: quantity }), emptyCart);

/** As long as a screen shows one picture. */
function frame(): void {
  const end = performance.now() + 16;
  while (performance.now() < end);
}

test("a tap with 20 lines and 40 units in the cart / a frame", (measured) => {
  const products = [pizzas, dishes, drinks].flatMap((some) => Object.values(some).slice(0, 7)).slice(0, 20);
  const cart = cartOf(products, 2);
  expect([cart.products.length, cartItemCount(cart)]).toEqual([20, 40]);
  const tapped = dishKey(menu.catalogue, pizzas.margherita);
  expect(ratio(measured, () => withMore(context, cart, tapped), frame)).toBeLessThan(1);
});

test("a tap with a line of 1,000 units in the cart / a frame", (measured) => {
  const cart = cartOf([drinks.cola], 1000);
  const tapped = dishKey(menu.catalogue, drinks.cola);
  expect(ratio(measured, () => withMore(context, cart, tapped), frame)).toBeLessThan(60);
});
