import { array, compareValues, int, optional, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { DeliveryJobInfo, DriverInfo, DriverPosition, Trip, TripStatus } from "../../model/delivery/deliveryJob.ts";
import { StaffId } from "../../model/ids.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import { compareJobInfos, isCompletedStatus, tripJobs } from "./jobs.ts";
import type { JobInfos } from "./jobs.ts";

/** Lists begin with the trips that have no driver, whoever the others' drivers are. */
export const compareTrips = (a: Trip, b: Trip): number =>
  compareValues(a.driverId !== undefined, b.driverId !== undefined) ||
  TripStatus.compare(a.status, b.status) ||
  a.id - b.id;
export const compareTripsWithJobs = (a: { readonly trip: Trip }, b: { readonly trip: Trip }): number =>
  compareTrips(a.trip, b.trip);

const tripProgress = record({
  trip: Trip,
  /** By ascending id. */
  deliveryJobs: array(DeliveryJobInfo),
  totalJobs: int,
  finishedJobs: int,
});
/** How far a trip is. */
export interface TripProgress extends TypeOf<typeof tripProgress> {}
export const TripProgress: Schema<TripProgress> = tripProgress;

function tripWithJobs(jobs: JobInfos, trip: Trip): TripProgress {
  const deliveryJobs = tripJobs(jobs, trip.id);
  const finishedJobs = deliveryJobs.filter(({ deliveryJob }) => isCompletedStatus(deliveryJob.status)).length;
  return { trip, deliveryJobs, totalJobs: deliveryJobs.length, finishedJobs };
}

const tripWithDriver = record({ trip: Trip, driver: optional(DriverInfo), jobs: array(DeliveryJobInfo) });
/** Who drives where. The trip may have a driver that isn't known here. */
export interface TripWithDriver extends TypeOf<typeof tripWithDriver> {}
export const TripWithDriver: Schema<TripWithDriver> = tripWithDriver;

/** By ascending id, each with its jobs in the order of lists. */
export function tripsWithJobs({
  trips,
  deliveryJobInfos,
  drivers,
}: Pick<DeliveryState, "trips" | "deliveryJobInfos" | "drivers">): readonly TripWithDriver[] {
  return Array.from(trips.values(), (trip) => ({
    trip,
    driver: trip.driverId === undefined ? undefined : drivers.get(trip.driverId),
    jobs: [...tripJobs(deliveryJobInfos, trip.id)].sort(compareJobInfos),
  }));
}

export const isOnTrip = (driver: StaffId, trips: DeliveryState["trips"]): boolean =>
  [...trips.values()].some(({ driverId, status }) => driverId === driver && status === "InProgress");

const driverOverview = record({
  driverInfo: DriverInfo,
  /** New or in progress, in the order of lists. */
  awaitingTrips: array(TripProgress),
  location: optional(DriverPosition),
});
/** What a driver has to do, and where he was last. */
export interface DriverOverview extends TypeOf<typeof driverOverview> {}
export const DriverOverview: Schema<DriverOverview> = driverOverview;

export function driversOverview(
  state: Pick<DeliveryState, "trips" | "deliveryJobInfos" | "drivers" | "driverLocations">,
): ReadonlyMap<StaffId, DriverOverview> {
  const awaiting = [...state.trips.values()]
    .filter(({ status }) => status === "New" || status === "InProgress")
    .sort(compareTrips);
  const overview = (driverInfo: DriverInfo): DriverOverview => ({
    driverInfo,
    awaitingTrips: awaiting
      .filter(({ driverId }) => driverId === driverInfo.staffId)
      .map((trip) => tripWithJobs(state.deliveryJobInfos, trip)),
    location: state.driverLocations.get(driverInfo.staffId)?.location,
  });
  return new SortedMap(
    StaffId,
    [...state.drivers].map(([id, driver]) => [id, overview(driver)]),
  );
}
/** By ascending staff id. */
export const driversOnDuty = (state: Parameters<typeof driversOverview>[0]): readonly DriverOverview[] =>
  [...driversOverview(state).values()].filter(({ driverInfo }) => driverInfo.onDuty);

/** An older position says nothing of where the driver is. */
export const isLocationFresh = (location: DriverPosition | undefined, now: UTCTime): boolean =>
  location !== undefined && now - location.time < 10 * 60_000;
