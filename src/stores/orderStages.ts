import type { TrackEvent } from "../core/timeTrace.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { SortedMap } from "../core/sortedMap.ts";
import { dynChanges, withPrevious } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import type { Ref } from "../fennic/ref.ts";
import { OrderId } from "../model/ids.ts";
import type { OrderInfo } from "../model/orders/orderInfo.ts";
import { OrderStage, OrderStageMessage } from "../model/staff/appEvent.ts";

/** When each order first reached each stage on this terminal. */
export type OrderStageHistory = ReadonlyMap<OrderId, ReadonlyMap<OrderStage, UTCTime>>;

export interface OrderStagesEnv {
  readonly now: () => UTCTime;
  readonly orderStore: { readonly orderStageHistory: Ref<OrderStageHistory> };
}
/** Notes that the orders have reached the stage now, unless they had before. */
export function recordOrderStages(
  { now, orderStore: { orderStageHistory: history } }: OrderStagesEnv,
  orders: readonly Pick<OrderInfo, "id">[],
  stage: OrderStage,
): void {
  const known = history.read();
  const fresh = orders.map(({ id }) => id).filter((id) => !known.get(id)?.has(stage));
  if (fresh.length === 0) return;
  const time = now();
  const reached = fresh.map(
    (id) => [id, new SortedMap(OrderStage, [...(known.get(id) ?? []), [stage, time]])] as const,
  );
  history.write(new SortedMap(OrderId, [...known, ...reached]));
}

/** Tells the event log, once for each, which order has reached which stage. */
export function trackOrderStageChanges(trackEvent: TrackEvent, history: Ref<OrderStageHistory>): void {
  subscribeEvent(
    ({ previous, current }) => {
      for (const [orderId, stages] of current) {
        for (const [stage, time] of stages) {
          if (previous?.get(orderId)?.has(stage)) continue;
          const message = OrderStageMessage.encode({ orderId, stage, time });
          trackEvent("vek:order_stage", [["orderStageMessage", message]]);
        }
      }
    },
    dynChanges(withPrevious(history.dynamic)),
  );
}
