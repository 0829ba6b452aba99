import type { Result } from "../../../core/result.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import type { Confirmation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isInvalidated } from "../../../model/orders/orderQuestions.ts";
import { recordOrderStages } from "../../../stores/orderStages.ts";
import { confirmationDialogs, confirmationErrorText } from "./confirmationDialogs.ts";
import type { OrderPage } from "./currentOrder.ts";
import { confirmationFailure, confirmationOf, isOwnDecision, setOrderConfirmation } from "./decision.ts";
import type { ConfirmationChoice, ConfirmationError } from "./decision.ts";
import { decidedHere, printOwedTicket } from "./owedPrinting.ts";

/** Not before the order's last change: a terminal whose clock is slow would promise a time that has passed. */
const momentOf = ({ now, order }: OrderPage): UTCTime => Math.max(now(), order.read().updatedAt) as UTCTime;

/** Tells the backend the restaurant's answer; gives the order with it. */
export async function confirmIncomingOrder(
  page: OrderPage,
  choice: ConfirmationChoice,
  signal: AbortSignal,
): Promise<Result<OrderInfo, ConfirmationError>> {
  const { backend, order, orderStore, owedPrintouts, reload, staffInfo, trackEvent } = page;
  const { id: orderId, restaurantId } = order.read();
  const owedId = `${orderId}`;
  const sent = confirmationOf(choice, { confirmedAt: momentOf(page), staffInfo });
  const allSent: readonly Confirmation[] = [...(owedPrintouts.tickets.find(owedId) ?? []), sent];
  owedPrintouts.tickets.note(owedId, allSent);

  const request = { restaurantId, orderId, confirmationStatus: sent.status, message: sent.message };
  const error = confirmationFailure(await backend.confirmOrder(request, signal));
  const isDone =
    !error ||
    (error.tag === "AlreadyHandled" &&
      allSent.some((one) => isOwnDecision(staffInfo, order.read(), one, error.confirmation)));
  if (isDone || error.tag === "AlreadyHandled") {
    order.modify((before) => setOrderConfirmation(error?.tag === "AlreadyHandled" ? error.confirmation : sent, before));
  }
  if (isDone) orderStore.addOrder(order.read());
  else if (error.tag !== "ConfirmRequestFailed") owedPrintouts.tickets.forget(owedId);
  reload();
  trackEvent("vek:order_confirmation", [
    ["orderId", orderId],
    ["success", isDone],
  ]);
  return isDone ? { ok: true, value: order.read() } : { ok: false, error };
}

export interface ConfirmationActions extends Pick<Call, "isRunning"> {
  /** Asks for the time, then accepts. */
  readonly accept: () => void;
  /** Asks for the reason, then rejects. */
  readonly reject: () => void;
}
export function orderConfirmation(page: OrderPage): ConfirmationActions {
  const { logAnalytics, order, orderConfirmed, orderStore, showMessage } = page;
  const showError = (error: ConfirmationError): void => dialog.write({ tag: "ConfirmationErrorDialog", error });
  const confirm = newCall((choice: ConfirmationChoice, signal) => confirmIncomingOrder(page, choice, signal), {
    effect: () => decidedHere(page, order.read().id),
    follow(confirmed) {
      recordOrderStages(orderStore.orderStageHistory, [confirmed.id], "Confirmed");
      printOwedTicket(page, confirmed);
    },
    done(confirmed) {
      dialog.write(undefined);
      orderConfirmed(confirmed);
    },
    failed: showError,
    tell(error) {
      const { id, shortId = String(id) } = order.read();
      showMessage(`${shortId}: ${confirmationErrorText(error)}`);
    },
  });
  const dialog = confirmationDialogs(page, {
    choose: (choice) => (isInvalidated(order.read()) ? showError({ tag: "AlreadyCancelled" }) : confirm.run(choice)),
    isRunning: confirm.isRunning,
  });
  return {
    accept() {
      logAnalytics("incomingorderdetails_acceptdialog");
      const isForLater = order.read().requestedFulfillmentTime !== undefined;
      dialog.write({ tag: isForLater ? "AcceptWithTimeDialog" : "FulfillmentTimeDialog" });
    },
    reject: () => dialog.write({ tag: "RejectDialog" }),
    isRunning: confirm.isRunning,
  };
}
