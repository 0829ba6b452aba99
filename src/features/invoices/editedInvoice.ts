import { equal, optional } from "../../core/schema.ts";
import { startTask } from "../../core/task.ts";
import { translateText } from "../../i18n/texts.ts";
import { InvoicePaymentInfo } from "../../model/invoices/invoice.ts";
import type { Invoice } from "../../model/invoices/invoice.ts";
import type { EditInvoiceRequest } from "../../model/invoices/invoiceRequests.ts";
import type { VatRate } from "../../model/menu/vocabulary.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { latestOrder } from "../../stores/orderById.ts";
import { confirmDialog } from "../../ui/messageBox.ts";
import type { Session } from "../session.ts";
import { invoiceOfOrder } from "./orderInvoice.ts";

/** Made with the screen. The returned function goes on, where the order's invoice will change too once staff know that. */
export function invoiceCheck(): (changesInvoice: boolean, goOn: () => void) => void {
  const ask = confirmDialog();
  return (changesInvoice, goOn) => {
    if (!changesInvoice) return goOn();
    ask({
      header: translateText("views.delivery.newOrder.confirmEditInvoiceDialog.title"),
      content: translateText("views.delivery.newOrder.confirmEditInvoiceDialog.content"),
      cancel: translateText("generic.close"),
      accept: translateText("generic.save"),
      testId: "ConfirmEditInvoiceDialog",
      yes: goOn,
    });
  };
}

/** Lines, discounts and payment follow the order; all else stays as it was issued. */
function changedInvoice(
  deliveryVatRate: VatRate,
  { buyer, dueDate, issueDate, note, saleDate, serviceType }: Invoice,
  order: OrderInfo,
): EditInvoiceRequest | undefined {
  const ofOrder = invoiceOfOrder(deliveryVatRate, order, serviceType ?? "ProductNames");
  return ofOrder && { ...ofOrder, buyer, dueDate, issueDate, note, saleDate, serviceType };
}

type OfSession = "backend" | "deliveryVatRate" | "openMessageBox" | "owedWork" | "showMessage";
export interface InvoiceEnv extends Pick<Session, OfSession> {}

const alreadyDone = { ok: true, value: { ok: true } } as const;
/** Brings the invoice in line with the order as it is now, and tells staff whether it has worked. */
export async function tryUpdateInvoice(
  env: InvoiceEnv,
  order: OrderInfo,
  signal: AbortSignal,
  isPaymentAlone = false,
): Promise<void> {
  const { backend, deliveryVatRate, openMessageBox, owedWork, showMessage } = env;
  async function update(_: unknown, running: AbortSignal) {
    const now = await latestOrder(env, () => order, running); // a colleague may have changed it since
    const issued = await backend.getInvoiceCompanyData({ orderId: order.id }, running);
    const invoice = issued.ok ? issued.value.invoiceData : undefined;
    const request = invoice && changedInvoice(deliveryVatRate, invoice, now);
    if (!request) return undefined;
    // An earlier attempt, or a colleague, may have seen to it.
    if (isPaymentAlone && equal(optional(InvoicePaymentInfo), invoice.payment, request.payment)) return alreadyDone;
    return backend.editInvoice(request, running);
  }
  const answer = await owedWork.invoices.inTurn(`${order.id}`, update, signal);
  if (answer?.ok && answer.value.ok) {
    return showMessage(translateText("views.delivery.newOrder.notification.savedChanges"));
  }
  openMessageBox({
    title: translateText("views.delivery.newOrder.editInvoiceFailureDialog.title"),
    message: translateText("views.delivery.newOrder.editInvoiceFailureDialog.content"),
    closeLabel: translateText("generic.cancel"),
    mAction: {
      label: translateText("generic.tryAgain"),
      action: () => startTask((again) => tryUpdateInvoice(env, order, again, isPaymentAlone)),
    },
  });
}
