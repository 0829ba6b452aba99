import type { Backend } from "../backend/backend.ts";
import { debugLog } from "../core/log.ts";
import { SortedMap } from "../core/sortedMap.ts";
import { scopedTasks } from "../core/task.ts";
import { constDyn, newRootDynamic, uniqDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { RestaurantId } from "../model/ids.ts";
import { ServingLocationsUpdate } from "../model/liveData.ts";
import type { ServingArea } from "../model/orders/servingArea.ts";
import type { RestaurantInfo } from "../model/staff/staffInfo.ts";
import { liveStore } from "./liveStore.ts";
import type { LiveSource, LiveStore } from "./liveStore.ts";

type ServingLocations = ReadonlyMap<RestaurantId, readonly ServingArea[]>;

export interface ServingLocationsStore extends LiveStore {
  /** The rooms and terraces of each restaurant, with their tables. */
  readonly servingLocations: Dynamic<ServingLocations>;
}

/** Whether any restaurant has rooms with tables. */
export const hasServingLocations = ({ servingLocations }: ServingLocationsStore): Dynamic<boolean> =>
  uniqDyn(servingLocations.map((areas) => [...areas.values()].some((own) => own.length > 0)));

type Restaurant = Pick<RestaurantInfo, "id" | "posEnabled" | "tablesCount" | "vekServingLocationsEnabled">;
interface ServingLocationsStoreOptions extends LiveSource {
  readonly backend: Pick<Backend, "generateServingAreasFirstTime">;
  readonly restaurants: readonly Restaurant[];
}

const noLocations: ServingLocations = new SortedMap(RestaurantId);

export function newServingLocationsStore(options: ServingLocationsStoreOptions): ServingLocationsStore {
  const { backend, restaurants, ...source } = options;
  const selected = restaurants.filter((one) => one.posEnabled && one.vekServingLocationsEnabled);
  if (selected.length === 0) {
    return { servingLocations: constDyn(noLocations), syncNow: async () => {}, mErrorD: constDyn(undefined) };
  }
  // Restaurants that only told how many tables they have get a plan to start with.
  scopedTasks()(async (signal) => {
    for (const { id: restaurantId, tablesCount } of selected) {
      if (tablesCount !== undefined) await backend.generateServingAreasFirstTime({ restaurantId }, signal);
    }
  });
  const locations = newRootDynamic(noLocations);
  const live = liveStore({
    ...source,
    kind: "ServingLocations",
    value: ServingLocationsUpdate,
    take({ servingLocations }) {
      debugLog("New serving locations after LQ update");
      const own = [...servingLocations].filter(([id]) => selected.some((one) => one.id === id));
      locations.modify((held) => new SortedMap(RestaurantId, [...held, ...own]));
    },
    unreadable: (error) => debugLog(`New serving locations after LQ update failed with decoding error${error}`),
  });
  return { ...live, servingLocations: locations.dynamic };
}
