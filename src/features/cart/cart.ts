import { add, additiveSum, percentOfMoney, scale, sub, noMoney } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { StoredCartItem } from "../../model/checkout/cartState.ts";
import type { ExtraDiscount } from "../../model/checkout/promotionalItem.ts";
import type { CartLineId } from "../../model/menu/cartKeys.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import { cartPromotionalItemValue } from "./cartPromotionalItem.ts";
import type { CartPromotionalItem } from "./cartPromotionalItem.ts";
import type { CartItemDetails } from "./itemDetails.ts";
import type { MenuEnv } from "./menuEnv.ts";
import type { PackedContainer } from "./packaging.ts";
import type { KeyPrice } from "./price.ts";

/** So many of one line. */
export interface OrderedItem {
  readonly product: CartLineId;
  readonly quantity: number;
}

export interface CartLine extends StoredCartItem {
  /** Absent when a fatal error keeps the line from being priced. */
  readonly unitPrice: Money | undefined;
  readonly details: CartItemDetails;
  readonly errors: KeyPrice["errors"];
}

/** What a cart's lines are named and priced by, and its promotions chosen. */
export interface CartContext {
  readonly menu: MenuDocument;
  readonly menuEnv: MenuEnv;
}

export interface Cart {
  /** Newest first. */
  readonly products: readonly CartLine[];
  readonly promotionalItems: readonly CartPromotionalItem[];
  readonly couponCode: string | undefined;
  readonly extraDiscount: ExtraDiscount | undefined;
  readonly packagingContainers: readonly PackedContainer[];
  readonly packagingContainersCost: Money;
}

export const emptyCart: Cart = {
  products: [],
  promotionalItems: [],
  couponCode: undefined,
  extraDiscount: undefined,
  packagingContainers: [],
  packagingContainersCost: noMoney,
};

export const isCartEmpty = ({ products }: Cart): boolean => products.length === 0;
/** The units of all lines. */
export const cartItemCount = ({ products }: Cart): number => products.reduce((sum, { quantity }) => sum + quantity, 0);

export const lineTotal = ({ quantity, unitPrice }: CartLine): Money | undefined =>
  unitPrice === undefined ? undefined : scale(quantity, unitPrice);
const cartTotalAfterPromotions = ({ products, promotionalItems }: Cart): Money =>
  add(
    additiveSum(products.map((line) => lineTotal(line) ?? noMoney)),
    additiveSum(promotionalItems.map(cartPromotionalItemValue)),
  );

export interface ValuedExtraDiscount extends ExtraDiscount {
  readonly value: Money;
}
/** What staff's discount comes to; an amount takes no more than the total. */
export function extraDiscountValue({ name, prize }: ExtraDiscount, total: Money): ValuedExtraDiscount {
  const isLess = prize.tag === "PriceDiscount" && prize.contents < total;
  const value =
    prize.tag === "PercentageDiscount" ? percentOfMoney(prize.contents, total) : isLess ? prize.contents : total;
  return { name, prize, value };
}
export const cartExtraDiscount = (cart: Cart): ValuedExtraDiscount | undefined =>
  cart.extraDiscount && extraDiscountValue(cart.extraDiscount, cartTotalAfterPromotions(cart));

/** Without packaging and delivery. */
export const cartTotal = (cart: Cart): Money =>
  sub(cartTotalAfterPromotions(cart), cartExtraDiscount(cart)?.value ?? noMoney);

/** Nothing else changes: what the discount comes to follows from the totals. */
export const withExtraDiscount = (extraDiscount: ExtraDiscount | undefined, cart: Cart): Cart => ({
  ...cart,
  extraDiscount,
});
