import { expect, test } from "vitest";
import type { DeliveryJob, Trip } from "../../../model/delivery/deliveryJob.ts";
import { StaffId, TripId } from "../../../model/ids.ts";
import type { Permission } from "../../../model/staff/permissions.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import { deliveryState, inTrip, noon, testDeliveries, testJob, testTrip } from "../deliveries.fixture.ts";
import {
  canSuggestFinish,
  canUndoStart,
  finishDialogKind,
  isTripActionPossible,
  tripActionOf,
  tripDetails,
  tripProgressText,
} from "./tripRules.ts";

const [own, other] = [StaffId(1), StaffId(2)];
const staff = (roles: Partial<StaffInfo>, ...permissions: readonly Permission[]): StaffInfo =>
  ({ staffId: own, isDispatcher: false, isDriver: false, permissions: new Set(permissions), ...roles }) as StaffInfo;
const dispatcher = staff({ isDispatcher: true, isDriver: true }, "Driver_TripsAssignSelf");
const driver = staff({ isDriver: true });
const freeDriver = staff({ isDriver: true }, "Driver_TripsAssignSelf");
const waiter = staff({});

test.each<[Partial<Trip>, ...(string | undefined)[]]>([
  [{}, "AssignDriver", undefined, "AssignSelf", undefined],
  [{ status: "Finished" }, "AssignDriver", undefined, "AssignSelf", undefined],
  [{ status: "Cancelled" }, undefined, undefined, undefined, undefined],
  [{ driverId: own }, "StartTrip", "StartTrip", "StartTrip", undefined],
  [{ driverId: other }, undefined, undefined, undefined, undefined],
  [{ driverId: own, status: "InProgress" }, "FinishTrip", "FinishTrip", "FinishTrip", undefined],
  [{ driverId: other, status: "InProgress" }, "FinishTrip", undefined, undefined, undefined],
  [{ driverId: own, status: "Finished" }, undefined, undefined, undefined, undefined],
])("the next step of a trip with %o, for a dispatcher, two drivers and a waiter", (fields, ...actions) => {
  const trip = testTrip(20, fields);
  expect([dispatcher, driver, freeDriver, waiter].map((one) => tripActionOf(one, { trip }))).toEqual(actions);
});

test("a driver starts no second trip; others may do with theirs what they like", () => {
  const onTheWay = testTrip(21, { driverId: own, status: "InProgress" });
  const next = testTrip(22, { driverId: own });
  const both = deliveryState({ trips: [onTheWay, next] });
  const isPossible = (trip: Trip, state = both): boolean => isTripActionPossible(driver, { trip }, state.trips);
  expect([isPossible(next), isPossible(onTheWay), isPossible(testTrip(23))]).toEqual([false, true, true]);
  expect(isPossible(next, deliveryState({ trips: [next] }))).toBe(true);
});

const delivered = { ...testDeliveries.deliveryJobInfos.get(testJob(8).deliveryJob.id)!.deliveryJob.status };
const failed = { tag: "NotDelivered", failureReason: undefined } as const;
const trip = testTrip(20, { driverId: own, startedAt: noon, status: "InProgress" });
const withJobs = (...statuses: readonly DeliveryJob["status"][]) => ({
  trip,
  driver: undefined,
  jobs: statuses.map((status, i) => testJob(i + 1, { status, tripRef: inTrip(20) })),
});

test("how far a trip is decides what is asked and what can be taken back", () => {
  const inDelivery = { tag: "InDelivery" } as const;
  const cancelled = { tag: "Cancelled" } as const;
  const stages = [
    withJobs(inDelivery, inDelivery),
    withJobs(delivered, inDelivery, cancelled),
    withJobs(delivered, failed, cancelled),
  ];
  expect(stages.map(tripProgressText)).toEqual(["0/2", "1/3", "2!/3"]);
  expect(stages.map(finishDialogKind)).toEqual([
    "ConfirmFinishNotCompleted",
    "ConfirmFinishNotCompleted",
    "ConfirmFinish",
  ]);
  expect(stages.map(canUndoStart)).toEqual([true, false, false]);
  expect(stages.map((stage) => canSuggestFinish(driver, stage))).toEqual([false, false, true]);
  const [done] = stages.slice(-1);
  expect(canSuggestFinish(dispatcher, { ...done!, trip: { ...trip, driverId: other } })).toBe(false);
  expect(canSuggestFinish(driver, withJobs())).toBe(false); // the jobs are still to come
});

test("the stops stand in the trip's own order, with those of the next day", () => {
  const jobs = [
    testJob(1, { index: 2, tripRef: inTrip(20) }),
    testJob(2, { index: 1, tripRef: inTrip(20) }),
    testJob(3, { index: 1, tripRef: inTrip(20) }),
    testJob(4, { index: 0 }),
  ];
  const late = testJob(5, { index: 3, tripRef: inTrip(20) });
  const details = tripDetails(TripId(20), deliveryState({ deliveryJobInfos: jobs, trips: [trip] }, [late]));
  expect(details).toMatchObject({ trip, driver: undefined });
  expect(details!.jobs.map(({ deliveryJob }) => deliveryJob.id)).toEqual([2, 3, 1, 5]);
  expect(tripDetails(TripId(21), testDeliveries)).toBeUndefined();
});
