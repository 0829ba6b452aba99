import type { Answer, Methods, Request } from "../../backend/methods.ts";
import type { Result } from "../../core/result.ts";
import { array, equal, optional } from "../../core/schema.ts";
import { isSameMinute } from "../../core/utcTime.ts";
import { translateWith } from "../../i18n/texts.ts";
import type { ValidationErrors } from "../../model/checkout/checkoutResult.ts";
import {
  DeliveryPaymentMethod,
  DeliveryRef,
  DestinationSummary,
  FailureReason,
} from "../../model/delivery/deliveryJob.ts";
import type { DeliveryJob, DeliveryStatus, Trip } from "../../model/delivery/deliveryJob.ts";
import type {
  ChangeTripStatusRequest,
  CreateDeliveryJobRequest,
  DeliveryJobStatusChange,
  StateUpdate,
} from "../../model/delivery/deliveryRequests.ts";
import { DeliveryJobId } from "../../model/ids.ts";
import type { StaffId, TripId } from "../../model/ids.ts";
import { emptyDeliveryState } from "../../stores/deliveryStore.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import { jobTripId, sortByJobIndex, tripJobs } from "./jobs.ts";

// What follows for a change of deliveries from presses of its button, from its answer and from the live data. Nothing here acts:
// deliveryCommands.ts does.

type Success<N extends keyof Methods> = Answer<Methods[N]> extends Result<infer S, ValidationErrors> ? S : never;
/** The id of what was made; of a mere change that it has happened. */
export type ResultOf<N extends keyof Methods> = Success<N> extends { readonly result: infer R } ? R : true;
/** `before` is what there was as the command was sent: that hasn't come of it. */
export type Effect<Q, R> = (request: Q, state: DeliveryState, before: DeliveryState) => R | false | undefined;
type Effects = { readonly [N in keyof Methods]?: Effect<Request<Methods[N]>, ResultOf<N>> };

function jobIs({ allDeliveryJobInfos }: DeliveryState, id: DeliveryJobId, so: (job: DeliveryJob) => boolean): boolean {
  const job = allDeliveryJobInfos.get(id)?.deliveryJob;
  return job !== undefined && so(job);
}
function tripIs({ trips }: DeliveryState, id: TripId, so: (trip: Trip) => boolean): boolean {
  const trip = trips.get(id);
  return trip !== undefined && so(trip);
}
const hasSameDriver = ({ driverId, id }: Trip, { trips }: DeliveryState): boolean =>
  driverId === trips.get(id)?.driverId;
const failureReason = (status: DeliveryStatus | DeliveryJobStatusChange): FailureReason | undefined =>
  "failureReason" in status ? status.failureReason : undefined;
/** The latest one, if a browser has sent the command twice. */
const findNewJob = (
  { allDeliveryJobInfos: jobs }: DeliveryState,
  { allDeliveryJobInfos: known }: DeliveryState,
  so: (job: DeliveryJob) => boolean,
): DeliveryJobId | undefined =>
  [...jobs.values()].filter(({ deliveryJob }) => !known.has(deliveryJob.id) && so(deliveryJob)).at(-1)?.deliveryJob.id;

interface NewTrip {
  readonly deliveryJobIds: readonly DeliveryJobId[];
  readonly driverId: StaffId | undefined;
}
const newTrip = ({ deliveryJobIds, driverId }: NewTrip, state: DeliveryState): TripId | undefined =>
  [...state.trips.values()].find(
    (trip) =>
      trip.driverId === driverId && deliveryJobIds.every((id) => jobIs(state, id, (job) => jobTripId(job) === trip.id)),
  )?.id;

