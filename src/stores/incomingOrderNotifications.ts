import { onCleanup } from "../core/environment.ts";
import type { TrackEvent } from "../core/timeTrace.ts";
import { showUTCTime } from "../core/utcTime.ts";
import type { UTCTime } from "../core/utcTime.ts";
import type { LocalNotification, MobileDevice } from "../device/mobileDevice.ts";
import { combine, forEachDyn, withPrevious } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { translateText, translateWith } from "../i18n/texts.ts";
import { toOrderCompoundId } from "../model/orders/orderInfo.ts";
import type { OrderCompoundId, OrderInfo } from "../model/orders/orderInfo.ts";
import type { OrderStore } from "./orderStore.ts";
import { latestOrderedAt } from "./orderTimes.ts";

interface IncomingOrderNotificationsOptions {
  readonly orderStore: Pick<OrderStore, "enableSounds" | "incomingOrders">;
  readonly device: Pick<
    MobileDevice,
    | "clearNotification"
    | "onClickNotification"
    | "playIncomingOrder"
    | "scheduleNotification"
    | "stopIncomingOrder"
    | "updateNotification"
  >;
  readonly trackEvent: TrackEvent;
  /** The user's setting. */
  readonly enableSounds: Dynamic<boolean>;
  readonly goToIncomingOrders: () => void;
  readonly goToIncomingOrderDetails: (order: OrderCompoundId) => void;
}

const notificationId = 43;
const notificationOf = (orders: readonly OrderInfo[]): LocalNotification => ({
  id: notificationId,
  title: translateText("orderNotification.newOnlineOrders"),
  text: translateWith("orderNotification.text", { count: String(orders.length) }),
});

/** Rings for new online orders and keeps one system notification of all that wait, until the scope ends. */
export function runIncomingOrderNotifications(options: IncomingOrderNotificationsOptions): void {
  const { orderStore, device, trackEvent, enableSounds } = options;
  const { incomingOrders } = orderStore;

  let isOver = false; // a device keeps its handlers
  onCleanup(() => (isOver = true));
  device.onClickNotification(({ id }) => {
    if (isOver || id !== notificationId) return;
    const [first, ...others] = incomingOrders.read();
    if (others.length > 0) options.goToIncomingOrders();
    else if (first) options.goToIncomingOrderDetails(toOrderCompoundId(first));
  });

  /** `isAnnounced`: some order is for this terminal to announce. */
  const waiting = combine(incomingOrders, orderStore.enableSounds, (orders, isAnnounced) => ({ orders, isAnnounced }));
  forEachDyn(({ previous = { orders: [], isAnnounced: false }, current }) => {
    const { orders, isAnnounced } = current;
    const latest = latestOrderedAt(orders);
    const hasNewer = latest > latestOrderedAt(previous.orders);
    if (orders.length === 0 || !isAnnounced) device.stopIncomingOrder();
    else if (hasNewer || !previous.isAnnounced) {
      const time = latest === -Infinity ? null : showUTCTime(latest as UTCTime);
      trackEvent("vek:new_order_received", [["currentMaxOrderedAt", time]]);
      if (enableSounds.read()) device.playIncomingOrder();
    }
    if (orders.length === 0) device.clearNotification(notificationId);
    else if (hasNewer) device.scheduleNotification(notificationOf(orders));
    else device.updateNotification(notificationOf(orders));
  }, withPrevious(waiting));
}
