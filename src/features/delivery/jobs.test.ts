import { expect, test } from "vitest";
import { DeliveryJobId, OrderId, TripId } from "../../model/ids.ts";
import type { DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import { inTrip, minutesFromNoon, testDeliveries, testJob } from "./deliveries.fixture.ts";
import {
  compareJobInfos,
  isUnassignedAwaiting,
  jobsOfOrder,
  jobTripId,
  keepUnassignedSelection,
  removeJobIds,
  sortByJobIndex,
  tripJobs,
} from "./jobs.ts";

const idsOf = (jobs: readonly DeliveryJobInfo[]): readonly number[] => jobs.map(({ deliveryJob }) => deliveryJob.id);
const { deliveryJobInfos: due, allDeliveryJobInfos: all } = testDeliveries;

test("lists begin with what nobody has taken, then go by status, time and age", () => {
  expect(idsOf([...due.values()].sort(compareJobInfos))).toEqual([2, 1, 3, 7, 4, 5, 6, 10, 8, 11, 9]);
  const younger = testJob(21, { deliveryTime: undefined });
  const older = testJob(22, { deliveryTime: undefined, createdAt: minutesFromNoon(-300) });
  expect(idsOf([younger, testJob(23), older].sort(compareJobInfos))).toEqual([22, 21, 23]);
});

test("a courier's job is neither unassigned nor in a trip, whatever its number", () => {
  expect(idsOf([...due.values()].filter(isUnassignedAwaiting))).toEqual([1, 2]);
  expect(jobTripId(due.get(DeliveryJobId(4))!.deliveryJob)).toBeUndefined();
  expect(idsOf(tripJobs(due, TripId(11)))).toEqual([6]);
});

test("an order's jobs are found among those of any day", () => {
  expect([due, all].map((jobs) => idsOf(jobsOfOrder(OrderId(1012), jobs)))).toEqual([[], [12]]);
});

test("the jobs of a trip stand in its own order", () => {
  const jobs = [3, 1, 1].map((index, i) => testJob(20 + i, { index, tripRef: inTrip(11) }));
  expect(idsOf(sortByJobIndex(jobs))).toEqual([21, 22, 20]);
});

test("the selection loses what somebody has taken or cancelled, or what is gone", () => {
  const ids = (...numbers: readonly number[]) => new Set(numbers.map(DeliveryJobId));
  const free = ids(1, 2);
  expect(keepUnassignedSelection(due, free)).toBe(free);
  expect(keepUnassignedSelection(due, ids(1, 3, 4, 6, 12))).toEqual(ids(1));
  expect(removeJobIds([DeliveryJobId(1), DeliveryJobId(7)], free)).toEqual(ids(2));
});
