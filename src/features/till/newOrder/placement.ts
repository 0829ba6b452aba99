import { isAuthorizationFailure } from "../../../backend/backend.ts";
import type { Result } from "../../../core/result.ts";
import { removeStorageItem } from "../../../core/storage.ts";
import { abortable, runLoggingFailure, scopedTasks, startInBackground } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { delay, withTimeout } from "../../../core/timer.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { CheckoutResult } from "../../../model/checkout/checkoutResult.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import { orderItemsDiffUngrouped } from "../../../model/orders/itemsDiff.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isArchived } from "../../../model/orders/orderQuestions.ts";
import { userItems } from "../../../model/storedItems.ts";
import { storedOrder } from "../../../stores/orderById.ts";
import type { Note, Parts } from "../../../stores/owedWork.ts";
import { orderPrintRequest } from "../../printing/orderPrintRequest.ts";
import type { Session } from "../../session.ts";
import { obstacleTo } from "../obstacle.ts";
import type { WantedOrder } from "./checkoutRequest.ts";
import { withNamesOf } from "./dishesOffMenu.ts";
import { readStoredDraft } from "./orderDraft.ts";
import {
  candidates,
  changesOf,
  isOneOf,
  isSameDraft,
  numbered,
  orderOnceShown,
  shownOrders,
  versionOf,
} from "./placedOrders.ts";
import type { PlacedOrder } from "./placedOrders.ts";
import { leaveOne, orderMessage } from "./twins.ts";

type OfSession =
  | "backend"
  | "deliveryStore"
  | "deliveryVatRate"
  | "menuStore"
  | "now"
  | "openMessageBox"
  | "orderStore"
  | "owedWork"
  | "print"
  | "showMessage"
  | "staffInfo"
  | "timer"
  | "userStorage";
export type PlacementEnv = Pick<Session, OfSession>;

// What follows from a placed order

/** Of this very ticket: one record holds several, when staff change what they have just placed. */
function partsOfTicket({ isOver, note }: Parts, { old }: SentOrder, { id }: OrderInfo): Parts {
  const nameOf = (part: string): string => `${id} ${old?.updatedAt ?? "new"} ${part}`;
  return { isOver: (part) => isOver(nameOf(part)), note: (part, isDone) => note(nameOf(part), isDone) };
}
/** What the kitchen gets: all of a new order, of a changed one what has changed. */
async function printTicket(env: PlacementEnv, sent: SentOrder, order: OrderInfo, signal: AbortSignal, all?: Parts) {
  const { old } = sent;
  const { menuStore, print, staffInfo } = env;
  if (!print.autoPrint.read()) return;
  const before = old && print.hasPrinterManagementFeature ? withNamesOf(order, old) : undefined;
  if (before) {
    // What an integration has confirmed is printed in the background, with its changes.
    if (order.confirmation?.source.tag === "APIIntegration") return;
    const { addedItems, removedItems } = orderItemsDiffUngrouped({ previous: before, current: order });
    if (addedItems.length === 0 && removedItems.length === 0) return;
  }
  const parts = all && partsOfTicket(all, sent, order);
  const request = { ...(await orderPrintRequest({ menuStore, staffInfo }, order, signal)), parts };
  if (before) await print.printOrderChange({ ...request, new: order, old: before }, signal);
  else await print.printOrder(request, order, signal);
}
async function updateInvoice(env: PlacementEnv, { old }: SentOrder, order: OrderInfo, signal: AbortSignal) {
  if (!old?.invoiceInfo) return;
  const { tryUpdateInvoice } = await import("../../invoices/editedInvoice.ts"); // more script than a start should wait for
  await tryUpdateInvoice(env, order, signal);
}

interface Found {
  readonly isAnswered: boolean;
  readonly order: OrderInfo;
  readonly waiterPin?: number | undefined;
}
/** In the order's turn: does what follows from it, unless that is done. */
async function follow(
  env: PlacementEnv,
  note: Note<SentOrder>,
  { isAnswered, order, waiterPin }: Found,
  signal: AbortSignal,
): Promise<void> {
  const noted = note.read()!;
  const sent = { ...noted, placedId: order.id };
  if (noted.stage !== "Done") {
    if (noted.placedId !== order.id) await note.write(sent);
    const tasks: readonly Task<unknown>[] = [
      (own) => printTicket(env, sent, order, own, note.parts),
      (own) => updateInvoice(env, sent, order, own),
      (own) => leaveOne(env, sent, { age: note.age, waiterPin }, own),
    ];
    await Promise.all(tasks.map((task) => runLoggingFailure(task, signal)));
  }
  // Without an answer staff may have changed what they sent: that will be a change of this order.
  const left = isAnswered ? { drafts: [], old: undefined } : { old: order };
  await note.write({ ...sent, ...left, stage: "Done" });
}

