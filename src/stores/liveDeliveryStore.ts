import { debugLog } from "../core/log.ts";
import { int } from "../core/schema.ts";
import { SortedMap } from "../core/sortedMap.ts";
import { startTask } from "../core/task.ts";
import { combine, constDyn, mapUniqDyn, newRootDynamic, uniqDyn } from "../fennic/dynamic.ts";
import type { ExternalCourierJob } from "../model/delivery/externalCourier.ts";
import { DeliveriesUpdate, DriverLocationsUpdate } from "../model/liveData.ts";
import { emptyDeliveryState, emptyExternalCourierJobsStore, shownDeliveries } from "./deliveryStore.ts";
import type { BusinessDays, DeliveryState, DeliveryStore } from "./deliveryStore.ts";
import { courierJobsOf } from "./externalCourierJobsStore.ts";
import { liveStore } from "./liveStore.ts";
import type { LiveSource } from "./liveStore.ts";
import {
  courierJobKind,
  driverKind,
  jobKind,
  locationKind,
  positionTimes,
  tripKind,
  withNews,
} from "./mergeDeliveries.ts";

interface Deliveries extends Pick<DeliveryState, "allDeliveryJobInfos" | "drivers" | "trips"> {
  readonly courierJobs: ReadonlyMap<number, ExternalCourierJob>;
  /** Whether any have come: there may be none. */
  readonly initialized: boolean;
}

interface LiveDeliveryStoreOptions extends LiveSource, BusinessDays {
  readonly hasCourierMarket: boolean;
}

/** The deliveries of the last three days, as live data. */
export function newLiveDeliveryStore(options: LiveDeliveryStoreOptions): DeliveryStore {
  const { currentTimeD, hasCourierMarket } = options;
  const deliveries = newRootDynamic<Deliveries>({
    ...emptyDeliveryState,
    courierJobs: new SortedMap(int),
    initialized: false,
  });
  const driverLocations = newRootDynamic(emptyDeliveryState.driverLocations);
  const withTimes = positionTimes();

  const liveDeliveries = liveStore({
    ...options,
    kind: "Deliveries",
    value: DeliveriesUpdate,
    take(update) {
      debugLog("New deliveries after LQ update");
      const now = currentTimeD.read();
      deliveries.modify((held) => ({
        allDeliveryJobInfos: withNews(jobKind, held.allDeliveryJobInfos, update.deliveryJobs, now),
        courierJobs: withNews(courierJobKind, held.courierJobs, update.externalCourierJobs, now),
        drivers: withNews(driverKind, held.drivers, update.drivers),
        trips: withNews(tripKind, held.trips, update.trips, now),
        initialized: true,
      }));
    },
    unreadable: (error) => debugLog(`New deliveries after LQ update failed with decoding error${error}`),
  });
  const liveLocations = liveStore({
    ...options,
    kind: "DriverLocations",
    value: DriverLocationsUpdate,
    take(update) {
      debugLog("New driver locations after LQ update");
      const news = withTimes(update.driverLocations, currentTimeD.read());
      driverLocations.modify((held) => withNews(locationKind, held, news));
    },
    unreadable: (error) => debugLog(`New driver locations after LQ update failed with decoding error${error}`),
  });

  async function syncNow(signal: AbortSignal): Promise<void> {
    await liveDeliveries.syncNow(signal);
    await liveLocations.syncNow(signal);
  }
  const held = combine(
    deliveries.dynamic,
    driverLocations.dynamic,
    ({ allDeliveryJobInfos, drivers, trips }, locations) => ({
      allDeliveryJobInfos,
      drivers,
      trips,
      driverLocations: locations,
      staleDeliveriesAvailable: false,
    }),
  );
  const courierJobs = mapUniqDyn((now) => now.courierJobs, deliveries.dynamic);
  debugLog("[DeliveryStore] connectionStatus: Ok");
  return {
    state: shownDeliveries(held, courierJobs, options),
    externalCourierJobsStore: hasCourierMarket
      ? { ...emptyExternalCourierJobsStore, ...courierJobsOf(courierJobs) }
      : emptyExternalCourierJobsStore,
    syncNow,
    syncWith: () => startTask(syncNow), // the live data bring the same
    initialized: uniqDyn(deliveries.dynamic.map(({ initialized }) => initialized)),
    connectionStatus: constDyn({ tag: "Ok" }),
    mErrorD: combine(liveDeliveries.mErrorD, liveLocations.mErrorD, (first, second) => first ?? second),
  };
}
