import { debugLog } from "../core/log.ts";
import { SortedMap } from "../core/sortedMap.ts";
import type { captureUserReportedErrorMessage } from "../device/crashReports.ts";
import { newRootDynamic } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { RestaurantId } from "../model/ids.ts";
import { MenusUpdate } from "../model/liveData.ts";
import { decodeMenuDocument, filterMenuForConsumer } from "../model/menu/menuDocument.ts";
import type { MenuDocument } from "../model/menu/menuDocument.ts";
import type { RestaurantInfo } from "../model/staff/staffInfo.ts";
import { liveStore } from "./liveStore.ts";
import type { LiveSource, LiveStore } from "./liveStore.ts";

type Menus = ReadonlyMap<RestaurantId, MenuDocument>;

export interface MenuStore extends LiveStore {
  /** The menus of all restaurants, for the kitchen and the printers. */
  readonly menusFull: Dynamic<Menus>;
  /** For the till: only restaurants that have it, and only what it may sell. */
  readonly menusVek: Dynamic<Menus>;
}

interface MenuStoreOptions extends LiveSource {
  readonly restaurants: readonly Pick<RestaurantInfo, "id" | "posEnabled">[];
  readonly reportError: typeof captureUserReportedErrorMessage;
}

const noMenus: Menus = new SortedMap(RestaurantId);

export function newMenuStore({ restaurants, reportError, ...source }: MenuStoreOptions): MenuStore {
  const withTill = new Set(restaurants.flatMap(({ id, posEnabled }) => (posEnabled ? id : [])));
  const menus = newRootDynamic({ full: noMenus, vek: noMenus });

  /** One unreadable menu doesn't hold up the others. */
  function readMenu(id: RestaurantId, json: Parameters<typeof decodeMenuDocument>[0]): MenuDocument | undefined {
    const menu = decodeMenuDocument(json);
    if (menu.ok) return menu.value;
    debugLog(`Failed to decode menu for restaurant ${id}: ${menu.error}`);
    const tags = { restaurantId: String(id), error: menu.error };
    reportError("Failed to decode menu for restaurant", undefined, tags);
    return undefined;
  }
  const live = liveStore({
    ...source,
    kind: "Menus",
    value: MenusUpdate,
    take(update) {
      debugLog("New menu after LQ update");
      const full = [...update.menus].flatMap(([id, json]) => {
        const menu = readMenu(id, json);
        return menu ? [[id, menu] as const] : [];
      });
      const vek = full
        .filter(([id]) => withTill.has(id))
        .map(([id, menu]) => [id, filterMenuForConsumer("FilterForVek", menu)] as const);
      menus.modify((held) => ({
        full: new SortedMap(RestaurantId, [...held.full, ...full]),
        vek: new SortedMap(RestaurantId, [...held.vek, ...vek]),
      }));
    },
    unreadable: (error) => debugLog(`New menu after LQ update failed with decoding error${error}`),
  });
  return { ...live, menusFull: menus.dynamic.map(({ full }) => full), menusVek: menus.dynamic.map(({ vek }) => vek) };
}
