import { isAuthorizationFailure } from "../../../backend/backend.ts";
import type { JsonRpcCallError } from "../../../backend/jsonRpc.ts";
import type { Result } from "../../../core/result.ts";
import { array, equal } from "../../../core/schema.ts";
import { removeStorageItem } from "../../../core/storage.ts";
import { abortable, startInBackground } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import { ItemInfo } from "../../../model/orders/item.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { Owed } from "../../../model/orders/owedPrintouts.ts";
import { userItems } from "../../../model/storedItems.ts";
import { scopedTasks } from "../../../stores/scopedTasks.ts";
import { orderPrintRequest } from "../../printing/orderPrintRequest.ts";
import type { Session } from "../../session.ts";
import { readStoredDraft } from "./orderDraft.ts";
import { areOfOneCart, isOneOf, isSameDraft, orderOnceShown, placedOrders, twinsOf } from "./placedOrders.ts";
import type { PlacedOrder } from "./placedOrders.ts";

type OfSession =
  | "backend"
  | "deliveryVatRate"
  | "menuStore"
  | "now"
  | "openMessageBox"
  | "orderStore"
  | "owedPrintouts"
  | "print"
  | "showMessage"
  | "staffInfo"
  | "timer"
  | "userStorage";
export type PlacementEnv = Pick<Session, OfSession>;

// What follows from a placed order

/** What the kitchen gets: all of a new order, of a changed one what has changed. */
function ticket({ menuStore, print, staffInfo }: PlacementEnv, { old }: SentOrder, order: OrderInfo): Task<void> {
  const request = (signal: AbortSignal) => orderPrintRequest({ menuStore, staffInfo }, order, signal);
  if (!old || !print.hasPrinterManagementFeature) {
    return async (signal) => print.printOrder(await request(signal), order, signal);
  }
  // What an integration has confirmed is printed in the background, with its changes.
  const isPrintedAnyway = order.confirmation?.source.tag === "APIIntegration";
  if (isPrintedAnyway || equal(array(array(ItemInfo)), old.items, order.items)) return () => {};
  return async (signal) => print.printOrderChange({ ...(await request(signal)), new: order, old }, signal);
}

function followUp(env: PlacementEnv, sent: SentOrder, order: OrderInfo): Task<void> {
  const { invoice } = sent;
  const printTicket = env.print.autoPrint.read() ? ticket(env, sent, order) : () => {};
  async function updateInvoice(signal: AbortSignal): Promise<void> {
    if (!invoice) return;
    const { tryUpdateInvoice } = await import("../editedInvoice.ts"); // more script than a start should wait for
    await tryUpdateInvoice(env, invoice, order, signal);
  }
  return async (signal) => {
    await Promise.all([printTicket(signal), updateInvoice(signal)]);
  };
}

/** Of a new order that has been found and changed; it begins like the order's own. */
const idOfChange = (id: string): string => `${id} ${generateUUID()}`;
/** Shows the order everywhere in the program, prints it and changes its invoice: once, whoever asks for it. */
export function followPlacedOrder(env: PlacementEnv, id: string, order: OrderInfo): void {
  const { placements } = env.owedPrintouts;
  env.orderStore.addOrder(order);
  for (const owed of placements.all().filter((one) => one.id.startsWith(id))) {
    startInBackground((signal) => placements.settle(owed.id, followUp(env, owed.work, order), signal));
  }
}

/** Goes on with an order whose page, or the program itself, was closed while it was on its way. */
export async function followOnceShown(
  env: PlacementEnv,
  { id, work: sent }: Pick<Owed<SentOrder>, "id" | "work">,
  signal: AbortSignal,
): Promise<void> {
  const { userStorage } = env;
  const { order } = await orderOnceShown(env, sent, signal);
  followPlacedOrder(env, id, order);
  if (areOfOneCart(readStoredDraft(userStorage), sent.draft)) removeStorageItem(userItems.draftOrder, userStorage);
}

/** For the start of the program. */
export function followOwedPlacements(env: PlacementEnv): void {
  const start = scopedTasks();
  for (const owed of env.owedPrintouts.placements.all()) start((signal) => followOnceShown(env, owed, signal));
}

// The call

type PlacementFailure =
  | JsonRpcCallError
  | { readonly tag: "OrderRefused" | "PinRefused" }
  /** Somebody else has changed the order meanwhile, so nothing was sent. */
  | { readonly tag: "OrderChanged" };
/** The backend has no order of it; after any other failure there may be one. */
export const isCertain = ({ tag }: PlacementFailure): boolean =>
  tag === "OrderRefused" || tag === "PinRefused" || tag === "OrderChanged" || tag === "RPCError";

export type Placed = Result<OrderInfo, PlacementFailure>;

/** The last attempt, if nobody knows whether it has reached the backend. */
export interface UnansweredAttempt {
  readonly sent: SentOrder;
  /** Its own, and those of the attempts before. */
  readonly drafts: readonly OrderDraft[];
  /** When it began, if its call may still be under way. */
  readonly since: UTCTime | undefined;
}
export interface Placement {
  /** Names it among the owed work. */
  readonly id: string;
  readonly request: PlacePhoneOrderRequest;
  readonly sent: SentOrder;
  readonly unanswered: UnansweredAttempt | undefined;
  /** Of the order that it changes, as staff found it. */
  readonly originalDraft: OrderDraft | undefined;
}

