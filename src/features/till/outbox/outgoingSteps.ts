import type { PlainKey } from "../../../i18n/keys.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import { isUnplaced } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderWithDraft, OutgoingOrder, ReturnReason } from "../../../model/checkout/outgoingOrder.ts";
import type { OrderId } from "../../../model/ids.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isArchived } from "../../../model/orders/orderQuestions.ts";
import { isSamePlace } from "../../../model/places.ts";
import type { DineInLocation } from "../../../model/places.ts";
import { hasGroupOfEach, isSameLine } from "../drafts/dishesOffMenu.ts";
import { holds, isSameDraft, numbered } from "../drafts/sameDraft.ts";

// What follows for an accepted order from what staff, the backend and the live data say of it. Nothing here acts: orderLeader.ts
// leads an order on from state to state, and placing.ts sends it.

export const isThere = ({ state }: OutgoingOrder): boolean => state.tag === "Placed" || state.tag === "Done";

/** As staff want it now. */
export const wantedDraft = ({ request, state }: OutgoingOrder): OrderDraft =>
  (state.tag === "Returned" ? state.draft : undefined) ?? request.checkoutRequest.draft ?? null;

export const returned = (order: OutgoingOrder, why: ReturnReason): OutgoingOrder => ({
  ...order,
  state: { tag: "Returned", draft: undefined, why },
});

/** With what staff have made of it since it came back. Without a draft they want it no more, but it may still arrive. */
export function withDraft(order: OutgoingOrder | undefined, draft: OrderDraft): OutgoingOrder | undefined {
  if (order?.state.tag !== "Returned") return order; // another window has sent it meanwhile
  if (draft !== null) return { ...order, state: { ...order.state, draft } };
  return order.attempts.length > 0 ? { ...order, state: { tag: "Dropped" } } : undefined;
}

/** So long a cart that is accepted once more is the same order. */
export const aMoment = 60_000;
/**
 * What staff accept, joined with what this device knows of the order already: it has come back to them, or a second window has
 * shown the same cart. Attempts that may still arrive stay known, and what is there already is changed, not placed again.
 */
export function accepted(known: OutgoingOrder | undefined, order: OutgoingOrder, age: number): OutgoingOrder {
  if (!known) return order;
  const { attempts, lastKnownId, state } = known;
  if ("order" in state) {
    if (age > aMoment) return order;
    if (isSameDraft(wantedDraft(known), wantedDraft(order))) return known;
    const placed = { draft: attempts[0], orderInfo: state.order };
    return order.edited ? order : { ...order, edited: placed }; // the same cart with something more
  }
  // Staff may have looked through a colleague's change since. If they see their own, it has arrived, and has no ticket yet.
  const isOwn = attempts.some((attempt) => holds(order.edited?.draft, attempt));
  const edited = isOwn ? known.edited : (order.edited ?? known.edited);
  return { ...order, attempts, edited, lastKnownId, state: state.tag === "Sent" ? state : order.state };
}

/** Once more unchanged, it is the same attempt: whichever call arrives last, the order is as staff want it. */
export function sentNow(order: OutgoingOrder): OutgoingOrder {
  const { attempts } = order;
  const wanted = wantedDraft(order);
  const isRepeated = attempts[0] !== undefined && isSameDraft(attempts[0], wanted);
  return { ...order, attempts: isRepeated ? attempts : [numbered(wanted), ...attempts], state: { tag: "Sent" } };
}

/** The order without the dishes that others have added since it was sent: they have brought them to the kitchen. */
function asSent(sent: OrderDraft, { draft = null, orderInfo }: OrderWithDraft): OrderInfo {
  const lines = readDraftItem(draft, "cartState")?.items ?? [];
  if (!hasGroupOfEach(lines, orderInfo)) return orderInfo;
  const own = readDraftItem(sent, "cartState")?.items ?? [];
  const isOwn = (i: number): boolean => !lines[i] || own.some((line) => isSameLine(line, lines[i]!));
  return { ...orderInfo, items: orderInfo.items.filter((_, i) => isOwn(i)) };
}

/**
 * The backend has what was sent of it, last or before. What staff have changed since will be a change of that. Undefined: another
 * window has taken it in already.
 */
