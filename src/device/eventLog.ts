import { onCleanup } from "../core/environment.ts";
import { errorText } from "../core/errorText.ts";
import { debugLog } from "../core/log.ts";
import { exposeDebugAction } from "../core/pageHooks.ts";
import { startTask } from "../core/task.ts";
import type { Attr } from "../core/timeTrace.ts";
import type { Timer } from "../core/timer.ts";
import { inOwnTurn, isInUse } from "../core/turns.ts";
import { nowUTCTime } from "../core/utcTime.ts";
import { generateUUID } from "../core/uuid.ts";
import type { EventLogStorage, LoggedEvent } from "./eventLogStorage.ts";

/** Keeps events on the device until they are delivered in batches, the newest first. Its operations never fail. */
export interface EventLog {
  readonly trackEvent: (event: LoggedEvent) => Promise<void>;
  readonly flush: () => Promise<void>;
}
export interface EventLogConfiguration {
  /** Whether the batch was delivered. */
  readonly sendEvents: (events: readonly LoggedEvent[], signal: AbortSignal) => Promise<boolean>;
  readonly timer: Timer;
  readonly storage: EventLogStorage;
  /** The number of kept events from which on each new one starts a flush. */
  readonly flushThreshold: number;
  /** Minutes between two flushes. */
  readonly flushInterval?: number;
  readonly maxBatchSize: number;
}

/** Flushes at intervals until the scope of the running build ends. */
export function newEventLog(configuration: EventLogConfiguration): EventLog {
  const { sendEvents, timer, storage, flushThreshold, flushInterval, maxBatchSize } = configuration;

  async function sendBatch(signal: AbortSignal): Promise<void> {
    const batch = await storage.fetchLatest(maxBatchSize);
    if (batch.length === 0) return;
    const delivered = await sendEvents(
      batch.map(([, event]) => event),
      signal,
    );
    if (!delivered) return;
    const ids = batch.map(([id]) => id);
    await storage.deleteRange(Math.min(...ids), Math.max(...ids));
  }

  async function flush(): Promise<void> {
    if (isInUse(storage)) return debugLog("EventLog: flush already in progress, ignoring");
    try {
      await inOwnTurn(storage, sendBatch); // a batch under way outlives the session
    } catch (error) {
      console.error(`Failed to flush EventLog: ${errorText(error)}`);
    }
  }

  async function trackEvent(event: LoggedEvent): Promise<void> {
    try {
      const { numEvents } = await storage.store(event);
      if (numEvents >= flushThreshold) await flush();
    } catch (error) {
      console.error(`Failed to track event in EventLog: ${errorText(error)}`);
    }
  }

  if (flushInterval !== undefined) {
    const arm = () =>
      timer.setTimeout(flushInterval * 60_000, () => {
        next = arm();
        return flush();
      });
    let next = arm();
    onCleanup(() => timer.cancelTimeout(next));
  }
  exposeDebugAction("flushEventLog", () => void flush());
  return { trackEvent, flush };
}

/** Records an event in the background. */
export function trackNamedEvent(log: EventLog, name: string, attributes: readonly Attr[]): void {
  console.log(`${name} ${JSON.stringify(attributes)}`);
  startTask(() => log.trackEvent({ uuid: generateUUID(), time: nowUTCTime(), name, attributes }));
}
