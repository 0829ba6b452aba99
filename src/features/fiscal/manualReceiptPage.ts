import type { Money } from "../../core/money.ts";
import { dynText, el, text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith } from "../../fennic/dom/dynWidget.ts";
import { attr, withClass } from "../../fennic/dom/props.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import type { FormField } from "../../form/field.ts";
import { liveInput, selectLike, textInput } from "../../form/fieldOperations.ts";
import { merge } from "../../form/form.ts";
import {
  formElement,
  formGroup,
  formGroupField,
  formSection,
  groupFieldFull,
  groupFieldTight,
  groupFieldWide,
  onSubmitPrevent,
  sectionHeadline,
} from "../../form/formLayout.ts";
import { deleteListItem } from "../../form/listForm.ts";
import { deleteListItemProps, listItemsWidget } from "../../form/listWidgets.ts";
import { mdcSelectField } from "../../form/mdcSelect.ts";
import { groupTextField, mdcTextField } from "../../form/mdcTextField.ts";
import { fieldTextCodecMoney, fieldTextCodecNumber } from "../../form/textCodec.ts";
import { fieldIdAttr } from "../../form/widgets.ts";
import { formatMoney } from "../../i18n/currency.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import { ReceiptPaymentKind } from "../../model/fiscal/fiscalReceipt.ts";
import { VatRate } from "../../model/menu/vocabulary.ts";
import { withFieldId } from "../../ui/action.ts";
import { leadingIcon, mdcButton } from "../../ui/buttons.ts";
import { plainDiv, plainSpan, pageColumn } from "../../ui/elements.ts";
import { alwaysTrue, fixedFooter } from "../../ui/fixedFooter.ts";
import { iconAdd, iconReceiptLong } from "../../ui/icons.ts";
import { simpleMessage } from "../../ui/messageBox.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import type { Session } from "../session.ts";
import "./fiscal.css";
import { lineTotal, manualReceipt, newManualReceiptForm } from "./manualReceiptForm.ts";
import type { DiscountForm, ItemForm, ReceiptEntry } from "./manualReceiptForm.ts";

type ManualReceiptEnv = Pick<Session, "fiscal" | "globalInfo" | "logAnalytics" | "openMessageBox">;
type ManualReceiptForm = ReturnType<typeof newManualReceiptForm>;

const inZloty = (amount: Money): string => formatMoney("PLN", amount);
const moneyField = (field: FormField<Money>, label: string): void =>
  mdcTextField({ field: liveInput(textInput(field, fieldTextCodecMoney)), label, inputMode: "decimal" });
const nameField = (field: FormField<string>): void =>
  groupTextField({ field: liveInput(textInput(field)), label: translateText("receipt.content.name") }, groupFieldWide);

function itemFields(item: ItemForm): void {
  formGroup(() => {
    nameField(item.productName);
    formGroupField([groupFieldTight], () =>
      mdcSelectField({ field: selectLike(item.vat, VatRate), label: translateText("receipt.content.vatRate") }),
    );
  });
  el("div", [withClass("receipt-entry__sum")], () => {
    plainDiv(() =>
      mdcTextField({
        field: liveInput(textInput(item.quantity, { ...fieldTextCodecNumber, toString: String })),
        label: translateText("receipt.content.quantity"),
        inputMode: "decimal",
      }),
    );
    plainSpan(() => text(" x "));
    plainDiv(() => moneyField(item.price, translateText("receipt.content.pricePerUnit")));
    plainSpan(() => text(" = "));
    el("output", [], () => dynText(lineTotal(item).map((total) => (total.ok ? inZloty(total.value) : ""))));
  });
  const label = translateText("receipt.content.discountToItem");
  const { exists, subform } = item.discount;
  dynWidgetWith(exists.readValueState, (state) => {
    if (state.tag === "Valid" && state.value) {
      formGroup(() => formGroupField(() => moneyField(subform.value, label)));
    } else {
      mdcButton(
        () => merge(true, exists),
        { icons: leadingIcon(iconAdd) },
        () => text(label),
      );
    }
  });
}

const discountFields = ({ name, value }: DiscountForm): void =>
  formGroup(() => {
    nameField(name);
    formGroupField([groupFieldTight], () => moneyField(value, translateText("receipt.content.value")));
  });

