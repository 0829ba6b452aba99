import { isAuthorizationFailure } from "../../../backend/backend.ts";
import type { Result } from "../../../core/result.ts";
import { removeStorageItem } from "../../../core/storage.ts";
import { abortable, runLoggingFailure, scopedTasks, startInBackground } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { delay, withTimeout } from "../../../core/timer.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import { orderItemsDiffUngrouped } from "../../../model/orders/itemsDiff.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isArchived } from "../../../model/orders/orderQuestions.ts";
import { userItems } from "../../../model/storedItems.ts";
import { storedOrder } from "../../../stores/orderById.ts";
import type { Note, Owed, Parts } from "../../../stores/owedWork.ts";
import { orderPrintRequest } from "../../printing/orderPrintRequest.ts";
import type { Session } from "../../session.ts";
import { obstacleTo } from "../obstacle.ts";
import type { WantedOrder } from "./checkoutRequest.ts";
import { withNamesOf } from "./dishesOffMenu.ts";
import { readStoredDraft } from "./orderDraft.ts";
import { changesOf, isOneOf, isSameDraft, numbered, orderOnceShown, shownOrders } from "./placedOrders.ts";
import type { PlacedOrder } from "./placedOrders.ts";
import { leaveOne, orderMessage, resumeTwins } from "./twins.ts";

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

type SentWork = Pick<Owed<SentOrder>, "id" | "work">;
interface Found {
  readonly isAnswered: boolean;
  readonly order: OrderInfo;
  readonly waiterPin?: number | undefined;
}
/** Shows the order everywhere in the program, and does what follows: once, whoever asks for it. */
function follow(env: PlacementEnv, { id, work }: SentWork, { isAnswered, order, waiterPin }: Found): void {
  env.orderStore.addOrder(order);
  async function inTurn(note: Note<SentOrder>, signal: AbortSignal): Promise<void> {
    const noted = note.read();
    if (noted?.drafts.length !== work.drafts.length) return; // whoever has sent more since looks after it
    const sent = { ...noted, placedId: order.id };
    if (noted.stage !== "Done") {
      if (noted.placedId !== order.id) await note.write(sent);
      const tasks: readonly Task<unknown>[] = [
        (own) => printTicket(env, sent, order, own, note.parts),
        (own) => updateInvoice(env, sent, order, own),
        (own) => leaveOne(env, { id, sent, waiterPin }, own),
      ];
      await Promise.all(tasks.map((task) => runLoggingFailure(task, signal)));
    }
    // Without an answer staff may have changed what they sent: that will be a change of this order.
    const left = isAnswered ? { drafts: [], old: undefined } : { old: order };
    await note.write({ ...sent, ...left, stage: "Done" });
  }
  startInBackground((signal) => env.owedWork.placements.inTurn(id, inTurn, signal));
}

/** Looks after an order without an answer for as long as the session lasts: once the live data show it, it is followed. */
export async function followOnceShown(env: PlacementEnv, sent: SentWork, signal: AbortSignal): Promise<PlacedOrder> {
  const found = await orderOnceShown(env, sent.work, signal);
  follow(env, sent, { order: found.order, isAnswered: false });
  return found;
}

/** For the start of the program: goes on where it was closed while orders were on their way. */
export function followOwedPlacements(env: PlacementEnv): void {
  const { owedWork, userStorage } = env;
  const start = scopedTasks();
  resumeTwins(env);
  owedWork.placements.forEachLeft((owed) => {
    if (owed.work.stage === "Done") return;
    start(async (signal) => {
      const { draft } = await followOnceShown(env, owed, signal);
      if (isSameDraft(readStoredDraft(userStorage), draft)) removeStorageItem(userItems.draftOrder, userStorage);
    });
  });
}

// The call

