import type { Backend } from "../../backend/backend.ts";
import type { Result } from "../../core/result.ts";
import { startTask } from "../../core/task.ts";
import { delay, hostTimer, withTimeout } from "../../core/timer.ts";
import { inOwnTurn } from "../../core/turns.ts";
import { beforeClosing } from "../../device/windowLocks.ts";
import { newRootDynamic } from "../../fennic/dynamic.ts";
import { Ref } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import type { OrderId, RestaurantId } from "../../model/ids.ts";
import type { ItemInfo, ItemLifecycle } from "../../model/orders/item.ts";
import { orderLines } from "../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { OrderItemsLifecycleChange, UpdateOrderItemsLifecycleResponse } from "../../model/orders/orderRequests.ts";
import { liveOrder, storedOrder } from "../../stores/orderById.ts";
import type { OrderStore } from "../../stores/orderStore.ts";
import type { Session } from "../session.ts";

/** What reports on the state of lines need. */
export interface ItemReportsEnv extends Pick<Session, "networkError"> {
  readonly backend: Pick<Backend, "getOrderDetails" | "updateOrderItemsLifecycleRequest">;
  readonly orderStore: Pick<OrderStore, "order" | "syncNow">;
  /** By line, the last change reported from here, for as long as the orders may not show it yet. */
  readonly underWay: Map<string, ReportUnderWay>;
  /** By line, the last change reported from here. */
  readonly latest: Map<string, OrderItemsLifecycleChange>;
  /** By line, its last state in which it wasn't done: there it goes back when the cook takes the tick off. */
  readonly beforeTick: Map<string, ItemLifecycle>;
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
  /** The cook takes back what was reported, whatever it has become since. */
  readonly isBack?: boolean;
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

/**
 * Runs the report once those on the same orders that were made before it have ended: one that overtook another would be undone
 * by it. It asks for all its turns at once, so that two reports never wait for each other.
 */
async function inTurnOfOrders<T>(orders: ReadonlySet<OrderId>, report: () => Promise<T>): Promise<T> {
  let end = (): void => {};
  const over = beforeClosing(new Promise<void>((resolve) => (end = resolve)));
  const turn = (id: OrderId): Promise<void> =>
    new Promise((begin) => {
      void inOwnTurn(`dishes of order ${id}`, () => {
        begin();
        return over;
      });
    });
  try {
    await Promise.all([...orders].map(turn));
    return await report();
  } finally {
    end();
  }
}

const stages: readonly ItemInfo["itemLifecycle"][] = ["CookingStarted", "Cooked", "ReadyToBeServed"];
const stageOf = (state: ItemInfo["itemLifecycle"]): number => stages.indexOf(state);
const bringsOn = ({ itemLifecycle, oldItemLifecycle }: OrderItemsLifecycleChange): boolean =>
  stageOf(itemLifecycle) > stageOf(oldItemLifecycle);

type Sent = readonly (readonly [key: string, change: OrderItemsLifecycleChange, isBack: boolean])[];
/** The stages of the orders' lines, as the backend has them now. */
async function stagesNow(
  env: ItemReportsEnv,
  restaurantId: RestaurantId,
  sent: Sent,
  signal: AbortSignal,
): Promise<ReadonlyMap<string, number>> {
  const now = new Map<string, number>();
  for (const orderId of new Set(sent.map(([, change]) => change.orderId))) {
    const ask = (inTime: AbortSignal) => storedOrder(env, { orderId, restaurantId }, inTime);
    const stored = await withTimeout(hostTimer, 1000, ask, signal); // a cook waits no longer for a bad network
    const order = stored?.ok ? stored.value : liveOrder(env, orderId).read();
    for (const line of order ? orderLines(order) : []) now.set(lineKey(orderId, line), stageOf(line.itemLifecycle));
  }
  return now;
}

/**
 * Two cooks may report at the same moment, and what comes late takes back what the other one has brought further: to a stage between
 * the one before this report and its own, which nobody chooses by hand. That is reported once more.
 */
async function keepFurther(
  env: ItemReportsEnv,
  restaurantId: RestaurantId,
  onward: Sent,
  signal: AbortSignal,
): Promise<void> {
  if (onward.length === 0) return;
  await delay(hostTimer, 5000, signal);
  const now = await stagesNow(env, restaurantId, onward, signal);
  const changes = onward.flatMap(([key, change]) => {
    const stage = now.get(key) ?? -1;
    const isTakenBack = stage > stageOf(change.oldItemLifecycle) && stage < stageOf(change.itemLifecycle);
    return isTakenBack && env.latest.get(key) === change ? change : [];
  });
  if (changes.length > 0) await env.backend.updateOrderItemsLifecycleRequest({ restaurantId, changes }, signal);
}

/** What a kitchen reports of a line that none has seen before. */
const firstStates = [undefined, "Displayed", "Added"] as const;

const taken = { ok: true, value: { success: true } } as const;
async function report(
  env: ItemReportsEnv,
  restaurantId: RestaurantId,
  wanted: readonly KitchenLifecycleChange[],
  signal: AbortSignal,
): Promise<void> {
  const { backend, latest, orderStore, underWay } = env;
  const sent = wanted.flatMap(({ orderId, items, itemLifecycle, isBack = false }) =>
    items.flatMap((line) => {
      const { itemInfoId, itemLifecycle: oldItemLifecycle, quantity: itemCount } = line;
      if (!itemInfoId) return []; // it can't be addressed
      const change = { orderId, itemInfoIds: [itemInfoId], oldItemLifecycle, itemCount, itemLifecycle };
      return [[lineKey(orderId, line), change, isBack] as const];
    }),
  );
  for (const [key, change] of sent) {
    const last = underWay.get(key);
    const reported = last ? [...last.earlier, last.change.itemLifecycle] : [];
    const old = change.oldItemLifecycle;
    underWay.set(key, { change, earlier: [...reported, ...(old ? [old] : firstStates)] });
    latest.set(key, change);
  }
  const onward = sent.filter(([, change, isBack]) => !isBack && bringsOn(change));
  const answer = await inTurnOfOrders(new Set(wanted.map(({ orderId }) => orderId)), async () => {
    // Without what a colleague has brought as far by now: a tick or a start that comes late must not take that back.
    const early = onward.filter(([, change]) => change.itemLifecycle !== "ReadyToBeServed");
    const now = await stagesNow(env, restaurantId, early, signal);
    const late = new Set(early.filter(([key, change]) => (now.get(key) ?? -1) >= stageOf(change.itemLifecycle)));
    const changes = sent.flatMap((one) => (late.has(one) ? [] : one[1]));
    return changes.length > 0 ? backend.updateOrderItemsLifecycleRequest({ restaurantId, changes }, signal) : taken;
  });
  if (kitchenLifecycleResult(env, answer)) await orderStore.syncNow(signal);
  for (const [key, change] of sent) if (underWay.get(key)?.change === change) underWay.delete(key);
  if (answer.ok) await keepFurther(env, restaurantId, onward, signal);
}
/** Reports new states to the backend, in one request. */
export const updateItemsLifecycle = (
  env: ItemReportsEnv,
  restaurantId: RestaurantId,
  wanted: readonly KitchenLifecycleChange[],
): void => startTask((signal) => report(env, restaurantId, wanted, signal));

export const markCardItems = (
  env: ItemReportsEnv,
  { id: orderId, restaurantId }: OrderInfo,
  items: readonly ItemInfo[],
  itemLifecycle: ItemLifecycle,
): void => updateItemsLifecycle(env, restaurantId, [{ orderId, items, itemLifecycle }]);

const isDone = (state: ItemLifecycle | undefined): boolean => state === "Cooked" || state === "ReadyToBeServed";

/**
 * The line's state. What has just been reported from here holds as long as the orders haven't caught up with it: else a change of
 * the order, such as the tick before, would undo this one for a moment, just when the cook looks.
 */
export function stateOfLine({ underWay }: ItemReportsEnv, orderId: OrderId, line: ItemInfo): ItemLifecycle | undefined {
  const key = lineKey(orderId, line);
  const report = underWay.get(key);
  if (report?.earlier.includes(line.itemLifecycle)) return report.change.itemLifecycle;
  underWay.delete(key);
  return line.itemLifecycle;
}
export const isTicked = (env: ItemReportsEnv, orderId: OrderId, line: ItemInfo): boolean =>
  isDone(stateOfLine(env, orderId, line));

/** Begins what isn't done yet. */
export const startItems = (env: ItemReportsEnv, order: OrderInfo, items: readonly ItemInfo[]): void =>
  markCardItems(
    env,
    order,
    items.filter((line) => !isTicked(env, order.id, line)),
    "CookingStarted",
  );

/** The cook's tick on a line. Each write is reported. */
export function itemSelectionRef(env: ItemReportsEnv, order: OrderInfo, line: ItemInfo): Ref<boolean> {
  const { beforeTick } = env;
  const key = lineKey(order.id, line);
  function isTickedNow(): boolean {
    const state = stateOfLine(env, order.id, line);
    if (!isDone(state)) beforeTick.set(key, state ?? "Displayed");
    return isDone(state);
  }
  const { dynamic, modify, read } = newRootDynamic(isTickedNow());
  return new Ref(dynamic, (f) => {
    isTickedNow();
    modify(f);
    if (read()) return markCardItems(env, order, [line], "Cooked");
    const itemLifecycle = beforeTick.get(key) ?? "CookingStarted";
    updateItemsLifecycle(env, order.restaurantId, [{ orderId: order.id, items: [line], itemLifecycle, isBack: true }]);
  });
}
