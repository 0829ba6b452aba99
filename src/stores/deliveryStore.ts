import { Day, dayLength, startOfDay } from "../core/day.ts";
import { businessDate } from "../core/localDateTime.ts";
import { SortedMap } from "../core/sortedMap.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { combine, constDyn, forEachDyn, holdUniqDynBy, mapUniqDyn, uniqDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { DeliveryJobInfo, DriverInfo, DriverLocation, Trip } from "../model/delivery/deliveryJob.ts";
import type { StateUpdate } from "../model/delivery/deliveryRequests.ts";
import { hasGivenUp } from "../model/delivery/externalCourier.ts";
import type { ExternalCourierJob } from "../model/delivery/externalCourier.ts";
import { DeliveryJobId, StaffId, TripId } from "../model/ids.ts";
import type { OrderId } from "../model/ids.ts";
import type { StaffInfo } from "../model/staff/staffInfo.ts";
import type { LiveStore } from "./liveStore.ts";

export interface DeliveryState {
  readonly trips: ReadonlyMap<TripId, Trip>;
  /** The jobs that are due by the end of the business day, and those without a time. */
  readonly deliveryJobInfos: ReadonlyMap<DeliveryJobId, DeliveryJobInfo>;
  readonly allDeliveryJobInfos: ReadonlyMap<DeliveryJobId, DeliveryJobInfo>;
  readonly drivers: ReadonlyMap<StaffId, DriverInfo>;
  /** The last known positions, by driver. */
  readonly driverLocations: ReadonlyMap<StaffId, DriverLocation>;
  /** The backend has more waiting jobs than it sent. */
  readonly staleDeliveriesAvailable: boolean;
}

export type NetworkStatus =
  | { readonly tag: "Loading" }
  | { readonly tag: "Ok" }
  | { readonly tag: "NetworkFailure"; readonly contents: string };

/** The jobs that are booked with outside couriers. */
export interface ExternalCourierJobsStore extends LiveStore {
  readonly externalCourierJobs: Dynamic<ReadonlyMap<number, ExternalCourierJob>>;
  readonly findJobByOrderId: (id: OrderId) => Dynamic<ExternalCourierJob | undefined>;
}

export interface DeliveryStore extends LiveStore {
  readonly state: Dynamic<DeliveryState>;
  readonly externalCourierJobsStore: ExternalCourierJobsStore;
  /** Takes what a call that changed deliveries has answered. */
  readonly syncWith: (update: StateUpdate) => void;
  /** Whether any data have come. */
  readonly initialized: Dynamic<boolean>;
  readonly connectionStatus: Dynamic<NetworkStatus>;
}

/** A part of the deliveries. Unlike `state` it doesn't change with each position of a driver. */
export const deliveryPart = <K extends keyof DeliveryState>(
  part: K,
  { state }: Pick<DeliveryStore, "state">,
): Dynamic<DeliveryState[K]> => mapUniqDyn((deliveries) => deliveries[part], state);

/** Runs the action while not all waiting jobs are here: now, and each time that it becomes so until the scope ends. */
export const watchStaleDeliveries = (store: Pick<DeliveryStore, "state">, notifyStaleDelivery: () => void): void =>
  forEachDyn(
    (isIncomplete) => {
      if (isIncomplete) notifyStaleDelivery();
    },
    deliveryPart("staleDeliveriesAvailable", store),
  );

// For the stores that fill it

/** When the restaurant's day changes. */
export interface BusinessDays extends Pick<StaffInfo, "startOfDayOffset" | "timezone"> {
  readonly currentTimeD: Dynamic<UTCTime>;
}
type Jobs = DeliveryState["allDeliveryJobInfos"];
type CourierJobs = ReadonlyMap<number, ExternalCourierJob>;
/** A job whose courier refuses or fails is as free as one that nobody has taken. */
function withFreedJobs(): (jobs: Jobs, couriers: CourierJobs) => Jobs {
  const freed = new WeakMap<DeliveryJobInfo, DeliveryJobInfo>(); // each time the same, or its row would be built anew
  function free(job: DeliveryJobInfo): DeliveryJobInfo {
    const one = freed.get(job) ?? { ...job, deliveryJob: { ...job.deliveryJob, tripRef: undefined } };
    freed.set(job, one);
    return one;
  }
  return (jobs, couriers) => {
    const given = [...jobs].filter(([, job]) => {
      const { tripRef } = job.deliveryJob;
      const courierJob = tripRef?.tag === "ExternalCourierJobRef" ? couriers.get(tripRef.contents) : undefined;
      return courierJob !== undefined && hasGivenUp(courierJob);
    });
    const changed = given.map(([id, job]) => [id, free(job)] as const);
    return changed.length === 0 ? jobs : new SortedMap(DeliveryJobId, [...jobs, ...changed]);
  };
}

/** All that a store holds, as screens need it: with the jobs that are due by now, and without couriers who bring nothing. */
export function shownDeliveries(
  held: Dynamic<Omit<DeliveryState, "deliveryJobInfos">>,
  courierJobs: Dynamic<CourierJobs>,
  { currentTimeD, startOfDayOffset, timezone }: BusinessDays,
): Dynamic<DeliveryState> {
  const businessDay = (time: UTCTime): Day => businessDate(timezone, startOfDayOffset, time);
  const heldJobs = mapUniqDyn(({ allDeliveryJobInfos }) => allDeliveryJobInfos, held);
  // Both held, so that every reader gets the same maps.
  const jobs = holdUniqDynBy(Object.is, combine(heldJobs, courierJobs, withFreedJobs()));
  const due = combine(jobs, uniqDyn(currentTimeD.map(businessDay)), (all, today) => {
    const longAgo = startOfDay(today) - 2 * dayLength; // in every zone: of thousands of jobs, few need the calendar
    const isDue = ({ deliveryJob: { deliveryTime: time } }: DeliveryJobInfo): boolean =>
      time === undefined || time < longAgo || Day.compare(businessDay(time), today) <= 0;
    return new SortedMap(
      DeliveryJobId,
      [...all].filter(([, job]) => isDue(job)),
    );
  });
  return combine(held, jobs, holdUniqDynBy(Object.is, due), (rest, allDeliveryJobInfos, deliveryJobInfos) => ({
    ...rest,
    allDeliveryJobInfos,
    deliveryJobInfos,
  }));
}

export const emptyDeliveryState: DeliveryState = {
  trips: new SortedMap(TripId),
  deliveryJobInfos: new SortedMap(DeliveryJobId),
  allDeliveryJobInfos: new SortedMap(DeliveryJobId),
  drivers: new SortedMap(StaffId),
  driverLocations: new SortedMap(StaffId),
  staleDeliveriesAvailable: false,
};

/** For restaurants that use no outside couriers. */
export const emptyExternalCourierJobsStore: ExternalCourierJobsStore = {
  externalCourierJobs: constDyn(new Map()),
  findJobByOrderId: () => constDyn(undefined),
  syncNow: async () => {},
  mErrorD: constDyn(undefined),
};

/** For restaurants that don't deliver. */
export const emptyDeliveryStore: DeliveryStore = {
  state: constDyn(emptyDeliveryState),
  externalCourierJobsStore: emptyExternalCourierJobsStore,
  syncNow: async () => {},
  syncWith: () => {},
  initialized: constDyn(false),
  connectionStatus: constDyn({ tag: "Ok" }),
  mErrorD: constDyn(undefined),
};
