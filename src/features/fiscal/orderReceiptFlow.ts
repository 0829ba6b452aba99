import { enumeration } from "../../core/schema.ts";
import type { TypeOf } from "../../core/schema.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { formField, touchField } from "../../form/field.ts";
import type { FormField } from "../../form/field.ts";
import { fieldWithId, selectLike, selectOption, textInput } from "../../form/fieldOperations.ts";
import { makeForm, queryParsedOrDefault, queryValidated } from "../../form/form.ts";
import { formGroupField, groupFieldFull } from "../../form/formLayout.ts";
import { mdcRadioGroupField } from "../../form/mdcRadio.ts";
import { mdcTextField, requiredSignClass } from "../../form/mdcTextField.ts";
import { recordForm } from "../../form/recordForm.ts";
import { chainValidations, requireNonEmptyText, validateEmail, validatePhone } from "../../form/validations.ts";
import { validDyn } from "../../form/value.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import { buyerVatId, vatIdProblem } from "../../model/invoices/vatIdRules.ts";
import { toOrderCompoundId } from "../../model/orders/orderInfo.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { ReceiptType } from "../../model/orders/sideRecords.ts";
import { newerOrder } from "../../stores/orderById.ts";
import { withFieldId } from "../../ui/action.ts";
import { alertBox } from "../../ui/alertBox.ts";
import { dataFieldId } from "../../ui/attributes.ts";
import { makeDialog } from "../../ui/dialog.ts";
import { plainDiv } from "../../ui/elements.ts";
import { formDialog } from "../../ui/formDialog.ts";
import { confirmDialog, simpleMessage } from "../../ui/messageBox.ts";
import type { Session } from "../session.ts";
import "./fiscal.css";
import { currentReceipt, receiptOfOrder } from "./orderReceipt.ts";
import type { PrintableReceipt } from "./receiptAction.ts";

export interface OrderReceiptEnv extends Pick<
  Session,
  "deliveryVatRate" | "fiscal" | "openMessageBox" | "showMessage"
> {
  readonly order: Dynamic<OrderInfo>;
  readonly updateReceiptInfo: PrintableReceipt["updateReceiptInfo"];
}

/** A receipt that staff are asked about, and what they want to do after it. */
interface Asked {
  readonly order: OrderInfo;
  readonly receipt: PrintableReceipt;
  readonly andThen: () => void;
}
/** A wrong VAT id stays on the receipt, and keeps the order from an invoice. Once the receipt is announced, it can't be corrected. */
function vatIdError({ order, receipt }: Asked): string | undefined {
  const vatId = buyerVatId(order.vatId);
  const problem = vatId && !receipt.reprint ? vatIdProblem(vatId) : undefined;
  return problem && `${vatId}: ${translateText(problem)}`;
}
/** What staff must read before the receipt is printed. */
const noticeOf = (asked: Asked): string | undefined =>
  asked.receipt.reprint ? translateText("printReceipt.retryInfo") : vatIdError(asked);

/** Goes on with the receipt, unless the order costs something else by now: staff have taken the sum that they were asked about. */
function print({ fiscal, order, showMessage }: OrderReceiptEnv, asked: Asked, receipt: PrintableReceipt): void {
  if (order.read().total !== asked.order.total) {
    return showMessage(translateText("views.incomingOrderDetails.paymentChanged"));
  }
  fiscal.printReceipt.read()?.(receipt);
  asked.andThen();
}

/** Made with the screen; the returned function asks whether to print. */
function confirmReceipt(env: OrderReceiptEnv): (asked: Asked) => void {
  const ask = confirmDialog();
  return (asked) =>
    ask({
      header: translateText("printReceipt.confirm"),
      content: noticeOf(asked),
      accept: translateText(asked.receipt.reprint ? "printReceipt.retryPrint" : "generic.ok"),
      testId: "IncomingOrderDetails",
      yes: () => print(env, asked, asked.receipt),
      no: vatIdError(asked) ? () => {} : asked.andThen, // staff correct it before they finish the order
    });
}

const Method = enumeration(["EMail", "SMS", "Print"]);
type Method = TypeOf<typeof Method>;
const methodLabels: { readonly [M in Method]: PlainKey } = {
  EMail: "receipt.action.sendByEmail",
  SMS: "receipt.action.sendBySms",
  Print: "generic.print",
};
const deliveryForm = recordForm({
  email: formField<string>(),
  method: formField<Method>(),
  phone: formField<string>(),
});

