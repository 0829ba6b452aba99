import { Day } from "../../core/day.ts";
import { Money } from "../../core/money.ts";
import { array, bool, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { Currency } from "../../i18n/currency.ts";
import { DeliveryJobId, RestaurantId, StaffId, TripId } from "../ids.ts";
import { DeliveryAddress } from "../places.ts";
import {
  DeliveryJobInfo,
  DeliveryPaymentMethod,
  DeliveryRef,
  DriverInfo,
  DriverLocation,
  FailureReason,
  Trip,
  TripStatus,
} from "./deliveryJob.ts";
import { AccountTransaction, AccountTransactionType } from "./driverAccount.ts";

const stateUpdateKind = sum({
  Initial: [],
  Incremental: { available: int, oldest: UTCTime, since: UTCTime },
  OnlySince: { mOldest: optional(UTCTime), since: UTCTime },
});
/** Everything; the changes with `available` older jobs; the changes alone. */
export type StateUpdateKind = SumOf<typeof stateUpdateKind>;
export const StateUpdateKind: Schema<StateUpdateKind> = stateUpdateKind;

const getStateUpdateRequest = record({ updateKind: StateUpdateKind });
export interface GetStateUpdateRequest extends TypeOf<typeof getStateUpdateRequest> {}
export const GetStateUpdateRequest: Schema<GetStateUpdateRequest> = getStateUpdateRequest;

const stateUpdate = record({
  complete: optional(bool),
  deliveryJobInfos: array(DeliveryJobInfo),
  driverLocations: array(DriverLocation),
  drivers: array(DriverInfo),
  timestamp: optional(UTCTime),
  trips: array(Trip),
});
/** What has changed in the deliveries. Older jobs are still to be fetched while `complete` is false. */
export interface StateUpdate extends TypeOf<typeof stateUpdate> {}
export const StateUpdate: Schema<StateUpdate> = stateUpdate;

// Delivery jobs

const createDeliveryJobRequest = record({
  currency: Currency,
  customerNote: optional(string),
  deliveryAtExactTime: bool,
  deliveryRef: DeliveryRef,
  deliveryTime: optional(UTCTime),
  destinationAddress: optional(DeliveryAddress),
  destinationName: string,
  destinationPhone: optional(string),
  destinationZoneName: optional(string),
  note: optional(string),
  paymentDue: Money,
  paymentMethod: DeliveryPaymentMethod,
  restaurantId: RestaurantId,
  value: optional(Money),
});
export interface CreateDeliveryJobRequest extends TypeOf<typeof createDeliveryJobRequest> {}
export const CreateDeliveryJobRequest: Schema<CreateDeliveryJobRequest> = createDeliveryJobRequest;

const repeatDeliveryJobRequest = record({ deliveryJobId: DeliveryJobId });
export interface RepeatDeliveryJobRequest extends TypeOf<typeof repeatDeliveryJobRequest> {}
export const RepeatDeliveryJobRequest: Schema<RepeatDeliveryJobRequest> = repeatDeliveryJobRequest;

const createDeliveryJobActionSuccess = record({ result: DeliveryJobId, stateUpdate: StateUpdate });
/** Answers both requests above. */
export interface CreateDeliveryJobActionSuccess extends TypeOf<typeof createDeliveryJobActionSuccess> {}
export const CreateDeliveryJobActionSuccess: Schema<CreateDeliveryJobActionSuccess> = createDeliveryJobActionSuccess;

const deliveryJobStatusChange = sum({
  Awaiting: [],
  InDelivery: [],
  Delivered: { failureReason: optional(FailureReason) },
  NotDelivered: { failureReason: optional(FailureReason) },
  Cancelled: [],
});
/** The status asked for; the amounts of a delivered job are the backend's. */
export type DeliveryJobStatusChange = SumOf<typeof deliveryJobStatusChange>;
export const DeliveryJobStatusChange: Schema<DeliveryJobStatusChange> = deliveryJobStatusChange;

const changeDeliveryJobStatusRequest = record({
  deliveryJobId: DeliveryJobId,
  deliveryStatus: DeliveryJobStatusChange,
});
export interface ChangeDeliveryJobStatusRequest extends TypeOf<typeof changeDeliveryJobStatusRequest> {}
export const ChangeDeliveryJobStatusRequest: Schema<ChangeDeliveryJobStatusRequest> = changeDeliveryJobStatusRequest;

const changePaymentMethodRequest = record({ deliveryJobId: DeliveryJobId, paymentMethod: DeliveryPaymentMethod });
export interface ChangePaymentMethodRequest extends TypeOf<typeof changePaymentMethodRequest> {}
export const ChangePaymentMethodRequest: Schema<ChangePaymentMethodRequest> = changePaymentMethodRequest;

const changeDeliveryJobNoteRequest = record({ deliveryJobId: DeliveryJobId, note: optional(string) });
export interface ChangeDeliveryJobNoteRequest extends TypeOf<typeof changeDeliveryJobNoteRequest> {}
export const ChangeDeliveryJobNoteRequest: Schema<ChangeDeliveryJobNoteRequest> = changeDeliveryJobNoteRequest;

const assignDeliveryJobsToTripRequest = record({ deliveryJobIds: array(DeliveryJobId), tripId: optional(TripId) });
export interface AssignDeliveryJobsToTripRequest extends TypeOf<typeof assignDeliveryJobsToTripRequest> {}
export const AssignDeliveryJobsToTripRequest: Schema<AssignDeliveryJobsToTripRequest> = assignDeliveryJobsToTripRequest;

// Trips

const createNewTripRequest = record({ deliveryJobIds: array(DeliveryJobId), driverId: optional(StaffId) });
export interface CreateNewTripRequest extends TypeOf<typeof createNewTripRequest> {}
export const CreateNewTripRequest: Schema<CreateNewTripRequest> = createNewTripRequest;

const assignDriverToJobsRequest = record({ deliveryJobIds: array(DeliveryJobId), driverId: StaffId });
export interface AssignDriverToJobsRequest extends TypeOf<typeof assignDriverToJobsRequest> {}
export const AssignDriverToJobsRequest: Schema<AssignDriverToJobsRequest> = assignDriverToJobsRequest;

const createTripActionSuccess = record({ result: TripId, stateUpdate: StateUpdate });
/** Answers both requests above. */
export interface CreateTripActionSuccess extends TypeOf<typeof createTripActionSuccess> {}
export const CreateTripActionSuccess: Schema<CreateTripActionSuccess> = createTripActionSuccess;

const changeTripStatusRequest = record({ tripId: TripId, tripStatus: TripStatus });
export interface ChangeTripStatusRequest extends TypeOf<typeof changeTripStatusRequest> {}
export const ChangeTripStatusRequest: Schema<ChangeTripStatusRequest> = changeTripStatusRequest;

const changeTripNoteRequest = record({ note: optional(string), tripId: TripId });
export interface ChangeTripNoteRequest extends TypeOf<typeof changeTripNoteRequest> {}
export const ChangeTripNoteRequest: Schema<ChangeTripNoteRequest> = changeTripNoteRequest;

const assignDriverToTripRequest = record({ driverId: optional(StaffId), tripId: TripId });
export interface AssignDriverToTripRequest extends TypeOf<typeof assignDriverToTripRequest> {}
export const AssignDriverToTripRequest: Schema<AssignDriverToTripRequest> = assignDriverToTripRequest;

const reorderTripDeliveryJobsRequest = record({ deliveryJobIds: array(DeliveryJobId), tripId: TripId });
export interface ReorderTripDeliveryJobsRequest extends TypeOf<typeof reorderTripDeliveryJobsRequest> {}
export const ReorderTripDeliveryJobsRequest: Schema<ReorderTripDeliveryJobsRequest> = reorderTripDeliveryJobsRequest;

// Drivers

const changeDriverStatusRequest = record({ driverId: StaffId, onDuty: bool });
export interface ChangeDriverStatusRequest extends TypeOf<typeof changeDriverStatusRequest> {}
export const ChangeDriverStatusRequest: Schema<ChangeDriverStatusRequest> = changeDriverStatusRequest;

const getDriverAccountHistoryRequest = record({ driverId: StaffId });
export interface GetDriverAccountHistoryRequest extends TypeOf<typeof getDriverAccountHistoryRequest> {}
export const GetDriverAccountHistoryRequest: Schema<GetDriverAccountHistoryRequest> = getDriverAccountHistoryRequest;

const createNewDriverTransactionRequest = record({
  amount: Money,
  driverId: StaffId,
  note: optional(string),
  transactionType: AccountTransactionType,
});
export interface CreateNewDriverTransactionRequest extends TypeOf<typeof createNewDriverTransactionRequest> {}
export const CreateNewDriverTransactionRequest: Schema<CreateNewDriverTransactionRequest> =
  createNewDriverTransactionRequest;

const driverAccountHistory = record({
  balance: Money,
  lastEarningsCalculated: optional(UTCTime),
  transactions: array(AccountTransaction),
});
/** Answers both requests above. */
export interface DriverAccountHistory extends TypeOf<typeof driverAccountHistory> {}
export const DriverAccountHistory: Schema<DriverAccountHistory> = driverAccountHistory;

// Reports

const getReportDataForDateRequest = record({ day: Day, toDay: optional(Day) });
export interface GetReportDataForDateRequest extends TypeOf<typeof getReportDataForDateRequest> {}
export const GetReportDataForDateRequest: Schema<GetReportDataForDateRequest> = getReportDataForDateRequest;

const getReportDataForDateResponse = record({
  deliveryJobInfos: array(DeliveryJobInfo),
  drivers: array(DriverInfo),
  trips: array(Trip),
});
export interface GetReportDataForDateResponse extends TypeOf<typeof getReportDataForDateResponse> {}
export const GetReportDataForDateResponse: Schema<GetReportDataForDateResponse> = getReportDataForDateResponse;
