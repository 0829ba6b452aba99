import "./deliveryDialogs.css";
import { add, additiveNegate, Money, sub, noMoney } from "../../core/money.ts";
import { enumeration } from "../../core/schema.ts";
import { text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { combine, uniqDyn } from "../../fennic/dynamic.ts";
import { subscribeEvent } from "../../fennic/event.ts";
import { newRef } from "../../fennic/ref.ts";
import type { Ref } from "../../fennic/ref.ts";
import { showErrorsContext } from "../../form/context.ts";
import { fieldUserEdits, fieldValue, formField } from "../../form/field.ts";
import type { FormField } from "../../form/field.ts";
import { checkboxInput, liveInput, selectLike, selectOption, textInput } from "../../form/fieldOperations.ts";
import { addContext, makeForm, merge, queryValidated } from "../../form/form.ts";
import { formGroup, formGroupNoWrap, formHeading } from "../../form/formLayout.ts";
import { mdcCheckboxLabelled } from "../../form/mdcCheckbox.ts";
import { mdcRadioList } from "../../form/mdcRadio.ts";
import { groupTextField } from "../../form/mdcTextField.ts";
import { recordForm } from "../../form/recordForm.ts";
import { replacedByTyping } from "../../form/replacedByTyping.ts";
import { fieldTextCodecMoney } from "../../form/textCodec.ts";
import { validateAtLeast } from "../../form/validations.ts";
import { validDyn } from "../../form/value.ts";
import { variantForm, variantTag } from "../../form/variantForm.ts";
import { currencyUnit, formatMoney } from "../../i18n/currency.ts";
import type { Currency } from "../../i18n/currency.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { DeliveryPaymentMethod } from "../../model/delivery/deliveryJob.ts";
import { withFieldId } from "../../ui/action.ts";
import { alertBox } from "../../ui/alertBox.ts";
import { plainDiv } from "../../ui/elements.ts";
import { formDialog } from "../../ui/formDialog.ts";
import { deliveryPaymentMethodShortLabel } from "./deliveryStatus.ts";

interface PaymentMethodDialog {
  readonly changePaymentMethod: (method: DeliveryPaymentMethod) => void;
  readonly currency: Currency;
  readonly paymentDue: Money;
  readonly initialPaymentMethod: DeliveryPaymentMethod;
}

const tags = ["Cash", "Card", "Mixed", "BankTransfer"] as const satisfies readonly DeliveryPaymentMethod["tag"][];
const Tag = enumeration(tags);

interface Amounts {
  readonly cashAmount: Money;
  readonly cardAmount: Money;
}
const amountsOf = (method: DeliveryPaymentMethod, due: Money): Amounts =>
  method.tag === "Mixed"
    ? method
    : { cashAmount: method.tag === "Cash" ? due : noMoney, cardAmount: method.tag === "Cash" ? noMoney : due };

const paymentForm = variantForm({
  Cash: [],
  Card: [],
  BankTransfer: [],
  Mixed: recordForm({ cashAmount: formField<Money>(), cardAmount: formField<Money>() }),
});

interface MixedPayment extends Pick<PaymentMethodDialog, "currency" | "paymentDue"> {
  readonly cash: FormField<Money>;
  readonly card: FormField<Money>;
  /** Whether the customer pays another sum than is due. Otherwise each amount completes the other. */
  readonly isOther: Ref<boolean>;
}
function mixedPayment({ currency, paymentDue, cash, card, isOther }: MixedPayment): void {
  const complete = (target: FormField<Money>, source: FormField<Money>): void => {
    const entered = fieldValue(source).read();
    if (entered && !isOther.read()) merge(sub(paymentDue, entered.value), target);
  };
  subscribeEvent(() => complete(card, cash), fieldUserEdits(cash));
  subscribeEvent(() => complete(cash, card), fieldUserEdits(card));
  const box = checkboxInput(isOther);
  function setOther(isChecked: boolean): void {
    isOther.write(isChecked);
    complete(cash, card);
  }

  const stillDue = combine(fieldValue(cash), fieldValue(card), (inCash, byCard) =>
    inCash && byCard ? sub(paymentDue, add(inCash.value, byCard.value)) : noMoney,
  );
  const amount = (field: FormField<Money>, label: string): void =>
    groupTextField({
      field: liveInput(textInput(field, fieldTextCodecMoney)), // the other amount follows each key
      label,
      unit: currencyUnit(currency),
      inputMode: "decimal",
      inputProps: [replacedByTyping],
    });
  plainDiv([withClass("mixed-payment")], () => {
    formGroup([formGroupNoWrap], () => {
      amount(cash, translateText("order.paymentMethodShort.cash"));
      amount(card, translateText("order.paymentMethodShort.card"));
    });
    dynWidgetWith(uniqDyn(stillDue), (due) => {
      const shown = (rest: Money) => ({ amount: formatMoney(currency, rest) });
      if (due > 0) alertBox("error", translateWith("delivery.deliveryJobs.underpaid", shown(due)));
      if (due < 0) alertBox("warning", translateWith("delivery.deliveryJobs.overpaid", shown(additiveNegate(due))));
    });
    mdcCheckboxLabelled(translateText("order.paymentMethod.overUnderPayment"), { ...box, onChange: setOther });
  });
}

/** The body of a dialog that asks how a delivery or an order is paid. */
export function deliveryPaymentMethodDialog(options: PaymentMethodDialog, close: () => void): void {
  const { changePaymentMethod, currency, paymentDue, initialPaymentMethod } = options;
  const { cashAmount, cardAmount } = amountsOf(initialPaymentMethod, paymentDue);
  const validations = [validateAtLeast(validDyn(noMoney), Money)];
  const submitted = newRef(false);
  const payment = makeForm(["ChangePaymentMethod"], paymentForm, {
    tag: {
      initial: initialPaymentMethod.tag,
      options: validDyn(tags.map((tag) => selectOption(deliveryPaymentMethodShortLabel({ tag }), tag))),
    },
    Mixed: {
      cashAmount: { initial: cashAmount, validations },
      cardAmount: { initial: cardAmount, validations },
    },
  });
  addContext(showErrorsContext(submitted.dynamic), payment);
  const isOther = newRef(add(cashAmount, cardAmount) !== paymentDue);
  const answer = queryValidated(payment);
  function submit(): void {
    submitted.write(true);
    const method = answer.read();
    if (!method.ok) return;
    changePaymentMethod(method.value);
    close();
  }

  formDialog(
    {
      title: translateText("order.attributes.paymentMethod"),
      submit,
      close: withFieldId("ChangePaymentMethodDialog.close", close),
      testId: "ChangePaymentMethod",
    },
    () => {
      const due = `${translateText("delivery.deliveryJobs.paymentDue")}: ${formatMoney(currency, paymentDue)}`;
      if (paymentDue > 0) plainDiv([withClass("payment-due")], () => formHeading(() => text(due)));
      mdcRadioList({
        field: selectLike(payment.tag, Tag),
        groupName: "delivery-job-payment-method",
        testId: "ChangePaymentMethodDialog",
        props: [withClass("payment-choice dialog-options list-auto-height list-auto-height--slim")],
      });
      const { cashAmount: cash, cardAmount: card } = payment.subforms.Mixed;
      const isMixed = variantTag(payment).map((tag) => tag === "Mixed" && paymentDue > 0);
      // In an element that is always there: the kit moves a list that stands alone.
      plainDiv(() => whenDyn(isMixed, () => mixedPayment({ currency, paymentDue, cash, card, isOther })));
    },
  );
}