/** Looks after an order without an answer for as long as the session lasts: it may be there late, and staff have its cart again. */
export async function followLate(env: PlacementEnv, id: string, signal: AbortSignal): Promise<void> {
  const { orderStore, owedWork, userStorage } = env;
  const work = owedWork.placements.find(id);
  if (!work || work.stage === "Done") return;
  const { draft, order } = await orderOnceShown(env, work, signal);
  orderStore.addOrder(order);
  if (isSameDraft(readStoredDraft(userStorage), draft)) removeStorageItem(userItems.draftOrder, userStorage);
  async function inTurn(note: Note<SentOrder>, own: AbortSignal): Promise<void> {
    if (note.read()?.drafts.length !== work!.drafts.length) return; // whoever has sent more since looks after it
    await follow(env, note, { order, isAnswered: false }, own);
  }
  await owedWork.placements.inTurn(id, inTurn, signal);
}

/** For the start of the program: goes on where it was closed while orders were on their way. */
export function followOwedPlacements(env: PlacementEnv): void {
  const start = scopedTasks();
  env.owedWork.placements.forEachLeft(({ id }) => start((signal) => followLate(env, id, signal)));
}

// The call

interface ChangeSince {
  readonly reason: PlainKey;
  /** The till doesn't open the order any more. */
  readonly isLocked: boolean;
}
export type PlacementFailure =
  /** "Unanswered": nobody knows whether it has arrived. */
  | { readonly tag: "NotSent" | "PinRefused" | "Unanswered" }
  | { readonly tag: "OrderRefused"; readonly result?: CheckoutResult<OrderInfo> }
  /** Somebody else has changed the order meanwhile, so nothing was sent. */
  | ({ readonly tag: "OrderChanged"; readonly order: OrderInfo } & ChangeSince);
export type Placed = Result<OrderInfo, PlacementFailure>;
const failed = (error: PlacementFailure): Placed => ({ ok: false, error });

export interface Placement {
  /** Names it among the owed work. */
  readonly id: string;
  /** What staff have found, if nothing has been sent before. */
  readonly known: Pick<SentOrder, "drafts" | "lastKnownId" | "old">;
  readonly request: WantedOrder;
  /** By itself it goes out only if it surely isn't there, and while that makes sense. Staff may want it all the same. */
  readonly byItself?: { readonly isDue: boolean } | undefined;
}

/** Undefined when the answer gets lost. */
async function call(
  { backend }: PlacementEnv,
  request: PlacePhoneOrderRequest,
  signal: AbortSignal,
): Promise<Placed | undefined> {
  const answer = await backend.placePhoneOrder(request, signal);
  if (isAuthorizationFailure(answer)) return failed({ tag: "PinRefused" });
  if (!answer.ok) return answer.error.tag === "RPCError" ? failed({ tag: "OrderRefused" }) : undefined;
  const { value } = answer;
  if (value.tag === "CheckoutSuccess") return { ok: true, value: value.result };
  return failed({ tag: "OrderRefused", result: value });
}

const longestSilence = 5000;
/** The answer may stay away for minutes, while the live data show the order already. */
async function send(
  env: PlacementEnv,
  request: PlacePhoneOrderRequest,
  work: SentOrder,
  signal: AbortSignal,
): Promise<Placed> {
  const both = new AbortController();
  const answer = call(env, request, both.signal);
  async function shown(): Promise<Placed | undefined> {
    await delay(env.timer, longestSilence, both.signal);
    const { draft, order } = await orderOnceShown(env, work, both.signal);
    return isSameDraft(draft, work.drafts[0] ?? null) ? { ok: true, value: order } : answer; // else of an attempt before
  }
  const outcome = await abortable(Promise.race([answer, shown()]), signal).finally(() => both.abort());
  return outcome ?? failed({ tag: "Unanswered" });
}

// Look, act

type Payment = Pick<OrderInfo, "paymentMethod" | "vatId">;
const isPaidAlike = (a: Payment, b: Payment): boolean => a.paymentMethod === b.paymentMethod && a.vatId === b.vatId;
/**
 * What staff must know before they go on: a colleague has changed or split the order meanwhile, which would be undone; or has
 * issued an invoice, which must change, too; or has finished it, so that nobody would collect any more money. Else how it is paid
 * now: a colleague's word for that holds, unless staff have changed it as well, or it names sums.
 */
