/*
 * Runs the event log's storage against the browser's own IndexedDB. Some tests open a second
 * connection to the same database, to plant records the storage would not write itself or to take
 * the database away. The last one replaces the opening of the database to reach the fallback in
 * memory.
 */
import { deleteDB, openDB } from "idb";
import { afterEach, expect, test, vi } from "vitest";
import { nowUTCTime } from "../core/utcTime.ts";
import { generateUUID } from "../core/uuid.ts";
import { openEventLogStorage } from "./eventLogStorage.ts";
import type { LoggedEvent } from "./eventLogStorage.ts";

const name = "eventlog_test";
const event = (label: string): LoggedEvent => ({
  uuid: generateUUID(),
  time: nowUTCTime(),
  name: label,
  attributes: [["elapsed_ms", 5]],
});
const newest = async (storage: ReturnType<typeof openEventLogStorage>, count: number): Promise<readonly string[]> =>
  (await storage.fetchLatest(count)).map(([, one]) => one.name);

// Deleting the database also resets its key generator, so the ids in each test start at 1.
afterEach(async () => {
  vi.restoreAllMocks();
  await deleteDB(name);
});

test("Events outlive the page and come newest first; an unreadable one is skipped but counted", async () => {
  const before = openEventLogStorage(name);
  const [a, b] = [event("a"), event("b")];
  await before.store(a);
  await before.store(b);
  const database = await openDB(name);
  // Written past the storage's encoding; it gets id 3.
  await database.add("events", { uuid: "?" });
  database.close();
  const told = vi.spyOn(console, "error").mockReturnValue();
  const after = openEventLogStorage(name);
  // Records 3 and 2 are read. The unreadable one uses up one of the two places, so a is not
  // fetched in its stead.
  expect(await after.fetchLatest(2)).toEqual([[2, b]]);
  expect(told.mock.calls[0]![0]).toContain('Unable to decode {"uuid":"?"}: ');
  await after.deleteRange(2, 3);
  // A reversed range must do nothing; IndexedDB itself would throw on it.
  await after.deleteRange(9, 1);
  expect(await after.fetchLatest(9)).toEqual([[1, a]]);
  await after.clear();
  // Clearing doesn't reset the key generator: ids 1 to 3 were used, so 4 follows.
  expect(await after.store(b)).toEqual({ newEventId: 4, numEvents: 1 });
});

test("The 5001st event leaves the newest 4000", async () => {
  const storage = openEventLogStorage(name);
  await storage.store(event("first"));
  const database = await openDB(name);
  const { store, done } = database.transaction("events", "readwrite");
  // With the first event this makes 5000, which is still allowed; the next one goes over the
  // limit.
  for (let i = 0; i < 4999; i++) void store.add({});
  await done;
  database.close();
  expect(await storage.store(event("last"))).toEqual({ newEventId: 5001, numEvents: 4000 });
  expect(await newest(storage, 1)).toEqual(["last"]);
});

test("A lost connection is opened again", async () => {
  const storage = openEventLogStorage(name);
  await storage.store(event("a"));
  await deleteDB(name); // the open connection gives way
  // Id 1 shows that a new database was created.
  expect(await storage.store(event("b"))).toEqual({ newEventId: 1, numEvents: 1 });
});

test.each([
  [
    "refuses",
    (): never => {
      throw new Error("blocked");
    },
  ],
  ["never answers", () => new EventTarget() as IDBOpenDBRequest],
])("Where the browser %s to open the database, events are kept in memory", async (_, open) => {
  vi.useFakeTimers();
  const told = vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(indexedDB, "open").mockImplementation(open);
  const storage = openEventLogStorage(name);
  const stored = storage.store(event("a"));
  // On the fake clock, this is long enough for a request without an answer to count as failed.
  await vi.advanceTimersByTimeAsync(30_000);
  await stored;
  vi.useRealTimers();
  expect(await newest(storage, 9)).toEqual(["a"]);
  // Storing and fetching share one fallback, so the failure is told once.
  expect(told).toHaveBeenCalledOnce();
});
