import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { TZLabel } from "../core/localDateTime.ts";
import { UTCTime } from "../core/utcTime.ts";
import { forEachDyn, newRootDynamic } from "../fennic/dynamic.ts";
import {
  minutesFromNoon,
  noon,
  testDriver,
  testJob,
  testLocation,
  testTrip,
} from "../features/delivery/deliveries.fixture.ts";
import type { ExternalCourierJob } from "../model/delivery/externalCourier.ts";
import { testCourierJob } from "../model/delivery/testCourierJob.fixture.ts";
import { OrderId } from "../model/ids.ts";
import { DeliveriesUpdate, DriverLocationsUpdate } from "../model/liveData.ts";
import { deliveryPart } from "./deliveryStore.ts";
import { newLiveDeliveryStore } from "./liveDeliveryStore.ts";
import { scriptedLiveData } from "./scriptedLiveData.fixture.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const threeDays = 3 * 24 * 60;
const courierJob = (id: number, tag: "Accepted" | "Cancelled" | "Failed" | "Rejected"): ExternalCourierJob => ({
  ...testCourierJob({ state: { tag } }),
  id,
  scheduledTime: noon,
});

function open(now = noon) {
  const time = newRootDynamic(now);
  const live = scriptedLiveData();
  const options = {
    ...live.source,
    currentTimeD: time.dynamic,
    hasCourierMarket: true,
    startOfDayOffset: 4,
    timezone: TZLabel("Europe/Warsaw"),
  };
  const [store, end] = runCleanupScope(() => newLiveDeliveryStore(options));
  const send = (update: Partial<DeliveriesUpdate>): void =>
    void live.send(
      "Deliveries",
      DeliveriesUpdate.encode({ deliveryJobs: [], drivers: [], externalCourierJobs: [], trips: [], ...update }),
    );
  const state = () => store.state.read();
  return { store, end, time, live, send, state };
}

test("data have come with the first update, even an empty one; unreadable ones change nothing", () => {
  const { store, live, send, state } = open();
  expect(store.initialized.read()).toBe(false);
  send({});
  expect(store.initialized.read()).toBe(true);
  send({ trips: [testTrip(11)] });
  live.send("Deliveries", { trips: 5 });
  expect(state().trips.size).toBe(1);
  expect(store.mErrorD.read()).toMatchObject({ tag: "DownloadedDataIsCorrupted" });
});

test("a business day ends at its own hour, and the jobs of the next one come with it", () => {
  const { send, state, time } = open();
  const times = ["2025-03-06T02:59Z", "2025-03-06T03:00Z"].map((text) => ({ deliveryTime: UTCTime(text) }));
  send({ deliveryJobs: [testJob(1, times[0]), testJob(2, times[1]), testJob(3, { deliveryTime: undefined })] });
  const due = (): readonly number[] => [...state().deliveryJobInfos.keys()];
  expect([due(), state().allDeliveryJobInfos.size]).toEqual([[1, 3], 3]);
  time.set(UTCTime("2025-03-06T03:00Z"));
  expect(due()).toEqual([1, 2, 3]);
});

test("what is three days old goes with the next update; drivers stay", () => {
  const { send, state, time } = open();
  send({
    deliveryJobs: [testJob(1, { deliveryTime: noon }), testJob(2, { deliveryTime: undefined, updatedAt: noon })],
    drivers: [testDriver(1)],
    trips: [testTrip(11, { updatedAt: noon }), testTrip(12, { updatedAt: minutesFromNoon(1) })],
  });
  time.set(minutesFromNoon(threeDays));
  expect(state().trips.size).toBe(2);
  send({ trips: [testTrip(13, { updatedAt: noon })] });
  const { allDeliveryJobInfos, drivers, trips } = state();
  expect([[...trips.keys()], allDeliveryJobInfos.size, drivers.size]).toEqual([[12], 0, 1]);
});

test("a driver's position leaves whoever shows jobs and trips alone, and so does what was known", () => {
  const { store, live, send, state } = open();
  send({ deliveryJobs: [testJob(1)], trips: [testTrip(11)] });
  const seen: string[] = [];
  runCleanupScope(() => {
    for (const part of ["deliveryJobInfos", "trips", "driverLocations"] as const) {
      forEachDyn(() => seen.push(part), deliveryPart(part, store));
    }
  });
  seen.length = 0;
  live.send("DriverLocations", DriverLocationsUpdate.encode({ driverLocations: [testLocation(1, noon)] }));
  send({ deliveryJobs: [testJob(1)], trips: [testTrip(11)] });
  expect(seen).toEqual(["driverLocations"]);
  expect(state().deliveryJobInfos).toBe(state().deliveryJobInfos);
});

test("an order's courier is the booked one, else one that came to nothing", () => {
  const { store, send } = open();
  const found = store.externalCourierJobsStore.findJobByOrderId(OrderId(1));
  const find = (...externalCourierJobs: readonly ExternalCourierJob[]): number | undefined => {
    send({ externalCourierJobs });
    return found.read()?.id;
  };
  expect([find(courierJob(1, "Failed")), find(courierJob(2, "Cancelled")), find(courierJob(3, "Accepted"))]).toEqual([
    undefined,
    2,
    3,
  ]);
});

test("a delivery whose courier refuses or fails is free again, and stays the same one", () => {
  const { send, state } = open();
  const tripRef = (contents: number) => ({ tripRef: { tag: "ExternalCourierJobRef", contents } as const });
  const states = (["Accepted", "Rejected", "Failed"] as const).map((tag, i) => courierJob(i + 1, tag));
  send({ deliveryJobs: [1, 2, 3, 4].map((id) => testJob(id, tripRef(id))), externalCourierJobs: states });
  const jobs = () => [...state().deliveryJobInfos.values()];
  expect(jobs().map(({ deliveryJob }) => deliveryJob.tripRef === undefined)).toEqual([false, true, true, false]);
  const [, before] = jobs();
  send({ deliveryJobs: [testJob(5)] });
  expect(jobs()[1]).toBe(before);
});
