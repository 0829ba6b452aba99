import type { TripId } from "../../../model/ids.ts";
import { hasPermission } from "../../../model/staff/permissions.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import type { DeliveryState } from "../../../stores/deliveryStore.ts";
import { isCompletedStatus, sortByJobIndex, tripJobs } from "../jobs.ts";
import { isOnTrip } from "../trips.ts";
import type { TripWithDriver } from "../trips.ts";

type Deliveries = Pick<DeliveryState, "allDeliveryJobInfos" | "drivers" | "trips">;

/** A trip with all its jobs, also those due after the day's end, in the order in which they are driven to. */
export function tripDetails(
  id: TripId,
  { allDeliveryJobInfos, drivers, trips }: Deliveries,
): TripWithDriver | undefined {
  const trip = trips.get(id);
  if (!trip) return undefined;
  const driver = trip.driverId === undefined ? undefined : drivers.get(trip.driverId);
  return { trip, driver, jobs: sortByJobIndex(tripJobs(allDeliveryJobInfos, id)) };
}

/** The one next step that a trip's page offers. */
export type TripAction = "AssignDriver" | "AssignSelf" | "StartTrip" | "FinishTrip";

const isTripDriver = ({ isDriver, staffId }: StaffInfo, { trip }: Pick<TripWithDriver, "trip">): boolean =>
  isDriver && trip.driverId === staffId;

export function tripActionOf(staff: StaffInfo, details: Pick<TripWithDriver, "trip">): TripAction | undefined {
  const { driverId, status } = details.trip;
  if (status === "Cancelled") return undefined;
  if (driverId === undefined) {
    if (staff.isDispatcher) return "AssignDriver";
    return hasPermission(staff, "Driver_TripsAssignSelf") ? "AssignSelf" : undefined;
  }
  const isOwn = isTripDriver(staff, details);
  if (status === "InProgress" && (staff.isDispatcher || isOwn)) return "FinishTrip";
  return status === "New" && isOwn ? "StartTrip" : undefined;
}

/** A driver can't start a trip while he is on another. */
export const isTripActionPossible = (
  staff: StaffInfo,
  details: Pick<TripWithDriver, "trip">,
  trips: DeliveryState["trips"],
): boolean => details.trip.status !== "New" || !isTripDriver(staff, details) || !isOnTrip(staff.staffId, trips);

/** How one is asked whether to finish a trip; the first is asked without having pressed anything. */
export type FinishDialogKind = "SuggestFinish" | "ConfirmFinish" | "ConfirmFinishNotCompleted";

const areAllCompleted = ({ jobs }: TripWithDriver): boolean =>
  jobs.every(({ deliveryJob }) => isCompletedStatus(deliveryJob.status));
export const finishDialogKind = (details: TripWithDriver): FinishDialogKind =>
  areAllCompleted(details) ? "ConfirmFinish" : "ConfirmFinishNotCompleted";
/** Whether the question still says what finishing the trip does: nobody should have a delivery booked that was set back. */
export const isFinishQuestionRight = (kind: FinishDialogKind, details: TripWithDriver): boolean =>
  details.trip.status === "InProgress" && (kind === "ConfirmFinishNotCompleted" || areAllCompleted(details));
/** Whether the driver has been everywhere. A trip may be here before its jobs. */
export const canSuggestFinish = (staff: StaffInfo, details: TripWithDriver): boolean =>
  isTripDriver(staff, details) &&
  details.trip.status === "InProgress" &&
  details.jobs.length > 0 &&
  areAllCompleted(details);

/** As long as nothing has been delivered, a start by mistake can be taken back. */
export const canUndoStart = ({ trip, jobs }: TripWithDriver): boolean =>
  trip.status === "InProgress" && jobs.every(({ deliveryJob }) => deliveryJob.status.tag === "InDelivery");

export const notDeliveredCount = ({ jobs }: Pick<TripWithDriver, "jobs">): number =>
  jobs.filter(({ deliveryJob }) => deliveryJob.status.tag === "NotDelivered").length;
/** "3/5", or "3!/5" when one of the three has failed. */
export function tripProgressText({ jobs }: Pick<TripWithDriver, "jobs">): string {
  const failed = notDeliveredCount({ jobs });
  const delivered = jobs.filter(({ deliveryJob }) => deliveryJob.status.tag === "Delivered").length;
  return `${delivered + failed}${failed > 0 ? "!" : ""}/${jobs.length}`;
}