function entrySection(position: number, entry: ReceiptEntry): void {
  const { tag, subforms } = entry.subform;
  const own = [withClass("receipt-entry"), fieldIdAttr(entry), attr("data-field-type", "list-item")];
  dynWidgetWith(tag.readValueState, (state) => {
    if (state.tag !== "Valid") return;
    const isItem = state.value === "Item";
    formSection(own, () => {
      el("div", [withClass("receipt-entry__head")], () => {
        sectionHeadline(() =>
          text(
            isItem
              ? translateWith("receipt.content.item", { item: `${position + 1}` })
              : translateText("receipt.content.discount"),
          ),
        );
        const remove = withFieldId("ManualReceipt.deleteItem", () => deleteListItem(entry));
        mdcButton(remove, { props: deleteListItemProps(entry) }, () => text(translateText("generic.remove")));
      });
      if (isItem) itemFields(subforms.Item);
      else discountFields(subforms.Discount);
    });
  });
}

function receiptFields({ form, addEntry, total }: ManualReceiptForm): void {
  listItemsWidget(form.items, entrySection);
  formSection([withClass("receipt-more")], () => {
    for (const [tag, label] of [
      ["Item", "receipt.action.addItem"],
      ["Discount", "receipt.action.addDiscountToReceipt"],
    ] as const) {
      mdcButton(
        () => addEntry(tag),
        { icons: leadingIcon(iconAdd) },
        () => text(translateText(label)),
      );
    }
  });
  formSection([withClass("receipt-total")], () => {
    plainSpan(() => text(translateText("generic.total")));
    el("output", [], () => dynText(total.map(inZloty)));
  });
  formSection(() =>
    formGroup(() => {
      formGroupField(() =>
        mdcSelectField({
          field: selectLike(form.paymentMethod, ReceiptPaymentKind),
          label: translateText("generic.payment"),
        }),
      );
      groupTextField({ field: textInput(form.vatId), label: translateText("receipt.content.vatId") });
      const label = translateText("receipt.content.additionalInformation");
      groupTextField({ field: textInput(form.footerExtra), label }, groupFieldFull);
    }),
  );
}

/** Issues what was entered; `reset` brings an empty form once it has been. */
function issue(env: ManualReceiptEnv, form: ManualReceiptForm, reset: () => void): void {
  const { fiscal, logAnalytics, openMessageBox } = env;
  const entered = form.submit();
  if (!entered.ok) return document.querySelector<HTMLElement>(".mdc-text-field--invalid input")?.focus();
  const receipt = manualReceipt(entered.value);
  if (!receipt.ok) {
    const message = receipt.error.join(",");
    console.log(`Receipt not printable: ${message}`);
    return openMessageBox(simpleMessage({ title: translateText("receipt.error.cannotBePrinted"), message }));
  }
  const print = fiscal.printReceipt.read();
  if (!print) return;
  logAnalytics("manual_receipt_submit");
  print({
    mOrderId: undefined,
    mkReceipt: receipt.value,
    receiptType: { tag: "Paper" },
    reprint: false,
    openCashDrawer: fiscal.openCashDrawerOnReceiptPrintD.read(),
    updateReceiptInfo() {},
    onSuccess: reset,
  });
}

function manualReceiptView(env: ManualReceiptEnv, reset: () => void): void {
  const form = newManualReceiptForm();
  const submit = (): void => issue(env, form, reset);
  pageColumn(() =>
    formElement([withClass("section section--no-header"), onSubmitPrevent(() => {})], () => receiptFields(form)),
  );
  fixedFooter(alwaysTrue, "AlignEnd", () =>
    mdcButton(
      withFieldId("ManualReceipt.issue", submit),
      { icons: leadingIcon(iconReceiptLong), props: [withClass("mdc-button--raised u-full-width-mobile")] },
      () => text(translateText("receipt.action.issue")),
    ),
  );
}

/** A receipt for what was sold without an order. */
export function manualReceiptPage(env: ManualReceiptEnv): PageLayout {
  const issued = newRef(0);
  return pageWithToolbar({
    toolbar: { ...defaultToolbar(env.globalInfo), title: constDyn(translateText("receipt.action.issue")) },
    body: () => dynWidgetWith(issued.dynamic, () => manualReceiptView(env, () => issued.modify((count) => count + 1))),
  });
}
