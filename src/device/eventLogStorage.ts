/*
 * Stores logged events under growing ids, in IndexedDB where it can be opened and otherwise in
 * memory. Events are encoded with the schema on the way in and decoded on the way out, so damaged
 * records are dropped when read. The opening function returns a front whose operations all wait
 * for one shared promise of the real storage. The database version also limits its size, cutting
 * off the oldest events as new ones are stored.
 */
import { json, pair } from "../core/containers.ts";
import { showErrors } from "../core/jsonText.ts";
import { debugLog } from "../core/log.ts";
import { array, decode, record, string } from "../core/schema.ts";
import type { Json, Schema, TypeOf } from "../core/schema.ts";
import { UTCTime } from "../core/utcTime.ts";
import { UUID } from "../core/uuid.ts";
import { openTable } from "./database.ts";
import type { Store } from "./database.ts";

const loggedEvent = record({ uuid: UUID, time: UTCTime, name: string, attributes: array(pair(string, json)) });
export interface LoggedEvent extends TypeOf<typeof loggedEvent> {}
export const LoggedEvent: Schema<LoggedEvent> = loggedEvent;

/** Keeps events under ids that grow with each one stored. */
export interface EventLogStorage {
  readonly store: (event: LoggedEvent) => Promise<{ readonly newEventId: number; readonly numEvents: number }>;
  /** Up to so many of the most recent events. */
  readonly fetchLatest: (count: number) => Promise<readonly (readonly [id: number, event: LoggedEvent])[]>;
  /** Both ends are included. */
  readonly deleteRange: (first: number, last: number) => Promise<void>;
  readonly clear: () => Promise<void>;
}

/**
 * Keeps events in order of id and without a size limit. A fetch gives the newest event last,
 * whereas the database gives it first, so callers can't rely on the order within a batch.
 */
export function memoryEventLogStorage(): EventLogStorage {
  let events: (readonly [number, LoggedEvent])[] = [];
  let lastId = 0;
  return {
    store(event) {
      lastId += 1;
      events.push([lastId, event]);
      return Promise.resolve({ newEventId: lastId, numEvents: events.length });
    },
    // `slice(-0)` would return the whole list, hence the separate case for 0.
    fetchLatest: (count) => Promise.resolve(count > 0 ? events.slice(-count) : []),
    deleteRange(first, last) {
      events = events.filter(([id]) => id < first || id > last);
      return Promise.resolve();
    },
    clear() {
      events = [];
      return Promise.resolve();
    },
  };
}

/**
 * The gap between the two limits spares most stores the cutting: after a cut to 4000, another 1001
 * events fit before the next.
 */
const maxEvents = 5000;
const truncateTo = 4000;

/** Counts the events; too many are cut back to the newest ones first. */
async function countAndTruncate(store: Store<"readwrite">): Promise<number> {
  const count = await store.count();
  if (count <= maxEvents) return count;
  // Keys come in ascending order, so these are the oldest. At 5001 events, 1001 keys are read and
  // the last is the inclusive bound. Ids may have gaps after deletions, so the bound can't be
  // worked out from the count.
  const surplus = await store.getAllKeys(null, count - truncateTo);
  await store.delete(IDBKeyRange.upperBound(surplus.at(-1)));
  return store.count();
}

/**
 * Gives a list of one or none, so that the caller can spread it.
 */
function readEvent(stored: Json): readonly LoggedEvent[] {
  const result = decode(LoggedEvent, stored);
  if (result.ok) return [result.value];
  console.error(`Unable to decode ${JSON.stringify(stored)}: ${showErrors(result.error)}`);
  return [];
}

/** Survives reloads; fails when the browser can't open the database. */
async function databaseEventLogStorage(name: string): Promise<EventLogStorage> {
  const events = openTable({
    name,
    version: 2,
    table: "events",
    create: (database) => void database.createObjectStore("events", { autoIncrement: true }),
  });
  // Lets a failed opening reject here, where the caller can still turn to memory.
  await events.opened;
  return {
    store: (event) =>
      events.use("readwrite", async (store) => {
        const newEventId = Number(await store.add(LoggedEvent.encode(event)));
        // Counted after the insertion, so the new event is included.
        return { newEventId, numEvents: await countAndTruncate(store) };
      }),
    fetchLatest: (count) =>
      events.use("readonly", async (store) => {
        const latest: (readonly [number, LoggedEvent])[] = [];
        // "prev" starts at the highest key, which is the newest event.
        let cursor = count > 0 ? await store.openCursor(null, "prev") : null;
        // `left` counts records read, not events returned, so unreadable records can make the
        // result shorter than `count`.
        for (let left = count; cursor && left > 0; left -= 1) {
          const id = Number(cursor.key);
          latest.push(...readEvent(cursor.value as Json).map((event) => [id, event] as const));
          cursor = left > 1 ? await cursor.continue() : null;
        }
        return latest;
      }),
    deleteRange: async (first, last) => {
      // `IDBKeyRange.bound` throws when the lower end is above the upper.
      if (first > last) return;
      await events.use("readwrite", (store) => store.delete(IDBKeyRange.bound(first, last)));
    },
    clear: () => events.use("readwrite", (store) => store.clear()),
  };
}

/** Gives the storage at once; its operations wait until the database is open. */
export function openEventLogStorage(name: string): EventLogStorage {
  if (!("indexedDB" in globalThis)) {
    debugLog("EventLog: IndexedDB unsupported, using in-memory storage");
    return memoryEventLogStorage();
  }
  debugLog("EventLog: using IndexedDB storage");
  // Runs once for each opened storage. After a failure all operations go to the same in-memory
  // storage, whose events are lost on reload.
  const opened = databaseEventLogStorage(name).catch((error: unknown) => {
    console.error("EventLog: the database can't be opened, using in-memory storage", error);
    return memoryEventLogStorage();
  });
  return {
    store: async (event) => (await opened).store(event),
    fetchLatest: async (count) => (await opened).fetchLatest(count),
    deleteRange: async (first, last) => (await opened).deleteRange(first, last),
    clear: async () => (await opened).clear(),
  };
}
