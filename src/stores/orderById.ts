import type { Backend } from "../backend/backend.ts";
import { trackTask } from "../core/pageHooks.ts";
import type { Result } from "../core/result.ts";
import { equal, optional } from "../core/schema.ts";
import { scopedTasks } from "../core/task.ts";
import { hostTimer, withTimeout } from "../core/timer.ts";
import { constDyn, forEachDyn, uniqDynBy } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import type { OrderId } from "../model/ids.ts";
import { OrderInfo, toOrderCompoundId } from "../model/orders/orderInfo.ts";
import type { OrderCompoundId } from "../model/orders/orderInfo.ts";

// An order of which one has the id: as it is now, or followed while it changes

interface OrderBackend {
  readonly backend: Pick<Backend, "getOrderDetails">;
}
interface LiveOrders {
  readonly orderStore: { readonly order: ((id: OrderId) => Dynamic<OrderInfo | undefined>) | undefined };
}

/** Absent while the live data don't have it: it is too old, or made only just now. */
export const liveOrder = ({ orderStore }: LiveOrders, id: OrderId): Dynamic<OrderInfo | undefined> =>
  orderStore.order?.(id) ?? constDyn(undefined);

/** The order as the backend has it. After a failed call that decides: the answer may have been lost. */
export async function storedOrder(
  { backend }: OrderBackend,
  { orderId, restaurantId }: OrderCompoundId,
  signal: AbortSignal,
): Promise<Result<OrderInfo, string>> {
  const answer = await backend.getOrderDetails({ orderId, restaurantId }, signal);
  return answer.ok ? { ok: true, value: answer.value.order } : answer;
}

/** What is read may lag behind what was written a moment ago. A payment that was just changed here has no time of its own yet. */
export function newerOrder(known: OrderInfo, stored: OrderInfo | undefined): OrderInfo {
  if (!stored || stored.updatedAt < known.updatedAt) return known;
  const { paymentMethod, splitPaymentInfo } = known;
  return stored.updatedAt > known.updatedAt ? stored : { ...stored, paymentMethod, splitPaymentInfo };
}

/**
 * The order as it is now, as well as can be told: staff don't wait for long for the look, nor does one that fails stop them.
 * Meanwhile the live data may bring something newer.
 */
export async function latestOrder(env: OrderBackend, known: () => OrderInfo, signal: AbortSignal): Promise<OrderInfo> {
  const look = (inTime: AbortSignal) => storedOrder(env, toOrderCompoundId(known()), inTime);
  const stored = await withTimeout(hostTimer, 3000, look, signal);
  return newerOrder(known(), stored?.ok ? stored.value : undefined);
}

interface FollowedOrder {
  /** Once it has been found, the ref stays the same, and also takes what a screen changes ahead of the live data. */
  readonly answer: Dynamic<Result<Ref<OrderInfo>, string> | undefined>;
  readonly order: Dynamic<OrderInfo | undefined>;
  /** Brings the order anew, where the live data don't. */
  readonly loadAgain: () => void;
}

const sameOrder = (a: OrderInfo | undefined, b: OrderInfo | undefined): boolean => equal(optional(OrderInfo), a, b);

/** Follows an order in the live data while the scope lasts, and asks the backend for it as long as those don't have it. */
export function orderWithFallback(env: OrderBackend & LiveOrders, ids: OrderCompoundId): FollowedOrder {
  const answer = newRef<Result<Ref<OrderInfo>, string> | undefined>(undefined);
  const tellUnlessFound = (state: Result<never, string> | undefined): void => {
    if (!answer.read()?.ok) answer.write(state);
  };
  function show(now: OrderInfo): void {
    const shown = answer.read();
    if (!shown?.ok) answer.write({ ok: true, value: newRef(now) });
    else if (!sameOrder(shown.value.read(), now)) shown.value.write(now);
  }

  const live = liveOrder(env, ids.orderId);
  // Compared with the live data before it: another order's change would undo what was changed here.
  forEachDyn((now) => now && show(now), uniqDynBy(sameOrder, live));

  const startScoped = scopedTasks();
  let [asked, shownAnswer] = [0, 0]; // an answer that a younger one has overtaken is out of date
  const loadAgain = (): void => {
    if (live.read()) return;
    const mine = ++asked;
    tellUnlessFound(undefined);
    startScoped(async (signal) => {
      const stored = await trackTask("reloadOrder", (running) => storedOrder(env, ids, running), signal);
      if (!stored.ok) return tellUnlessFound(stored);
      if (mine < shownAnswer || live.read()) return;
      shownAnswer = mine;
      show(stored.value);
    });
  };
  loadAgain();
  const order = answer.dynamic.bind((found) => (found?.ok ? found.value.dynamic : constDyn(undefined)));
  return { answer: answer.dynamic, order, loadAgain };
}
