import { json, tuple } from "../../core/containers.ts";
import { Money } from "../../core/money.ts";
import { array, bool, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Json, Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { stringKey, textMap } from "../../core/sortedMap.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { MenuEntityId, UUID } from "../../core/uuid.ts";
import { Locale } from "../../i18n/locale.ts";
import { RestaurantId, secret, VatId } from "../ids.ts";
import { ProductKey } from "../menu/cartKeys.ts";
import { PackagingItemKey } from "../menu/packaging.ts";
import { OrderOrigin } from "../orders/origin.ts";
import { PaymentMethod, Tip } from "../orders/payment.ts";
import { DeliveryAddress, DineInLocation } from "../places.ts";
import { ExtraDiscount, PromotionalItem } from "./promotionalItem.ts";

const checkoutCustomer = record({
  email: optional(string),
  fullName: string,
  phone: optional(string),
  subscribeEmail: optional(bool),
  subscribeKorvaneEmail: optional(bool),
  subscribeKorvanePhone: optional(bool),
  subscribePhone: optional(bool),
  subscribed: optional(bool),
  subscribedKorvane: optional(bool),
});
export interface CheckoutCustomer extends TypeOf<typeof checkoutCustomer> {}
export const CheckoutCustomer: Schema<CheckoutCustomer> = checkoutCustomer;

const checkoutFulfillmentMethod = sum({
  Delivery: { customDeliveryPrice: optional(Money), deliveryAddress: DeliveryAddress },
  Takeaway: [],
  DineIn: { location: optional(DineInLocation) },
  NoContactDelivery: { deliveryAddress: DeliveryAddress },
});
export type CheckoutFulfillmentMethod = SumOf<typeof checkoutFulfillmentMethod>;
export const CheckoutFulfillmentMethod: Schema<CheckoutFulfillmentMethod> = checkoutFulfillmentMethod;

const productItem = record({
  note: optional(string),
  productKey: ProductKey,
  quantity: int,
  trackingId: optional(UUID),
});
/** One line of an order. */
export interface ProductItem extends TypeOf<typeof productItem> {}
export const ProductItem: Schema<ProductItem> = productItem;

/** The till's own record of an unfinished order; the backend keeps it with the order and gives it back as it came. */
export const OrderDraft: Schema<Json> = json;
export type OrderDraft = Json;

const checkoutRequest = record({
  couponCodes: array(string),
  customer: CheckoutCustomer,
  draft: optional(OrderDraft),
  extraDiscount: optional(ExtraDiscount),
  fieldTestExperiments: optional(textMap(stringKey, string)),
  fulfillmentMethod: CheckoutFulfillmentMethod,
  isIosReviewMode: optional(bool),
  items: array(ProductItem),
  locale: Locale,
  origin: optional(OrderOrigin),
  /** Each container with what is packed into it. */
  packagingContainers: optional(array(tuple(MenuEntityId, array(PackagingItemKey)))),
  paymentMethod: PaymentMethod,
  promotionalItems: array(PromotionalItem),
  /** Absent: as soon as possible. */
  requestedFulfillmentTime: optional(UTCTime),
  restaurantId: RestaurantId,
  tip: optional(Tip),
  userNote: optional(string),
  vatId: optional(VatId),
  waiterPin: secret(optional(int)),
});
export interface CheckoutRequest extends TypeOf<typeof checkoutRequest> {}
export const CheckoutRequest: Schema<CheckoutRequest> = checkoutRequest;

const orderSplit = record({ draft: OrderDraft, items: array(ProductItem) });
/** One part of a dine-in order that is being split. */
export interface OrderSplit extends TypeOf<typeof orderSplit> {}
export const OrderSplit: Schema<OrderSplit> = orderSplit;
