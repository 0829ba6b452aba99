import { hostTimer } from "../core/timer.ts";
import type { AppConfig } from "../device/appConfig.ts";
import { newEventLog } from "../device/eventLog.ts";
import type { EventLog, EventLogConfiguration } from "../device/eventLog.ts";
import { openEventLogStorage } from "../device/eventLogStorage.ts";

/** An event log in the browser's storage of that name. */
export const openEventLog = (
  name: string,
  { environment }: AppConfig,
  sendEvents: EventLogConfiguration["sendEvents"],
): EventLog =>
  newEventLog({
    sendEvents,
    timer: hostTimer,
    storage: openEventLogStorage(name),
    flushThreshold: environment === "development" ? 1 : 10,
    flushInterval: 2,
    maxBatchSize: 100,
  });
