import { methods } from "../../backend/methods.ts";
import type { Answer, Methods, Request } from "../../backend/methods.ts";
import type { Result } from "../../core/result.ts";
import { array, equal, optional } from "../../core/schema.ts";
import type { Schema } from "../../core/schema.ts";
import { hostTimer, withTimeout } from "../../core/timer.ts";
import { isSameMinute } from "../../core/utcTime.ts";
import { newCall } from "../../fennic/call.ts";
import type { Call } from "../../fennic/call.ts";
import { combine, onceJustDyn, uniqDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import type { ValidationErrors } from "../../model/checkout/checkoutResult.ts";
import {
  DeliveryPaymentMethod,
  DeliveryRef,
  DestinationSummary,
  FailureReason,
} from "../../model/delivery/deliveryJob.ts";
import type { DeliveryJob, DeliveryStatus, Trip } from "../../model/delivery/deliveryJob.ts";
import type {
  CreateDeliveryJobRequest,
  DeliveryJobStatusChange,
  StateUpdate,
} from "../../model/delivery/deliveryRequests.ts";
import { DeliveryJobId } from "../../model/ids.ts";
import type { StaffId, TripId } from "../../model/ids.ts";
import { emptyDeliveryState } from "../../stores/deliveryStore.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import type { Session } from "../session.ts";
import { inChangeTurn, newChange, whyUnsent } from "./changeQueue.ts";
import type { Change } from "./changeQueue.ts";
import { jobTripId, sortByJobIndex, tripJobs } from "./jobs.ts";

/** Why nothing has come of a request: the call failed, or the backend has something against it. */
export type CommandFailure =
  | { readonly tag: "Failed"; readonly contents: string }
  | { readonly tag: "Refused"; readonly contents: ValidationErrors };
export const commandFailureText = (failure: CommandFailure): string =>
  failure.tag === "Failed" ? failure.contents : failure.contents.map(({ message }) => message).join(", ");

/** The answer of a call that can be refused, with both failures in one place: what `newCall` takes. */
export function commandResult<S>(answer: Result<Result<S, ValidationErrors>, string>): Result<S, CommandFailure> {
  if (!answer.ok) return { ok: false, error: { tag: "Failed", contents: answer.error } };
  return answer.value.ok ? answer.value : { ok: false, error: { tag: "Refused", contents: answer.value.error } };
}

// What the live data show once a command has taken effect

type Success<N extends keyof Methods> = Answer<Methods[N]> extends Result<infer S, ValidationErrors> ? S : never;
/** The id of what was made; of a mere change that it has happened. */
type ResultOf<N extends keyof Methods> = Success<N> extends { readonly result: infer R } ? R : true;
/** `before` is what staff saw as they gave the command: what was there already hasn't come of it. */
type Effect<Q, R> = (request: Q, state: DeliveryState, before: DeliveryState) => R | false | undefined;
type Effects = { readonly [N in keyof Methods]?: Effect<Request<Methods[N]>, ResultOf<N>> };

function jobIs({ allDeliveryJobInfos }: DeliveryState, id: DeliveryJobId, so: (job: DeliveryJob) => boolean): boolean {
  const job = allDeliveryJobInfos.get(id)?.deliveryJob;
  return job !== undefined && so(job);
}
function tripIs({ trips }: DeliveryState, id: TripId, so: (trip: Trip) => boolean): boolean {
  const trip = trips.get(id);
  return trip !== undefined && so(trip);
}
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

const effects = {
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
  changeTripStatus: ({ tripId, tripStatus }, state, { trips: known }) =>
    tripIs(state, tripId, (trip) => trip.status === tripStatus && trip.driverId === known.get(tripId)?.driverId),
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
type CommandName = keyof typeof effects;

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

export interface Reactions<R, Q = never> {
  /** Goes on with the page, with the id of what was made. The live data may show it only a moment later. */
  readonly done?: (result: R) => void;
  /** Sets the page right again, after staff have heard of the failure. */
  readonly failed?: () => void;
  /** Shows in the page what the backend has against the request, in place of the message. */
  readonly refused?: (errors: ValidationErrors) => void;
  /** What must follow from the success also when the page has gone. It hears what was there before, too. */
  readonly follow?: (result: R, before: DeliveryState) => void;
  /**
   * For what staff decided by what they saw: looks again just before it is sent, with the store up to date. Gives what is still
   * to be sent, or says why nothing is.
   */
  readonly lookAgain?: (request: Q, state: DeliveryState) => Q | string;
}

/** Milliseconds that one waits for the store: on a dead connection it can take much longer. */
const patience = 3000;

interface Press<Q> {
  request: Q;
  readonly change: Change;
}

/**
 * A call that changes deliveries, made with the page whose button runs it:
 * `const start = deliveryCommand(env, "changeTripStatus")`, then `start.run({ tripId, tripStatus: "InProgress" })`.
 * Store and staff hear of its outcome by themselves, also when the page has gone; the reactions only concern the page.
 * All changes of a session wait for each other, and one that counts on a failed one isn't sent. Something new is only made once
 * the live data show what the same command makes already.
 */
export function deliveryCommand<N extends CommandName>(
  { backend, deliveryStore, networkError }: Pick<Session, "backend" | "deliveryStore" | "networkError">,
  name: N,
  { done, failed, follow, lookAgain, refused }: Reactions<ResultOf<N>, Request<Methods[N]>> = {},
): Call<Request<Methods[N]>> {
  type Q = Request<Methods[N]>;
  type Made = { readonly result: ResultOf<N>; readonly stateUpdate: StateUpdate };
  type Sent = Result<Result<StateUpdate | Made, ValidationErrors>, string>;
  // The compiler doesn't see that the rows of both tables belong together.
  const send = backend[name] as (request: Q, signal: AbortSignal) => Promise<Sent>;
  const effect = effects[name] as Effect<Q, ResultOf<N>>;
  const schema = methods[name].request as unknown as Schema<Q>;

  const catchUp = (signal: AbortSignal) => withTimeout(hostTimer, patience, deliveryStore.syncNow, signal);
  const unsent = (contents: string) => ({ ok: false, error: { tag: "Failed", contents } }) as const;
  let before: DeliveryState;
  let current: Change;
  function tell(failure: CommandFailure): void {
    current.failure ??= { name: current.name, unsent: [] };
    networkError(commandFailureText(failure));
  }
  const call = newCall<Press<Q>, ResultOf<N>, CommandFailure>(
    async (press, signal) => {
      current = press.change;
      before = deliveryStore.state.read();
      const reason = whyUnsent(current);
      if (reason !== undefined) return unsent(reason);
      if (lookAgain) {
        await catchUp(signal);
        const next = lookAgain(press.request, deliveryStore.state.read());
        if (typeof next === "string") return unsent(next);
        press.request = next;
      }
      const answer = commandResult(await send(press.request, signal));
      if (!answer.ok) {
        await catchUp(signal); // it may have taken effect all the same
        return answer;
      }
      const { value } = answer;
      deliveryStore.syncWith("stateUpdate" in value ? value.stateUpdate : value);
      return { ok: true, value: "result" in value ? value.result : (true as ResultOf<N>) };
    },
    {
      tell,
      failed(failure) {
        if (failure.tag === "Refused" && refused) refused(failure.contents);
        else tell(failure);
        failed?.();
      },
      ...(done && { done }),
      ...(follow && { follow: (result) => follow(result, before) }),
      effect(press) {
        const known = before;
        return deliveryStore.state.map((state) => effect(press.request, state, known) || undefined);
      },
    },
  );

  const idle = call.isRunning.map((isRunning) => (isRunning ? undefined : true));
  const waiting = newRef(0);
  const isRunning = uniqDyn(combine(call.isRunning, waiting.dynamic, (runs, count) => runs || count > 0));
  let last: Q;
  return {
    isRunning,
    run(request) {
      const isNew = creating.includes(name);
      if (isRunning.read() && (isNew ? waiting.read() > 0 : equal(schema, request, last))) return;
      last = request;
      const press: Press<Q> = { request, change: newChange(name, request, deliveryStore) };
      const isSecond = isNew && call.isRunning.read(); // it counts if the live data show what the first has made
      if (isSecond) call.run(press);
      else waiting.modify((count) => count + 1);
      inChangeTurn(deliveryStore, press.change, () => {
        if (!isSecond) {
          call.run(press);
          waiting.modify((count) => count - 1);
        }
        return new Promise<true>((resolve) => onceJustDyn(resolve, idle));
      });
    },
  };
}
