import { array, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { PromotionId, RestaurantId } from "../ids.ts";
import { ProductKey } from "../menu/cartKeys.ts";
import { ExtraDiscount, PromotionalItemInput } from "./promotionalItem.ts";
import { CheckoutTrackingItem } from "./tracking.ts";

const productItemKey = record({ product: ProductKey, productSeq: int });
/** One unit of a cart line, counted from 1. */
export interface ProductItemKey extends TypeOf<typeof productItemKey> {}
export const ProductItemKey: Schema<ProductItemKey> = productItemKey;

const promotionSource = sum({ NoSource: [], SourceProductItems: [array(ProductItemKey)] });
/** The units that a promotion requires. */
export type PromotionSource = SumOf<typeof promotionSource>;
export const PromotionSource: Schema<PromotionSource> = promotionSource;

const promotionAssignment = sum({
  AssignmentToCart: [],
  UnassignmentToCart: [],
  AssignmentToProduct: [ProductItemKey],
  UnassignmentToProduct: [],
});
/** Where a promotion's prize goes. */
export type PromotionAssignment = SumOf<typeof promotionAssignment>;
export const PromotionAssignment: Schema<PromotionAssignment> = promotionAssignment;

const promotionalItemState = sum({ AutoEnabled: [], AutoDisabled: [], UserEnabled: [int], UserDisabled: [] });
/** Whether a promotion is on and who decided it; `UserEnabled` counts the promotions switched on since. */
export type PromotionalItemState = SumOf<typeof promotionalItemState>;
export const PromotionalItemState: Schema<PromotionalItemState> = promotionalItemState;

const storedPromotionalItem = record({
  assignment: PromotionAssignment,
  input: PromotionalItemInput,
  promotionId: PromotionId,
  selection: PromotionalItemState,
  source: PromotionSource,
});
export interface StoredPromotionalItem extends TypeOf<typeof storedPromotionalItem> {}
export const StoredPromotionalItem: Schema<StoredPromotionalItem> = storedPromotionalItem;

const storedCartItem = record({
  checkoutTrackingItem: optional(CheckoutTrackingItem),
  key: ProductKey,
  note: optional(string),
  quantity: int,
});
export interface StoredCartItem extends TypeOf<typeof storedCartItem> {}
export const StoredCartItem: Schema<StoredCartItem> = storedCartItem;

const cartState = record({
  couponCode: optional(string),
  extraDiscount: optional(ExtraDiscount),
  items: array(StoredCartItem),
  promotionalItems: array(StoredPromotionalItem),
  restaurantId: RestaurantId,
});
/** A cart as it is stored: prices and names are found in the menu again. */
export interface CartState extends TypeOf<typeof cartState> {}
export const CartState: Schema<CartState> = cartState;
