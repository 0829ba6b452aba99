import { enumeration, equal, number, optional, record, string } from "../../../core/schema.ts";
import type { Schema, TypeOf } from "../../../core/schema.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import type { DeliveryJob, DeliveryJobInfo, Trip } from "../../../model/delivery/deliveryJob.ts";
import { DeliveryJobId, RestaurantId, StaffId, TripId } from "../../../model/ids.ts";
import { Coordinates } from "../../../model/places.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import type { DeliveryState } from "../../../stores/deliveryStore.ts";
import { driverState } from "../drivers/driverState.ts";
import type { DriverState } from "../drivers/driverState.ts";
import {
  activeJobInfos,
  destinationCoordinates,
  hasExternalCourierJob,
  isCompletedStatus,
  isInTrip,
  isUnassignedAwaiting,
  jobTripId,
  restaurantCoordinates,
  sortByJobIndex,
  tripJobs,
} from "../jobs.ts";
import type { JobInfos } from "../jobs.ts";
import { driversOnDuty, isLocationFresh } from "../trips.ts";
import type { DriverOverview } from "../trips.ts";
import type { Feature, MapBounds } from "./geoJson.ts";
import type { MapHighlight } from "./mapHighlight.ts";

/** The pictures of the markers, by the names of their files. */
export const MapImage = enumeration([
  "restaurant",
  "delivery-unassigned",
  "delivery-unassigned-filled",
  "delivery-awaiting",
  "delivery-inDelivery",
  "delivery-delivered",
  "delivery-notDelivered",
  "delivery-cancelled",
  "driver-idle",
  "driver-awaiting",
  "driver-delivered",
  "driver-onTrip",
]);
export type MapImage = TypeOf<typeof MapImage>;

const deliveryAreaProperties = record({ name: string, color: string });
export interface DeliveryAreaProperties extends TypeOf<typeof deliveryAreaProperties> {}
export const DeliveryAreaProperties: Schema<DeliveryAreaProperties> = deliveryAreaProperties;

const restaurantProperties = record({ id: RestaurantId, name: string, opacity: number });
export interface RestaurantProperties extends TypeOf<typeof restaurantProperties> {}
export const RestaurantProperties: Schema<RestaurantProperties> = restaurantProperties;

const deliveryJobsProperties = record({
  deliveryJobId: DeliveryJobId,
  icon: MapImage,
  name: string,
  opacity: number,
  tripId: optional(TripId),
});
export interface DeliveryJobsProperties extends TypeOf<typeof deliveryJobsProperties> {}
export const DeliveryJobsProperties: Schema<DeliveryJobsProperties> = deliveryJobsProperties;

const driverProperties = record({
  driverId: StaffId,
  name: string,
  opacity: number,
  icon: MapImage,
  /** The trip that the driver is on. */
  tripId: optional(TripId),
  bearing: number,
});
export interface DriverProperties extends TypeOf<typeof driverProperties> {}
export const DriverProperties: Schema<DriverProperties> = driverProperties;

const tripLineProperties = record({});
export type TripLineProperties = TypeOf<typeof tripLineProperties>;
export const TripLineProperties: Schema<TripLineProperties> = tripLineProperties;

type Restaurants = readonly RestaurantInfo[];
type Deliveries = Pick<DeliveryState, "deliveryJobInfos" | "trips">;

const point = <P>(at: Coordinates, properties: P): Feature<P> => ({
  geometry: { tag: "Point", contents: at },
  properties,
});
const opacity = (isLit: boolean): number => (isLit ? 1 : 0.3);

// What the page beside the map is about

const jobsWithIds = (ids: readonly DeliveryJobId[], jobs: JobInfos): readonly DeliveryJobInfo[] =>
  ids.flatMap((id) => jobs.get(id) ?? []);

/** The jobs that the page names, itself or by their trip; other pages light up whole kinds of jobs. */
function namedJobs(mode: MapHighlight, jobs: JobInfos): readonly DeliveryJobInfo[] | undefined {
  if (mode.tag === "Trip") return tripJobs(jobs, mode.contents);
  return mode.tag === "Jobs" ? jobsWithIds(mode.contents, jobs) : undefined;
}