async function call({ backend }: PlacementEnv, request: PlacePhoneOrderRequest, signal: AbortSignal): Promise<Placed> {
  const answer = await backend.placePhoneOrder(request, signal);
  if (isAuthorizationFailure(answer)) return { ok: false, error: { tag: "PinRefused" } };
  if (!answer.ok) return answer;
  const { value } = answer;
  return value.tag === "CheckoutSuccess"
    ? { ok: true, value: value.result }
    : { ok: false, error: { tag: "OrderRefused" } };
}

const longestSilence = 5000;
/** The answer or, where that stays away for minutes, the order itself as soon as the live data show it. */
async function answerOrOrder(env: PlacementEnv, { request, sent }: Placement, signal: AbortSignal): Promise<Placed> {
  const both = new AbortController();
  async function shown(): Promise<Placed> {
    await delay(env.timer, longestSilence, both.signal);
    return { ok: true, value: (await orderOnceShown(env, sent, both.signal)).order };
  }
  return abortable(Promise.race([call(env, request, both.signal), shown()]), signal).finally(() => both.abort());
}

async function send(env: PlacementEnv, placement: Placement, signal: AbortSignal): Promise<Placed> {
  const { placements } = env.owedPrintouts;
  const { id, sent, unanswered } = placement;
  placements.note(id, sent);
  const answer = await answerOrOrder(env, placement, signal);
  if (answer.ok) {
    for (const other of placements.all()) {
      if (other.id !== id && other.work.old?.id === answer.value.id) placements.forget(other.id); // this change holds them all
    }
    followPlacedOrder(env, id, answer.value);
  } else if (isCertain(answer.error)) {
    if (unanswered) placements.note(id, unanswered.sent);
    else placements.forget(id);
  }
  return answer;
}

// A changed order

/**
 * Whether a colleague has changed or split the order meanwhile: going on would undo that. An invoice that they have issued
 * must change, too.
 */
async function isOutdated(
  { backend, orderStore }: PlacementEnv,
  { originalDraft, unanswered }: Placement,
  { id: orderId, invoiceInfo, restaurantId }: OrderInfo,
  signal: AbortSignal,
): Promise<boolean> {
  if (!invoiceInfo && orderStore.order?.(orderId).read()?.invoiceInfo) return true;
  const kept = await backend.getOrderDraft({ orderId, restaurantId }, signal);
  const known = [originalDraft ?? null, ...(unanswered?.drafts ?? [])];
  return kept.ok && !isOneOf(known, kept.value ?? null);
}

// A new one

const patience = 10_000;
/** What came of an earlier attempt. One that may still be under way is waited for. */
async function arrivedOrder(
  env: PlacementEnv,
  { sent, since = -Infinity as UTCTime }: UnansweredAttempt,
  signal: AbortSignal,
): Promise<PlacedOrder | undefined> {
  for (;;) {
    const [found] = await placedOrders(env, sent, signal);
    if (found || Math.abs(env.now() - since) > patience) return found;
    await delay(env.timer, 250, signal);
  }
}

/** The order is there already; it may lack what staff have changed since. What a colleague has changed stays. */
async function bringUpToDate(
  env: PlacementEnv,
  placement: Placement,
  { draft, order: old }: PlacedOrder,
  signal: AbortSignal,
): Promise<Placed> {
  const { id, request, sent, unanswered } = placement;
  followPlacedOrder(env, id, old);
  const isOfEarlierAttempt = unanswered && isOneOf(unanswered.drafts, draft);
  if (isSameDraft(draft, sent.draft) || !isOfEarlierAttempt) return { ok: true, value: old };
  const change = { id: idOfChange(id), request: { ...request, existingOrderId: old.id }, sent: { ...sent, old } };
  return send(env, { ...placement, ...change, unanswered: undefined }, signal);
}

/** An order that a browser has sent twice is cooked once. */
async function cancelTwins(
  env: PlacementEnv,
  { request, sent, unanswered }: Placement,
  placed: OrderInfo,
  signal: AbortSignal,
): Promise<void> {
  const drafts = [sent.draft, ...(unanswered?.drafts ?? [])];
  const { waiterPin } = request.checkoutRequest;
  const reason = translateText("order.rejectReason.terminalProblem");
  for (const { id: orderId, restaurantId } of await twinsOf(env, placed, { drafts, sent }, signal)) {
    await env.backend.invalidateOrder({ orderId, reason, restaurantId, waiterPin }, signal);
  }
}

/** Places the order or changes it: once, whatever has become of an attempt before, and never over a colleague's change. */
export async function placeOnce(env: PlacementEnv, placement: Placement, signal: AbortSignal): Promise<Placed> {
  const { sent, unanswered } = placement;
  if (sent.old) {
    const isTooLate = await isOutdated(env, placement, sent.old, signal);
    return isTooLate ? { ok: false, error: { tag: "OrderChanged" } } : send(env, placement, signal);
  }
  const arrived = unanswered && (await arrivedOrder(env, unanswered, signal));
  const answer = await (arrived ? bringUpToDate(env, placement, arrived, signal) : send(env, placement, signal));
  if (answer.ok) startInBackground((later) => cancelTwins(env, placement, answer.value, later));
  return answer;
}
