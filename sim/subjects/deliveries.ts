import { Day } from "../../src/core/day.ts";
import { businessDate } from "../../src/core/localDateTime.ts";
import type { Result } from "../../src/core/result.ts";
import { addMilliseconds } from "../../src/core/utcTime.ts";
import type { ValidationErrors } from "../../src/model/checkout/checkoutResult.ts";
import type { DeliveryJob, DeliveryJobInfo, Trip, TripStatus } from "../../src/model/delivery/deliveryJob.ts";
import type {
  DeliveryJobStatusChange,
  StateUpdate,
  StateUpdateKind,
} from "../../src/model/delivery/deliveryRequests.ts";
import { hasGivenUp } from "../../src/model/delivery/externalCourier.ts";
import { TripId } from "../../src/model/ids.ts";
import type { DeliveryJobId, StaffId } from "../../src/model/ids.ts";
import { choiceField, command, numberField, refuse } from "../command.ts";
import { customers } from "../customers.ts";
import {
  addDeliveryJob,
  addToTrip,
  addTrip,
  changeJob,
  changeTrip,
  deliveredStatus,
  jobsOfTrip,
} from "../deliveryJobs.ts";
import { sampleRestaurantId } from "../sampleIds.ts";
import { RpcRefusal } from "../subject.ts";
import type { Caller, Subject } from "../subject.ts";
import { pick } from "../world.ts";
import type { World } from "../world.ts";
import { bookTrip } from "./driverAccounts.ts";

// What terminals are told

const threeDays = 3 * 86_400_000;

/** What was written after that change of the world; without one, all of the last days. */
function deliveriesSince({ world, staff }: Caller, since?: number): Omit<StateUpdate, "complete" | "timestamp"> {
  const isRecent = ({ updatedAt }: DeliveryJob | Trip): boolean =>
    since !== undefined || updatedAt > world.now() - threeDays;
  return {
    deliveryJobInfos: world.deliveryJobs
      .since(since)
      .filter(({ deliveryJob: job }) => staff.restaurantIds.includes(job.restaurantId) && isRecent(job)),
    driverLocations: world.driverPositions.entriesSince(since).map(([driverId, location]) => ({ driverId, location })),
    drivers: world.drivers.since(since),
    trips: world.trips.since(since).filter(isRecent),
  };
}

const mostAwaiting = 200;
const isAwaiting = ({ deliveryJob }: DeliveryJobInfo): boolean => deliveryJob.status.tag === "Awaiting";
/** The latest of them, and whether these are all. */
function latest(jobs: readonly DeliveryJobInfo[], count: number) {
  const newestFirst = [...jobs].sort((a, b) => b.deliveryJob.updatedAt - a.deliveryJob.updatedAt);
  return { deliveryJobInfos: newestFirst.slice(0, count), complete: jobs.length <= count };
}

function stateUpdate(kind: StateUpdateKind, caller: Caller): StateUpdate {
  const { world } = caller;
  const timestamp = world.now();
  const known = kind.tag === "Initial" ? undefined : world.deliveryPolls.get(kind.since);
  if (!world.deliveryPolls.has(timestamp)) world.deliveryPolls.set(timestamp, world.changes.count);
  const changed = deliveriesSince(caller, known);
  if (kind.tag === "OnlySince") return { ...changed, complete: undefined, timestamp };
  if (kind.tag === "Incremental") {
    const older = deliveriesSince(caller).deliveryJobInfos.filter(
      (job) => isAwaiting(job) && job.deliveryJob.updatedAt < kind.oldest,
    );
    const { complete, deliveryJobInfos } = latest(older, kind.available);
    return { ...changed, deliveryJobInfos: [...changed.deliveryJobInfos, ...deliveryJobInfos], complete, timestamp };
  }
  const { complete, deliveryJobInfos } = latest(changed.deliveryJobInfos.filter(isAwaiting), mostAwaiting);
  const others = changed.deliveryJobInfos.filter((job) => !isAwaiting(job));
  return { ...changed, deliveryJobInfos: [...others, ...deliveryJobInfos], complete, timestamp };
}

// What terminals change

