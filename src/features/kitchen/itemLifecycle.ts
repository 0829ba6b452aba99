import type { Backend } from "../../backend/backend.ts";
import type { Result } from "../../core/result.ts";
import { startTask } from "../../core/task.ts";
import { newRootDynamic } from "../../fennic/dynamic.ts";
import { Ref } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import type { OrderId, RestaurantId } from "../../model/ids.ts";
import type { ItemInfo, ItemLifecycle } from "../../model/orders/item.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { OrderItemsLifecycleChange, UpdateOrderItemsLifecycleResponse } from "../../model/orders/orderRequests.ts";
import type { OrderStore } from "../../stores/orderStore.ts";
import type { Session } from "../session.ts";

/** What reports on the state of lines need. */
export interface ItemReportsEnv extends Pick<Session, "networkError"> {
  readonly backend: Pick<Backend, "updateOrderItemsLifecycleRequest">;
  readonly orderStore: Pick<OrderStore, "syncNow">;
  /** By line, the last change reported from here, for as long as the orders may not show it yet. */
  readonly underWay: Map<string, ReportUnderWay>;
}
interface ReportUnderWay {
  readonly change: OrderItemsLifecycleChange;
  /** What the orders may show until then: the line's old state, and what was reported before. */
  readonly earlier: readonly ItemInfo["itemLifecycle"][];
}

/** A new state for some lines of an order. */
export interface KitchenLifecycleChange {
  readonly orderId: OrderId;
  readonly items: readonly ItemInfo[];
  readonly itemLifecycle: ItemLifecycle;
}

const lineKey = (orderId: OrderId, { itemInfoId: id }: ItemInfo): string =>
  id ? `${orderId}/${id.groupIndex}/${id.itemIndex}` : "";

export const isUnderWay = ({ underWay }: ItemReportsEnv, orderId: OrderId, line: ItemInfo): boolean =>
  underWay.has(lineKey(orderId, line));

/** Tells staff of a failed report. Gives whether it has been taken. */
function kitchenLifecycleResult(
  { networkError }: Pick<ItemReportsEnv, "networkError">,
  answer: Result<UpdateOrderItemsLifecycleResponse, string>,
): boolean {
  if (answer.ok && answer.value.success) return true;
  networkError(answer.ok ? translateText("views.kitchen.orders.updateFailed") : answer.error);
  return false;
}

/** Reports new states to the backend, in one request. */
export function updateItemsLifecycle(
  env: ItemReportsEnv,
  restaurantId: RestaurantId,
  wanted: readonly KitchenLifecycleChange[],
): void {
  const { backend, orderStore, underWay } = env;
  const sent = wanted.flatMap(({ orderId, items, itemLifecycle }) =>
    items.flatMap((line) => {
      const { itemInfoId, itemLifecycle: oldItemLifecycle, quantity: itemCount } = line;
      if (!itemInfoId) return []; // it can't be addressed
      const change = { orderId, itemInfoIds: [itemInfoId], oldItemLifecycle, itemCount, itemLifecycle };
      return [[lineKey(orderId, line), change] as const];
    }),
  );
  for (const [key, change] of sent) {
    const last = underWay.get(key);
    const reported = last ? [...last.earlier, last.change.itemLifecycle] : [];
    underWay.set(key, { change, earlier: [...reported, change.oldItemLifecycle] });
  }
  startTask(async (signal) => {
    const changes = sent.map(([, change]) => change);
    const answer = await backend.updateOrderItemsLifecycleRequest({ restaurantId, changes }, signal);
    if (kitchenLifecycleResult(env, answer)) await orderStore.syncNow(signal);
    for (const [key, change] of sent) if (underWay.get(key)?.change === change) underWay.delete(key);
  });
}

export const markCardItems = (
  env: ItemReportsEnv,
  { id: orderId, restaurantId }: OrderInfo,
  items: readonly ItemInfo[],
  itemLifecycle: ItemLifecycle,
): void => updateItemsLifecycle(env, restaurantId, [{ orderId, items, itemLifecycle }]);

const isDone = ({ itemLifecycle: state }: Pick<ItemInfo, "itemLifecycle">): boolean =>
  state === "Cooked" || state === "ReadyToBeServed";

/**
 * Whether the line counts as done. What has just been ticked here holds as long as the orders haven't caught up with it: else
 * a change of the order, such as the tick before, would undo this one for a moment, just when the cook looks.
 */
export function isTicked({ underWay }: ItemReportsEnv, orderId: OrderId, line: ItemInfo): boolean {
  const key = lineKey(orderId, line);
  const report = underWay.get(key);
  if (report?.earlier.includes(line.itemLifecycle)) return isDone(report.change);
  underWay.delete(key);
  return isDone(line);
}

/** The cook's tick on a line. Each write is reported. */
export function itemSelectionRef(env: ItemReportsEnv, order: OrderInfo, line: ItemInfo): Ref<boolean> {
  const { dynamic, modify, read } = newRootDynamic(isTicked(env, order.id, line));
  return new Ref(dynamic, (f) => {
    modify(f);
    markCardItems(env, order, [line], read() ? "Cooked" : "Displayed");
  });
}
