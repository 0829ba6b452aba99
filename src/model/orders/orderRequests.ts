import { array, bool, int, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { OrderId, PromotionId, RestaurantId, secret, VatId } from "../ids.ts";
import { ConfirmationStatus, Invalidation } from "./confirmation.ts";
import { ItemInfoId, ItemLifecycle } from "./item.ts";
import { ConfirmOrderResult, OrderInfo } from "./orderInfo.ts";
import { PaymentMethod, SplitPaymentInfo } from "./payment.ts";
import { Badge, CouponInfo, ReceiptInfo } from "./sideRecords.ts";

const order = { orderId: OrderId, restaurantId: RestaurantId };

const confirmOrderRequest = record({ ...order, confirmationStatus: ConfirmationStatus, message: optional(string) });
export interface ConfirmOrderRequest extends TypeOf<typeof confirmOrderRequest> {}
export const ConfirmOrderRequest: Schema<ConfirmOrderRequest> = confirmOrderRequest;

const confirmOrderResponse = record({ result: ConfirmOrderResult, success: bool });
export interface ConfirmOrderResponse extends TypeOf<typeof confirmOrderResponse> {}
export const ConfirmOrderResponse: Schema<ConfirmOrderResponse> = confirmOrderResponse;

const invalidateOrderRequest = record({ ...order, reason: string, waiterPin: secret(optional(int)) });
export interface InvalidateOrderRequest extends TypeOf<typeof invalidateOrderRequest> {}
export const InvalidateOrderRequest: Schema<InvalidateOrderRequest> = invalidateOrderRequest;

const invalidateOrderResponse = record({ invalidation: optional(Invalidation) });
export interface InvalidateOrderResponse extends TypeOf<typeof invalidateOrderResponse> {}
export const InvalidateOrderResponse: Schema<InvalidateOrderResponse> = invalidateOrderResponse;

const archiveOrderRequest = record({ ...order, staffPIN: secret(optional(int)) });
export interface ArchiveOrderRequest extends TypeOf<typeof archiveOrderRequest> {}
export const ArchiveOrderRequest: Schema<ArchiveOrderRequest> = archiveOrderRequest;

const archiveOrderResponse = record({ success: bool });
export interface ArchiveOrderResponse extends TypeOf<typeof archiveOrderResponse> {}
export const ArchiveOrderResponse: Schema<ArchiveOrderResponse> = archiveOrderResponse;

const searchOrdersByVatId = record({ vatId: VatId });
export interface SearchOrdersByVatId extends TypeOf<typeof searchOrdersByVatId> {}
export const SearchOrdersByVatId: Schema<SearchOrdersByVatId> = searchOrdersByVatId;

const getArchiveOrdersResponse = record({ orders: array(OrderInfo) });
export interface GetArchiveOrdersResponse extends TypeOf<typeof getArchiveOrdersResponse> {}
export const GetArchiveOrdersResponse: Schema<GetArchiveOrdersResponse> = getArchiveOrdersResponse;

const getOrderDetailsRequest = record(order);
export interface GetOrderDetailsRequest extends TypeOf<typeof getOrderDetailsRequest> {}
export const GetOrderDetailsRequest: Schema<GetOrderDetailsRequest> = getOrderDetailsRequest;

const getOrderDetailsResponse = record({ order: OrderInfo });
export interface GetOrderDetailsResponse extends TypeOf<typeof getOrderDetailsResponse> {}
export const GetOrderDetailsResponse: Schema<GetOrderDetailsResponse> = getOrderDetailsResponse;

const getOrderDraftRequest = record(order);
export interface GetOrderDraftRequest extends TypeOf<typeof getOrderDraftRequest> {}
export const GetOrderDraftRequest: Schema<GetOrderDraftRequest> = getOrderDraftRequest;

const setVatIdRequest = record({ ...order, vatId: optional(VatId) });
export interface SetVatIdRequest extends TypeOf<typeof setVatIdRequest> {}
export const SetVatIdRequest: Schema<SetVatIdRequest> = setVatIdRequest;

const setVatIdResponse = record({ success: bool });
export interface SetVatIdResponse extends TypeOf<typeof setVatIdResponse> {}
export const SetVatIdResponse: Schema<SetVatIdResponse> = setVatIdResponse;

const setOrderReceiptInfoRequest = record({ ...order, receiptInfo: optional(ReceiptInfo), retry: optional(bool) });
export interface SetOrderReceiptInfoRequest extends TypeOf<typeof setOrderReceiptInfoRequest> {}
export const SetOrderReceiptInfoRequest: Schema<SetOrderReceiptInfoRequest> = setOrderReceiptInfoRequest;

const setOrderReceiptInfoResponse = record({ success: bool });
export interface SetOrderReceiptInfoResponse extends TypeOf<typeof setOrderReceiptInfoResponse> {}
export const SetOrderReceiptInfoResponse: Schema<SetOrderReceiptInfoResponse> = setOrderReceiptInfoResponse;

const changeOrderPaymentMethod = record({
  ...order,
  paymentMethod: PaymentMethod,
  splitPaymentInfo: optional(SplitPaymentInfo),
});
export interface ChangeOrderPaymentMethod extends TypeOf<typeof changeOrderPaymentMethod> {}
export const ChangeOrderPaymentMethod: Schema<ChangeOrderPaymentMethod> = changeOrderPaymentMethod;

const orderItemsLifecycleChange = record({
  itemCount: optional(int),
  itemInfoIds: array(ItemInfoId),
  itemLifecycle: optional(ItemLifecycle),
  oldItemLifecycle: optional(ItemLifecycle),
  orderId: OrderId,
});
export interface OrderItemsLifecycleChange extends TypeOf<typeof orderItemsLifecycleChange> {}
export const OrderItemsLifecycleChange: Schema<OrderItemsLifecycleChange> = orderItemsLifecycleChange;

const updateOrderItemsLifecycleRequest = record({
  changes: array(OrderItemsLifecycleChange),
  restaurantId: RestaurantId,
});
export interface UpdateOrderItemsLifecycleRequest extends TypeOf<typeof updateOrderItemsLifecycleRequest> {}
export const UpdateOrderItemsLifecycleRequest: Schema<UpdateOrderItemsLifecycleRequest> =
  updateOrderItemsLifecycleRequest;

const updateOrderItemsLifecycleResponse = record({ success: bool });
export interface UpdateOrderItemsLifecycleResponse extends TypeOf<typeof updateOrderItemsLifecycleResponse> {}
export const UpdateOrderItemsLifecycleResponse: Schema<UpdateOrderItemsLifecycleResponse> =
  updateOrderItemsLifecycleResponse;

const setBadgeByPhoneRequest = record({ badge: optional(Badge), phone: optional(string), restaurantId: RestaurantId });
export interface SetBadgeByPhoneRequest extends TypeOf<typeof setBadgeByPhoneRequest> {}
export const SetBadgeByPhoneRequest: Schema<SetBadgeByPhoneRequest> = setBadgeByPhoneRequest;

export const SetBadgeResponse = optional(Badge);
export type SetBadgeResponse = TypeOf<typeof SetBadgeResponse>;

const generateVekCouponRequest = record({ ...order, promotionId: PromotionId });
export interface GenerateVekCouponRequest extends TypeOf<typeof generateVekCouponRequest> {}
export const GenerateVekCouponRequest: Schema<GenerateVekCouponRequest> = generateVekCouponRequest;

const generateVekCouponResponse = record({ coupon: optional(CouponInfo) });
export interface GenerateVekCouponResponse extends TypeOf<typeof generateVekCouponResponse> {}
export const GenerateVekCouponResponse: Schema<GenerateVekCouponResponse> = generateVekCouponResponse;

const deleteVekCouponRequest = record({ ...order, couponInfo: CouponInfo });
export interface DeleteVekCouponRequest extends TypeOf<typeof deleteVekCouponRequest> {}
export const DeleteVekCouponRequest: Schema<DeleteVekCouponRequest> = deleteVekCouponRequest;