export function arrived(order: OutgoingOrder, found: OrderWithDraft): OutgoingOrder | undefined {
  const sent = order.attempts.find((attempt) => holds(found.draft, attempt));
  if (isThere(order) || sent === undefined) return undefined;
  const orderInfo = asSent(sent, found);
  const isAll = order.state.tag === "Dropped" || isSameDraft(sent, wantedDraft(order));
  return isAll
    ? { ...order, state: { tag: "Placed", order: orderInfo } }
    : { ...order, attempts: [], edited: { draft: sent, orderInfo } };
}

export type Payment = Pick<OrderInfo, "paymentMethod" | "vatId">;
const isPaidAlike = (a: Payment, b: Payment): boolean => a.paymentMethod === b.paymentMethod && a.vatId === b.vatId;

/** What has come of an order so far, as well as can be told. */
export type Look =
  | { readonly tag: "There"; readonly found: OrderWithDraft }
  | Extract<ReturnReason, { readonly tag: "OrderChanged" }>
  /** It can be sent; a change goes with the payment that holds by now. */
  | { readonly tag: "Missing"; readonly payment?: Payment }
  | { readonly tag: "Unknown" };

/**
 * What staff must know before a placed order changes: a colleague has changed or split it meanwhile, which would be undone; or has
 * issued an invoice, which must change, too; or has finished it, so that nobody would collect any more money. How it is paid by
 * now holds, unless staff have changed that as well, or it names sums.
 */
export function lookAtPlaced(order: OutgoingOrder, kept: OrderWithDraft, obstacle: PlainKey | undefined): Look {
  const { attempts, edited, request } = order;
  const { draft: found, orderInfo: old } = edited!;
  const { draft, orderInfo: now } = kept;
  if (attempts.some((attempt) => holds(draft, attempt))) return { tag: "There", found: kept };
  const changed = (text: PlainKey): Look => ({ tag: "OrderChanged", isLocked: obstacle !== undefined, text });
  if (obstacle) return changed(obstacle);
  if (isArchived(now) && !isArchived(old)) return changed("views.newOrder.orderFinished");
  const wanted = request.checkoutRequest;
  const isPaymentClear = isPaidAlike(now, old) || (isPaidAlike(wanted, old) && now.paymentMethod !== "CashAndCard");
  const isSame = isPaymentClear && (!!old.invoiceInfo || !now.invoiceInfo) && isSameDraft(found, draft);
  if (!isSame) return changed("views.newOrder.orderChanged");
  const { paymentMethod, vatId } = isPaidAlike(now, old) ? wanted : now;
  return { tag: "Missing", payment: { paymentMethod, vatId } };
}

/** Why staff have the order back. */
export function reasonText({ attempts }: OutgoingOrder, why: ReturnReason): PlainKey {
  if (why.tag === "OrderChanged") return why.text;
  if (why.tag === "PinRefused") return "views.newOrder.authorizationFailed";
  return attempts.length > 0 ? "views.newOrder.perhapsSent" : "views.newOrder.notSent";
}

/** The order for that table which isn't placed yet. */
export const outgoingAt = (table: DineInLocation, orders: Iterable<OutgoingOrder>): OutgoingOrder | undefined =>
  [...orders].find((order) => {
    const { fulfillmentMethod: method } = order.request.checkoutRequest;
    return isUnplaced(order) && method.tag === "DineIn" && method.location && isSamePlace(method.location, table);
  });

/** What the till is opened for: a placed order, a table, or any guest. */
interface Wanted {
  readonly tag: string;
  readonly dineInLocation?: DineInLocation;
  readonly orderId?: OrderId;
}
/**
 * The order that the till is opened on, if it isn't placed yet: the one that staff go back to, or else the placed order's change or
 * the table's order, so that nobody enters it again.
 */
export function outgoingFor(
  { dineInLocation: table, orderId }: Wanted,
  orders: ReadonlyMap<string, OutgoingOrder>,
  opened: string | undefined,
): string | undefined {
  const here = [...orders].filter(([, order]) => isUnplaced(order) && order.edited?.orderInfo.id === orderId);
  if (orderId !== undefined) return here[0]?.[0];
  const isMeant = ([id, order]: (typeof here)[0]): boolean =>
    opened === undefined ? table !== undefined && outgoingAt(table, [order]) !== undefined : id === opened;
  return here.find(isMeant)?.[0];
}
