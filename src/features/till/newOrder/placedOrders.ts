import type { UUID } from "../../../core/uuid.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import { OrderId } from "../../../model/ids.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { Session } from "../../session.ts";

// The backend takes the same order twice. What tells one that has been placed from one that hasn't, after a lost answer or a
// restart, is the draft that it keeps with each order: every line that is put into a cart has a number of its own there.

const lineNumbers = (draft: OrderDraft): readonly UUID[] =>
  readDraftItem(draft, "cartState")?.items.flatMap((line) => line.checkoutTrackingItem?.trackingId ?? []) ?? [];
/** Whether both come from one cart, which may have changed in between. */
export function areOfOneCart(a: OrderDraft, b: OrderDraft): boolean {
  const numbers = new Set(lineNumbers(a));
  return lineNumbers(b).some((number) => numbers.has(number));
}

/** Whether both say the same of an order; which tab is open doesn't count. */
export function isSameDraft(a: OrderDraft, b: OrderDraft): boolean {
  const entries = (one: OrderDraft) => Object.entries(one ?? {}).filter(([key]) => key !== "tab");
  const held = new Map(entries(b));
  const before = entries(a);
  return before.length === held.size && before.every(([key, value]) => held.get(key) === value);
}

export const isOneOf = (drafts: readonly OrderDraft[], draft: OrderDraft): boolean =>
  drafts.some((one) => isSameDraft(one, draft));

type SearchEnv = Pick<Session, "backend" | "orderStore">;

/** The newest order that the terminal knows of. */
export const newestOrderId = ({ orderStore }: Pick<SearchEnv, "orderStore">): OrderId =>
  OrderId(Math.max(0, ...orderStore.allOrders.read().map(({ id }) => id)));

/** Those that may be what was sent. The terminal may have known none yet, so only the newest ones count. */
function candidates({ lastKnownId, old, restaurantId }: SentOrder, orders: readonly OrderInfo[]): readonly OrderInfo[] {
  const mayBeIt = ({ hasOrderDraft, id, invalidation, restaurantId: at }: OrderInfo): boolean =>
    hasOrderDraft && !invalidation && at === restaurantId && (old ? id === old.id : id > lastKnownId);
  return orders.filter(mayBeIt).slice(-20);
}

export interface PlacedOrder {
  readonly order: OrderInfo;
  /** As the backend has it now. */
  readonly draft: OrderDraft;
}

/** All that the live data show of what was sent. `others` holds what has turned out to be something else. */
async function shownOrders(
  { backend, orderStore }: SearchEnv,
  sent: SentOrder,
  signal: AbortSignal,
  others = new Set<string>(),
): Promise<readonly PlacedOrder[]> {
  const isIt = sent.old ? isSameDraft : areOfOneCart;
  const found: PlacedOrder[] = [];
  for (const { id: orderId, restaurantId, updatedAt } of candidates(sent, orderStore.allOrders.read())) {
    const version = `${orderId} ${updatedAt}`;
    if (others.has(version)) continue;
    const kept = await backend.getOrderDraft({ orderId, restaurantId }, signal);
    if (!kept.ok) continue;
    const draft = kept.value ?? null;
    if (!isIt(sent.draft, draft)) {
      others.add(version);
      continue;
    }
    // The live data may not have its last change yet, and the kitchen would get nothing of that.
    const details = await backend.getOrderDetails({ orderId, restaurantId }, signal);
    if (details.ok) found.push({ draft, order: details.value.order });
  }
  return found;
}

/** All that has come of what was sent, as far as the backend can be reached. */
export async function placedOrders(
  env: SearchEnv,
  sent: SentOrder,
  signal: AbortSignal,
): Promise<readonly PlacedOrder[]> {
  await env.orderStore.syncNow(signal);
  return shownOrders(env, sent, signal);
}

/** Waits until the live data show what was sent. */
export async function orderOnceShown(env: SearchEnv, sent: SentOrder, signal: AbortSignal): Promise<PlacedOrder> {
  const { allOrders } = env.orderStore;
  const others = new Set<string>();
  for (;;) {
    const orders = allOrders.read();
    const [found] = await shownOrders(env, sent, signal, others);
    if (found) return found;
    await untilJust(
      allOrders.map((now) => now !== orders || undefined),
      signal,
    );
  }
}

/**
 * The same order again: a browser repeats a call whose connection breaks. A receipt that was split off may look just like it,
 * and so may what colleagues have made of the two. So there is none unless the order is still as it was sent, a moment ago.
 */
export async function twinsOf(
  env: SearchEnv & Pick<Session, "now">,
  { id }: OrderInfo,
  { drafts, sent }: { readonly drafts: readonly OrderDraft[]; readonly sent: SentOrder },
  signal: AbortSignal,
): Promise<readonly OrderInfo[]> {
  const { now, orderStore } = env;
  const start = now();
  await orderStore.syncNow(signal);
  if (candidates(sent, orderStore.allOrders.read()).every((order) => order.id === id)) return [];
  const placed = await shownOrders(env, sent, signal);
  const isAsSent = placed.some(({ draft, order }) => order.id === id && isSameDraft(draft, sent.draft));
  if (!isAsSent || now() - start > 60_000) return [];
  return placed.flatMap(({ draft, order }) => (order.id !== id && isOneOf(drafts, draft) ? order : []));
}
