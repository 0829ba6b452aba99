/*
 * Tests the event log against in-memory storage, a clock moved by hand and a sender that records
 * its batches. The log is built inside a cleanup scope, because its interval timer lives until
 * that scope ends. Together the tests cover the threshold, the interval, failed deliveries and
 * failing storage.
 */
import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { handClock } from "../core/handClock.fixture.ts";
import { newEventLog } from "./eventLog.ts";
import type { EventLogConfiguration } from "./eventLog.ts";
import { memoryEventLogStorage } from "./eventLogStorage.ts";
import type { LoggedEvent } from "./eventLogStorage.ts";
import { generateUUID } from "../core/uuid.ts";
import { nowUTCTime } from "../core/utcTime.ts";

const event = (name: string): LoggedEvent => ({ uuid: generateUUID(), time: nowUTCTime(), name, attributes: [] });

/**
 * By default a flush starts at 3 kept events and sends at most 2; `changes` replaces single
 * settings.
 */
function setUp(changes: Partial<EventLogConfiguration> = {}) {
  const clock = handClock();
  const storage = memoryEventLogStorage();
  const batches: string[][] = [];
  let works = true;
  const sendEvents = (events: readonly LoggedEvent[]): Promise<boolean> => {
    // Recorded before the outcome is known, so refused batches show up too.
    batches.push(events.map(({ name }) => name));
    return Promise.resolve(works);
  };
  const configuration = { sendEvents, timer: clock.timer, storage, flushThreshold: 3, maxBatchSize: 2, ...changes };
  const [log, end] = runCleanupScope(() => newEventLog({ flushInterval: 2, ...configuration }));
  return { clock, storage, batches, log, end, setWorks: (value: boolean) => void (works = value) };
}

test("From the threshold on each event sends the newest batch; what isn't delivered stays", async () => {
  const { log, batches, storage, setWorks } = setUp();
  await log.trackEvent(event("a"));
  await log.trackEvent(event("b"));
  expect(batches).toEqual([]);
  setWorks(false);
  // The third event reaches the threshold, and the newest two, b and c, are sent but refused. The
  // later flush sends the same two again and deletes ids 2 to 3, which leaves a under id 1.
  await log.trackEvent(event("c"));
  setWorks(true);
  await log.flush();
  expect(batches).toEqual([
    ["b", "c"],
    ["b", "c"],
  ]);
  expect((await storage.fetchLatest(9)).map(([id, { name }]) => [id, name])).toEqual([[1, "a"]]);
});

test("Flushes come at intervals until the scope ends", async () => {
  const { log, batches, clock, end } = setUp();
  await log.trackEvent(event("a"));
  // Two minutes of 60,000 ms each, the `flushInterval` from `setUp`.
  await clock.pass(120_000);
  await log.trackEvent(event("b"));
  await clock.pass(120_000);
  expect(batches).toEqual([["a"], ["b"]]);
  end();
  // Each firing arms the next timer, so the cleanup has to cancel the latest one.
  expect(clock.pending()).toBe(0);
});

test("A failing flush is told and doesn't block the next; a second one meanwhile is ignored", async () => {
  const told = vi.spyOn(console, "error").mockReturnValue();
  const send = vi
    .fn<EventLogConfiguration["sendEvents"]>()
    .mockRejectedValueOnce(new Error("offline"))
    .mockResolvedValue(true);
  const { log, storage } = setUp({ sendEvents: send });
  await storage.store(event("a"));
  // The second call finds the storage in use and returns without sending.
  await Promise.all([log.flush(), log.flush()]);
  expect(send).toHaveBeenCalledTimes(1);
  expect(told.mock.calls).toEqual([["Failed to flush EventLog: offline"]]);
  await log.flush();
  expect(await storage.fetchLatest(9)).toEqual([]);
  told.mockRestore();
});

test("A full disk loses the event, not the caller", async () => {
  const told = vi.spyOn(console, "error").mockReturnValue();
  const full = new DOMException("", "QuotaExceededError"); // as browsers word it
  const storage = { ...memoryEventLogStorage(), store: () => Promise.reject(full) };
  // The rejection is caught inside `trackEvent`, so this await still resolves.
  await setUp({ storage }).log.trackEvent(event("a"));
  expect(told.mock.calls).toEqual([["Failed to track event in EventLog: QuotaExceededError"]]);
  told.mockRestore();
});
