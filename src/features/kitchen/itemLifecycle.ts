import type { Backend } from "../../backend/backend.ts";
import { scopedTasks, startTask } from "../../core/task.ts";
import type { Task } from "../../core/task.ts";
import { delay, hostTimer } from "../../core/timer.ts";
import { sendInTurn } from "../../device/windowLocks.ts";
import { combine, forEachDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import type { OrderId, RestaurantId } from "../../model/ids.ts";
import type { ItemInfo, ItemInfoId, ItemLifecycle } from "../../model/orders/item.ts";
import { orderLines } from "../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { OrderItemsLifecycleChange } from "../../model/orders/orderRequests.ts";
import type { OrderStore } from "../../stores/orderStore.ts";
import type { Session } from "../session.ts";

/** What reports on the state of lines need. */
interface ItemReportsEnv extends Pick<Session, "networkError"> {
  readonly backend: Pick<Backend, "updateOrderItemsLifecycleRequest">;
  readonly orderStore: Pick<OrderStore, "syncNow">;
}

/** A new state for some lines of an order. */
export interface KitchenLifecycleChange {
  readonly orderId: OrderId;
  readonly items: readonly ItemInfo[];
  readonly itemLifecycle: ItemLifecycle;
}

/** The last change of a line that was made on this screen. */
interface Press {
  readonly change: OrderItemsLifecycleChange;
  /** It waits for a call, is in one, or the orders know of it: what they show otherwise is newer. */
  readonly phase: "Waiting" | "Sent" | "Known";
}
/** By line. */
export type Presses = ReadonlyMap<string, Press>;
const keyOf = (orderId: OrderId, { groupIndex, itemIndex }: ItemInfoId): string =>
  `${orderId}/${groupIndex}/${itemIndex}`;

type State = ItemInfo["itemLifecycle"];
const stages: readonly State[] = ["CookingStarted", "Cooked", "ReadyToBeServed"];

/**
 * The state of a line that the orders show in this one. What was pressed here holds until they know of it. Then theirs does: a
 * colleague has gone on, or taken it back. But nobody takes it back halfway; that does a colleague's report that comes late.
 */
function settledState(shown: State, { change, phase }: Press): State {
  const { itemLifecycle: pressed, oldItemLifecycle: before } = change;
  const stage = stages.indexOf(shown);
  const isHalfway = stages.indexOf(before) < stage && stage < stages.indexOf(pressed);
  return phase !== "Known" || isHalfway ? pressed : shown;
}

/** The order's line as staff see it. */
export const settledLine =
  (orderId: OrderId, presses: Presses) =>
  (line: ItemInfo): ItemInfo => {
    const { itemInfoId: id, itemLifecycle: shown } = line;
    const press = id && presses.get(keyOf(orderId, id));
    const itemLifecycle = press ? settledState(shown, press) : shown;
    return itemLifecycle === shown ? line : { ...line, itemLifecycle };
  };

/** The first line that a late report has taken back, and the state that it should have. */
function takenBack(orders: readonly OrderInfo[], presses: Presses) {
  const known: Presses = new Map([...presses].filter(([, { phase }]) => phase === "Known"));
  for (const order of known.size > 0 ? orders : []) {
    for (const line of orderLines(order)) {
      const { itemLifecycle } = settledLine(order.id, known)(line);
      if (itemLifecycle && itemLifecycle !== line.itemLifecycle) return { order, line, itemLifecycle };
    }
  }
  return undefined;
}

/** Takes the turns in the same sequence everywhere, so that two tasks never wait for each other. */
const inTurnOf = <T>(orders: ReadonlySet<OrderId>, task: Task<T>): Task<T> =>
  [...orders]
    .sort((a, b) => b - a)
    .reduce((inner, id) => (signal) => sendInTurn(`dishes of order ${id}`, inner, signal), task);

/** For how many milliseconds a colleague's report may be late. */
const patience = 10_000;

export interface ItemReports {
  readonly presses: Dynamic<Presses>;
  /** Shows the changes at once and tells the backend. What comes while a call is under way goes with the order's next one. */
  readonly report: (restaurantId: RestaurantId, wanted: readonly KitchenLifecycleChange[]) => void;
}
export function itemReports(
  { backend, networkError, orderStore }: ItemReportsEnv,
  orders: Dynamic<readonly OrderInfo[]>,
): ItemReports {
  const presses = newRef<Presses>(new Map());
  /** Without a phase they are forgotten. */
  function move(changes: readonly OrderItemsLifecycleChange[], phase?: Press["phase"]): void {
    const next = new Map(presses.read());
    for (const [key, { change }] of presses.read()) {
      if (!changes.includes(change)) continue;
      if (phase) next.set(key, { change, phase });
      else next.delete(key);
    }
    presses.write(next);
  }

  const startScoped = scopedTasks();
  const followReported = (changes: readonly OrderItemsLifecycleChange[]): void =>
    startScoped(async (signal) => {
      // While the live data are cut off they show the dishes as they were, and the cook would make them again.
      while ((await orderStore.syncNow(signal)) === false) await delay(hostTimer, 1000, signal);
      move(changes, "Known");
      await delay(hostTimer, patience, signal);
      move(changes);
    });

  async function send(restaurantId: RestaurantId, ids: ReadonlySet<OrderId>, signal: AbortSignal): Promise<void> {
    const taken = await inTurnOf(ids, async () => {
      const waiting = [...presses.read().values()].filter(
        ({ change, phase }) => phase === "Waiting" && ids.has(change.orderId),
      );
      const changes = waiting.map(({ change }) => change);
      if (changes.length === 0) return [];
      move(changes, "Sent");
      const answer = await backend.updateOrderItemsLifecycleRequest({ restaurantId, changes }, signal);
      if (answer.ok && answer.value.success) return changes;
      move(changes);
      networkError(answer.ok ? translateText("views.kitchen.orders.updateFailed") : answer.error);
      return [];
    })(signal);
    if (taken.length > 0) followReported(taken);
  }

  function report(restaurantId: RestaurantId, wanted: readonly KitchenLifecycleChange[]): void {
    const pressed = wanted.flatMap(({ orderId, items, itemLifecycle }) =>
      items.flatMap(({ itemInfoId: id, itemLifecycle: oldItemLifecycle, quantity: itemCount }) => {
        if (!id) return []; // it can't be addressed
        const change = { orderId, itemInfoIds: [id], oldItemLifecycle, itemCount, itemLifecycle };
        return [[keyOf(orderId, id), { change, phase: "Waiting" }] as const];
      }),
    );
    presses.modify((all) => new Map([...all, ...pressed]));
    startTask((signal) => send(restaurantId, new Set(wanted.map(({ orderId }) => orderId)), signal));
  }

  forEachDyn(
    (late) => {
      if (!late) return;
      const { order, line, itemLifecycle } = late;
      report(order.restaurantId, [{ orderId: order.id, items: [line], itemLifecycle }]);
    },
    combine(orders, presses.dynamic, takenBack),
  );
  return { presses: presses.dynamic, report };
}
