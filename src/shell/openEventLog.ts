import { hostTimer } from "../core/timer.ts";
import type { AppConfig } from "../device/appConfig.ts";
import { newEventLog } from "../device/eventLog.ts";
import type { EventLog, EventLogConfiguration } from "../device/eventLog.ts";
import { openEventLogStorage } from "../device/eventLogStorage.ts";
import type { EventLogStorage } from "../device/eventLogStorage.ts";

/** By name. A database stays open as long as the page, so each session goes on with the one of the session before. */
const storages = new Map<string, EventLogStorage>();
function storageOf(name: string): EventLogStorage {
  const storage = storages.get(name) ?? openEventLogStorage(name);
  storages.set(name, storage);
  return storage;
}

/** An event log in the browser's storage of that name. */
export const openEventLog = (
  name: string,
  { environment }: AppConfig,
  sendEvents: EventLogConfiguration["sendEvents"],
): EventLog =>
  newEventLog({
    sendEvents,
    timer: hostTimer,
    storage: storageOf(name),
    flushThreshold: environment === "development" ? 1 : 10,
    flushInterval: 2,
    maxBatchSize: 100,
  });
