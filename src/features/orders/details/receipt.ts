import { withTimeout } from "../../../core/timer.ts";
import { turnsOver } from "../../../core/turns.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { combine } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { translateText } from "../../../i18n/texts.ts";
import { receiptObstacle } from "../../../model/orders/changeObstacles.ts";
import { isFiscalized } from "../../../model/orders/orderQuestions.ts";
import type { PageAction } from "../../../ui/actionMenu.ts";
import { iconReceiptLong } from "../../../ui/icons.ts";
import { orderReceiptFlow } from "../../fiscal/orderReceiptFlow.ts";
import { tellElsewhere } from "./orderPageEnv.ts";
import type { OrderPage } from "./orderPageEnv.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { canArchiveOrder, canPrintReceipt } from "./orderRules.ts";
import type { OrderPayment } from "./paymentMethod.ts";
import { vatIdTurn } from "./vatId.ts";

/** What staff want to do next, be there a receipt or not. */
interface ReceiptOffer {
  readonly andThen: () => void;
  /** Where the order can't have one any more. */
  readonly otherwise: () => void;
}
export interface OrderReceipt {
  readonly action: PageAction;
  /** Asks whether the receipt is to be printed, once everything is here that is known of the order. */
  readonly offer: Call<ReceiptOffer>;
  readonly canFinish: Dynamic<boolean>;
  /** Finishing the order brings its receipt. */
  readonly comesWithFinish: Dynamic<boolean>;
}

export function orderReceipt(page: OrderPage, payment: OrderPayment): OrderReceipt {
  const { clock, fiscal, isOpen, order, orderStore, showMessage, staffInfo, timer } = page;
  const canPrint = combine(
    order.dynamic,
    fiscal.printReceipt,
    (shown, print) => print !== undefined && canPrintReceipt(shown),
  );
  const canFinish = combine(order.dynamic, clock, (shown, now) => canArchiveOrder(shown, staffInfo, now));
  const isAutomatic = combine(canFinish, fiscal.receiptAutoPrintD, (can, isOn) => can && isOn);

  const ask = orderReceiptFlow({
    ...page,
    order: order.dynamic,
    updateReceiptInfo(receiptInfo) {
      order.modify((now) => ({ ...now, receiptInfo }));
      page.reload();
    },
  });
  const offer = newCall<ReceiptOffer, ReceiptOffer & Pick<OrderInfo, "total">, undefined>(
    async (wanted, signal) => {
      const { total } = order.read(); // what staff have taken
      await turnsOver(vatIdTurn(order.read()), signal);
      await withTimeout(timer, 2000, orderStore.syncNow, signal); // staff wait for the question
      return isOpen() ? { ok: true, value: { ...wanted, total } } : { ok: false, error: undefined };
    },
    {
      tell: () => tellElsewhere(page, translateText("printReceipt.confirm")), // the question has gone with the page
      done({ andThen, otherwise, total }) {
        if (!canPrint.read()) otherwise();
        else if (order.read().total === total) ask(andThen);
        else showMessage(translateText("views.incomingOrderDetails.paymentChanged"));
      },
    },
  );
  function tellWhyNot(): void {
    const now = order.read();
    const reason = receiptObstacle(now) ?? (isFiscalized(now) ? "receipt.error.alreadyPrinted" : undefined);
    if (reason) showMessage(translateText(reason));
  }
  return {
    canFinish,
    comesWithFinish: combine(canPrint, isAutomatic, (can, isOn) => can && isOn),
    offer,
    action: {
      place: "Toolbar",
      label: "order.actions.printReceipt",
      icon: iconReceiptLong,
      testId: "Order.printReceipt",
      analyticsId: "incomingorderdetails_printreceipt",
      isAvailable: combine(canPrint, isAutomatic, (can, isOn) => can && !isOn),
      run() {
        orderStore.shallowSyncNow();
        payment.before(() => offer.run({ andThen() {}, otherwise: tellWhyNot }));
      },
    },
  };
}