type Answer<S> = Result<S, ValidationErrors>;
/** Thrown by a change before it has written anything: the terminal learns why. */
class Refusal extends Error {}
const unless = (holds: boolean, message: string): void => {
  if (!holds) throw new Refusal(message);
};

/** Makes the change and tells of all that it has written. A time would have the terminal miss what others do meanwhile. */
function creating<R>(caller: Caller, change: (world: World) => R): Answer<{ result: R; stateUpdate: StateUpdate }> {
  const before = caller.world.changes.count;
  try {
    const result = change(caller.world);
    const changed = deliveriesSince(caller, before);
    return { ok: true, value: { result, stateUpdate: { ...changed, complete: undefined, timestamp: undefined } } };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { ok: false, error: [{ message: error.message, path: [] }] };
  }
}
export function changing(caller: Caller, change: (world: World) => void): Answer<StateUpdate> {
  const answer = creating(caller, change);
  return answer.ok ? { ok: true, value: answer.value.stateUpdate } : answer;
}

function jobOf({ deliveryJobs }: World, id: DeliveryJobId): DeliveryJob {
  const info = deliveryJobs.get(id);
  if (info === undefined) throw new RpcRefusal(3, "Delivery job not found");
  return info.deliveryJob;
}
function tripOf({ trips }: World, id: TripId): Trip {
  const trip = trips.get(id);
  if (trip === undefined) throw new RpcRefusal(3, "Trip not found");
  return trip;
}
const isOver = ({ status }: Trip): boolean => status === "Finished" || status === "Cancelled";
const tripOfJob = (world: World, { tripRef }: DeliveryJob): Trip | undefined =>
  tripRef?.tag === "TripIdRef" ? world.trips.get(tripRef.contents) : undefined;

/** Nobody brings it, or an outside courier who has given up. */
function isUntaken({ courierJobs }: World, { tripRef }: DeliveryJob): boolean {
  if (tripRef?.tag !== "ExternalCourierJobRef") return tripRef === undefined;
  const courierJob = courierJobs.get(tripRef.contents);
  return courierJob !== undefined && hasGivenUp(courierJob);
}
/** A job that may still go elsewhere: it waits, and at most in a trip that hasn't begun. */
function requireFree(world: World, ids: readonly DeliveryJobId[]): void {
  for (const id of ids) {
    const job = jobOf(world, id);
    const isFree = job.status.tag === "Awaiting" && (isUntaken(world, job) || tripOfJob(world, job)?.status === "New");
    unless(isFree, `Delivery ${id} is on its way already`);
  }
}
function newTrip(
  world: World,
  {
    deliveryJobIds,
    driverId,
  }: { readonly deliveryJobIds: readonly DeliveryJobId[]; readonly driverId?: StaffId | undefined },
): TripId {
  for (const id of deliveryJobIds) unless(isUntaken(world, jobOf(world, id)), `Somebody has taken delivery ${id}`);
  requireFree(world, deliveryJobIds);
  return addTrip(world, deliveryJobIds, { driverId }).id;
}

function changeTripStatus(world: World, id: TripId, status: TripStatus): void {
  const trip = tripOf(world, id);
  const jobs = jobsOfTrip(world, id);
  const open = jobs.filter((job) => job.status.tag === "Awaiting" || job.status.tag === "InDelivery");
  const setOpen = (statusOf: (job: DeliveryJob) => DeliveryJob["status"]): void =>
    open.forEach((job) => changeJob(world, job.id, { status: statusOf(job) }));
  switch (status) {
    case "InProgress": {
      const isBusy = world.trips.all().some((one) => one.driverId === trip.driverId && one.status === "InProgress");
      unless(trip.status === "New" && trip.driverId !== undefined, "This trip can't be started");
      unless(!isBusy, "The driver is on another trip");
      changeTrip(world, id, { status, startedAt: world.now() });
      return setOpen(() => ({ tag: "InDelivery" }));
    }
    case "New":
      unless(trip.status === "InProgress" && open.length === jobs.length, "Something has been delivered already");
      changeTrip(world, id, { status, startedAt: undefined });
      return setOpen(() => ({ tag: "Awaiting" }));
    case "Finished":
    case "Cancelled":
      unless(!isOver(trip), "This trip is over");
      changeTrip(world, id, { status, finishedAt: world.now() });
      setOpen((job) => (status === "Finished" ? deliveredStatus(world, job) : { tag: "Cancelled" }));
      if (status === "Finished" && trip.driverId !== undefined) bookTrip(world, trip);
      return;
  }
}

