import { startInBackground } from "../../../core/task.ts";
import { onceJustDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { OrderId } from "../../../model/ids.ts";
import type { OwedCancellation } from "../../../model/owedKinds.ts";
import type { Confirmation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isArchived, isAwaitingConfirmation, isInvalidated } from "../../../model/orders/orderQuestions.ts";
import { liveOrder } from "../../../stores/orderById.ts";
import type { Parts } from "../../../stores/owedWork.ts";
import { shouldPrintOrderNow } from "../../printing/shouldPrintOrderNow.ts";
import type { Session } from "../../session.ts";
import { isOwnDecision } from "./decision.ts";
import { orderChangePrintout, orderTicket } from "./orderPrinting.ts";

// What an answer or a cancellation brings on paper: once, also when the program is closed in between

type OfSession = "menuStore" | "now" | "orderStore" | "owedWork" | "print" | "staffInfo";
type OwedPrintingEnv = Pick<Session, OfSession>;

function isDecidedHere({ owedWork, staffInfo }: OwedPrintingEnv, order: OrderInfo): boolean {
  const { id, confirmation } = order;
  if (!confirmation) return false;
  const isSame = (sent: Confirmation): boolean => isOwnDecision(staffInfo, order, sent, confirmation);
  return owedWork.tickets.find(`${id}`)?.some(isSame) ?? false;
}
/** The order once the live data show it with the answer that was sent from here. */
export const decidedHere = (env: OwedPrintingEnv, id: OrderId): Dynamic<OrderInfo | undefined> =>
  liveOrder(env, id).map((order) => (order && isDecidedHere(env, order) ? order : undefined));

/** The ticket of an order that was answered here, unless none is due, or no more. It isn't waited for. */
export function printOwedTicket(env: OwedPrintingEnv, order: OrderInfo): void {
  const { now, owedWork, print, staffInfo } = env;
  const id = `${order.id}`;
  const isOver = isInvalidated(order) || isArchived(order);
  const isDue = !isOver && print.autoPrint.read() && shouldPrintOrderNow(now(), staffInfo, order);
  const ticket = orderTicket(env, order);
  startInBackground((signal) =>
    owedWork.tickets.settle(id, (_, running, parts) => (isDue ? ticket(running, parts) : undefined), signal),
  );
}

function isCancelledHere({ owedWork, staffInfo }: OwedPrintingEnv, { id, invalidation }: OrderInfo): boolean {
  const owed = owedWork.cancellations.find(`${id}`);
  const by = invalidation?.originator;
  if (!owed || by?.tag !== "RestaurantStaff" || invalidation?.message !== owed.reason) return false;
  // Two may cancel at once, for the same reason. On a shared account the person is whoever has entered a PIN.
  return staffInfo.isSharedAccount || by.contents === staffInfo.staffId;
}
/** The order once the live data show it cancelled from here. */
export const cancelledHere = (env: OwedPrintingEnv, id: OrderId): Dynamic<OrderInfo | undefined> =>
  liveOrder(env, id).map((order) => (order && isCancelledHere(env, order) ? order : undefined));

export function printOwedCancellation(env: OwedPrintingEnv, order: OrderInfo): void {
  const printout = ({ old }: OwedCancellation, signal: AbortSignal, parts: Parts): unknown =>
    orderChangePrintout(env, { old, new: order })(signal, parts);
  startInBackground((signal) => env.owedWork.cancellations.settle(`${order.id}`, printout, signal));
}

/** Goes on where an earlier run of the program was closed between a call and its paper. */
export function printOwed(env: OwedPrintingEnv): void {
  const { cancellations, tickets } = env.owedWork;
  const strikeOut = (work: typeof cancellations | typeof tickets, id: string): void =>
    startInBackground((signal) => work.settle(id, () => {}, signal));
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
      (order) => (isDecidedHere(env, order) ? printOwedTicket(env, order) : strikeOut(tickets, id)),
    ),
  );
  cancellations.forEachLeft(({ id }) =>
    whenOver(id, isInvalidated, (order) =>
      isCancelledHere(env, order) ? printOwedCancellation(env, order) : strikeOut(cancellations, id),
    ),
  );
}
