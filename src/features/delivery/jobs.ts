import { sortWithStable } from "../../core/arrays.ts";
import { compareValues, optional } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import type { DeliveryJob, DeliveryJobInfo, DeliveryStatus } from "../../model/delivery/deliveryJob.ts";
import type { DeliveryJobId, OrderId, TripId } from "../../model/ids.ts";
import type { Coordinates } from "../../model/places.ts";
import type { RestaurantInfo } from "../../model/staff/staffInfo.ts";

/** Jobs of the delivery store: those that are due by now, or all of them. */
export type JobInfos = ReadonlyMap<DeliveryJobId, DeliveryJobInfo>;

/** Delivered, failed or cancelled: nobody has to go there any more. */
export const isCompletedStatus = ({ tag }: DeliveryStatus): boolean =>
  tag === "Delivered" || tag === "NotDelivered" || tag === "Cancelled";
export const activeJobInfos = (jobs: readonly DeliveryJobInfo[]): readonly DeliveryJobInfo[] =>
  jobs.filter(({ deliveryJob }) => deliveryJob.status.tag !== "Cancelled");

// Who brings a job: a trip of our own, an outside courier, or nobody yet. "In no trip" is true of the last two.

export const jobTripId = ({ tripRef }: DeliveryJob): TripId | undefined =>
  tripRef?.tag === "TripIdRef" ? tripRef.contents : undefined;
export const isInTrip = ({ tripRef }: DeliveryJob): boolean => tripRef?.tag === "TripIdRef";
export const jobExternalCourierJobId = ({ tripRef }: DeliveryJob): number | undefined =>
  tripRef?.tag === "ExternalCourierJobRef" ? tripRef.contents : undefined;
export const hasExternalCourierJob = ({ tripRef }: DeliveryJob): boolean => tripRef?.tag === "ExternalCourierJobRef";
/** Neither in a trip nor with a courier; a cancelled job needs neither. */
export const isUnassigned = ({ status, tripRef }: DeliveryJob): boolean =>
  tripRef === undefined && status.tag !== "Cancelled";
export const isUnassignedAwaiting = ({ deliveryJob: { status, tripRef } }: DeliveryJobInfo): boolean =>
  tripRef === undefined && status.tag === "Awaiting";

// Finding jobs

/** By ascending id. */
export const tripJobs = (jobs: JobInfos, trip: TripId): readonly DeliveryJobInfo[] =>
  [...jobs.values()].filter(({ deliveryJob }) => jobTripId(deliveryJob) === trip);
export const jobsOfOrder = (order: OrderId, jobs: JobInfos): readonly DeliveryJobInfo[] =>
  [...jobs.values()].filter(
    ({ deliveryJob: { deliveryRef: ref } }) => ref.tag === "OrderDelivery" && ref.orderId === order,
  );

export const destinationCoordinates = ({ deliveryJob }: DeliveryJobInfo): Coordinates | undefined =>
  deliveryJob.destination.address?.coordinates;
export const restaurantCoordinates = (
  restaurants: readonly RestaurantInfo[],
  { deliveryJob: { restaurantId } }: DeliveryJobInfo,
): Coordinates | undefined => restaurants.find(({ id }) => id === restaurantId)?.coordinates;

// Order

const statusOrder: readonly DeliveryStatus["tag"][] = [
  "Awaiting",
  "InDelivery",
  "Delivered",
  "NotDelivered",
  "Cancelled",
];
const statusRank = ({ status }: DeliveryJob): number => statusOrder.indexOf(status.tag);
const { compare: compareTimes } = optional(UTCTime);

/** Lists begin with what nobody has taken yet; jobs that are due at no time come before the others. */
export const compareJobInfos = ({ deliveryJob: a }: DeliveryJobInfo, { deliveryJob: b }: DeliveryJobInfo): number =>
  compareValues(a.tripRef !== undefined, b.tripRef !== undefined) ||
  statusRank(a) - statusRank(b) ||
  compareTimes(a.deliveryTime, b.deliveryTime) ||
  a.createdAt - b.createdAt;

/** The order of a trip, given its jobs by ascending id. */
export const sortByJobIndex = (jobs: readonly DeliveryJobInfo[]): readonly DeliveryJobInfo[] =>
  sortWithStable(({ deliveryJob }) => deliveryJob.index, jobs);

// The jobs picked for a trip

/** Without jobs that somebody has taken or cancelled meanwhile; the same set when all are still free. */
export function keepUnassignedSelection(
  jobs: JobInfos,
  selection: ReadonlySet<DeliveryJobId>,
): ReadonlySet<DeliveryJobId> {
  const isFree = (id: DeliveryJobId): boolean => {
    const job = jobs.get(id);
    return job !== undefined && isUnassigned(job.deliveryJob);
  };
  const kept = [...selection].filter(isFree);
  return kept.length === selection.size ? selection : new Set(kept);
}
export const removeJobIds = (
  ids: readonly DeliveryJobId[],
  selection: ReadonlySet<DeliveryJobId>,
): ReadonlySet<DeliveryJobId> => new Set([...selection].filter((id) => !ids.includes(id)));