function changeJobStatus(world: World, id: DeliveryJobId, asked: DeliveryJobStatusChange): void {
  const job = jobOf(world, id);
  const trip = tripOfJob(world, job);
  unless(trip === undefined || !isOver(trip), "The trip of this delivery is over");
  const status = asked.tag === "Delivered" ? { ...deliveredStatus(world, job), ...asked } : asked;
  changeJob(world, id, { status });
}

/** Each time the next thing that happens on a trip. */
function driveOn(world: World, { id, driverId, status }: Trip): string {
  if (driverId === undefined) refuse("This trip has no driver");
  if (status === "New") {
    changeTripStatus(world, id, "InProgress");
    return `Trip ${id} has started`;
  }
  const next = jobsOfTrip(world, id).find((job) => job.status.tag === "InDelivery");
  if (next === undefined) {
    changeTripStatus(world, id, "Finished");
    return `Trip ${id} is finished`;
  }
  const coordinates = next.destination.address?.coordinates;
  const position = world.driverPositions.get(driverId);
  if (coordinates && position) {
    world.driverPositions.set(driverId, { ...position, coordinates, time: world.now() });
  }
  changeJobStatus(world, next.id, { tag: "Delivered", failureReason: undefined });
  return `Delivery ${next.id} has been brought`;
}

