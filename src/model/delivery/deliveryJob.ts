import { Money } from "../../core/money.ts";
import {
  array,
  bool,
  DecodeError,
  enumeration,
  int,
  make,
  number,
  optional,
  plain,
  record,
  sum,
  string,
} from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { AccountId } from "../../core/uuid.ts";
import { Currency } from "../../i18n/currency.ts";
import { DeliveryJobId, OrderId, RestaurantId, StaffId, TripId } from "../ids.ts";
import { Coordinates, DeliveryAddress } from "../places.ts";

export const TripStatus = enumeration(["New", "InProgress", "Finished", "Cancelled"]);
export type TripStatus = TypeOf<typeof TripStatus>;

const trip = record({
  accountId: AccountId,
  createdAt: UTCTime,
  displayedId: int,
  driverId: optional(StaffId),
  finishedAt: optional(UTCTime),
  id: TripId,
  note: optional(string),
  startedAt: optional(UTCTime),
  status: TripStatus,
  updatedAt: UTCTime,
});
/** One run of a driver that carries delivery jobs. */
export interface Trip extends TypeOf<typeof trip> {}
export const Trip: Schema<Trip> = trip;

const driverPosition = record({
  accuracy: number,
  altitude: optional(number),
  bearing: optional(number),
  coordinates: Coordinates,
  isFromMockProvider: optional(bool),
  mockLocationsEnabled: optional(bool),
  provider: string,
  speed: optional(number),
  time: UTCTime,
});
/** As the driver's phone reported it; `accuracy` in metres, `bearing` in degrees. */
export interface DriverPosition extends TypeOf<typeof driverPosition> {}
export const DriverPosition: Schema<DriverPosition> = driverPosition;

const driverLocation = record({ driverId: StaffId, location: DriverPosition });
/** The last known position of one driver. */
export interface DriverLocation extends TypeOf<typeof driverLocation> {}
export const DriverLocation: Schema<DriverLocation> = driverLocation;

const driverInfo = record({
  name: string,
  onDuty: bool,
  phoneNumber: optional(string),
  restaurantIds: array(RestaurantId),
  staffId: StaffId,
  updatedAt: UTCTime,
});
export interface DriverInfo extends TypeOf<typeof driverInfo> {}
export const DriverInfo: Schema<DriverInfo> = driverInfo;

const deliveryRef = sum({
  OrderDelivery: { orderId: OrderId, shortOrderId: optional(string) },
  ExternalDelivery: { externalId: optional(string), source: string },
  OtherDelivery: [],
});
/** What a job delivers: an order, an order of the outside system named by `source`, or neither. */
export type DeliveryRef = SumOf<typeof deliveryRef>;
export const DeliveryRef: Schema<DeliveryRef> = deliveryRef;

export const FailureGuilty = enumeration(["Customer", "Driver", "Restaurant", "Unknown"]);
export type FailureGuilty = TypeOf<typeof FailureGuilty>;

const failureReason = record({ guilty: FailureGuilty, reason: optional(string) });
export interface FailureReason extends TypeOf<typeof failureReason> {}
export const FailureReason: Schema<FailureReason> = failureReason;

const deliveryStatus = sum({
  Awaiting: [],
  InDelivery: [],
  Delivered: {
    completedAt: UTCTime,
    failureReason: optional(FailureReason),
    paidByBankTransfer: optional(Money),
    paidByCard: Money,
    paidInCash: Money,
  },
  NotDelivered: { failureReason: optional(FailureReason) },
  Cancelled: [],
});
export type DeliveryStatus = SumOf<typeof deliveryStatus>;
export const DeliveryStatus: Schema<DeliveryStatus> = deliveryStatus;

const destinationSummary = record({
  address: optional(DeliveryAddress),
  deliveryCostForRestaurant: optional(Money),
  deliveryZoneName: optional(string),
  name: optional(string),
  phone: optional(string),
});
export interface DestinationSummary extends TypeOf<typeof destinationSummary> {}
export const DestinationSummary: Schema<DestinationSummary> = destinationSummary;

const taggedPaymentMethod = sum({
  Cash: [],
  Card: [],
  BankTransfer: [],
  Mixed: { cardAmount: Money, cashAmount: Money },
});
/** How the recipient pays. */
export type DeliveryPaymentMethod = SumOf<typeof taggedPaymentMethod>;
/** Cash and card are written as bare names, and read in both forms. */
export const DeliveryPaymentMethod: Schema<DeliveryPaymentMethod> = make<DeliveryPaymentMethod>({
  ...taggedPaymentMethod,
  encode: (method) =>
    method.tag === "Cash" || method.tag === "Card" ? method.tag : taggedPaymentMethod.encode(method),
  read(json, form) {
    if (json === "Cash" || json === "Card") return { tag: json };
    if (typeof json !== "string") return taggedPaymentMethod.read(json, form);
    throw new DecodeError("Invalid PaymentMethod", plain("Invalid PaymentMethod"));
  },
});

const tripRef = sum({ TripIdRef: [TripId], ExternalCourierJobRef: [int] });
/** The trip or the outside courier's job that carries a delivery job. */
export type TripRef = SumOf<typeof tripRef>;
export const TripRef: Schema<TripRef> = tripRef;

const deliveryJob = record({
  createdAt: UTCTime,
  currency: Currency,
  customerRemarks: optional(string),
  deliveryAtExactTime: bool,
  deliveryRef: DeliveryRef,
  deliveryTime: optional(UTCTime),
  destination: DestinationSummary,
  id: DeliveryJobId,
  index: int,
  note: optional(string),
  paymentDue: Money,
  paymentMethod: DeliveryPaymentMethod,
  restaurantId: RestaurantId,
  status: DeliveryStatus,
  tripRef: optional(TripRef),
  updatedAt: UTCTime,
  value: optional(Money),
});
/** One destination to deliver to; `index` is its place in its trip. */
export interface DeliveryJob extends TypeOf<typeof deliveryJob> {}
export const DeliveryJob: Schema<DeliveryJob> = deliveryJob;

const deliveryJobInfo = record({ deliveryJob: DeliveryJob, distanceFromRestaurant: optional(number) });
/** A job with its distance in metres. */
export interface DeliveryJobInfo extends TypeOf<typeof deliveryJobInfo> {}
export const DeliveryJobInfo: Schema<DeliveryJobInfo> = deliveryJobInfo;
