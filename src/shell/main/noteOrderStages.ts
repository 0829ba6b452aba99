import { onCleanup } from "../../core/environment.ts";
import type { TrackEvent } from "../../core/timeTrace.ts";
import { domHandler } from "../../fennic/dom/builder.ts";
import { dynChanges, withPrevious } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { filterMapEvent, subscribeEvent } from "../../fennic/event.ts";
import type { Event } from "../../fennic/event.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { recordOrderStages, trackOrderStageChanges } from "../../stores/orderStages.ts";
import type { OrderStagesEnv } from "../../stores/orderStages.ts";
import type { OrderStore } from "../../stores/orderStore.ts";
import { latestOrderedAt } from "../../stores/orderTimes.ts";

/** Runs at each touch and click anywhere in the page, ahead of what was touched, until the scope ends. */
function onUserActivity(handler: () => void): void {
  for (const type of ["touchstart", "click"]) {
    const listener = domHandler(type, () => handler());
    document.addEventListener(type, listener, { capture: true });
    onCleanup(() => document.removeEventListener(type, listener, { capture: true }));
  }
}

/** The orders that have come with a change of the list: those younger than all that were there. */
export const newIncomingOrdersEvent = (incomingOrders: Dynamic<readonly OrderInfo[]>): Event<readonly OrderInfo[]> =>
  filterMapEvent(
    ({ previous = [], current }) => {
      const before = latestOrderedAt(previous);
      const fresh = current.filter(({ orderedAt }) => orderedAt !== undefined && orderedAt > before);
      return fresh.length > 0 ? fresh : undefined;
    },
    dynChanges(withPrevious(incomingOrders)),
  );

/** Notes when orders have come and when somebody was there to see them. Returns the new ones. */
export function noteOrderStages(
  env: OrderStagesEnv & { readonly orderStore: OrderStore },
  trackEvent: TrackEvent,
): Event<readonly OrderInfo[]> {
  const { incomingOrders, orderStageHistory } = env.orderStore;
  trackOrderStageChanges(trackEvent, orderStageHistory);
  const newIncomingOrders = newIncomingOrdersEvent(incomingOrders);
  subscribeEvent((orders) => recordOrderStages(env, orders, "Received"), newIncomingOrders);
  onUserActivity(() => recordOrderStages(env, incomingOrders.read(), "Interacted"));
  return newIncomingOrders;
}
