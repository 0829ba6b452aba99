import { additiveNegate, additiveSum, Money, scaleMoney, sub, noMoney } from "../../core/money.ts";
import { number } from "../../core/schema.ts";
import type { SelectEntry } from "../../fennic/dom/select.ts";
import { combine, combineAll, constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import { showErrorsContext } from "../../form/context.ts";
import type { Validated } from "../../form/converters.ts";
import { formField } from "../../form/field.ts";
import { selectOption } from "../../form/fieldOperations.ts";
import { addContext, makeForm, merge, queryValidated } from "../../form/form.ts";
import type { FormOf, ValueOf } from "../../form/form.ts";
import { addListItem, listForm, listItemsDyn } from "../../form/listForm.ts";
import type { ListItem } from "../../form/listForm.ts";
import { optionalForm } from "../../form/optionalForm.ts";
import { recordForm } from "../../form/recordForm.ts";
import { requireNonEmptyText, validateGreaterThan, validateLessThan } from "../../form/validations.ts";
import { combineValidatedDyn, queryOrDefault, validDyn } from "../../form/value.ts";
import type { ValidatedDyn } from "../../form/value.ts";
import { variantForm, variantTag } from "../../form/variantForm.ts";
import { translateText } from "../../i18n/texts.ts";
import type {
  FiscalReceipt,
  ReceiptDiscountMode,
  ReceiptItem,
  ReceiptPaymentKind,
} from "../../model/fiscal/fiscalReceipt.ts";
import { buyerVatId } from "../../model/invoices/vatIdRules.ts";
import type { VatRate } from "../../model/menu/vocabulary.ts";
import { itemsAndDiscountsSum, prepareReceipt } from "./receipt.ts";
import { fiscalItemNameWithVat } from "./receiptLines.ts";

// A receipt that staff type in, with no order behind it

const discountForm = recordForm({ name: formField<string>(), value: formField<Money>() });
const itemForm = recordForm({
  discount: optionalForm(discountForm),
  price: formField<Money>(),
  productName: formField<string>(),
  quantity: formField<number>(),
  vat: formField<VatRate>(),
});
const entryForm = variantForm({ Item: itemForm, Discount: discountForm });
const entryList = listForm(entryForm);
const receiptForm = recordForm({
  footerExtra: formField<string>(),
  items: entryList,
  paymentMethod: formField<ReceiptPaymentKind>(),
  vatId: formField<string>(),
});

export type ItemForm = FormOf<typeof itemForm>;
export type DiscountForm = FormOf<typeof discountForm>;
export type ReceiptEntry = ListItem<FormOf<typeof entryForm>>;
type EntryTag = "Item" | "Discount";
type ManualReceipt = ValueOf<FormOf<typeof receiptForm>>;

const positive = validateGreaterThan(validDyn(noMoney), Money);
const thousandths = (quantity: number): number => Math.round(quantity * 1000) / 1000; // no printer takes more

/** What the line comes to before its discount. */
export const lineTotal = ({ price, quantity }: ItemForm): ValidatedDyn<Money> =>
  combineValidatedDyn(queryValidated(quantity), queryValidated(price), scaleMoney);

function initEntry({ subform }: ReceiptEntry): void {
  const name = { initial: translateText("receipt.content.discount") };
  entryForm.init(subform, {
    Item: {
      discount: {
        item: { name, value: { validations: [positive, validateLessThan(lineTotal(subform.subforms.Item), Money)] } },
      },
      price: { validations: [positive] },
      productName: { initial: "", validations: [requireNonEmptyText] },
      quantity: {
        initial: 1,
        normalize: constDyn(thousandths),
        validations: [validateGreaterThan(validDyn(0), number)],
      },
      vat: { initial: "VatB", options: validDyn(vatOptions()) },
    },
    Discount: { name, value: { validations: [positive] } },
  });
}

const vatOptions = (): readonly SelectEntry<VatRate>[] => [
  selectOption("A – 23%", "VatA"),
  selectOption("B – 8%", "VatB"),
  selectOption("C – 5%", "VatC"),
  selectOption("D – 0%", "VatD"),
  selectOption(translateText("receipt.content.vatE"), "VatE"),
  selectOption("F", "VatF"),
  selectOption("G", "VatG"),
];
const paymentOptions = (): readonly SelectEntry<ReceiptPaymentKind>[] => [
  selectOption(translateText("fiscalization.paymentMethod.cash"), "Cash"),
  selectOption(translateText("fiscalization.paymentMethod.card"), "Card"),
  selectOption(translateText("fiscalization.paymentMethod.check"), "Check"),
  selectOption(translateText("fiscalization.paymentMethod.bon"), "Bon"),
  selectOption(translateText("fiscalization.paymentMethod.credit"), "Credit"),
  selectOption(translateText("fiscalization.paymentMethod.other_"), "Other"),
  selectOption(translateText("fiscalization.paymentMethod.voucher"), "Voucher"),
  selectOption(translateText("fiscalization.paymentMethod.transfer"), "WireTransfer"),
];

const amount = (value: ValidatedDyn<Money>): Dynamic<Money> => queryOrDefault(noMoney, value);
const itemDiscount = ({ discount }: ItemForm): Dynamic<Money> =>
  queryValidated(discount).map((entered) => (entered.ok && entered.value?.value) || noMoney);
/** What an entry adds to the total, as far as it has been entered. */
const entryAmount = ({ subform }: ReceiptEntry): Dynamic<Money> =>
  variantTag(subform).bind((tag) =>
    tag === "Discount"
      ? amount(queryValidated(subform.subforms.Discount.value)).map(additiveNegate)
      : combine(amount(lineTotal(subform.subforms.Item)), itemDiscount(subform.subforms.Item), sub),
  );

/** Made with what shows it: a receipt with one empty line. */
export function newManualReceiptForm() {
  const hasTried = newRef(false);
  const form = makeForm(["ManualReceipt"], receiptForm, {
    footerExtra: { initial: "" },
    items: { initItem: initEntry },
    paymentMethod: { initial: "Cash", options: validDyn(paymentOptions()) },
    vatId: { initial: "" },
  });
  addContext(showErrorsContext(hasTried.dynamic), form);
  function addEntry(tag: EntryTag): void {
    merge(tag, addListItem(form.items).subform.tag);
  }
  addEntry("Item");
  return {
    form,
    addEntry,
    total: listItemsDyn(form.items)
      .bind((entries) => combineAll(entries.map(entryAmount)))
      .map(additiveSum),
    /** What was entered; from the first time on, errors show. */
    submit() {
      hasTried.write(true);
      return queryValidated(form).read();
    },
  };
}

/** The receipt, checked. */
export function manualReceipt(entered: ManualReceipt): Validated<(mode: ReceiptDiscountMode) => FiscalReceipt> {
  const { footerExtra, paymentMethod, vatId } = entered;
  const items = entered.items.flatMap((entry): readonly ReceiptItem[] => {
    if (entry.tag === "Discount") return [];
    const { productName, vat, quantity, price, discount } = entry;
    const total = scaleMoney(quantity, price);
    const name = fiscalItemNameWithVat(productName, vat);
    return [{ productName: name, vat, quantity, price, total, description: undefined, discount }];
  });
  const discounts = entered.items.flatMap((entry) => (entry.tag === "Discount" ? [entry] : []));
  const total = itemsAndDiscountsSum({ items, discounts });
  return prepareReceipt({
    items,
    discounts,
    total,
    paymentMethod: [{ id: paymentMethod, description: undefined, amount: total }],
    vatId: buyerVatId(vatId),
    footerExtra: { orderNumber: undefined, info: footerExtra.split("\n") },
  });
}
