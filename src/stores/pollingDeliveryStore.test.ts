import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { handClock } from "../core/handClock.fixture.ts";
import { utcTimeZone } from "../core/localDateTime.ts";
import type { Result } from "../core/result.ts";
import { constDyn } from "../fennic/dynamic.ts";
import {
  changed,
  minutesFromNoon,
  noon,
  testJob,
  testLocation,
  testTrip,
} from "../features/delivery/deliveries.fixture.ts";
import type { StateUpdate, StateUpdateKind } from "../model/delivery/deliveryRequests.ts";
import { emptyExternalCourierJobsStore, watchStaleDeliveries } from "./deliveryStore.ts";
import { newPollingDeliveryStore } from "./pollingDeliveryStore.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

/** A store that asks every ten seconds; the test answers. */
function open(interval = 10_000) {
  const clock = handClock(noon);
  const asked: StateUpdateKind[] = [];
  let answer: (result: Result<StateUpdate, string>) => void = () => {};
  const getStateUpdate = ({ updateKind }: { readonly updateKind: StateUpdateKind }) => {
    asked.push(updateKind);
    return new Promise<Result<StateUpdate, string>>((resolve) => (answer = resolve));
  };
  const [store, end] = runCleanupScope(() =>
    newPollingDeliveryStore({
      backend: { getStateUpdate },
      currentTimeD: constDyn(noon),
      externalCourierJobsStore: emptyExternalCourierJobsStore,
      interval,
      startOfDayOffset: 0,
      timer: clock.timer,
      timezone: utcTimeZone,
    }),
  );
  /** Answers the open request and waits for the next. */
  const reply = async (given: Partial<StateUpdate> | string): Promise<StateUpdateKind | undefined> => {
    answer(typeof given === "string" ? { ok: false, error: given } : { ok: true, value: changed(given) });
    await clock.pass(10_000);
    return asked.at(-1);
  };
  return { store, end, asked, clock, reply };
}
const waiting = (count: number) => Array.from({ length: count }, (_, i) => testJob(i + 1));

test("the day's jobs come first, then the changes, with older waiting ones while there is room", async () => {
  const { store, reply, asked } = open();
  // A payment was changed before the first answer has come, and that one fails.
  store.syncWith(changed({ deliveryJobInfos: [testJob(500)], timestamp: minutesFromNoon(-5) }));
  expect(await reply("offline")).toEqual({ tag: "Initial" });
  expect([store.initialized.read(), store.connectionStatus.read()]).toEqual([
    false,
    { tag: "NetworkFailure", contents: "offline" },
  ]);

  const since = minutesFromNoon(1);
  const oldest = minutesFromNoon(-59);
  expect(await reply({ complete: false, deliveryJobInfos: waiting(179), timestamp: since })).toEqual({
    tag: "Incremental",
    available: 20,
    oldest,
    since,
  });
  expect([store.initialized.read(), store.state.read().staleDeliveriesAvailable]).toEqual([true, true]);
  expect(await reply({ deliveryJobInfos: waiting(199) })).toEqual({ tag: "OnlySince", mOldest: oldest, since });
  const later = minutesFromNoon(2);
  const cancelled = waiting(199).map(({ deliveryJob }) => testJob(deliveryJob.id, { status: { tag: "Cancelled" } }));
  const last = testJob(500, { status: { tag: "Cancelled" } });
  expect(await reply({ complete: true, deliveryJobInfos: [...cancelled, last], timestamp: later })).toEqual({
    tag: "OnlySince",
    mOldest: later,
    since: later,
  });
  expect(asked).toHaveLength(5);
});

test("an answer that takes too long is given up, and nobody asks after the end", async () => {
  const { store, end, asked, clock, reply } = open();
  await clock.pass(10_000);
  expect(store.connectionStatus.read()).toEqual({ tag: "NetworkFailure", contents: "Timeout" });
  const synced = store.syncNow(new AbortController().signal);
  await reply({ trips: [testTrip(11)] });
  await synced;
  expect([asked.length, store.state.read().trips.size]).toEqual([3, 1]);
  end();
  await clock.pass(60_000);
  expect([asked.length, clock.pending()]).toEqual([3, 0]);
});

test("staff are told after three failures, and a phone that fails doesn't wait for its two minutes", async () => {
  const { store, asked, clock, reply } = open(120_000);
  await reply({ timestamp: noon });
  await clock.pass(110_000);
  const problems = [];
  for (let i = 0; i < 3; i++) {
    await reply("offline");
    problems.push(store.mErrorD.read()?.tag);
    await clock.pass(5000);
  }
  expect([asked.length, ...problems]).toEqual([5, undefined, undefined, "WaitingForDataDownload"]);
  void store.syncNow(new AbortController().signal);
  expect(asked).toHaveLength(6);
  await reply({ trips: [testTrip(11)] });
  expect([store.mErrorD.read(), store.state.read().trips.size]).toEqual([undefined, 1]);
});

test("an answer from before a driver's tap doesn't undo what has come of it", async () => {
  const { store, reply } = open();
  const [before, closed] = [testJob(1), testJob(1, { status: { tag: "Cancelled" }, updatedAt: minutesFromNoon(1) })];
  await reply({ deliveryJobInfos: [before], timestamp: noon });
  store.syncWith(changed({ deliveryJobInfos: [closed] }));
  await reply({ deliveryJobInfos: [before] });
  expect([...store.state.read().deliveryJobInfos.values()]).toEqual([closed]);
});

test("a position from a clock that is ahead counts as of its arrival", async () => {
  const { store, reply } = open();
  const driverLocations = [testLocation(1, minutesFromNoon(300)), testLocation(2, minutesFromNoon(-5))];
  await reply({ driverLocations });
  const times = () => [...store.state.read().driverLocations.values()].map(({ location }) => location.time);
  expect(times()).toEqual([noon, minutesFromNoon(-5)]);
  const before = store.state.read().driverLocations;
  await reply({ driverLocations });
  expect(store.state.read().driverLocations).toBe(before);
});

test("an update that brings nothing new doesn't change the state", async () => {
  const { store, reply } = open();
  const update = { deliveryJobInfos: [testJob(1)], timestamp: noon, trips: [testTrip(11)] };
  await reply(update);
  const before = store.state.read();
  await reply(update);
  expect([store.state.read().trips === before.trips, store.state.read().deliveryJobInfos.size]).toEqual([true, 1]);
});

test("staff hear that jobs are missing each time it becomes so", async () => {
  const { store, reply } = open();
  await reply({ complete: false, timestamp: noon });
  const notify = vi.fn<() => void>();
  runCleanupScope(() => watchStaleDeliveries(store, notify));
  expect(notify).toHaveBeenCalledTimes(1);
  await reply({ trips: [testTrip(11)] });
  expect(notify).toHaveBeenCalledTimes(1);
  await reply({ complete: true });
  await reply({ complete: false });
  expect(notify).toHaveBeenCalledTimes(2);
});