/** What the live data show once a command has taken effect. */
export const effects = {
  assignDeliveryJobsToTrip: ({ deliveryJobIds, tripId }, state) =>
    deliveryJobIds.every((id) => jobIs(state, id, (job) => jobTripId(job) === tripId)),
  assignDriverToJobs: newTrip,
  assignDriverToTrip: ({ driverId, tripId }, state) => tripIs(state, tripId, (trip) => trip.driverId === driverId),
  changeDeliveryJobNote: ({ deliveryJobId, note }, state) => jobIs(state, deliveryJobId, (job) => job.note === note),
  changeDeliveryJobStatus: ({ deliveryJobId, deliveryStatus: asked }, state) =>
    jobIs(
      state,
      deliveryJobId,
      ({ status }) =>
        asked.tag === status.tag && equal(optional(FailureReason), failureReason(asked), failureReason(status)),
    ),
  changeDriverStatus: ({ driverId, onDuty }, { drivers }) => drivers.get(driverId)?.onDuty === onDuty,
  changePaymentMethod: ({ deliveryJobId, paymentMethod }, state) =>
    jobIs(state, deliveryJobId, (job) => equal(DeliveryPaymentMethod, job.paymentMethod, paymentMethod)),
  changeTripNote: ({ note, tripId }, state) => tripIs(state, tripId, (trip) => trip.note === note),
  changeTripStatus: ({ tripId, tripStatus }, state, before) =>
    tripIs(state, tripId, (trip) => trip.status === tripStatus && hasSameDriver(trip, before)),
  createDeliveryJob: ({ deliveryRef, deliveryTime, destinationName, paymentDue, restaurantId }, state, before) =>
    findNewJob(
      state,
      before,
      (job) =>
        job.restaurantId === restaurantId &&
        isSameMinute(job.deliveryTime, deliveryTime) &&
        job.destination.name === destinationName &&
        job.paymentDue === paymentDue &&
        equal(DeliveryRef, job.deliveryRef, deliveryRef),
    ),
  createNewTrip: newTrip,
  reorderTripDeliveryJobs({ deliveryJobIds, tripId }, { allDeliveryJobInfos }) {
    const jobs = sortByJobIndex(tripJobs(allDeliveryJobInfos, tripId));
    return equal(
      array(DeliveryJobId),
      jobs.map(({ deliveryJob }) => deliveryJob.id),
      deliveryJobIds,
    );
  },
  repeatDeliveryJob({ deliveryJobId }, state, before) {
    const old = before.allDeliveryJobInfos.get(deliveryJobId)?.deliveryJob;
    return (
      old &&
      findNewJob(
        state,
        before,
        (job) =>
          job.status.tag === "Awaiting" &&
          equal(DeliveryRef, job.deliveryRef, old.deliveryRef) &&
          equal(DestinationSummary, job.destination, old.destination),
      )
    );
  },
} satisfies Effects;
export type CommandName = keyof typeof effects;

/** A delivery that is as the request wants it, whoever has made it and when. */
export const findSuchJob = (request: CreateDeliveryJobRequest, state: DeliveryState): DeliveryJobId | undefined =>
  effects.createDeliveryJob(request, state, emptyDeliveryState);

/** What would be there twice. All others only say how something is to be. */
const creating: readonly CommandName[] = [
  "assignDriverToJobs",
  "createDeliveryJob",
  "createNewTrip",
  "repeatDeliveryJob",
];

/** What there is of a command as its button is pressed again. */
interface Underway {
  readonly isSent: boolean;
  readonly isWaiting: boolean;
  /** The last press wanted the same. */
  readonly isSame: boolean;
}
/**
 * What a press leads to: the command is sent in its turn, or not at all. What makes something new while another such is being
 * made is only sent if the live data show that one already.
 */
export function stepAfterPress(
  name: CommandName,
  { isSame, isSent, isWaiting }: Underway,
): "Send" | "SendIfMade" | "Ignore" {
  if (!isSent && !isWaiting) return "Send";
  if (!creating.includes(name)) return isSame ? "Ignore" : "Send";
  return isWaiting ? "Ignore" : "SendIfMade";
}

/**
 * Why a change that the backend has taken isn't what staff meant: it needn't refuse a driver whose trip has been given to
 * another, but its answer shows whose it is.
 */
export function whyInVain(
  name: CommandName,
  request: object,
  { trips }: StateUpdate,
  before: DeliveryState,
): string | undefined {
  if (name !== "changeTripStatus") return undefined;
  const { tripId } = request as ChangeTripStatusRequest;
  const others = trips.find((trip) => trip.id === tripId && !hasSameDriver(trip, before));
  return others && translateWith("views.delivery.tripDetails.othersTrip", { id: `${others.displayedId}` });
}
