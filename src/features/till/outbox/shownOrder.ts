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

type SearchEnv = Pick<Session, "backend" | "orderStore" | "timer">;

/** The newest order that the terminal knows of. */
export const newestOrderId = ({ orderStore }: Pick<SearchEnv, "orderStore">): OrderId =>
  OrderId(Math.max(0, ...orderStore.allOrders.read().map(({ id }) => id)));

interface Sought {
  /** A new order comes after it. */
  readonly lastKnownId: OrderId;
  readonly restaurantId: RestaurantId;
  readonly edited?: OrderWithDraft | undefined;
}
/**
 * Those that may be what was sent. The terminal may have known none yet, so only the newest ones count. Cancelled ones come last: of
 * an order that is there twice, a colleague may have cancelled one.
 */
export const candidates = (
  { orderStore }: Pick<SearchEnv, "orderStore">,
  { edited, lastKnownId, restaurantId: at }: Sought,
): readonly OrderInfo[] =>
  orderStore.allOrders
    .read()
    .filter(({ hasOrderDraft, restaurantId }) => hasOrderDraft && restaurantId === at)
    .filter(({ id }) => (edited ? id === edited.orderInfo.id : id > lastKnownId))
    .slice(-20)
    .sort((a, b) => Number(isInvalidated(a)) - Number(isInvalidated(b)));

/** Looks for what was sent among the orders that the live data show and that may be it. */
export function newSearch(env: SearchEnv, sent: OutgoingOrder, mayBe: (order: OrderInfo) => boolean = () => true) {
  const { edited, request } = sent;
  const { restaurantId } = request.checkoutRequest;
  /** Nobody asks about these again: a new order is what was sent from its beginning, or never; a change comes later. */
  const others = new Set<OrderInfo | OrderId>();
  const nameOf = (order: OrderInfo): OrderInfo | OrderId => (edited ? order : order.id);
  const left = (): readonly OrderInfo[] =>
    candidates(env, { ...sent, restaurantId }).filter((order) => !others.has(nameOf(order)) && mayBe(order));

  async function look(signal: AbortSignal): Promise<OrderWithDraft | undefined> {
    for (const candidate of left()) {
      const kept = await loadOrderWithDraft(env, toOrderCompoundId(candidate), signal);
      if (!kept.ok) continue;
      if (sent.attempts.some((attempt) => holds(kept.value.draft, attempt))) return kept.value;
      others.add(nameOf(candidate));
    }
    return undefined;
  }
  async function untilFound(signal: AbortSignal): Promise<OrderWithDraft> {
    const { allOrders } = env.orderStore;
    for (;;) {
      const orders = allOrders.read();
      const found = await look(signal);
      if (found) return found;
      const changed = allOrders.map((now) => !sameItems(now, orders) || undefined);
      await withTimeout(env.timer, 10_000, (inTime) => untilJust(changed, inTime), signal); // a look may have got no answer
    }
  }
  /** `isOver`: none is left that may be it. */
  return { look, untilFound, isOver: () => left().length === 0 };
}
