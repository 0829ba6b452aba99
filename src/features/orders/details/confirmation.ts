import { onCleanup } from "../../../core/environment.ts";
import type { Result } from "../../../core/result.ts";
import { equal } from "../../../core/schema.ts";
import { addMilliseconds } from "../../../core/utcTime.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { dynChanges } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRootEvent, subscribeEvent, subscribeEventUnscoped } from "../../../fennic/event.ts";
import { ConfirmationStatus } from "../../../model/orders/confirmation.ts";
import type { Confirmation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isAwaitingConfirmation, isInvalidated } from "../../../model/orders/orderQuestions.ts";
import type { ConfirmOrderResponse } from "../../../model/orders/orderRequests.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import { recordOrderStages } from "../../../stores/orderStages.ts";
import { shouldPrintOrderNow } from "../../printing/shouldPrintOrderNow.ts";
import { confirmationDialogs, confirmationErrorText } from "./confirmationDialogs.ts";
import type { OrderPage } from "./currentOrder.ts";
import { printOrderTicket } from "./orderPrinting.ts";
import { requestWithLoading } from "./requestWithLoading.ts";

/** The restaurant's answer to an order. */
export type ConfirmationChoice =
  | { readonly tag: "AcceptIn"; /** In minutes from now. */ readonly duration: number }
  | { readonly tag: "AcceptAt"; readonly deliveryTime: UTCTime }
  | { readonly tag: "RejectWith"; readonly reason: string };

export type ConfirmationError =
  | { readonly tag: "ConfirmRequestFailed"; readonly reason: string }
  /** Somebody else was faster. */
  | { readonly tag: "AlreadyHandled"; readonly confirmation: Confirmation }
  /** The customer or an integration was: there is nothing left to answer. */
  | { readonly tag: "AlreadyCancelled" }
  | { readonly tag: "ConfirmStatusFalse" };

interface Moment {
  readonly confirmedAt: UTCTime;
  readonly staffInfo: StaffInfo;
}
const confirmationBy = (
  { confirmedAt, staffInfo: { staffId, username } }: Moment,
  status: ConfirmationStatus,
  message: string | undefined,
): Confirmation => ({
  confirmedAt,
  message,
  source: { tag: "VEK", vekConfirmationType: "Other", staffId, staffName: username, terminalId: undefined },
  status,
});
export const acceptedConfirmation = (moment: Moment, deliveryTime: UTCTime): Confirmation =>
  confirmationBy(moment, { tag: "Accepted", deliveryTime }, undefined);
export const rejectedConfirmation = (moment: Moment, reason: string): Confirmation =>
  confirmationBy(moment, { tag: "Rejected" }, reason);

function confirmationOf(choice: ConfirmationChoice, moment: Moment): Confirmation {
  switch (choice.tag) {
    case "AcceptIn":
      return acceptedConfirmation(moment, addMilliseconds(moment.confirmedAt, choice.duration * 60_000));
    case "AcceptAt":
      return acceptedConfirmation(moment, choice.deliveryTime);
    case "RejectWith":
      return rejectedConfirmation(moment, choice.reason);
  }
}

export const setOrderConfirmation = (confirmation: Confirmation, order: OrderInfo): OrderInfo => ({
  ...order,
  confirmation,
  canBeInvalidated: confirmation.status.tag === "Accepted",
  canBeInvalidatedFromVentarro: false,
});

type Answer = Result<ConfirmOrderResponse, string>;

/** Why the order isn't confirmed as it was asked for; nothing when it is. */
export function confirmationFailure(answer: Answer): ConfirmationError | undefined {
  if (!answer.ok) return { tag: "ConfirmRequestFailed", reason: answer.error };
  const { result } = answer.value;
  if (result.tag === "AlreadyConfirmed") return { tag: "AlreadyHandled", confirmation: result.confirmation };
  return result.status ? undefined : { tag: "ConfirmStatusFalse" };
}

/** What follows from a decision made here. The ticket isn't waited for. */
function noteConfirmed(page: OrderPage, confirmed: OrderInfo): void {
  const { clock, orderStore, print, staffInfo } = page;
  recordOrderStages(orderStore.orderStageHistory, [confirmed.id], "Confirmed");
  if (print.autoPrint.read() && shouldPrintOrderNow(clock.read(), staffInfo, confirmed)) {
    printOrderTicket(page, confirmed);
  }
}

/** How far the clocks of a terminal and the backend may differ, in milliseconds. */
const clockDifference = 5000;
/**
 * Whether the order's decision is the one that was sent from here. The same person may have taken the same one at another
 * terminal, but before.
 */