interface ChangeSince {
  readonly reason: PlainKey;
  /** The till doesn't open the order any more. */
  readonly isLocked: boolean;
}
type PlacementFailure =
  | { readonly tag: "NotSent" | "OrderRefused" | "PinRefused" }
  /** Somebody else has changed the order meanwhile, so nothing was sent. */
  | ({ readonly tag: "OrderChanged"; readonly order: OrderInfo } & ChangeSince)
  /** Nobody knows whether it has arrived. It has once the live data show it. */
  | { readonly tag: "Unanswered"; readonly arrival: Promise<PlacedOrder> };
type Placed = Result<OrderInfo, PlacementFailure>;
const failed = (error: PlacementFailure): Placed => ({ ok: false, error });

export interface Placement {
  /** Names it among the owed work. */
  readonly id: string;
  /** What staff have found, if nothing has been sent before. */
  readonly known: Pick<SentOrder, "drafts" | "lastKnownId" | "old">;
  readonly request: WantedOrder;
  /** Whether staff have left before the answer: they may be back at the same cart, and have changed it. */
  readonly isLeft?: () => boolean;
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
  return value.tag === "CheckoutSuccess" ? { ok: true, value: value.result } : failed({ tag: "OrderRefused" });
}

const longestSilence = 5000;
/** The answer may stay away for minutes, while the live data show the order already. */
async function send(
  env: PlacementEnv,
  request: PlacePhoneOrderRequest,
  { id, work }: SentWork,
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
  return outcome ?? failed({ tag: "Unanswered", arrival: followOnceShown(env, { id, work }, signal) });
}

// Look, act

/**
 * What staff must know before they go on: a colleague has changed or split the order meanwhile, or how it is paid, which would
 * be undone; or has issued an invoice, which must change, too; or has finished it, so that nobody would collect any more money.
 */
async function changeSince(
  env: PlacementEnv,
  old: OrderInfo,
  drafts: readonly OrderDraft[],
  signal: AbortSignal,
): Promise<ChangeSince | "Unknown" | undefined> {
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
  const { invoiceInfo, paymentMethod, vatId } = now;
  const isSame = paymentMethod === old.paymentMethod && vatId === old.vatId && (!!old.invoiceInfo || !invoiceInfo);
  return isSame && isOneOf(drafts, kept.value ?? null) ? undefined : because("views.newOrder.orderChanged");
}

/** Milliseconds before each look: another one's change may have been under way for long. */
const looks = [2000, 6000, 22_000];
/** Only the backend could keep two apart who accept at the same moment: whose change has gone must know, and the kitchen. */
async function tellIfUndone(env: PlacementEnv, placed: OrderInfo, sent: SentOrder, signal: AbortSignal): Promise<void> {
  const { backend, openMessageBox, timer } = env;
  const { id: orderId, restaurantId } = placed;
  const { drafts, old } = sent;
  const [own = null] = drafts;
  const found = drafts.at(-1) ?? null;
  for (const pause of looks) {
    await delay(timer, pause, signal);
    const { isUndone } = await import("./editedOrder.ts");
    const kept = await backend.getOrderDraft({ orderId, restaurantId }, signal);
    if (!kept.ok || !isUndone(found, own, kept.value ?? null)) continue;
    openMessageBox(orderMessage(placed, "views.newOrder.changeUndone"));
    // Whoever has sent another change prints it, unless that was an attempt of this very one.
    const isOwnAttempt = isOneOf(drafts.slice(1, -1), kept.value ?? null);
    const stored = isOwnAttempt ? await storedOrder(env, { orderId, restaurantId }, signal) : undefined;
    const left = stored?.ok ? stored.value : old;
    if (left) await printTicket(env, { ...sent, old: placed }, left, signal);
    return;
  }
}

