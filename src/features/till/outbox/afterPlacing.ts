import { runLoggingFailure, startInBackground } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { delay, withTimeout } from "../../../core/timer.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { orderItemsDiffUngrouped } from "../../../model/orders/itemsDiff.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { soldTotal } from "../../../model/orders/orderQuestions.ts";
import { storedOrder } from "../../../stores/orderById.ts";
import type { Parts } from "../../../stores/owedWork.ts";
import { orderPrintRequest } from "../../printing/orderPrintRequest.ts";
import type { Session } from "../../session.ts";
import { withNamesOf } from "../order/dishesOffMenu.ts";
import type { Turn } from "./knownOrders.ts";
import { changesOf, holds, orderOnceShown } from "./sentDrafts.ts";
import { leaveOne, orderMessage } from "./twins.ts";
import type { Placed } from "./twins.ts";

// What follows from an order that the till has placed or changed: its ticket, its invoice, and that it is there once.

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
export type PlacingEnv = Pick<Session, OfSession>;

/** What the kitchen gets: all of a new order, of a changed one what has changed. */
async function printTicket(
  env: PlacingEnv,
  old: OrderInfo | undefined,
  order: OrderInfo,
  signal: AbortSignal,
  parts?: Parts,
): Promise<void> {
  const { menuStore, print, staffInfo } = env;
  if (!print.autoPrint.read()) return;
  const before = old && print.hasPrinterManagementFeature ? withNamesOf(order, old) : undefined;
  if (before) {
    // What an integration has confirmed is printed in the background, with its changes.
    if (order.confirmation?.source.tag === "APIIntegration") return;
    const { addedItems, removedItems } = orderItemsDiffUngrouped({ previous: before, current: order });
    if (addedItems.length === 0 && removedItems.length === 0) return;
  }
  // The program may have started anew in an outage: without the menu other printers would get it.
  await untilJust(
    menuStore.menusFull.map((menus) => menus.get(order.restaurantId)),
    signal,
  );
  const request = { ...(await orderPrintRequest({ menuStore, staffInfo }, order, signal)), parts };
  if (before) await print.printOrderChange({ ...request, new: order, old: before }, signal);
  else await print.printOrder(request, order, signal);
}

async function updateInvoice(env: PlacingEnv, old: OrderInfo | undefined, order: OrderInfo, signal: AbortSignal) {
  if (!old || !order.invoiceInfo) return; // it may have been issued while the change was under way
  const { tryUpdateInvoice } = await import("../../invoices/editedInvoice.ts"); // more script than a start should wait for
  await tryUpdateInvoice(env, order, signal);
}

/** A colleague may have printed the receipt while the change was under way. */
function tellOfReceipt({ openMessageBox }: PlacingEnv, old: OrderInfo | undefined, order: OrderInfo): void {
  const { receiptInfo } = order;
  if (!old || !receiptInfo || receiptInfo.total === soldTotal(order)) return;
  openMessageBox(orderMessage(order, "receipt.error.alreadyPrinted"));
}

/** Milliseconds: another one's change may have been under way for long. */
const longestWatch = 120_000;
/** Only the backend could keep two apart who accept at the same moment: whose change has gone must know, and the kitchen. */
async function tellIfUndone(
  env: PlacingEnv,
  placed: OrderInfo,
  { attempts: [own = null, ...earlier], edited }: OutgoingOrder,
  signal: AbortSignal,
): Promise<void> {
  const { openMessageBox, orderStore, timer } = env;
  const ids = toOrderCompoundId(placed);
  const { isUndone } = await import("../order/editedOrder.ts");
  const live = orderStore.order?.(placed.id);
  for (let seen = placed.updatedAt; live;) {
    const next = live.map((now) => (now && now.updatedAt > seen ? now.updatedAt : undefined));
    const latest = await untilJust(next, signal);
    const answer = await env.backend.getOrderDraft(ids, signal);
    if (answer.ok) seen = latest;
    else await delay(timer, 5000, signal);
    const kept = answer.ok ? (answer.value ?? null) : own;
    if (!isUndone(edited?.draft ?? null, own, kept)) continue;
    openMessageBox(orderMessage(placed, "views.newOrder.changeUndone"));
    // Whoever has sent another change prints it, unless that was an attempt of this very one.
    const isOwnAttempt = earlier.some((one) => holds(kept, one));
    const stored = isOwnAttempt ? await storedOrder(env, ids, signal) : undefined;
    const left = stored?.ok ? stored.value : edited?.orderInfo;
    if (left) await printTicket(env, placed, left, signal);
    return;
  }
}

/** Milliseconds for which a call that was given up may still be on its way. */
const longestWay = 60_000;
/** Of a new order that has been sent several times, a call may arrive that nobody waits for any more. */
async function leaveOneLater(env: PlacingEnv, turn: Turn, order: Placed, signal: AbortSignal): Promise<void> {
  const later = { ...order.sent, lastKnownId: order.placed.id };
  const second = await withTimeout(env.timer, longestWay, (inTime) => orderOnceShown(env, later, inTime), signal);
  if (second) await leaveOne(env, turn, order, signal);
}

export async function followPlaced(
  env: PlacingEnv,
  turn: Turn,
  { placed, sent }: Placed,
  signal: AbortSignal,
): Promise<void> {
  const old = sent.edited?.orderInfo;
  tellOfReceipt(env, old, placed);
  if (old) {
    startInBackground((later) =>
      withTimeout(env.timer, longestWatch, (inTime) => tellIfUndone(env, placed, sent, inTime), later),
    );
  }
  // Of this very ticket: one record holds several, when staff change what they have just placed.
  const nameOf = (part: string): string => `${placed.id} ${changesOf(sent.attempts[0]).at(-1)} ${part}`;
  const own: Parts = {
    isOver: (part) => turn.parts.isOver(nameOf(part)),
    note: (part, isDone) => turn.parts.note(nameOf(part), isDone),
  };
  async function printOnce(running: AbortSignal): Promise<void> {
    if (own.isOver("ticket")) return; // after a restart other printers might count
    await printTicket(env, old, placed, running, own);
    await own.note("ticket", true);
  }
  const tasks: readonly Task<unknown>[] = [
    printOnce,
    (running) => updateInvoice(env, old, placed, running),
    (running) => leaveOne(env, turn, { placed, sent }, running),
  ];
  await Promise.all(tasks.map((task) => runLoggingFailure(task, signal)));
  if (old || sent.attempts.length < 2) return;
  startInBackground((later) => leaveOneLater(env, turn, { placed, sent }, later));
}