async function changeSince(
  env: PlacementEnv,
  old: OrderInfo,
  { drafts, wanted }: { readonly drafts: readonly OrderDraft[]; readonly wanted: Payment },
  signal: AbortSignal,
): Promise<ChangeSince | "Unknown" | Payment> {
  const ids = toOrderCompoundId(old);
  const [kept, stored] = await Promise.all([
    env.backend.getOrderDraft(ids, signal),
    storedOrder(env, ids, signal),
    // A phone hears only every two minutes who has set out.
    old.fulfillmentMethod.tag === "Delivery" && withTimeout(env.timer, 3000, env.deliveryStore.syncNow, signal),
  ]);
  if (!kept.ok || !stored.ok) return "Unknown";
  const now = stored.value;
  const obstacle = obstacleTo("edit", env, now);
  const because = (reason: PlainKey): ChangeSince => ({ reason, isLocked: obstacle !== undefined });
  if (obstacle) return because(obstacle);
  if (isArchived(now) && !isArchived(old)) return because("views.newOrder.orderFinished");
  const isPaymentClear = isPaidAlike(now, old) || (isPaidAlike(wanted, old) && now.paymentMethod !== "CashAndCard");
  const isSame = isPaymentClear && (!!old.invoiceInfo || !now.invoiceInfo) && isOneOf(drafts, kept.value ?? null);
  if (!isSame) return because("views.newOrder.orderChanged");
  const { paymentMethod, vatId } = isPaidAlike(now, old) ? wanted : now;
  return { paymentMethod, vatId };
}

/** Milliseconds: another one's change may have been under way for long. */
const longestWatch = 120_000;
/** Only the backend could keep two apart who accept at the same moment: whose change has gone must know, and the kitchen. */
async function tellIfUndone(env: PlacementEnv, placed: OrderInfo, sent: SentOrder, signal: AbortSignal): Promise<void> {
  const { openMessageBox, orderStore, timer } = env;
  const { drafts, old } = sent;
  const [own = null] = drafts;
  const found = drafts.at(-1) ?? null;
  const ids = toOrderCompoundId(placed);
  const { isUndone } = await import("./editedOrder.ts");
  const live = orderStore.order?.(placed.id);
  for (let seen = placed.updatedAt; live;) {
    const next = live.map((now) => (now && now.updatedAt > seen ? now.updatedAt : undefined));
    const latest = await untilJust(next, signal);
    const kept = await env.backend.getOrderDraft(ids, signal);
    if (kept.ok) seen = latest;
    else await delay(timer, 5000, signal);
    if (!kept.ok || !isUndone(found, own, kept.value ?? null)) continue;
    openMessageBox(orderMessage(placed, "views.newOrder.changeUndone"));
    // Whoever has sent another change prints it, unless that was an attempt of this very one.
    const isOwnAttempt = isOneOf(drafts.slice(1, -1), kept.value ?? null);
    const stored = isOwnAttempt ? await storedOrder(env, ids, signal) : undefined;
    const left = stored?.ok ? stored.value : old;
    if (left) await printTicket(env, { ...sent, old: placed }, left, signal);
    return;
  }
}

const patience = 10_000;
/** So long the same draft in another window is the same order. */
const aMoment = 60_000;
interface Look {
  readonly found?: PlacedOrder | undefined;
  /** Without an order: it surely hasn't arrived. */
  readonly isSure: boolean;
}
/** What has come of what was sent before. A new order that may still be under way is waited for. */
async function lookForOrder(
  env: PlacementEnv,
  note: Note<SentOrder>,
  { byItself, request }: Placement,
  signal: AbortSignal,
): Promise<Look> {
  const { draft = null } = request.checkoutRequest;
  const work = note.read();
  const isAnswered = work?.drafts.length === 0;
  if (!work || (isAnswered && note.age() > aMoment)) return { isSure: true };
  const { old, stage } = work;
  const sent = isAnswered || old ? { ...work, drafts: [draft] } : work;
  const left = patience - note.age();
  const sync = async (own: AbortSignal): Promise<boolean> => (await env.orderStore.syncNow(own)) !== false;
  // The connection may have gone unnoticed. Who tries again soon needn't wait for its end.
  const isUpToDate = await withTimeout(env.timer, byItself ? 5000 : patience, sync, signal);
  const others = new Set<string>();
  const [found] = await shownOrders(env, sent, signal, others);
  if (found || old) return { found, isSure: true }; // an order that is there is asked for again before it changes
  const isSure =
    !!isUpToDate && candidates(sent, env.orderStore.allOrders.read()).every((one) => others.has(versionOf(one)));
  if (stage !== "Sent") return { isSure };
  return { found: await withTimeout(env.timer, left, (own) => orderOnceShown(env, sent, own), signal), isSure };
}

