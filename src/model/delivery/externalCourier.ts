import { Money } from "../../core/money.ts";
import { bool, enumeration, int, newtype, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { Currency } from "../../i18n/currency.ts";
import { DeliveryJobId, OrderId, RestaurantId } from "../ids.ts";
import { Coordinates } from "../places.ts";

/** Whether a booked courier can still be cancelled. */
export const Cancellation = enumeration(["Cancellable", "CancellableWithFee", "NonCancellable"]);
export type Cancellation = TypeOf<typeof Cancellation>;

const externalCourierState = sum({
  Estimate: { validUntil: optional(UTCTime) },
  Accepted: [],
  PickupStarted: [],
  InDelivery: [],
  Delivered: [],
  Rejected: [],
  Failed: [],
  Cancelled: [],
  CancellationFailed: [],
});
/** An `Estimate` is an offer, everything else the state of a booked job. */
export type ExternalCourierState = SumOf<typeof externalCourierState>;
export const ExternalCourierState: Schema<ExternalCourierState> = externalCourierState;

const externalCourierInfo = record({
  cancellable: Cancellation,
  currency: optional(Currency),
  eta: optional(int),
  etaUTC: optional(UTCTime),
  externalId: optional(string),
  price: optional(Money),
  providerName: string,
  state: ExternalCourierState,
});
/** What every offer and booked job tells; `eta` is in minutes. */
export interface ExternalCourierInfo extends TypeOf<typeof externalCourierInfo> {}
export const ExternalCourierInfo: Schema<ExternalCourierInfo> = externalCourierInfo;

/** A courier service's own identifier of an offer or delivery. */
export const ExternalDeliveryId = newtype("ExternalDeliveryId", string);
export type ExternalDeliveryId = TypeOf<typeof ExternalDeliveryId>;

const externalCourier = sum({
  WoltDrive: { coordinates: Coordinates, id: ExternalDeliveryId, info: ExternalCourierInfo, isAsap: bool },
  GlovoOnDemand: { info: ExternalCourierInfo, quoteId: optional(ExternalDeliveryId) },
  Unknown: { info: ExternalCourierInfo },
});
/** An offer or booked job, by provider. */
export type ExternalCourier = SumOf<typeof externalCourier>;
export const ExternalCourier: Schema<ExternalCourier> = externalCourier;

export const ExternalCourierProvider = enumeration(["WoltDrive", "GlovoOnDemand", "Unknown"]);
export type ExternalCourierProvider = TypeOf<typeof ExternalCourierProvider>;

export const courierInfo = (courier: ExternalCourier): ExternalCourierInfo => courier.info;
export const courierProvider = (courier: ExternalCourier): ExternalCourierProvider => courier.tag;

const externalCourierJob = record({
  courier: ExternalCourier,
  id: int,
  isAccepted: bool,
  orderId: OrderId,
  restaurantId: RestaurantId,
  scheduledTime: UTCTime,
});
/** A courier's job for an order; a delivery job refers to it by `id`. */
export interface ExternalCourierJob extends TypeOf<typeof externalCourierJob> {}
export const ExternalCourierJob: Schema<ExternalCourierJob> = externalCourierJob;

const givenUp: readonly ExternalCourierState["tag"][] = ["Rejected", "Failed", "Cancelled"];
/** Nobody brings the order: it needs a driver or another courier. */
export const hasGivenUp = ({ courier }: Pick<ExternalCourierJob, "courier">): boolean =>
  givenUp.includes(courier.info.state.tag);

const getExternalCouriers = record({ orderId: OrderId, restaurantId: RestaurantId });
/** Asks for the offers for an order. */
export interface GetExternalCouriers extends TypeOf<typeof getExternalCouriers> {}
export const GetExternalCouriers: Schema<GetExternalCouriers> = getExternalCouriers;

const updateExternalCourier = record({
  deliveryJobId: DeliveryJobId,
  orderId: OrderId,
  provider: optional(ExternalCourierProvider),
  restaurantId: RestaurantId,
});
/** Books the chosen offer. */
export interface UpdateExternalCourier extends TypeOf<typeof updateExternalCourier> {}
export const UpdateExternalCourier: Schema<UpdateExternalCourier> = updateExternalCourier;

const courierProviderClientError = sum({ ProviderError: { message: string }, ConnectionError: { message: string } });
/** The service answered with an error, or could not be reached. */
export type CourierProviderClientError = SumOf<typeof courierProviderClientError>;
export const CourierProviderClientError: Schema<CourierProviderClientError> = courierProviderClientError;

// The details of the two calls' errors, each named after its error.

const getExternalCouriersClientError = record({ courierProviderName: string, error: CourierProviderClientError });
export interface GetExternalCouriersClientError extends TypeOf<typeof getExternalCouriersClientError> {}
export const GetExternalCouriersClientError: Schema<GetExternalCouriersClientError> = getExternalCouriersClientError;

const updateExternalCourierClientError = record({ courierProviderName: string, error: CourierProviderClientError });
export interface UpdateExternalCourierClientError extends TypeOf<typeof updateExternalCourierClientError> {}
export const UpdateExternalCourierClientError: Schema<UpdateExternalCourierClientError> =
  updateExternalCourierClientError;

const courierCannotHandlePaymentError = record({ message: string });
export interface CourierCannotHandlePaymentError extends TypeOf<typeof courierCannotHandlePaymentError> {}
export const CourierCannotHandlePaymentError: Schema<CourierCannotHandlePaymentError> = courierCannotHandlePaymentError;
