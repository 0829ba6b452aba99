import { startTask } from "../../core/task.ts";
import { asyncRequestEach } from "../../fennic/asyncRequest.ts";
import type { RequestState } from "../../fennic/asyncRequest.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";
import type { Invoice } from "../../model/invoices/invoice.ts";
import type { EditInvoiceRequest } from "../../model/invoices/invoiceRequests.ts";
import type { VatRate } from "../../model/menu/vocabulary.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { confirmDialog } from "../../ui/messageBox.ts";
import {
  invoiceDiscountItemsFromOrder,
  invoiceItemsFromOrder,
  invoicePaymentFromOrder,
} from "../invoices/orderInvoice.ts";
import type { Session } from "../session.ts";

interface EditedOrder extends Pick<Session, "backend"> {
  /** Absent for a new order. */
  readonly originalOrderInfo: OrderInfo | undefined;
}

/** The invoice that the order has so far; one that can't be loaded counts as none. */
function loadInvoiceData({ backend, originalOrderInfo }: EditedOrder): Dynamic<RequestState<Invoice | undefined>> {
  if (!originalOrderInfo) return constDyn({ tag: "RequestDone", contents: undefined });
  const { id: orderId } = originalOrderInfo;
  return asyncRequestEach(
    constDyn(async (signal) => {
      const answer = await backend.getInvoiceCompanyData({ orderId }, signal);
      return answer.ok ? answer.value.invoiceData : undefined;
    }),
  );
}

type GoOn = (invoice: Invoice | undefined) => void;

/**
 * Made with the screen. The returned function goes on with a changed order once staff know that its invoice will change too.
 * While the invoice is still being loaded it does nothing.
 */
export function invoiceCheck(edited: EditedOrder): (goOn: GoOn) => void {
  const state = loadInvoiceData(edited);
  const ask = confirmDialog();
  return (goOn) => {
    const loaded = state.read();
    if (loaded.tag !== "RequestDone") return;
    const { contents: invoice } = loaded;
    if (!invoice) return goOn(undefined);
    ask({
      header: translateText("views.delivery.newOrder.confirmEditInvoiceDialog.title"),
      content: translateText("views.delivery.newOrder.confirmEditInvoiceDialog.content"),
      cancel: translateText("generic.close"),
      accept: translateText("generic.save"),
      testId: "ConfirmEditInvoiceDialog",
      yes: () => goOn(invoice),
    });
  };
}

/** Lines, discounts and payment follow the order; all else stays as it was issued. */
function changedInvoice(
  deliveryVatRate: VatRate,
  { buyer, dueDate, issueDate, note, saleDate, serviceType }: Invoice,
  order: OrderInfo,
): EditInvoiceRequest | undefined {
  const items = invoiceItemsFromOrder(deliveryVatRate, order, serviceType ?? "ProductNames");
  return (
    items && {
      buyer,
      discountItems: invoiceDiscountItemsFromOrder(order),
      dueDate,
      issueDate,
      items,
      note,
      orderId: order.id,
      payment: invoicePaymentFromOrder(order),
      paymentMethod: "Other",
      saleDate,
      serviceType,
    }
  );
}

type InvoiceEnv = Pick<Session, "backend" | "deliveryVatRate" | "openMessageBox" | "showMessage">;

/** Brings the invoice in line with the order as it was placed, and tells staff whether it has worked. */
export async function tryUpdateInvoice(
  env: InvoiceEnv,
  invoice: Invoice,
  order: OrderInfo,
  signal: AbortSignal,
): Promise<void> {
  const { backend, deliveryVatRate, openMessageBox, showMessage } = env;
  const request = changedInvoice(deliveryVatRate, invoice, order);
  const answer = request && (await backend.editInvoice(request, signal));
  if (answer?.ok && answer.value.ok) {
    return showMessage(translateText("views.delivery.newOrder.notification.savedChanges"));
  }
  openMessageBox({
    title: translateText("views.delivery.newOrder.editInvoiceFailureDialog.title"),
    message: translateText("views.delivery.newOrder.editInvoiceFailureDialog.content"),
    closeLabel: translateText("generic.cancel"),
    mAction: {
      label: translateText("generic.tryAgain"),
      action: () => startTask((again) => tryUpdateInvoice(env, invoice, order, again)),
    },
  });
}
