import { Money } from "../../core/money.ts";
import { array, bool, int, number, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { Currency } from "../../i18n/currency.ts";
import { Locale } from "../../i18n/locale.ts";
import { OrderId, OrderUUID, RestaurantId, UserId, VatId } from "../ids.ts";
import { DeliveryAddress, DineInLocation } from "../places.ts";
import { Confirmation, ExternalConfirmationStatus, Invalidation } from "./confirmation.ts";
import { DiscountInfo, ItemInfo } from "./item.ts";
import { OrderOrigin } from "./origin.ts";
import { PaymentMethod, SplitPaymentInfo, Tip } from "./payment.ts";
import {
  Archivization,
  Badge,
  CorrectedTotal,
  CouponInfo,
  ExternalId,
  InvoiceInfo,
  OrderCustomer,
  OrderLifecycle,
  OrderState,
  ReceiptInfo,
} from "./sideRecords.ts";

const orderInfoFulfillment = sum({
  Delivery: {
    deliveryAddress: DeliveryAddress,
    deliveryCost: Money,
    deliveryZoneName: optional(string),
    distanceFromRestaurant: optional(number),
  },
  Takeaway: { pickupCode: optional(string) },
  DineIn: { location: optional(DineInLocation) },
  CourierPickup: { deliveryFee: Money, pickupCode: optional(string) },
});
/** How an order reaches the customer; the distance is in metres. */
export type OrderInfoFulfillment = SumOf<typeof orderInfoFulfillment>;
export const OrderInfoFulfillment: Schema<OrderInfoFulfillment> = orderInfoFulfillment;

const reviewInfo = record({ content: string, rating: int, restaurantRating: int, reviewedAt: UTCTime });
export interface ReviewInfo extends TypeOf<typeof reviewInfo> {}
export const ReviewInfo: Schema<ReviewInfo> = reviewInfo;

const crmContent = record({ actionUrl: optional(string), text: string });
/** A message to the customer, printed with the order. */
export interface CrmContent extends TypeOf<typeof crmContent> {}
export const CrmContent: Schema<CrmContent> = crmContent;

const orderInfo = record({
  archivization: optional(Archivization),
  canBeInvalidated: bool,
  canBeInvalidatedFromVentarro: bool,
  canBeRejected: bool,
  confirmation: optional(Confirmation),
  correctedTotal: optional(CorrectedTotal),
  crmContent: optional(CrmContent),
  currency: Currency,
  customer: OrderCustomer,
  customerCompletedOrders: optional(int),
  deletedItems: optional(array(ItemInfo)),
  discounts: array(DiscountInfo),
  editable: bool,
  externalConfirmationStatus: optional(ExternalConfirmationStatus),
  externalId: optional(ExternalId),
  externalSourceName: optional(string),
  fulfillmentMethod: OrderInfoFulfillment,
  generatedCoupons: array(CouponInfo),
  hasOrderDraft: bool,
  hasPortalParseWarning: bool,
  id: OrderId,
  incomplete: bool,
  invalidation: optional(Invalidation),
  invoiceInfo: optional(InvoiceInfo),
  isDispatched: bool,
  isWaitingForConfirmation: bool,
  items: array(array(ItemInfo)),
  lifecycle: OrderLifecycle,
  locale: Locale,
  orderedAt: optional(UTCTime),
  originV2: OrderOrigin,
  paymentMethod: PaymentMethod,
  previousReview: optional(ReviewInfo),
  receiptInfo: optional(ReceiptInfo),
  requestedFulfillmentTime: optional(UTCTime),
  restaurantId: RestaurantId,
  restaurantName: string,
  shortId: optional(string),
  splitPaymentInfo: optional(SplitPaymentInfo),
  state: OrderState,
  tip: optional(Tip),
  total: Money,
  updatedAt: UTCTime,
  userBadge: optional(Badge),
  userId: optional(UserId),
  userNote: optional(string),
  uuid: OrderUUID,
  vatId: optional(VatId),
  waiterName: optional(string),
});
/** The backend's record of one order, with its lines in groups. */
export interface OrderInfo extends TypeOf<typeof orderInfo> {}
export const OrderInfo: Schema<OrderInfo> = orderInfo;

/** How orders are asked for and linked to. */
export interface OrderCompoundId {
  readonly orderId: OrderId;
  readonly restaurantId: RestaurantId;
}
export const toOrderCompoundId = ({ id, restaurantId }: OrderInfo): OrderCompoundId => ({ orderId: id, restaurantId });

/** The lines of all groups. */
export const orderLines = (order: OrderInfo): readonly ItemInfo[] => order.items.flat();

const confirmOrderResult = sum({ Confirmed: { status: bool }, AlreadyConfirmed: { confirmation: Confirmation } });
/** `Confirmed` without status: the decision was not recorded. */
export type ConfirmOrderResult = SumOf<typeof confirmOrderResult>;
export const ConfirmOrderResult: Schema<ConfirmOrderResult> = confirmOrderResult;
