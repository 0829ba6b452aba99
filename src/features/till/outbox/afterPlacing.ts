import { runLoggingFailure } from "../../../core/task.ts";
import { delay, withTimeout } from "../../../core/timer.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import { orderItemsDiffUngrouped } from "../../../model/orders/itemsDiff.ts";
import { toOrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isInvalidated, soldTotal } from "../../../model/orders/orderQuestions.ts";
import { liveOrder } from "../../../stores/orderById.ts";
import type { Parts } from "../../../stores/owedWork.ts";
import type { InvoiceEnv } from "../../invoices/editedInvoice.ts";
import { orderPrintRequest } from "../../printing/orderPrintRequest.ts";
import type { Session } from "../../session.ts";
import { withNamesOf } from "../drafts/dishesOffMenu.ts";
import { changesOf, holds } from "../drafts/sameDraft.ts";
import { loadOrderWithDraft } from "../orderWithDraft.ts";
import type { Turn } from "./knownOrders.ts";
import { leaveOne, longestWay, orderMessage } from "./twins.ts";
import type { Placed } from "./twins.ts";

// What follows from an order that the till has placed or changed: its ticket, its invoice, and that it is there once.

type OfSession = "deliveryStore" | "menuStore" | "now" | "orderStore" | "print" | "staffInfo" | "timer";
export interface PlacingEnv extends InvoiceEnv, Pick<Session, OfSession> {}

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

/** A colleague may have printed the receipt or issued the invoice while the change was under way. */
async function correctPapers(env: PlacingEnv, changed: OrderInfo, signal: AbortSignal): Promise<void> {
  const { invoiceInfo, receiptInfo } = changed;
  const isReceiptWrong = receiptInfo && receiptInfo.total !== soldTotal(changed);
  if (isReceiptWrong) env.openMessageBox(orderMessage(changed, "receipt.error.alreadyPrinted"));
  if (!invoiceInfo) return;
  const { tryUpdateInvoice } = await import("../../invoices/editedInvoice.ts"); // more script than a start should wait for
  await tryUpdateInvoice(env, changed, signal);
}

/** What follows at once. */
export async function followPlaced(
  env: PlacingEnv,
  turn: Turn,
  { placed, sent }: Placed,
  signal: AbortSignal,
): Promise<void> {
  if (isInvalidated(liveOrder(env, placed.id).read() ?? placed)) {
    // By a colleague, who has told the kitchen. Staff here count on it.
    return env.openMessageBox(orderMessage(placed, "views.incomingOrderDetails.alreadyCancelled"));
  }
  const old = sent.edited?.orderInfo;
  // Of this very ticket: one record holds several, when staff change what they have just placed.
  const nameOf = (part: string): string => `${placed.id} ${changesOf(sent.attempts[0]).at(-1)} ${part}`;
  const own: Parts = {
    isOver: (part) => turn.parts.isOver(nameOf(part)),
    note: (part, isDone) => turn.parts.note(nameOf(part), isDone),
  };
  await Promise.all([
    runLoggingFailure((running) => printTicket(env, old, placed, running, own), signal),
    old && runLoggingFailure((running) => correctPapers(env, placed, running), signal),
  ]);
}

/**
 * Waits until a change is gone: only the backend could keep two apart who accept at the same moment. Gives the order that the
 * kitchen is to have now.
 */
async function onceUndone(env: PlacingEnv, { placed, sent }: Placed, signal: AbortSignal): Promise<OrderInfo> {
  const { edited } = sent;
  const [own, ...earlier] = sent.attempts;
  const ids = toOrderCompoundId(placed);
  const { isUndone } = await import("../drafts/mergedDrafts.ts");
  for (let checked: OrderInfo | undefined; ;) {
    // Another change may have the same time.
    const isNews = (now: OrderInfo): boolean => now !== checked && now.updatedAt >= placed.updatedAt;
    const news = liveOrder(env, placed.id).map((now) => (now && isNews(now) ? now : undefined));
    const latest = await untilJust(news, signal);
    const kept = await loadOrderWithDraft(env, ids, signal);
    if (!kept.ok) {
      await delay(env.timer, 5000, signal);
      continue;
    }
    checked = latest;
    const { draft, orderInfo } = kept.value;
    if (holds(draft, own)) continue;
    if (earlier.some((one) => holds(draft, one))) return orderInfo; // an earlier attempt has arrived over the last one
    // Whoever has sent another change prints it.
    if (edited && isUndone(edited.draft, own, draft)) return edited.orderInfo;
  }
}
/** Whose change has gone must know, and the kitchen. */
async function tellIfUndone(env: PlacingEnv, order: Placed, signal: AbortSignal): Promise<void> {
  const { placed } = order;
  const left = await withTimeout(env.timer, longestWay, (inTime) => onceUndone(env, order, inTime), signal);
  if (!left) return;
  env.openMessageBox(orderMessage(placed, "views.newOrder.changeUndone"));
  await printTicket(env, placed, left, signal);
}

/** What may still come of calls that are under way for long: a new order once more, or a change that undoes this one. */
export async function watchLateCalls(env: PlacingEnv, turn: Turn, signal: AbortSignal): Promise<void> {
  const sent = turn.read();
  if (sent?.state.tag !== "Done") return;
  const order = { placed: sent.state.order, sent };
  await (sent.edited ? tellIfUndone(env, order, signal) : leaveOne(env, turn, order, signal));
}