const patience = 10_000;
/** So long the same draft in another window is the same order. */
const aMoment = 60_000;
/** What has come of what was sent before. A new order that may still be under way is waited for. */
async function arrivedOrder(
  env: PlacementEnv,
  { id, work }: SentWork,
  draft: OrderDraft,
  signal: AbortSignal,
): Promise<PlacedOrder | undefined> {
  const { drafts, old, stage } = work;
  const { since } = env.owedWork.placements.all().find((one) => one.id === id)!;
  const age = Math.abs(env.now() - since);
  const isAnswered = drafts.length === 0;
  if (isAnswered && age > aMoment) return undefined;
  const sent = isAnswered || old ? { ...work, drafts: [draft] } : work;
  await env.orderStore.syncNow(signal);
  const [found] = await shownOrders(env, sent, signal);
  if (found || old || stage !== "Sent") return found;
  return withTimeout(env.timer, patience - age, (inTime) => orderOnceShown(env, sent, inTime), signal);
}

/** Gives nothing for an order that is there, but lacks what staff have changed since: the kitchen gets it before that. */
async function placeInTurn(
  env: PlacementEnv,
  { id, known, request }: Placement,
  note: Note<SentOrder>,
  signal: AbortSignal,
): Promise<Placed | undefined> {
  const { draft = null, restaurantId } = request.checkoutRequest;
  const work = note.read();
  const found = work && (await arrivedOrder(env, { id, work }, draft, signal));
  if (found && isSameDraft(found.draft, draft)) return { ok: true, value: found.order };
  if (found && work.stage !== "Done") {
    follow(env, { id, work }, { order: found.order, isAnswered: false });
    return undefined;
  }
  // Another window's change of the same order is there, and not this one's own attempt.
  const isAnothers = work?.stage === "Sent" && work.placedId !== undefined;
  const { drafts, lastKnownId, old } = work?.drafts.length && !isAnothers ? work : known;
  const cart = changesOf(draft).at(-1);
  /** Staff may have opened the order twice: what was sent from another cart of theirs isn't in this one. */
  const isSeen = (one: OrderDraft): boolean => !cart || one === drafts.at(-1) || changesOf(one).includes(cart);
  const change = old && (await changeSince(env, old, drafts.filter(isSeen), signal));
  if (change === "Unknown") return failed({ tag: "NotSent" }); // it might undo a colleague's
  if (change) return failed({ tag: "OrderChanged", order: old, ...change });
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
  const checkoutRequest = { ...request.checkoutRequest, draft: wanted };
  const answer = await send(env, { ...request, checkoutRequest, existingOrderId: old?.id }, { id, work: sent }, signal);
  if (answer.ok) await note.write({ ...sent, placedId: answer.value.id });
  else await note.write(answer.error.tag === "Unanswered" ? { ...sent, stage: "Lost" } : work);
  return answer;
}

/** Places the order or changes it: once, whatever has become of an attempt before, and never over a colleague's change. */
export async function placeOnce(env: PlacementEnv, placement: Placement, signal: AbortSignal): Promise<Placed> {
  const { placements } = env.owedWork;
  const { id, request } = placement;
  const answer = await placements.inTurn(id, (note, inTurn) => placeInTurn(env, placement, note, inTurn), signal);
  if (!answer) return placeOnce(env, placement, signal);
  if (!answer.ok) return answer;
  const { value: placed } = answer;
  const work = placements.find(id);
  if (!work) return answer; // a later change holds it
  const isAnswered = !placement.isLeft?.();
  follow(env, { id, work }, { order: placed, isAnswered, waiterPin: request.checkoutRequest.waiterPin });
  if (work.old) startInBackground((later) => tellIfUndone(env, placed, work, later));
  const isHeld = ({ drafts, old, stage }: SentOrder): boolean =>
    old?.id === placed.id &&
    (stage !== "Sent" || isSameDraft(drafts[0] ?? null, request.checkoutRequest.draft ?? null));
  for (const other of placements.all()) {
    if (other.id === id || !isHeld(other.work)) continue; // one that is still on its way will undo this change
    startInBackground((later) => placements.settle(other.id, () => {}, later)); // this change holds that one
  }
  return answer;
}
