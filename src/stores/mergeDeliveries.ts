import { dayLength } from "../core/day.ts";
import { equal, int } from "../core/schema.ts";
import type { Schema } from "../core/schema.ts";
import { SortedMap } from "../core/sortedMap.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { DeliveryJobInfo, DriverInfo, DriverLocation, Trip } from "../model/delivery/deliveryJob.ts";
import { ExternalCourierJob } from "../model/delivery/externalCourier.ts";
import { DeliveryJobId, StaffId, TripId } from "../model/ids.ts";

/** What the delivery stores hold of one kind, by its id. */
interface Kind<K extends number, V> {
  readonly ids: Schema<K>;
  readonly values: Schema<V>;
  readonly idOf: (value: V) => K;
  /** Live data are dropped three days after it; those without one stay. */
  readonly timeOf?: (value: V) => UTCTime;
  /** When the backend has changed it. */
  readonly changedAt?: (value: V) => UTCTime;
}
const kind = <K extends number, V>(row: Kind<K, V>): Kind<K, V> => row;

const updateTime = ({ updatedAt }: { readonly updatedAt: UTCTime }): UTCTime => updatedAt;
export const tripKind = kind({
  ids: TripId,
  values: Trip,
  idOf: ({ id }) => id,
  timeOf: updateTime,
  changedAt: updateTime,
});
export const jobKind = kind({
  ids: DeliveryJobId,
  values: DeliveryJobInfo,
  idOf: ({ deliveryJob }) => deliveryJob.id,
  timeOf: ({ deliveryJob: { deliveryTime, updatedAt } }) => deliveryTime ?? updatedAt,
  changedAt: ({ deliveryJob }) => deliveryJob.updatedAt,
});
export const driverKind = kind({
  ids: StaffId,
  values: DriverInfo,
  idOf: ({ staffId }) => staffId,
  changedAt: updateTime,
});
export const locationKind = kind({ ids: StaffId, values: DriverLocation, idOf: ({ driverId }) => driverId });
export const courierJobKind = kind({
  ids: int,
  values: ExternalCourierJob,
  idOf: ({ id }) => id,
  timeOf: ({ scheduledTime }) => scheduledTime,
});

/**
 * The map with what an update brings, and with `now` without what is old by then. It stays the same one when nothing
 * changes: screens look no further.
 */
export function withNews<K extends number, V>(
  { ids, values, idOf, timeOf, changedAt }: Kind<K, V>,
  held: ReadonlyMap<K, V>,
  news: readonly V[],
  now?: UTCTime,
): ReadonlyMap<K, V> {
  const isNew = (value: V): boolean => {
    const old = held.get(idOf(value));
    if (old === undefined) return true;
    const isLate = changedAt !== undefined && changedAt(value) < changedAt(old); // asked for before the last change
    return !isLate && !equal(values, old, value);
  };
  const changed = news.filter(isNew).map((value) => [idOf(value), value] as const);
  const merged = changed.length === 0 ? held : new SortedMap(ids, [...held, ...changed]);
  if (timeOf === undefined || now === undefined) return merged;
  const recent = [...merged].filter(([, value]) => timeOf(value) + 3 * dayLength > now);
  return recent.length === merged.size ? merged : new SortedMap(ids, recent);
}

/**
 * Gives positions the time as of which they count. A phone's clock may be ahead, by hours: what it sends counts as of its
 * arrival, however often it comes.
 */
export function positionTimes(): (news: readonly DriverLocation[], now: UTCTime) => readonly DriverLocation[] {
  const arrivals = new Map<StaffId, { readonly sent: UTCTime; readonly arrived: UTCTime }>();
  return (news, now) =>
    news.map(({ driverId, location }) => {
      const { time: sent } = location;
      if (arrivals.get(driverId)?.sent !== sent) {
        if (sent <= now) return { driverId, location };
        arrivals.set(driverId, { sent, arrived: now });
      }
      return { driverId, location: { ...location, time: arrivals.get(driverId)!.arrived } };
    });
}