/** The virtual cash register can also send the receipt. */
function chooseDelivery(env: OrderReceiptEnv, asked: Asked, close: () => void): void {
  const { fiscal, showMessage } = env;
  const { order, receipt } = asked;
  const { email, phone } = order.customer;
  const methods = (["EMail", "SMS", "Print"] as const).filter(
    (method) => method !== "Print" || fiscal.wkf.read().withPrinter,
  );
  const form = makeForm(["ReceiptDelivery"], deliveryForm, {
    email: { initial: email ?? "", validations: [chainValidations([requireNonEmptyText, validateEmail])] },
    method: {
      initial: "EMail",
      options: validDyn(methods.map((method) => selectOption<Method>(translateText(methodLabels[method]), method))),
    },
    phone: { initial: phone ?? "", validations: [chainValidations([requireNonEmptyText, validatePhone])] },
  });
  const chosen = queryParsedOrDefault<Method>("EMail", form.method);
  const [emailAddress, phoneNumber] = [queryValidated(form.email), queryValidated(form.phone)];

  /** Absent while the address isn't right: its error shows then. */
  function receiptType(): ReceiptType | undefined {
    const method = chosen.read();
    if (method === "Print") return { tag: "Paper" };
    const [field, entered] = method === "EMail" ? [form.email, emailAddress] : [form.phone, phoneNumber];
    touchField(field);
    const address = entered.read();
    if (!address.ok) return undefined;
    const value = address.value.trim();
    return method === "EMail" ? { tag: "Email", emailAddress: value } : { tag: "Sms", phoneNumber: value };
  }
  function accept(): void {
    const type = receiptType();
    if (!type) return;
    const onSuccess = (receiptNumber: string | undefined): void => {
      if (receiptNumber !== undefined && type.tag !== "Paper") showMessage(translateText("receipt.message.sent"));
    };
    close();
    print(env, asked, { ...receipt, receiptType: type, onSuccess });
  }

  const addressField = (field: FormField<string>, label: PlainKey, inputMode: "email" | "tel"): void =>
    mdcTextField({
      field: textInput(field),
      label: translateText(label),
      props: [requiredSignClass],
      inputMode,
    });
  const dialog = {
    title: translateText("receipt.deliveryMethod"),
    submit: accept,
    close: withFieldId("IncomingOrderDetails.cancel", close),
    testId: "IncomingOrderDetails",
    confirm: translateText(receipt.reprint ? "generic.tryAgain" : "generic.ok"),
    confirmProps: [dataFieldId("IncomingOrderDetails.accept")], // as where there is nothing to choose
  };
  formDialog(dialog, () => {
    const notice = noticeOf(asked);
    if (notice !== undefined) alertBox("warning", notice);
    mdcRadioGroupField({
      field: fieldWithId("radios-delivery-method", selectLike(form.method, Method)),
      groupModifiers: [withClass("fiscal-choice")],
      wrapper: (radio) => formGroupField([groupFieldFull], radio),
    });
    plainDiv([withClass("receipt-address")], () =>
      dynWidgetWith(chosen, (method) => {
        if (method === "EMail") addressField(form.email, "generic.email", "email");
        if (method === "SMS") addressField(form.phone, "generic.phoneNumber", "tel");
      }),
    );
  });
}

/**
 * Mounts the dialog that asks before an order gets its receipt. What staff want to do after it, such as archiving, doesn't wait
 * for the printer.
 */
export function orderReceiptFlow(env: OrderReceiptEnv): (andThen: () => void) => void {
  const { deliveryVatRate, fiscal, openMessageBox, updateReceiptInfo } = env;
  const choose = makeDialog<Asked>((asked, close) => chooseDelivery(env, asked, close));
  const confirm = confirmReceipt(env);
  return (andThen) => {
    const order = env.order.read();
    const receipt = receiptOfOrder(deliveryVatRate, order);
    if (!receipt.ok) {
      const message = receipt.error.join(",");
      console.log(`Receipt not printable: ${message}`);
      return openMessageBox(simpleMessage({ title: translateText("printReceipt.unableToPrint"), message }));
    }
    (fiscal.wkf.read().enabled ? choose : confirm)({
      order,
      andThen,
      receipt: {
        mOrderId: toOrderCompoundId(order),
        mkReceipt: (mode, stored) => currentReceipt(deliveryVatRate, newerOrder(env.order.read(), stored), mode),
        receiptType: { tag: "Paper" },
        reprint: order.receiptInfo !== undefined,
        openCashDrawer: fiscal.openCashDrawerOnReceiptPrintD.read(),
        updateReceiptInfo,
        onSuccess() {},
      },
    });
  };
}
