import { nonEmpty } from "../../core/containers.ts";
import { Money } from "../../core/money.ts";
import { int, number, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { OrderId, RestaurantId } from "../ids.ts";
import { VekConfirmationType } from "../orders/confirmation.ts";
import { OrderOrigin } from "../orders/origin.ts";
import { Coordinates, GeocodingSource } from "../places.ts";
import { CheckoutRequest, OrderSplit } from "./checkoutRequest.ts";
import { CheckoutTrackingData } from "./tracking.ts";

const placePhoneOrderRequest = record({
  checkoutRequest: CheckoutRequest,
  /** The order that this one replaces. */
  existingOrderId: optional(OrderId),
  fulfillmentTime: UTCTime,
  origin: optional(OrderOrigin),
  trackingData: optional(CheckoutTrackingData),
  vekConfirmationType: optional(VekConfirmationType),
});
export interface PlacePhoneOrderRequest extends TypeOf<typeof placePhoneOrderRequest> {}
export const PlacePhoneOrderRequest: Schema<PlacePhoneOrderRequest> = placePhoneOrderRequest;

const validatePhoneOrderRequest = record({
  checkoutRequest: CheckoutRequest,
  fulfillmentTime: UTCTime,
  origin: optional(OrderOrigin),
});
export interface ValidatePhoneOrderRequest extends TypeOf<typeof validatePhoneOrderRequest> {}
export const ValidatePhoneOrderRequest: Schema<ValidatePhoneOrderRequest> = validatePhoneOrderRequest;

const splitDineInOrderRequest = record({
  destination: nonEmpty(OrderSplit),
  orderId: OrderId,
  restaurantId: RestaurantId,
  source: OrderSplit,
  userNote: optional(string),
});
export interface SplitDineInOrderRequest extends TypeOf<typeof splitDineInOrderRequest> {}
export const SplitDineInOrderRequest: Schema<SplitDineInOrderRequest> = splitDineInOrderRequest;

const findDeliveryAddressesByPhone = record({ phone: string, restaurantId: RestaurantId });
export interface FindDeliveryAddressesByPhone extends TypeOf<typeof findDeliveryAddressesByPhone> {}
export const FindDeliveryAddressesByPhone: Schema<FindDeliveryAddressesByPhone> = findDeliveryAddressesByPhone;

const streetAddress = record({ city: string, street: string, streetNumber: string });
export interface StreetAddress extends TypeOf<typeof streetAddress> {}
export const StreetAddress: Schema<StreetAddress> = streetAddress;

const getAddressInfoRequest = record({
  address: StreetAddress,
  restaurantId: RestaurantId,
  source: optional(GeocodingSource),
});
export interface GetAddressInfoRequest extends TypeOf<typeof getAddressInfoRequest> {}
export const GetAddressInfoRequest: Schema<GetAddressInfoRequest> = getAddressInfoRequest;

const deliveryInfo = record({
  averageTime: optional(int),
  deliveryCost: Money,
  /** In metres. */
  distance: number,
  freeDeliveryThreshold: optional(Money),
  minOrderValue: Money,
  zoneName: string,
});
/** What delivery to an address costs and takes; there is none outside all zones. */
export interface DeliveryInfo extends TypeOf<typeof deliveryInfo> {}
export const DeliveryInfo: Schema<DeliveryInfo> = deliveryInfo;

const getAddressInfoResponse = record({
  coordinates: optional(Coordinates),
  deliveryInfo: optional(DeliveryInfo),
  distance: optional(number),
});
export interface GetAddressInfoResponse extends TypeOf<typeof getAddressInfoResponse> {}
export const GetAddressInfoResponse: Schema<GetAddressInfoResponse> = getAddressInfoResponse;
