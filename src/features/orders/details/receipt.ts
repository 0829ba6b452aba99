import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { combine } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../../model/fiscal/fiscalReceipt.ts";
import { isInvalidated } from "../../../model/orders/orderQuestions.ts";
import { genericFailure, Refusal } from "../../../printers/outcome.ts";
import type { PageAction } from "../../../ui/actionMenu.ts";
import { iconReceiptLong } from "../../../ui/icons.ts";
import { receiptOfOrder } from "../../fiscal/orderReceipt.ts";
import { orderReceiptFlow } from "../../fiscal/orderReceiptFlow.ts";
import type { PrintableReceipt } from "../../fiscal/receiptAction.ts";
import { tellElsewhere } from "./currentOrder.ts";
import type { OrderPage } from "./currentOrder.ts";
import { canArchiveOrder, canPrintReceipt } from "./orderRules.ts";
import type { OrderPayment } from "./paymentMethod.ts";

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

/** Asks about the order as it is; each run prints it as it is by then, since it may change in between. */
function receiptQuestion(page: OrderPage): (andThen: () => void) => void {
  const { deliveryVatRate, fiscal, isOpen, order, orderStore, reload, showMessage } = page;
  const live = orderStore.order?.(order.read().id);
  function mkReceipt(mode: ReceiptDiscountMode): FiscalReceipt {
    const now = (isOpen() ? undefined : live?.read()) ?? order.read();
    const receipt = receiptOfOrder(deliveryVatRate, now);
    if (receipt.ok && !isInvalidated(now)) return receipt.value(mode);
    const cancelled = translateText("views.incomingOrderDetails.alreadyCancelled");
    throw new Refusal(genericFailure(receipt.ok ? cancelled : receipt.error.join(",")));
  }
  const printNow = (print: (receipt: PrintableReceipt) => void, asked: PrintableReceipt): void => {
    const now = order.read();
    if (isInvalidated(now)) return showMessage(translateText("views.incomingOrderDetails.alreadyCancelled"));
    if (receiptOfOrder(deliveryVatRate, now).ok) print({ ...asked, mkReceipt });
    else ask(() => {}); // says why there can be none
  };
  const printReceipt = fiscal.printReceipt.map(
    (print) => print && ((asked: PrintableReceipt) => printNow(print, asked)),
  );
  const ask = orderReceiptFlow({
    ...page,
    fiscal: { ...fiscal, printReceipt },
    order: order.dynamic,
    updateReceiptInfo(receiptInfo) {
      order.modify((now) => ({ ...now, receiptInfo }));
      reload();
    },
  });
  return ask;
}

export function orderReceipt(page: OrderPage, payment: OrderPayment): OrderReceipt {
  const { clock, fiscal, isOpen, order, orderStore, showMessage, staffInfo } = page;
  const canPrint = combine(
    order.dynamic,
    fiscal.printReceipt,
    (shown, print) => print !== undefined && canPrintReceipt(shown),
  );
  const canFinish = combine(order.dynamic, clock, (shown, now) => canArchiveOrder(shown, staffInfo, now));
  const isAutomatic = combine(canFinish, fiscal.receiptAutoPrintD, (can, isOn) => can && isOn);

  const ask = receiptQuestion(page);
  const offer = newCall<ReceiptOffer, ReceiptOffer, undefined>(
    async (wanted, signal) => {
      await orderStore.syncNow(signal);
      return isOpen() ? { ok: true, value: wanted } : { ok: false, error: undefined };
    },
    {
      tell: () => tellElsewhere(page, translateText("printReceipt.confirm")), // the question has gone with the page
      done: ({ andThen, otherwise }) => (canPrint.read() ? ask(andThen) : otherwise()),
    },
  );
  function tellWhyNot(): void {
    const now = order.read();
    if (isInvalidated(now)) showMessage(translateText("views.incomingOrderDetails.alreadyCancelled"));
    else if (now.receiptInfo) showMessage(translateText("receipt.error.alreadyPrinted"));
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