const isOwn = ({ staffInfo }: OrderPage, sent: Confirmation, { confirmedAt, source, status }: Confirmation): boolean =>
  source.tag === "VEK" &&
  source.staffId === staffInfo.staffId &&
  confirmedAt >= sent.confirmedAt - clockDifference &&
  equal(ConfirmationStatus, sent.status, status);

/** A browser repeats a call whose connection breaks; the second one then finds the order decided by the first. */
function withoutRepetition(page: OrderPage, sent: Confirmation, answer: Answer): Answer {
  const error = confirmationFailure(answer);
  if (error?.tag !== "AlreadyHandled" || !isOwn(page, sent, error.confirmation)) return answer;
  return { ok: true, value: { success: true, result: { tag: "Confirmed", status: true } } };
}

/** The backend may have taken a call that got no answer. The live data tell, and the kitchen still needs its ticket. */
function followUnanswered(page: OrderPage, sent: Confirmation): void {
  const { order, orderStore } = page;
  const live = orderStore.order?.(order.read().id);
  if (!live) return;
  let stop = (): void => {};
  function look(now: OrderInfo | undefined): void {
    if (!now || isAwaitingConfirmation(now)) return;
    stop();
    const isNoted = orderStore.orderStageHistory.read().get(now.id)?.has("Confirmed"); // by a further try
    if (!isNoted && now.confirmation && isOwn(page, sent, now.confirmation)) noteConfirmed(page, now);
  }
  stop = subscribeEventUnscoped(look, dynChanges(live));
  look(live.read());
}

/** Tells the backend the restaurant's answer, also when the page is left meanwhile. */
export async function confirmIncomingOrder(
  page: OrderPage,
  choice: ConfirmationChoice,
  signal: AbortSignal,
): Promise<Answer> {
  const { backend, now, order, orderStore, reload, staffInfo, trackEvent } = page;
  const { id: orderId, restaurantId } = order.read();
  const confirmation = confirmationOf(choice, { confirmedAt: now(), staffInfo });
  const { message, status: confirmationStatus } = confirmation;
  const request = { restaurantId, orderId, confirmationStatus, message };
  const answer = withoutRepetition(page, confirmation, await backend.confirmOrder(request, signal));
  const success = confirmationFailure(answer) === undefined;
  if (success) {
    const confirmed = setOrderConfirmation(confirmation, order.read());
    order.write(confirmed);
    noteConfirmed(page, confirmed);
    orderStore.addOrder(confirmed);
  } else if (!answer.ok) followUnanswered(page, confirmation);
  reload();
  trackEvent("vek:order_confirmation", [
    ["orderId", orderId],
    ["success", success],
  ]);
  return answer;
}

export interface ConfirmationActions {
  /** Asks for the time, then accepts. */
  readonly accept: () => void;
  /** Asks for the reason, then rejects. */
  readonly reject: () => void;
  /** Whether an answer is on its way. */
  readonly loading: Dynamic<boolean>;
}
export function orderConfirmation(page: OrderPage): ConfirmationActions {
  const { logAnalytics, order, orderConfirmed, showMessage } = page;
  let isLeft = false;
  onCleanup(() => (isLeft = true));
  const choices = newRootEvent<ConfirmationChoice>();
  const confirm = async (choice: ConfirmationChoice, signal: AbortSignal): Promise<Answer> => {
    const answer = await confirmIncomingOrder(page, choice, signal);
    const error = confirmationFailure(answer);
    const { id, shortId = String(id) } = order.read();
    if (isLeft && error) showMessage(`${shortId}: ${confirmationErrorText(error)}`);
    return answer;
  };
  const { result, loading } = requestWithLoading(
    choices.event.map((choice) => (signal: AbortSignal) => confirm(choice, signal)),
  );
  const showError = (error: ConfirmationError): void => dialog.write({ tag: "ConfirmationErrorDialog", error });
  const choose = (choice: ConfirmationChoice): void =>
    isInvalidated(order.read()) ? showError({ tag: "AlreadyCancelled" }) : choices.fire(choice);
  const dialog = confirmationDialogs(page, { choose, loading });
  subscribeEvent((answer) => {
    const error = confirmationFailure(answer);
    if (!error) {
      dialog.write(undefined);
      return orderConfirmed(order.read());
    }
    if (error.tag === "AlreadyHandled") order.modify((before) => setOrderConfirmation(error.confirmation, before));
    showError(error);
  }, result);
  return {
    accept() {
      logAnalytics("incomingorderdetails_acceptdialog");
      const isForLater = order.read().requestedFulfillmentTime !== undefined;
      dialog.write({ tag: isForLater ? "AcceptWithTimeDialog" : "FulfillmentTimeDialog" });
    },
    reject: () => dialog.write({ tag: "RejectDialog" }),
    loading,
  };
}
