import { runLoggingFailure } from "../../../core/task.ts";
import { newCall } from "../../../fennic/call.ts";
import type { Call } from "../../../fennic/call.ts";
import { combine, combineAll } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { translateText } from "../../../i18n/texts.ts";
import { isConfirmed } from "../../../model/orders/orderQuestions.ts";
import type { ActionTable, PageAction } from "../../../ui/actionMenu.ts";
import { iconPrintOrder } from "../../../ui/icons.ts";
import type { OrderDetailsInput } from "../orderDetailsView.ts";
import { orderConfirmation } from "./confirmation.ts";
import { orderCoupons } from "./coupons.ts";
import { orderFinishing } from "./finishOrder.ts";
import { customerBadge, customerMap, externalCourier, handOffActions } from "./handOffs.ts";
import { orderInvalidation } from "./invalidation.ts";
import { orderInvoice } from "./invoice.ts";
import type { OrderPage } from "./orderPageEnv.ts";
import { ticketOnceMore } from "./owedPrinting.ts";
import { orderPayment } from "./paymentMethod.ts";
import { orderReceipt } from "./receipt.ts";
import { vatIdDialog } from "./vatId.ts";

/** The order's ticket once more. */
function ticketAgain(page: OrderPage): PageAction & Pick<Call, "isRunning"> {
  const { logAnalytics, order, orderStore, print, showMessage, staffInfo } = page;
  const printing = newCall(
    async (_: void, signal) => {
      showMessage(translateText("print.printing"));
      await runLoggingFailure(ticketOnceMore(page, order.read()), signal);
      return { ok: true, value: undefined };
    },
    { tell() {} }, // the print service does
  );
  return {
    isRunning: printing.isRunning,
    place: "Toolbar",
    label: "order.actions.printOrder",
    icon: iconPrintOrder,
    testId: "Order.print",
    analyticsId: "incomingorderdetails_printorder",
    isAvailable: combine(order.dynamic, print.voucherPrintersAvailable, (shown, has) => has && isConfirmed(shown)),
    run() {
      if (staffInfo.isDriver && !staffInfo.isOrderManager) logAnalytics("order_print_by_driver");
      orderStore.shallowSyncNow();
      printing.run();
    },
  };
}

type OfDetails =
  | "addCoupon"
  | "canAddCouponsD"
  | "changePaymentMethodDialog"
  | "deleteCoupon"
  | "editVatIdDialog"
  | "openExternalCourierDialog"
  | "showMap"
  | "userBadgeView";
interface OrderActions extends Pick<Call, "isRunning"> {
  /** In the order in which they stand in toolbar, menu and footer. */
  readonly table: ActionTable;
  /** Those that stand beside what they change. */
  readonly inDetails: Pick<OrderDetailsInput, OfDetails>;
}
/** Mounts the dialogs of everything that staff can do with the order, and returns what starts it. */
export function orderActions(page: OrderPage): OrderActions {
  const confirmation = orderConfirmation(page);
  const payment = orderPayment(page);
  const receipt = orderReceipt(page, payment);
  const finishing = orderFinishing(page, payment, receipt);
  const ticket = ticketAgain(page);
  const coupons = orderCoupons(page);
  const calls: readonly Pick<Call, "isRunning">[] = [confirmation, payment, receipt.offer, finishing, ticket, coupons];
  const areRunning: Dynamic<readonly boolean[]> = combineAll(calls.map(({ isRunning }) => isRunning));
  return {
    table: [
      orderInvoice(page, payment),
      [...handOffActions(page), ticket, receipt.action, orderInvalidation(page)],
      [...confirmation.actions, ...finishing.actions],
    ],
    isRunning: areRunning.map((all) => all.includes(true)),
    inDetails: {
      ...coupons,
      changePaymentMethodDialog: payment.change,
      editVatIdDialog: vatIdDialog(page),
      openExternalCourierDialog: externalCourier(page),
      showMap: customerMap(page),
      userBadgeView: customerBadge(page),
    },
  };
}
