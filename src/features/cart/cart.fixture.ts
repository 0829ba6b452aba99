import { samplePromotions } from "../../../sim/samplePromotions.ts";
import { sampleMenu } from "../../../sim/sampleMenu.ts";
import { Day } from "../../core/day.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import type { MenuEntityId } from "../../core/uuid.ts";
import { PromotionId } from "../../model/ids.ts";
import type { ProductKey } from "../../model/menu/cartKeys.ts";
import type { Catalogue } from "../../model/menu/catalogue.ts";
import { keyPromotionById } from "../../model/menu/menuDocument.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import type { MenuFulfillmentMethod, MenuPaymentMethod } from "../../model/menu/vocabulary.ts";
import type { Promotion } from "../../model/promotions/promotion.ts";
import type { Cart, CartContext } from "./cart.ts";
import { applyCartAction } from "./cartActions.ts";
import { defaultProductKey } from "./defaultKeys.ts";
import { menuEnvAt } from "./menuEnv.ts";

// For tests: carts of the sample menu.

export const menuWith = (
  promotions: readonly Promotion[],
  catalogue: Catalogue = sampleMenu.catalogue,
): MenuDocument => ({
  ...sampleMenu,
  catalogue,
  promotions: new SortedMap(PromotionId, promotions.map(keyPromotionById)),
});
/** The menu as it is without a coupon. */
export const usualMenu = menuWith(samplePromotions.filter(({ promotionType }) => promotionType !== "RequiresCoupon"));

interface Moment {
  readonly hour?: number;
  readonly fulfillmentMethod?: MenuFulfillmentMethod;
  readonly paymentMethod?: MenuPaymentMethod;
}
export const orderedFrom = (
  menu: MenuDocument,
  { hour = 15, ...methods }: Moment = { fulfillmentMethod: "Takeaway" },
): CartContext => {
  const time = { date: Day("2025-03-05"), time: hour * 3_600_000 };
  const menuEnv = menuEnvAt(menu.catalogue, { locale: "PL", time, origin: "Phone", ...methods });
  return { menu, menuEnv };
};

export const dishKey = (catalogue: Catalogue, id: MenuEntityId): ProductKey => ({
  tag: "MenuProduct",
  contents: defaultProductKey(catalogue, [id, catalogue.products.get(id)!], new Map()).productKey,
});

export const withMore = (
  context: CartContext,
  cart: Cart,
  key: ProductKey,
  { more = 1, note }: { readonly more?: number; readonly note?: string } = {},
): Cart =>
  applyCartAction(
    context,
    {
      tag: "UpdateLineQuantity",
      line: { key, note },
      quantity: (before) => before + more,
      itemList: { tag: "Menu" },
    },
    cart,
  );
