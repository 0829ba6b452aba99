import { sameItems } from "../../../core/arrays.ts";
import { withTimeout } from "../../../core/timer.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import type { OrderWithDraft, OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { OrderId } from "../../../model/ids.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isInvalidated } from "../../../model/orders/orderQuestions.ts";
import type { Session } from "../../session.ts";
import { holds } from "../drafts/sameDraft.ts";
import { loadOrderWithDraft } from "../orderWithDraft.ts";

// The backend takes the same order twice. What tells one that has been placed from one that hasn't, after a lost answer or a
// restart, is the draft that it keeps with each order.

type SearchEnv = Pick<Session, "backend" | "orderStore">;

/** The newest order that the terminal knows of. */
export const newestOrderId = ({ orderStore }: Pick<SearchEnv, "orderStore">): OrderId =>
  OrderId(Math.max(0, ...orderStore.allOrders.read().map(({ id }) => id)));

interface Sought {
  /** A new order comes after it. */
  readonly lastKnownId: OrderId;
  readonly restaurantId: RestaurantId;
  readonly edited?: OrderWithDraft | undefined;
}
/** Those that may be what was sent, cancelled ones last. The terminal may have known none yet, so only the newest ones count. */
export const candidates = (
  { edited, lastKnownId, restaurantId: at }: Sought,
  orders: readonly OrderInfo[],
): readonly OrderInfo[] =>
  orders
    .filter(({ hasOrderDraft, restaurantId }) => hasOrderDraft && restaurantId === at)
    .filter(({ id }) => (edited ? id === edited.orderInfo.id : id > lastKnownId))
    .slice(-20)
    .sort((a, b) => Number(isInvalidated(a)) - Number(isInvalidated(b)));
export const soughtIn = ({ edited, lastKnownId, request }: OutgoingOrder): Sought => ({
  edited,
  lastKnownId,
  restaurantId: request.checkoutRequest.restaurantId,
});

/** What needn't be asked about again: a new order is what was sent from its beginning, or never; a change comes later. */
export const lookedAt = ({ edited }: OutgoingOrder, { id, updatedAt }: OrderInfo): string =>
  edited ? `${id} ${updatedAt}` : `${id}`;
/** The order that was sent, if the live data show it. `others` holds what has turned out to be something else. */
export async function shownOrder(
  env: SearchEnv,
  sent: OutgoingOrder,
  signal: AbortSignal,
  others: Set<string>,
  mayBe: (order: OrderInfo) => boolean = () => true,
): Promise<OrderWithDraft | undefined> {
  for (const candidate of candidates(soughtIn(sent), env.orderStore.allOrders.read())) {
    const look = lookedAt(sent, candidate);
    if (others.has(look) || !mayBe(candidate)) continue;
    const kept = await loadOrderWithDraft(env, toOrderCompoundId(candidate), signal);
    if (!kept.ok) continue;
    const { draft = null } = kept.value;
    if (sent.attempts.some((attempt) => holds(draft, attempt))) return kept.value;
    others.add(look);
  }
  return undefined;
}

/** Waits until the live data show what was sent, among the orders that may be it. */
export async function orderOnceShown(
  env: SearchEnv & Pick<Session, "timer">,
  sent: OutgoingOrder,
  signal: AbortSignal,
  mayBe?: (order: OrderInfo) => boolean,
): Promise<OrderWithDraft> {
  const { allOrders } = env.orderStore;
  const others = new Set<string>();
  for (;;) {
    const orders = allOrders.read();
    const found = await shownOrder(env, sent, signal, others, mayBe);
    if (found) return found;
    const changed = allOrders.map((now) => !sameItems(now, orders) || undefined);
    await withTimeout(env.timer, 10_000, (inTime) => untilJust(changed, inTime), signal); // a look may have got no answer
  }
}
