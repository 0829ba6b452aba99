import type { Result } from "../../../core/result.ts";
import { addMilliseconds } from "../../../core/utcTime.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { newRootEvent, subscribeEvent } from "../../../fennic/event.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { Confirmation, ConfirmationStatus } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { ConfirmOrderResponse } from "../../../model/orders/orderRequests.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import { recordOrderStages } from "../../../stores/orderStages.ts";
import { shouldPrintOrderNow } from "../../printing/shouldPrintOrderNow.ts";
import { confirmationDialogs } from "./confirmationDialogs.ts";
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

/** What follows from an answer that the backend has taken. Nothing here is waited for: the order is decided. */
function afterConfirmation(page: OrderPage, confirmation: Confirmation): void {
  const { clock, order, orderStore, print, staffInfo } = page;
  const confirmed = setOrderConfirmation(confirmation, order.read());
  order.write(confirmed);
  orderStore.addOrder(confirmed);
  if (print.autoPrint.read() && shouldPrintOrderNow(clock.read(), staffInfo, confirmed)) {
    printOrderTicket(page, confirmed);
  }
  recordOrderStages(orderStore.orderStageHistory, [confirmed.id], "Confirmed");
}

/** Tells the backend the restaurant's answer, also when the page is left meanwhile. */
export async function confirmIncomingOrder(
  page: OrderPage,
  choice: ConfirmationChoice,
  signal: AbortSignal,
): Promise<Answer> {
  const { backend, now, order, reload, staffInfo, trackEvent } = page;
  const { id: orderId, restaurantId } = order.read();
  const confirmation = confirmationOf(choice, { confirmedAt: now(), staffInfo });
  const { message, status: confirmationStatus } = confirmation;
  const answer = await backend.confirmOrder({ restaurantId, orderId, confirmationStatus, message }, signal);
  const success = confirmationFailure(answer) === undefined;
  if (success) afterConfirmation(page, confirmation);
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
  const { logAnalytics, order, orderConfirmed } = page;
  const choices = newRootEvent<ConfirmationChoice>();
  const { result, loading } = requestWithLoading(
    choices.event.map((choice) => (signal: AbortSignal) => confirmIncomingOrder(page, choice, signal)),
  );
  const dialog = confirmationDialogs(page, { choose: choices.fire, loading });
  subscribeEvent((answer) => {
    const error = confirmationFailure(answer);
    if (!error) {
      dialog.write(undefined);
      return orderConfirmed(order.read());
    }
    if (error.tag === "AlreadyHandled") order.modify((before) => setOrderConfirmation(error.confirmation, before));
    dialog.write({ tag: "ConfirmationErrorDialog", error });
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