function isHighlighted(mode: MapHighlight, job: DeliveryJob, trip: Trip | undefined): boolean {
  switch (mode.tag) {
    case "All":
      return true;
    case "Trip":
      return jobTripId(job) === mode.contents;
    case "Jobs":
      return mode.contents.includes(job.id);
    case "AssignedJobs":
      return isInTrip(job);
    case "UnassignedJobs":
      return job.tripRef === undefined;
    case "TripsWithDriver":
      return trip?.driverId !== undefined;
    case "TripsWithoutDriver":
      return trip !== undefined && trip.driverId === undefined;
    case "None":
      return false;
  }
}

// The view

function boxAround(points: readonly Coordinates[]): MapBounds {
  if (points.length === 0) return { west: 19, south: 49, east: 23, north: 53 }; // about where the restaurants are
  const [lats, lons] = [points.map(({ lat }) => lat), points.map(({ lon }) => lon)];
  return { west: Math.min(...lons), south: Math.min(...lats), east: Math.max(...lons), north: Math.max(...lats) };
}

/** The box that holds what the page is about. */
export function mapBoundsOf(restaurants: Restaurants, mode: MapHighlight, jobs: JobInfos): MapBounds {
  const all = [...jobs.values()];
  const areas = [
    ...restaurants.flatMap(({ deliveryAreas }) => deliveryAreas.flatMap(({ area }) => area)),
    ...restaurants.map(({ coordinates }) => coordinates),
  ];
  /** Of the destinations and the restaurants that they are served from. */
  const pointsOf = (shown: readonly DeliveryJobInfo[]): readonly Coordinates[] => {
    const destinations = shown.flatMap((job) => destinationCoordinates(job) ?? []);
    if (destinations.length === 0) return [];
    return [...shown.flatMap((job) => restaurantCoordinates(restaurants, job) ?? []), ...destinations];
  };
  const box = (points: readonly Coordinates[]): MapBounds => boxAround(points.length === 0 ? areas : points);
  switch (mode.tag) {
    case "Trip":
      return box(pointsOf(activeJobInfos(tripJobs(jobs, mode.contents))));
    case "Jobs":
      return box(pointsOf(jobsWithIds(mode.contents, jobs)));
    case "UnassignedJobs":
      return box(pointsOf(all.filter(isUnassignedAwaiting)));
    case "AssignedJobs":
      return box(pointsOf(all.filter(({ deliveryJob: job }) => isInTrip(job) && !isCompletedStatus(job.status))));
    case "All":
    case "TripsWithDriver":
    case "TripsWithoutDriver":
    case "None":
      return box([...areas, ...pointsOf(activeJobInfos(all))]);
  }
}

// Markers

/** How a job is drawn; not at all when nobody has to go there any more, unless the page is about it. */
function jobImage(job: DeliveryJob, trip: Trip | undefined, isNamed: boolean, isChosen: boolean) {
  const isOver = job.status.tag === "Cancelled" || trip?.status === "Finished" || trip?.status === "Cancelled";
  if (hasExternalCourierJob(job) || (isOver && !isNamed)) return undefined;
  switch (job.status.tag) {
    case "Cancelled":
      return "delivery-cancelled";
    case "Delivered":
      return "delivery-delivered";
    case "NotDelivered":
      return "delivery-notDelivered";
    case "Awaiting":
    case "InDelivery":
      if (!trip) return isChosen ? "delivery-unassigned-filled" : "delivery-unassigned";
      if (trip.status === "New") return "delivery-awaiting";
      return trip.status === "InProgress" ? "delivery-inDelivery" : undefined;
  }
}

function jobName({ deliveryRef: ref }: DeliveryJob): string {
  if (ref.tag === "OrderDelivery") return ref.shortOrderId ?? "";
  return (ref.tag === "ExternalDelivery" && ref.externalId) || "";
}