/** What the backend holds now: the order as staff want it, or why not. */
async function lookAndSend(
  env: PlacementEnv,
  placement: Placement,
  note: Note<SentOrder>,
  signal: AbortSignal,
): Promise<Placed> {
  const { byItself, known, request } = placement;
  const { draft = null, restaurantId } = request.checkoutRequest;
  const { found, isSure } = await lookForOrder(env, note, placement, signal);
  if (found && isSameDraft(found.draft, draft)) return { ok: true, value: found.order };
  // It lacks what staff have changed since: the kitchen gets it before that.
  if (found && note.read()?.stage !== "Done")
    await follow(env, note, { order: found.order, isAnswered: false }, signal);

  if (byItself && !found && !isSure) return failed({ tag: "Unanswered" });
  if (byItself?.isDue === false) return failed({ tag: "NotSent" });
  const work = note.read();
  const { drafts, lastKnownId, old } = work?.drafts.length ? work : known;
  const cart = changesOf(draft).at(-1);
  /** Staff may have opened the order twice: what was sent from another cart of theirs isn't in this one. */
  const isSeen = (one: OrderDraft): boolean => !cart || one === drafts.at(-1) || changesOf(one).includes(cart);
  const now =
    old && (await changeSince(env, old, { drafts: drafts.filter(isSeen), wanted: request.checkoutRequest }, signal));
  if (now === "Unknown") return failed({ tag: "NotSent" }); // it might undo a colleague's
  if (now && "reason" in now) return failed({ tag: "OrderChanged", order: old, ...now });
  const wanted = old ? numbered(draft) : draft;
  const sent: SentOrder = {
    drafts: [wanted, ...drafts],
    lastKnownId,
    old,
    placedId: undefined,
    restaurantId,
    stage: "Sent",
  };
  await note.write(sent);
  const checkoutRequest = { ...request.checkoutRequest, ...now, draft: wanted };
  const answer = await send(env, { ...request, checkoutRequest, existingOrderId: old?.id }, sent, signal);
  if (!answer.ok) await note.write(answer.error.tag === "Unanswered" ? { ...sent, stage: "Lost" } : work);
  return answer;
}

/** What was sent before of the same order is in this change, but for what is still on its way: that will undo it. */
function strikeOutHeld({ owedWork }: PlacementEnv, { id, request }: Placement, placed: OrderInfo): void {
  const { placements } = owedWork;
  const isHeld = ({ drafts, old, stage }: SentOrder): boolean =>
    old?.id === placed.id &&
    (stage !== "Sent" || isSameDraft(drafts[0] ?? null, request.checkoutRequest.draft ?? null));
  for (const other of placements.all()) {
    if (other.id !== id && isHeld(other.work))
      startInBackground((later) => placements.settle(other.id, () => {}, later));
  }
}

/**
 * Places the order or changes it: once, whatever has become of an attempt before, and never over a colleague's change. One turn
 * leads from the accept to the ticket; staff needn't wait for its end.
 */
export const placeOnce = (env: PlacementEnv, placement: Placement, signal: AbortSignal): Promise<Placed> =>
  new Promise((answer, fail) => {
    const { id, request } = placement;
    async function inTurn(note: Note<SentOrder>, running: AbortSignal): Promise<void> {
      const placed = await lookAndSend(env, placement, note, running);
      if (placed.ok) env.orderStore.addOrder(placed.value);
      answer(placed);
      if (!placed.ok) return;
      const { value: order } = placed;
      const sent = note.read()!;
      if (sent.old)
        startInBackground((later) =>
          withTimeout(env.timer, longestWatch, (inTime) => tellIfUndone(env, order, sent, inTime), later),
        );
      strikeOutHeld(env, placement, order);
      const found = { order, isAnswered: true, waiterPin: request.checkoutRequest.waiterPin };
      await runLoggingFailure((own) => follow(env, note, found, own), running);
    }
    env.owedWork.placements.inTurn(id, inTurn, signal).catch(fail);
  });
