import type { CartState } from "../../model/checkout/cartState.ts";
import type { RestaurantId } from "../../model/ids.ts";
import type { Cart, CartContext } from "./cart.ts";
import { cartWithLines, resolveLines } from "./cartActions.ts";
import { runPromotions } from "./cartPromotions.ts";
import { restorePromotionalItems, toStoredPromotionalItem } from "./storedPromotionalItems.ts";

export const serializeCart = (restaurantId: RestaurantId, cart: Cart): CartState => ({
  couponCode: cart.couponCode,
  extraDiscount: cart.extraDiscount,
  items: cart.products.map(({ checkoutTrackingItem, key, note, quantity }) => ({
    checkoutTrackingItem,
    key,
    note,
    quantity,
  })),
  promotionalItems: cart.promotionalItems.map(({ engineItem }) => toStoredPromotionalItem(engineItem)),
  restaurantId,
});

/**
 * The cart as it was stored, at today's prices. What the menu no longer has is left out; the promotions are on as they were
 * if the cart still gets the same ones, else all are off until the next change.
 */
export function restoreCart(context: CartContext, state: CartState): Cart {
  const { couponCode, extraDiscount, items, promotionalItems } = state;
  const cart = { ...cartWithLines(context.menu, resolveLines(context, items)), couponCode, extraDiscount };
  return runPromotions(context, cart, (fresh) => restorePromotionalItems(promotionalItems, fresh) ?? fresh);
}
