import type { Result } from "../../../core/result.ts";
import { scopedTasks } from "../../../core/task.ts";
import { withTimeout } from "../../../core/timer.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { beforeClosing } from "../../../device/windowLocks.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { localeCode } from "../../../i18n/locale.ts";
import { loadTexts } from "../../../i18n/texts.ts";
import type { Confirmation } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import {
  isAccepted,
  isAwaitingConfirmation,
  isConfirmed,
  isInvalidated,
} from "../../../model/orders/orderQuestions.ts";
import { recordOrderStages } from "../../../stores/orderStages.ts";
import type { Note } from "../../../stores/owedWork.ts";
import type { FooterAction } from "../../../ui/actionMenu.ts";
import { iconCheck } from "../../../ui/icons.ts";
import { dueOnLaterDay } from "../../printing/shouldPrintOrderNow.ts";
import { showOrderStatus } from "../orderAttributes.ts";
import { confirmationDialogs, confirmationErrorText } from "./confirmationDialogs.ts";
import { confirmationFailure, confirmationOf, saysTheSame, setOrderConfirmation } from "./confirmationRules.ts";
import type { ConfirmationChoice, ConfirmationError } from "./confirmationRules.ts";
import { tellElsewhere } from "./orderPageEnv.ts";
import type { OrderPage } from "./orderPageEnv.ts";
import { decidedHere, isDecidedHere, printOwedTicket } from "./owedPrinting.ts";

/** Not before the order's last change: a terminal whose clock is slow would promise a time that has passed. */
const momentOf = ({ now, order }: OrderPage): UTCTime => Math.max(now(), order.read().updatedAt) as UTCTime;

/** The lists go by the state, which the backend changes with the answer; until it comes, the order would be in none. */
const completed = (order: OrderInfo): OrderInfo =>
  isAccepted(order) && !isInvalidated(order) ? { ...order, state: "Completed" } : order;

/** Tells the backend the restaurant's answer; gives the order with it. */
async function confirmIncomingOrder(
  page: OrderPage,
  choice: ConfirmationChoice,
  signal: AbortSignal,
): Promise<Result<OrderInfo, ConfirmationError>> {
  const { backend, order, orderStore, owedWork, reload, staffInfo, trackEvent } = page;
  const { id: orderId, restaurantId } = order.read();
  const sent = confirmationOf(choice, { confirmedAt: momentOf(page), staffInfo });
  const noteSent = async (note: Note<readonly Confirmation[]>): Promise<readonly Confirmation[] | undefined> => {
    const earlier = note.read() ?? [];
    if (earlier.length === 0 && isConfirmed(order.read())) return undefined; // perhaps from another window: its ticket is out
    const all = [...earlier, sent];
    await note.write(all, dueOnLaterDay(staffInfo, setOrderConfirmation(sent, order.read())));
    return all;
  };
  const allSent = await owedWork.tickets.inTurn(`${orderId}`, noteSent, signal);
  if (!allSent) return { ok: false, error: { tag: "AlreadyHandled", confirmation: order.read().confirmation! } };

  const request = { restaurantId, orderId, confirmationStatus: sent.status, message: sent.message };
  const error = confirmationFailure(await backend.confirmOrder(request, signal));
  /** What the order has been answered with by now. */
  const given = error?.tag === "AlreadyHandled" ? error.confirmation : error ? undefined : sent;
  // An earlier answer from here may have arrived unheard, and be another one.
  const isDone =
    !error ||
    (given !== undefined &&
      saysTheSame(given, sent) &&
      isDecidedHere(page, { ...order.read(), confirmation: given }, allSent));
  // The live data may have been faster, and know more.
  if (given) order.modify((before) => (isConfirmed(before) ? before : setOrderConfirmation(given, before)));
  if (isDone) orderStore.addOrder(completed(order.read()));
  else if (error.tag !== "ConfirmRequestFailed") printOwedTicket(page, order.read(), isDecidedHere);
  reload();
  trackEvent("vek:order_confirmation", [
    ["orderId", orderId],
    ["success", isDone],
  ]);
  return isDone ? { ok: true, value: order.read() } : { ok: false, error };
}

interface AnswerEnding {
  readonly done: (confirmed: OrderInfo) => void;
  readonly failed: (error: ConfirmationError) => void;
}
/** Sends the restaurant's answer; the order's ticket follows from it. */
export const orderAnswer = (page: OrderPage, ending: AnswerEnding): Call<ConfirmationChoice> =>
  newCall((choice: ConfirmationChoice, signal) => beforeClosing(confirmIncomingOrder(page, choice, signal)), {
    ...ending,
    effect(choice) {
      const wanted = confirmationOf(choice, { confirmedAt: momentOf(page), staffInfo: page.staffInfo });
      const decided = decidedHere(page, page.order.read().id);
      return decided.map((order) =>
        order?.confirmation && saysTheSame(order.confirmation, wanted) ? order : undefined,
      );
    },
    follow(confirmed) {
      recordOrderStages(page, [confirmed], "Confirmed");
      printOwedTicket(page, confirmed);
    },
    tell: (error) => tellElsewhere(page, confirmationErrorText(error)),
  });

interface OrderConfirmation extends Pick<Call, "isRunning"> {
  readonly actions: readonly FooterAction[];
}
export function orderConfirmation(page: OrderPage): OrderConfirmation {
  const { order, timer, viewOrder } = page;
  const showError = (error: ConfirmationError): void => dialog.write({ tag: "ConfirmationErrorDialog", error });
  const confirm = orderAnswer(page, {
    done(confirmed) {
      dialog.write(undefined);
      viewOrder(confirmed);
      showOrderStatus();
    },
    failed: showError,
  });
  const dialog = confirmationDialogs(page, {
    choose: (choice) => (isInvalidated(order.read()) ? showError({ tag: "AlreadyCancelled" }) : confirm.run(choice)),
    isRunning: confirm.isRunning,
  });
  const startScoped = scopedTasks();
  /** Staff choose a reason in the customer's language, which may still be on its way. */
  const loadReasons = (signal: AbortSignal): Promise<void> =>
    withTimeout(timer, 2000, () => loadTexts(localeCode(order.read().locale)), signal);
  startScoped(loadReasons);
  const reject: FooterAction = {
    place: "Footer",
    label: "order.actions.reject",
    testId: "reject",
    isAvailable: order.dynamic.map((shown) => isAwaitingConfirmation(shown) && shown.canBeRejected),
    run: () =>
      startScoped(async (signal) => {
        await loadReasons(signal);
        dialog.modify((open) => open ?? { tag: "RejectDialog" });
      }),
  };
  const accept: FooterAction = {
    place: "Footer",
    label: "order.actions.accept",
    icon: iconCheck,
    testId: "accept",
    analyticsId: "incomingorderdetails_acceptdialog",
    isAvailable: order.dynamic.map(isAwaitingConfirmation),
    run() {
      const isForLater = order.read().requestedFulfillmentTime !== undefined;
      dialog.write({ tag: isForLater ? "AcceptWithTimeDialog" : "FulfillmentTimeDialog" });
    },
  };
  return { actions: [reject, accept], isRunning: confirm.isRunning };
}