export interface JobMarkers {
  readonly markers: readonly Feature<DeliveryJobsProperties>[];
  /** The pictures of those that are lit up, but whose place isn't known. */
  readonly unlocated: readonly MapImage[];
}
export function jobMarkers(
  mode: MapHighlight,
  { deliveryJobInfos, trips }: Deliveries,
  selection: ReadonlySet<DeliveryJobId>,
): JobMarkers {
  const markers: Feature<DeliveryJobsProperties>[] = [];
  const unlocated: MapImage[] = [];
  for (const info of deliveryJobInfos.values()) {
    const job = info.deliveryJob;
    const tripId = jobTripId(job);
    const trip = tripId === undefined ? undefined : trips.get(tripId);
    const isLit = isHighlighted(mode, job, trip);
    const isNamed = isLit && (mode.tag === "Trip" || mode.tag === "Jobs");
    const icon = jobImage(job, trip, isNamed, selection.has(job.id));
    if (icon === undefined) continue;
    const place = destinationCoordinates(info);
    if (place) {
      markers.push(point(place, { deliveryJobId: job.id, icon, name: jobName(job), opacity: opacity(isLit), tripId }));
    } else if (isLit) unlocated.push(icon);
  }
  return { markers, unlocated };
}

export function restaurantMarkers(
  restaurants: Restaurants,
  mode: MapHighlight,
  jobs: JobInfos,
): readonly Feature<RestaurantProperties>[] {
  const named = namedJobs(mode, jobs);
  const isLit = (restaurant: RestaurantId): boolean =>
    named === undefined || named.some(({ deliveryJob }) => deliveryJob.restaurantId === restaurant);
  return restaurants.map(({ id, name, coordinates }) => point(coordinates, { id, name, opacity: opacity(isLit(id)) }));
}

const driverImages: { readonly [S in DriverState]: MapImage } = {
  OffDuty: "driver-idle",
  Idle: "driver-idle",
  Waiting: "driver-awaiting",
  Returning: "driver-delivered",
  OnTrip: "driver-onTrip",
};
const hasPartIn = (mode: MapHighlight, { awaitingTrips }: DriverOverview): boolean => {
  if (mode.tag === "Trip") return awaitingTrips.some(({ trip }) => trip.id === mode.contents);
  if (mode.tag !== "Jobs") return true;
  return awaitingTrips.some(({ deliveryJobs }) =>
    deliveryJobs.some(({ deliveryJob }) => mode.contents.includes(deliveryJob.id)),
  );
};

/** The drivers on duty, where they have been in the last minutes. */
export const driverMarkers = (
  mode: MapHighlight,
  state: DeliveryState,
  now: UTCTime,
): readonly Feature<DriverProperties>[] =>
  driversOnDuty(state).flatMap((driver) => {
    const { awaitingTrips, driverInfo, location } = driver;
    if (!location || !isLocationFresh(location, now)) return [];
    return point(location.coordinates, {
      driverId: driverInfo.staffId,
      name: driverInfo.name,
      opacity: opacity(hasPartIn(mode, driver)),
      icon: driverImages[driverState(driver)],
      tripId: awaitingTrips.find(({ trip }) => trip.status === "InProgress")?.trip.id,
      bearing: (location.bearing ?? 0) + 180, // the picture points down
    });
  });

// Lines and areas

/** From the restaurants through the destinations. One whose place isn't known cuts the line. */
function tripLine(restaurants: Restaurants, jobs: readonly DeliveryJobInfo[]): Feature<TripLineProperties> {
  const starts = jobs.flatMap((job) => restaurantCoordinates(restaurants, job) ?? []);
  const parts: Coordinates[][] = [
    starts.filter((start, i) => starts.findIndex((other) => equal(Coordinates, start, other)) === i),
  ];
  for (const job of jobs) {
    const place = destinationCoordinates(job);
    if (place) parts.at(-1)!.push(place);
    else parts.push([]);
  }
  return { geometry: { tag: "MultiLineString", contents: parts.filter(({ length }) => length > 1) }, properties: {} };
}
export const tripLines = (
  restaurants: Restaurants,
  trips: readonly (TripId | undefined)[],
  jobs: JobInfos,
): readonly Feature<TripLineProperties>[] =>
  [...new Set(trips)].flatMap((trip) =>
    trip === undefined ? [] : tripLine(restaurants, sortByJobIndex(activeJobInfos(tripJobs(jobs, trip)))),
  );

/** Each in a colour of its own. */
export const deliveryAreas = (restaurants: Restaurants): readonly Feature<DeliveryAreaProperties>[] =>
  restaurants
    .flatMap((restaurant) => restaurant.deliveryAreas)
    .map(({ area, areaName = "" }, i) => ({
      geometry: { tag: "Polygon", contents: [...area, ...area.slice(0, 1)] },
      properties: { name: areaName, color: `hsl(${80 * i}, 100%, 70%)` },
    }));
