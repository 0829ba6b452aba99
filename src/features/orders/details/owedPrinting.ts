import { startInBackground } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { dynChanges, onceJustDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { OrderId } from "../../../model/ids.ts";
import type { OwedCancellation } from "../../../model/owedKinds.ts";
import type { Confirmation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isAccepted, isArchived, isAwaitingConfirmation, isInvalidated } from "../../../model/orders/orderQuestions.ts";
import { liveOrder } from "../../../stores/orderById.ts";
import type { Note, Parts } from "../../../stores/owedWork.ts";
import { dueOnLaterDay, shouldPrintOrderNow } from "../../printing/shouldPrintOrderNow.ts";
import type { Session } from "../../session.ts";
import { isOwnDecision } from "./confirmationRules.ts";
import { orderChangePrintout, orderTicket } from "./orderPrinting.ts";

// What an answer or a cancellation brings on paper: once, also when the program is closed in between

type OfSession = "menuStore" | "now" | "orderStore" | "owedWork" | "print" | "staffInfo";
type OwedPrintingEnv = Pick<Session, OfSession>;

/** Whether the order's answer is one of those that were sent from here. */
export function isDecidedHere(
  { staffInfo }: OwedPrintingEnv,
  order: OrderInfo,
  sent: readonly Confirmation[] = [],
): boolean {
  const { confirmation } = order;
  return confirmation !== undefined && sent.some((one) => isOwnDecision(staffInfo, order, one, confirmation));
}
/** The order once the live data show it with the answer that was sent from here. */
export const decidedHere = (env: OwedPrintingEnv, id: OrderId): Dynamic<OrderInfo | undefined> =>
  liveOrder(env, id).map((order) =>
    order && isDecidedHere(env, order, env.owedWork.tickets.find(`${id}`)) ? order : undefined,
  );

/**
 * The ticket of an order that was answered here, unless none is due, or no more; one for a later day stays owed. It isn't waited
 * for. Whether the answer is ours is asked in the ticket's turn: another window may have sent it only just now.
 */
export function printOwedTicket(
  env: OwedPrintingEnv,
  order: OrderInfo,
  isOurs: typeof isDecidedHere = () => true,
): void {
  const { now, owedWork, print, staffInfo } = env;
  const id = `${order.id}`;
  const isOver = isInvalidated(order) || isArchived(order) || !isAccepted(order);
  if (!isOver && !shouldPrintOrderNow(now(), staffInfo, order)) return;
  const isDue = !isOver && print.autoPrint.read();
  const ticket = orderTicket(env, order);
  const printout = (sent: readonly Confirmation[], signal: AbortSignal, parts: Parts): unknown =>
    isDue && isOurs(env, order, sent) ? ticket(signal, parts) : undefined;
  startInBackground((signal) => owedWork.tickets.settle(id, printout, signal));
}

/** The order's ticket once more. Where it comes out before its day, it doesn't again on that day. */
export function ticketOnceMore(env: OwedPrintingEnv, order: OrderInfo): Task<void> {
  const ticket = orderTicket(env, order);
  if (!dueOnLaterDay(env.staffInfo, order)) return ticket;
  const printout = ({ parts }: Pick<Note<unknown>, "parts">, signal: AbortSignal): Promise<void> =>
    ticket(signal, { ...parts, isOver: () => false });
  return (signal) => env.owedWork.tickets.inTurn(`${order.id}`, printout, signal);
}

function isCancelledHere(
  { staffInfo }: OwedPrintingEnv,
  { invalidation }: OrderInfo,
  owed: OwedCancellation | undefined,
): boolean {
  const by = invalidation?.originator;
  if (!owed || by?.tag !== "RestaurantStaff" || invalidation?.message !== owed.reason) return false;
  // Two may cancel at once, for the same reason. On a shared account the person is whoever has entered a PIN.
  return staffInfo.isSharedAccount || by.contents === staffInfo.staffId;
}
/** The order once the live data show it cancelled from here. */
export const cancelledHere = (env: OwedPrintingEnv, id: OrderId): Dynamic<OrderInfo | undefined> =>
  liveOrder(env, id).map((order) =>
    order && isCancelledHere(env, order, env.owedWork.cancellations.find(`${id}`)) ? order : undefined,
  );

export function printOwedCancellation(
  env: OwedPrintingEnv,
  order: OrderInfo,
  isOurs: typeof isCancelledHere = () => true,
): void {
  const printout = (owed: OwedCancellation, signal: AbortSignal, parts: Parts): unknown =>
    isOurs(env, order, owed) ? orderChangePrintout(env, { old: owed.old, new: order })(signal, parts) : undefined;
  startInBackground((signal) => env.owedWork.cancellations.settle(`${order.id}`, printout, signal));
}

/** Goes on where an earlier run of the program was closed between a call and its paper, and with a new day's tickets. */
export function printOwed(env: OwedPrintingEnv & Pick<Session, "currentTime">): void {
  const { cancellations, tickets } = env.owedWork;
  const whenOver = (id: string, isOver: (order: OrderInfo) => boolean, go: (order: OrderInfo) => void): void => {
    const order = liveOrder(env, OrderId(Number(id)));
    onceJustDyn(
      go,
      order.map((now) => (now && isOver(now) ? now : undefined)),
    );
  };
  tickets.forEachLeft(({ id }) =>
    whenOver(
      id,
      (order) => !isAwaitingConfirmation(order),
      (order) => printOwedTicket(env, order, isDecidedHere),
    ),
  );
  cancellations.forEachLeft(({ id }) =>
    whenOver(id, isInvalidated, (order) => printOwedCancellation(env, order, isCancelledHere)),
  );
  subscribeEvent(() => {
    for (const { id } of tickets.all()) {
      const order = liveOrder(env, OrderId(Number(id))).read();
      if (order && !isAwaitingConfirmation(order)) printOwedTicket(env, order, isDecidedHere);
    }
  }, dynChanges(env.currentTime));
}
