import type { Backend } from "../backend/backend.ts";
import { debugLog } from "../core/log.ts";
import { scopedTasks } from "../core/task.ts";
import { delay, withTimeout } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { forEachDyn, mapUniqDyn, newRootDynamic, uniqDyn, uniqDynBy } from "../fennic/dynamic.ts";
import type { StateUpdate, StateUpdateKind } from "../model/delivery/deliveryRequests.ts";
import { emptyDeliveryState, shownDeliveries } from "./deliveryStore.ts";
import type { BusinessDays, DeliveryState, DeliveryStore, NetworkStatus } from "./deliveryStore.ts";
import type { LiveDataError } from "./liveDataMonitor.ts";
import { driverKind, jobKind, locationKind, positionTimes, tripKind, withNews } from "./mergeDeliveries.ts";

interface PollingDeliveryState extends Omit<DeliveryState, "deliveryJobInfos"> {
  /** The backend's time of the last update; absent until a poll has brought all there is. */
  readonly timestamp: UTCTime | undefined;
}

function mergeStateUpdate(update: StateUpdate, held: PollingDeliveryState): PollingDeliveryState {
  const { complete, timestamp = held.timestamp } = update;
  const merged = {
    trips: withNews(tripKind, held.trips, update.trips),
    allDeliveryJobInfos: withNews(jobKind, held.allDeliveryJobInfos, update.deliveryJobInfos),
    drivers: withNews(driverKind, held.drivers, update.drivers),
    driverLocations: withNews(locationKind, held.driverLocations, update.driverLocations),
    timestamp,
    staleDeliveriesAvailable: complete === undefined ? held.staleDeliveriesAvailable : !complete,
  };
  const labels = Object.keys(merged) as (keyof typeof merged)[];
  return labels.every((label) => merged[label] === held[label]) ? held : merged;
}

const mostAwaiting = 200;
/** What to ask for next: everything, then the changes, with older waiting jobs as long as there is room for them. */
function nextUpdateKind(held: PollingDeliveryState): StateUpdateKind {
  const { allDeliveryJobInfos, staleDeliveriesAvailable, timestamp: since } = held;
  if (since === undefined) return { tag: "Initial" };
  const times = [...allDeliveryJobInfos.values()].flatMap(({ deliveryJob: { status, updatedAt } }) =>
    status.tag === "Awaiting" ? updatedAt : [],
  );
  const oldest = times.reduce((first, time) => (time < first ? time : first), times[0] ?? since);
  const available = mostAwaiting - times.length;
  return available > 0 && staleDeliveriesAvailable
    ? { tag: "Incremental", available, oldest, since }
    : { tag: "OnlySince", mOldest: oldest, since };
}

const waitingForData: LiveDataError = { tag: "WaitingForDataDownload" };
const statusText = (status: NetworkStatus): string =>
  status.tag === "NetworkFailure" ? `NetworkFailure: ${status.contents}` : status.tag;

interface PollingDeliveryStoreOptions extends BusinessDays, Pick<DeliveryStore, "externalCourierJobsStore"> {
  readonly backend: Pick<Backend, "getStateUpdate">;
  readonly timer: Timer;
  /** Milliseconds from one answer to the next question. */
  readonly interval: number;
}

/** Milliseconds to the next question after a failure: a phone asks only every two minutes. */
const retryPause = 15_000;
/** Milliseconds that an answer may take. */
const patience = 30_000;
const longestSync = 10_000;
/** After so many failures in a row staff are told. */
const tolerated = 3;

/** Asks the backend for changes until the scope ends. */
export function newPollingDeliveryStore(options: PollingDeliveryStoreOptions): DeliveryStore {
  const { backend, currentTimeD, externalCourierJobsStore, interval, timer } = options;
  const held = newRootDynamic<PollingDeliveryState>({ ...emptyDeliveryState, timestamp: undefined });
  const initialized = newRootDynamic(false);
  const connectionStatus = newRootDynamic<NetworkStatus>({ tag: "Loading" });
  const failures = newRootDynamic(0);
  const startScoped = scopedTasks();

  const withTimes = positionTimes();
  const take = (update: StateUpdate): void =>
    held.modify((before) => {
      const driverLocations = withTimes(update.driverLocations, currentTimeD.read());
      return mergeStateUpdate({ ...update, driverLocations }, before);
    });
  let successes = 0;
  async function ask(signal: AbortSignal): Promise<void> {
    const before = successes;
    const request = { updateKind: nextUpdateKind(held.read()) };
    const limit = Math.min(interval, patience);
    const answer = await withTimeout(timer, limit, (inTime) => backend.getStateUpdate(request, inTime), signal);
    if (answer?.ok) {
      successes++;
      take(answer.value);
      initialized.set(true);
      failures.set(0);
      connectionStatus.set({ tag: "Ok" });
    } else if (successes === before) {
      failures.modify((count) => count + 1);
      connectionStatus.set({ tag: "NetworkFailure", contents: answer?.error ?? "Timeout" });
    }
  }
  startScoped(async (signal) => {
    for (;;) {
      await ask(signal);
      await delay(timer, failures.read() > 0 ? Math.min(interval, retryPause) : interval, signal);
    }
  });

  const status = uniqDynBy((a, b) => statusText(a) === statusText(b), connectionStatus.dynamic);
  forEachDyn((now) => debugLog(`[DeliveryStore] connectionStatus: ${statusText(now)}`), status);
  return {
    state: shownDeliveries(uniqDynBy(Object.is, held.dynamic), externalCourierJobsStore.externalCourierJobs, options),
    externalCourierJobsStore,
    async syncNow(signal) {
      await Promise.all([withTimeout(timer, longestSync, ask, signal), externalCourierJobsStore.syncNow(signal)]);
    },
    // Before the first poll has brought the day's jobs, a time would make it ask for changes alone.
    syncWith: (update) => take(held.read().timestamp === undefined ? { ...update, timestamp: undefined } : update),
    initialized: uniqDyn(initialized.dynamic),
    connectionStatus: status,
    mErrorD: mapUniqDyn((count) => (count < tolerated ? undefined : waitingForData), failures.dynamic),
  };
}
