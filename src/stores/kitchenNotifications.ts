import type { MobileDevice } from "../device/mobileDevice.ts";
import { forEachDyn, withPrevious } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { currentLocale } from "../i18n/locale.ts";
import { isForKitchen } from "../model/kitchen/kitchenOrders.ts";
import { kdsProductSelectionSource, partitionSelectedItems, runCatalogueQuery } from "../model/kitchen/selectItems.ts";
import { orderLines } from "../model/orders/orderInfo.ts";
import type { OrderInfo } from "../model/orders/orderInfo.ts";
import type { StaffInfo } from "../model/staff/staffInfo.ts";
import type { KdsSettingsStore } from "./kdsSettingsStore.ts";
import type { MenuStore } from "./menuStore.ts";
import type { OrderStore } from "./orderStore.ts";
import { latestOrderedAt } from "./orderTimes.ts";

interface KdsNotificationsOptions {
  readonly device: Pick<MobileDevice, "playKdsNewOrder">;
  readonly staffInfo: Pick<StaffInfo, "restaurants">;
  readonly kdsSettingsStore: Pick<KdsSettingsStore, "displayConfigD">;
  readonly menuStore: Pick<MenuStore, "menusFull">;
  readonly orderStore: Pick<OrderStore, "currentOrders">;
  /** The user's setting. */
  readonly enableSounds: Dynamic<boolean>;
}

const isReady = (order: OrderInfo): boolean =>
  orderLines(order).every(({ itemLifecycle }) => itemLifecycle === "ReadyToBeServed");

/** The orders that bring work: those younger than all before, unless they were known and have gained nothing to cook. */
function newWork(previous: readonly OrderInfo[], current: readonly OrderInfo[]): readonly OrderInfo[] {
  const latest = latestOrderedAt(previous);
  const known = new Map(previous.map((order) => [order.id, order]));
  return current.filter((order) => {
    if (order.orderedAt === undefined || order.orderedAt <= latest) return false;
    const earlier = known.get(order.id);
    return !earlier || earlier.updatedAt >= order.updatedAt || (isReady(earlier) && !isReady(order));
  });
}

/** Rings the kitchen's bell for new orders with dishes that the kitchen display shows, until the scope ends. */
export function runKdsNotifications(options: KdsNotificationsOptions): void {
  const { device, staffInfo, kdsSettingsStore, menuStore, orderStore, enableSounds } = options;
  function hasKitchenItems(order: OrderInfo): boolean {
    const { restaurantId, fulfillmentMethod: fulfillment } = order;
    const menu = menuStore.menusFull.read().get(restaurantId);
    if (!menu) return false;
    const selection = kdsSettingsStore.displayConfigD.read();
    const applied = { source: kdsProductSelectionSource, selection, fulfillment };
    const place = { restaurantId, locale: currentLocale(), catalogue: menu.catalogue };
    return runCatalogueQuery(place, partitionSelectedItems(applied, orderLines(order))).yes.length > 0;
  }
  const orders = orderStore.currentOrders.map((all) => all.filter(isForKitchen(staffInfo)));
  forEachDyn(({ previous = [], current }) => {
    if (enableSounds.read() && newWork(previous, current).some(hasKitchenItems)) device.playKdsNewOrder();
  }, withPrevious(orders));
}
