/*
 * Tests two sides of promotions in a cart: which of them an order is offered, and when one goes on
 * by itself. The first part filters a made-up menu by fulfilment and payment method. The second
 * carries one cart through three hours of a day, with refreshes, a round trip through storage and
 * added dishes, and follows the total.
 */
import { expect, test } from "vitest";
import { promotion, words } from "../../../sim/menuParts.ts";
import { pizzas, sampleRestaurantId } from "../../../sim/sampleIds.ts";
import type { AvailableAt, Promotion } from "../../model/promotions/promotion.ts";
import { cartTotal, emptyCart } from "./cart.ts";
import type { Cart, CartContext } from "./cart.ts";
import { dishKey, menuWith, orderedFrom, usualMenu, withMore } from "./cart.fixture.ts";
import { applyCartAction } from "./cartActions.ts";
import { promotionsForCart } from "./cartPromotions.ts";
import { restoreCart, serializeCart } from "./storedCart.ts";

/**
 * A promotion that any cart meets, so only the fields given on top can keep it from being offered.
 */
const offer = (id: number, fields: Partial<Promotion>): Promotion =>
  promotion(id, sampleRestaurantId, words(""), {
    conditions: { tag: "CartPromotion", contents: { tag: "Always" } },
    prize: { tag: "PercentageDiscount", contents: 10 },
    ...fields,
  });
/**
 * The position here plus one is the promotion's id, so the expected lists below depend on this
 * order: 2 is "DeliveryOnly", 6 "RestaurantAndTakeaway".
 */
const places: readonly AvailableAt[] = [
  "Everywhere",
  "DeliveryOnly",
  "TakeawayOnly",
  "RestaurantOnly",
  "DeliveryAndTakeaway",
  "RestaurantAndTakeaway",
];
/**
 * 9 has a group and drops out only when payment is known to be offline; 8 asks for loyalty and is
 * in none of the expected lists.
 */
const menu = menuWith([
  offer(9, { groupId: "partners" }),
  offer(8, { conditions: { tag: "CartPromotion", contents: { tag: "Loyalty" } } }),
  ...places.map((availableAt, i) => offer(i + 1, { availableAt })),
]);

test.each([
  [{}, [1, 2, 3, 4, 5, 6, 9]],
  [{ fulfillmentMethod: "Delivery" }, [1, 2, 5, 9]],
  [{ fulfillmentMethod: "Takeaway" }, [1, 3, 5, 6, 9]],
  [{ fulfillmentMethod: "DineIn" }, [1, 4, 6, 9]],
  [{ fulfillmentMethod: "DineIn", paymentMethod: "PaymentMethodOnline" }, [1, 4, 6, 9]],
  [{ fulfillmentMethod: "DineIn", paymentMethod: "PaymentMethodOffline" }, [1, 4, 6]],
] as const)("an order with %j is offered %j", (methods, expected) => {
  // The order is compared too: offers come sorted by id, though 9 stands first in the menu above.
  expect(promotionsForCart(orderedFrom(menu, methods)).map(({ promotionId }) => promotionId)).toEqual(expected);
});

test("a happy hour begins by itself when it is open, and keeps what it has given", () => {
  const margherita = dishKey(usualMenu.catalogue, pizzas.margherita);
  // Of these hours, only at 16 does the promotion go on by itself.
  const [noon, afternoon, evening] = [12, 16, 18].map((hour) => orderedFrom(usualMenu, { hour }));
  const refresh = (context: CartContext | undefined, cart: Cart): Cart =>
    applyCartAction(context!, { tag: "RefreshCart" }, cart);
  const early = withMore(noon!, emptyCart, margherita);
  expect(cartTotal(early)).toBe(2900);
  const [offer] = early.promotionalItems;
  // Staff may grant it while it is closed, and the refresh after it must not take it back: 2900
  // less 20% is 2320.
  const granted = applyCartAction(noon!, { tag: "SetPromotionalItemEnabled", item: offer!, enabled: true }, early);
  expect(cartTotal(refresh(noon, granted))).toBe(2320);

  const open = refresh(afternoon, early);
  expect(cartTotal(open)).toBe(2320);
  // Storing and restoring must keep the promotion on, or the refresh at 18 would bring the price
  // back to 2900.
  const edited = restoreCart(evening!, serializeCart(sampleRestaurantId, open));
  expect([refresh(evening, open), refresh(evening, edited)].map(cartTotal)).toEqual([2320, 2320]);
  // What was given covers one unit, so a second margherita added after hours costs its full 2900.
  expect(cartTotal(withMore(evening!, edited, margherita))).toBe(2320 + 2900);
  // Even a dearer dish doesn't draw the discount away from the margherita that had it. The new
  // line stands first in `products`.
  const dearer = withMore(evening!, edited, dishKey(usualMenu.catalogue, pizzas.quattroFormaggi));
  expect(dearer.products[0]!.unitPrice).toBeGreaterThan(2900);
  expect(cartTotal(dearer)).toBe(2320 + dearer.products[0]!.unitPrice!);
});