export const deliveries: Subject = {
  answers: {
    getStateUpdate: ({ updateKind }, caller) => stateUpdate(updateKind, caller),

    changePaymentMethod: ({ deliveryJobId, paymentMethod }, caller) =>
      changing(caller, (world) => {
        unless(!["Delivered", "Cancelled"].includes(jobOf(world, deliveryJobId).status.tag), "This delivery is over");
        changeJob(world, deliveryJobId, { paymentMethod });
      }),
    changeDeliveryJobStatus: ({ deliveryJobId, deliveryStatus }, caller) =>
      changing(caller, (world) => changeJobStatus(world, deliveryJobId, deliveryStatus)),
    changeDeliveryJobNote: ({ deliveryJobId, note }, caller) =>
      changing(caller, (world) => changeJob(world, jobOf(world, deliveryJobId).id, { note })),
    assignDeliveryJobsToTrip: ({ deliveryJobIds, tripId }, caller) =>
      changing(caller, (world) => {
        requireFree(world, deliveryJobIds);
        if (tripId === undefined) return deliveryJobIds.forEach((id) => changeJob(world, id, { tripRef: undefined }));
        unless(tripOf(world, tripId).status === "New", "This trip has started");
        addToTrip(world, tripId, deliveryJobIds);
      }),
    createDeliveryJob: (request, caller) =>
      creating(caller, (world) => {
        const { customerNote, destinationAddress, destinationName, destinationPhone, destinationZoneName, ...job } =
          request;
        const destination = {
          address: destinationAddress,
          deliveryCostForRestaurant: undefined,
          deliveryZoneName: destinationZoneName,
          name: destinationName,
          phone: destinationPhone,
        };
        return addDeliveryJob(world, { ...job, customerRemarks: customerNote, destination }).id;
      }),
    repeatDeliveryJob: ({ deliveryJobId }, caller) =>
      creating(caller, (world) => {
        const { customerRemarks, deliveryRef, destination, note, paymentDue, paymentMethod, restaurantId, value } =
          jobOf(world, deliveryJobId);
        return addDeliveryJob(world, {
          customerRemarks,
          deliveryRef,
          deliveryTime: addMilliseconds(world.now(), 45 * 60_000),
          destination,
          note,
          paymentDue,
          paymentMethod,
          restaurantId,
          value,
        }).id;
      }),

    createNewTrip: (request, caller) => creating(caller, (world) => newTrip(world, request)),
    assignDriverToJobs: (request, caller) => creating(caller, (world) => newTrip(world, request)),
    changeTripStatus: ({ tripId, tripStatus }, caller) =>
      changing(caller, (world) => changeTripStatus(world, tripId, tripStatus)),
    changeTripNote: ({ note, tripId }, caller) =>
      changing(caller, (world) => changeTrip(world, tripOf(world, tripId).id, { note })),
    assignDriverToTrip: ({ driverId, tripId }, caller) =>
      changing(caller, (world) => {
        const trip = tripOf(world, tripId);
        unless(trip.status === "New" || trip.driverId === undefined, "The driver of this trip is on the way");
        changeTrip(world, tripId, { driverId });
      }),
    reorderTripDeliveryJobs: ({ deliveryJobIds, tripId }, caller) =>
      changing(caller, (world) => {
        const held = jobsOfTrip(world, tripId).map(({ id }) => id);
        const isSame = held.length === deliveryJobIds.length && held.every((id) => deliveryJobIds.includes(id));
        unless(isSame, "The deliveries of this trip have changed");
        deliveryJobIds.forEach((id, index) => changeJob(world, id, { index }));
      }),

    changeDriverStatus: ({ driverId, onDuty }, caller) =>
      changing(caller, (world) => {
        const isBusy = world.trips.all().some((trip) => trip.driverId === driverId && trip.status === "InProgress");
        unless(!isBusy, "The driver is on a trip");
        world.drivers.update(driverId, () => ({ onDuty, updatedAt: world.now() }));
      }),

    getReportDataForDate({ day, toDay = day }, { world, staff }) {
      const { startOfDayOffset, timezone } = staff.info;
      const isInPeriod = ({ createdAt }: Trip): boolean => {
        const made = businessDate(timezone, startOfDayOffset, createdAt);
        return Day.compare(day, made) <= 0 && Day.compare(made, toDay) <= 0;
      };
      const trips = world.trips.all().filter(isInPeriod);
      const ids = new Set(trips.map(({ id }) => id));
      return {
        deliveryJobInfos: world.deliveryJobs
          .all()
          .filter(({ deliveryJob: { tripRef } }) => tripRef?.tag === "TripIdRef" && ids.has(tripRef.contents)),
        drivers: world.drivers.all(),
        trips,
      };
    },
  },

  live: {
    Deliveries(caller, since) {
      const { deliveryJobInfos: deliveryJobs, drivers, trips } = deliveriesSince(caller, since);
      const externalCourierJobs = caller.world.courierJobs.since(since);
      const isEmpty = [deliveryJobs, drivers, trips, externalCourierJobs].every(({ length }) => length === 0);
      return since !== undefined && isEmpty ? undefined : { deliveryJobs, drivers, externalCourierJobs, trips };
    },
  },

  commands: {
    driveTrip: command(
      "A driver goes on with a trip: starts it, brings the next delivery, finishes it",
      {
        trip: choiceField(TripId, "the first on the way, or that could be", (world) =>
          world.trips.all().flatMap((trip) => (isOver(trip) ? [] : [[trip.id, `${trip.displayedId}, ${trip.status}`]])),
        ),
      },
      (world, { trip: id }) => {
        const drivable = world.trips.all().filter((trip) => !isOver(trip) && trip.driverId !== undefined);
        const chosen =
          id === undefined
            ? (drivable.find(({ status }) => status === "InProgress") ?? drivable[0])
            : world.trips.get(id);
        return driveOn(world, chosen ?? refuse("There is no such trip"));
      },
    ),
    addDeliveries: command(
      "Many deliveries wait: more than 200 aren't all sent",
      { count: numberField(250) },
      (world, { count }) => {
        for (let i = 0; i < count; i++) {
          const { address, name, phone } = pick(world, customers);
          const updatedAt = addMilliseconds(world.now(), -1000 * i);
          addDeliveryJob(world, {
            createdAt: updatedAt,
            deliveryRef: { tag: "ExternalDelivery", source: "Pyszne", externalId: `${48_000 + i}` },
            deliveryTime: addMilliseconds(world.now(), (10 + i) * 60_000),
            destination: {
              address,
              deliveryCostForRestaurant: undefined,
              deliveryZoneName: undefined,
              name,
              phone,
            },
            restaurantId: sampleRestaurantId,
            updatedAt,
          });
        }
        return `${count} more deliveries wait`;
      },
    ),
  },
};
