import type { Result } from "../../../core/result.ts";
import { newCall } from "../../../fennic/call.ts";
import { attr } from "../../../fennic/dom/props.ts";
import { combine } from "../../../fennic/dynamic.ts";
import { emailConverter } from "../../../form/converters.ts";
import { mdcTextField, requiredSignClass } from "../../../form/mdcTextField.ts";
import { newTextEntry } from "../../../form/textEntry.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { InvoiceDocument } from "../../../model/invoices/invoice.ts";
import type { PageAction } from "../../../ui/actionMenu.ts";
import { makeSimpleDialog } from "../../../ui/dialog.ts";
import { formDialog } from "../../../ui/formDialog.ts";
import { iconEdit, iconMail, iconNoteAdd, iconPrint } from "../../../ui/icons.ts";
import { printoutHtml } from "../../printing/printoutParts.ts";
import { openDialog } from "./confirmationDialogs.ts";
import { tellElsewhere } from "./orderPageEnv.ts";
import type { OrderPage } from "./orderPageEnv.ts";
import { canEditInvoice, canIssueInvoice } from "./orderRules.ts";
import type { OrderPayment } from "./paymentMethod.ts";

async function fetchInvoice(
  { backend, order }: OrderPage,
  signal: AbortSignal,
): Promise<Result<InvoiceDocument, string>> {
  const answer = await backend.getInvoice({ orderId: order.read().id }, signal);
  if (answer.ok && answer.value.document) return { ok: true, value: answer.value.document };
  return { ok: false, error: translateText("invoice.error.failedToDownloadDataTryAgain") };
}

async function mailInvoice(page: OrderPage, email: string, signal: AbortSignal): Promise<Result<true, string>> {
  const invoice = await fetchInvoice(page, signal);
  if (!invoice.ok) return invoice;
  const invoiceHtml = await printoutHtml(invoice.value.document);
  const answer = await page.backend.invoiceSendByEmail({ orderId: page.order.read().id, email, invoiceHtml }, signal);
  return answer.ok ? { ok: true, value: true } : { ok: false, error: translateText("invoice.error.emailSendFailed") };
}

/** Asks where the invoice is to be sent. */
function sendInvoiceDialog(page: OrderPage): () => void {
  const { order, showMessage } = page;
  interface Mail {
    readonly address: string;
    readonly close: () => void;
  }
  // Of the page, not of the dialog: whoever closes that one and opens another mustn't send a second one meanwhile.
  const sending = newCall(
    async ({ address, close }: Mail, signal) => {
      const sent = await mailInvoice(page, address, signal);
      return sent.ok ? { ok: true, value: close } : sent;
    },
    {
      follow: () => showMessage(translateText("print.invoice.invoiceSent")),
      done: (close) => close(),
      failed: showMessage,
      tell: (error) => tellElsewhere(page, error),
    },
  );
  return makeSimpleDialog((close) => {
    const email = newTextEntry({
      fieldId: "SendInvoiceDialog.email",
      converter: emailConverter({
        emptyErrorMsg: translateText("generic.errors.nonEmpty"),
        invalidEmailMsg: translateText("views.newOrder.errors.invalidEmail"),
      }),
      initial: order.read().customer.email ?? "",
    });
    function submit(): void {
      const address = email.submit();
      if (address.ok) sending.run({ address: address.value, close });
    }
    const title = translateText("order.actions.sendInvoice");
    const confirm = translateText("generic.send");
    const { isRunning } = sending;
    openDialog("send-invoice-dialog", () =>
      formDialog({ title, submit, close, testId: "SendInvoiceDialog", confirm, isRunning }, () =>
        mdcTextField({
          field: email.input,
          label: translateText("generic.email"),
          props: [requiredSignClass],
          inputProps: [attr("inputmode", "email")],
        }),
      ),
    );
  });
}

/** The order's invoice: issued, corrected, printed again and sent. */
export function orderInvoice(page: OrderPage, payment: OrderPayment): readonly PageAction[] {
  const { editInvoice, isOpen, order, print, showMessage, staffInfo } = page;
  const hasInvoice = order.dynamic.map(({ invoiceInfo }) => invoiceInfo !== undefined);
  const printInvoice = print.mPrintInvoiceD(order.read().restaurantId);
  const copying = newCall((_: void, signal) => fetchInvoice(page, signal), {
    follow({ document }) {
      const title = translateWith("invoice.forOrder", { id: `${order.read().id}` });
      showMessage(translateText("print.printing"));
      printInvoice.read()?.({ title, document });
    },
    failed: showMessage,
    tell: (error) => tellElsewhere(page, error),
  });
  const menuId = "Order.orderDetailsContextMenu";
  return [
    {
      label: "order.actions.issueInvoice",
      icon: iconNoteAdd,
      testId: `${menuId}.issueInvoice`,
      analyticsId: "incomingorderdetails_issueinvoice",
      isAvailable: order.dynamic.map((shown) => canIssueInvoice(shown, staffInfo)),
      run: () => payment.before(() => isOpen() && editInvoice("CreateInvoice")),
    },
    {
      label: "order.actions.editInvoice",
      icon: iconEdit,
      testId: `${menuId}.editInvoice`,
      analyticsId: "incomingorderdetails_editinvoice",
      isAvailable: order.dynamic.map((shown) => canEditInvoice(shown, staffInfo)),
      run: () => payment.before(() => isOpen() && editInvoice("EditInvoice")),
    },
    {
      label: "order.actions.printInvoice",
      icon: iconPrint,
      testId: `${menuId}.printInvoice`,
      analyticsId: "incomingorderdetails_printinvoice",
      isAvailable: combine(hasInvoice, printInvoice, (has, printer) => has && printer !== undefined),
      run: copying.run,
    },
    {
      label: "order.actions.sendInvoice",
      icon: iconMail,
      testId: `${menuId}.sendInvoice`,
      analyticsId: "incomingorderdetails_sendinvoice",
      isAvailable: hasInvoice,
      run: sendInvoiceDialog(page),
    },
  ];
}
