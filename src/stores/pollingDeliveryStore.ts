import type { Backend } from "../backend/backend.ts";
import { debugLog } from "../core/log.ts";
import { scopedTasks } from "../core/task.ts";
import { withTimeout } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { constDyn, forEachDyn, newRootDynamic, uniqDyn, uniqDynBy } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { tickEvery } from "../fennic/tickEvery.ts";
import type { StateUpdate, StateUpdateKind } from "../model/delivery/deliveryRequests.ts";
import { emptyDeliveryState, withDueJobs } from "./deliveryStore.ts";
import type { BusinessDays, DeliveryState, DeliveryStore, NetworkStatus } from "./deliveryStore.ts";
import { driverKind, jobKind, locationKind, tripKind, withNews } from "./mergeDeliveries.ts";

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

const statusText = (status: NetworkStatus): string =>
  status.tag === "NetworkFailure" ? `NetworkFailure: ${status.contents}` : status.tag;

interface PollingDeliveryStoreOptions extends BusinessDays, Pick<DeliveryStore, "externalCourierJobsStore"> {
  readonly backend: Pick<Backend, "getStateUpdate">;
  readonly timer: Timer;
  /** In milliseconds; also how long an answer may take. */
  readonly interval: number;
}

/** Asks the backend for changes until the scope ends. */
export function newPollingDeliveryStore(options: PollingDeliveryStoreOptions): DeliveryStore {
  const { backend, externalCourierJobsStore, interval, timer } = options;
  const held = newRootDynamic<PollingDeliveryState>({ ...emptyDeliveryState, timestamp: undefined });
  const initialized = newRootDynamic(false);
  const connectionStatus = newRootDynamic<NetworkStatus>({ tag: "Loading" });
  const startScoped = scopedTasks();

  const poll = (): void =>
    startScoped(async (signal) => {
      const request = { updateKind: nextUpdateKind(held.read()) };
      const answer = await withTimeout(timer, interval, (inTime) => backend.getStateUpdate(request, inTime), signal);
      if (!answer?.ok) return connectionStatus.set({ tag: "NetworkFailure", contents: answer?.error ?? "Timeout" });
      held.modify((before) => mergeStateUpdate(answer.value, before));
      initialized.set(true);
      connectionStatus.set({ tag: "Ok" });
    });
  subscribeEvent(poll, tickEvery(timer, interval));
  poll();

  const status = uniqDynBy((a, b) => statusText(a) === statusText(b), connectionStatus.dynamic);
  forEachDyn((now) => debugLog(`[DeliveryStore] connectionStatus: ${statusText(now)}`), status);
  return {
    state: withDueJobs(uniqDynBy(Object.is, held.dynamic), options),
    externalCourierJobsStore,
    async syncNow(signal) {
      poll();
      await externalCourierJobsStore.syncNow(signal);
    },
    syncWith: (update) =>
      // Before the first poll has brought the day's jobs, a time would make it ask for changes alone.
      held.modify((before) =>
        mergeStateUpdate(before.timestamp === undefined ? { ...update, timestamp: undefined } : update, before),
      ),
    initialized: uniqDyn(initialized.dynamic),
    connectionStatus: status,
    mErrorD: constDyn(undefined),
  };
}
