import type { CartState } from "../../model/checkout/cartState.ts";
import type { RestaurantId } from "../../model/ids.ts";
import type { Cart, CartContext } from "./cart.ts";
import { cartWithLines, resolveLines } from "./cartActions.ts";
import { runPromotions } from "./cartPromotions.ts";
import { decideAnew } from "./promotions/userActions.ts";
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
 * The cart as it was stored, at today's prices. What the menu no longer has is left out; where the cart no longer gets the
 * same promotions, what was decided about them is taken over as after any other change.
 */
export function restoreCart(context: CartContext, state: CartState): Cart {
  const { couponCode, extraDiscount, items, promotionalItems } = state;
  const cart = { ...cartWithLines(context.menu, resolveLines(context, items)), couponCode, extraDiscount };
  const decisions = promotionalItems.map((item) => ({ ...item, promotion: item }));
  return runPromotions(
    context,
    cart,
    (fresh) => restorePromotionalItems(promotionalItems, fresh) ?? decideAnew(decisions, fresh),
  );
}
