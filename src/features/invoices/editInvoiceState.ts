import { dayOf } from "../../core/day.ts";
import type { Day } from "../../core/day.ts";
import type { Result } from "../../core/result.ts";
import { combine, constDyn, forEachDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { SelectEntry } from "../../fennic/dom/select.ts";
import { newRef } from "../../fennic/ref.ts";
import { showErrorsContext } from "../../form/context.ts";
import { formField } from "../../form/field.ts";
import { addContext, makeForm, merge, queryValidated } from "../../form/form.ts";
import { recordForm } from "../../form/recordForm.ts";
import { alwaysValidDyn } from "../../form/value.ts";
import { translateText } from "../../i18n/texts.ts";
import type { VatId } from "../../model/ids.ts";
import type { Invoice, InvoiceServiceType } from "../../model/invoices/invoice.ts";
import { buyerVatId } from "../../model/invoices/vatIdRules.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { loadPageData } from "../../ui/loading.ts";
import type { Loading } from "../../ui/loading.ts";
import type { Session } from "../session.ts";
import { buyerFromCompanyData, detailsFromInvoice } from "./buyerDetails.ts";
import type { BuyerDetails } from "./buyerDetails.ts";
import { invoiceServiceTypeLabel } from "./orderInvoice.ts";
import { isPaidByTransfer } from "./submitInvoice.ts";
import type { InvoiceEntry, SubmitInvoiceEnv } from "./submitInvoice.ts";

export interface EditInvoiceEnv extends SubmitInvoiceEnv, Pick<Session, "globalInfo" | "networkError"> {}

type StoredInvoice = Result<Invoice | undefined, string>;
/** The invoice to be corrected, if there is one; a new one isn't asked for. */
export function storedInvoice(
  { backend, mode, networkError, orderId }: EditInvoiceEnv,
  order: Dynamic<OrderInfo | undefined>,
): Loading<Invoice | undefined> {
  const none: StoredInvoice = { ok: true, value: undefined };
  async function load(signal: AbortSignal): Promise<StoredInvoice> {
    const answer = await backend.getInvoiceCompanyData({ orderId }, signal);
    if (!answer.ok || !answer.value.invoiceData) networkError(translateText("invoice.error.failedToDownloadData"));
    if (answer.ok) return { ok: true, value: answer.value.invoiceData };
    const held = order.read();
    return held && !held.invoiceInfo ? none : answer; // it gets its first one
  }
  return loadPageData(mode === "CreateInvoice" ? () => none : load);
}

const invoiceForm = recordForm({
  invoiceServiceType: formField<InvoiceServiceType>(),
  issueDate: formField<Day>(),
  saleDate: formField<Day>(),
  dueDate: formField<Day>(),
  note: formField<string>(),
});

const serviceTypes: readonly InvoiceServiceType[] = ["ProductNames", "CateringService", "GastroService"];

export function editInvoiceState(
  { now }: EditInvoiceEnv,
  order: Dynamic<OrderInfo | undefined>,
  stored: Invoice | undefined,
) {
  const serviceTypeEditable = order.map((held) => held !== undefined && held.receiptInfo === undefined);
  const hasDueDate = order.map((held) => held !== undefined && isPaidByTransfer(held));
  const today = dayOf(now());
  const { issueDate = today, saleDate = today, dueDate = today, note = "" } = stored ?? {};
  // Without its own type an invoice must get one from staff: to assume one could rename all its lines.
  const serviceType = stored ? stored.serviceType : "ProductNames";
  const form = makeForm(["EditInvoice"], invoiceForm, {
    invoiceServiceType: {
      ...(serviceType && { initial: serviceType }),
      options: alwaysValidDyn(
        serviceTypeEditable.map((isEditable) =>
          serviceTypes.map((key): SelectEntry<InvoiceServiceType> => ({
            tag: "Option",
            key,
            label: invoiceServiceTypeLabel(key),
            disabled: !isEditable && key !== "ProductNames",
          })),
        ),
      ),
    },
    issueDate: { initial: issueDate },
    saleDate: { initial: saleDate },
    dueDate: { initial: dueDate },
    note: { initial: note },
  });
  addContext(showErrorsContext(constDyn(true)), form);
  forEachDyn((isShown) => {
    if (!isShown) merge(dueDate, form.dueDate); // what can't be seen can't be wrong
  }, hasDueDate);

  const nipField = newRef<VatId | undefined>(undefined);
  const storedCompany = stored && detailsFromInvoice(stored.buyer);
  const gusDataField = newRef<BuyerDetails | undefined>(storedCompany);
  forEachDyn((held) => {
    if (nipField.read() === undefined) nipField.write(buyerVatId(held?.vatId));
  }, order);
  // The form of a company doesn't hold all that an invoice can know of it.
  const buyer = combine(nipField.dynamic, gusDataField.dynamic, (vatId, company) => {
    const data = company && vatId && buyerFromCompanyData(company, vatId);
    return data && company === storedCompany ? { ...data, bdo: stored?.buyer.bdo } : data;
  });
  return {
    form,
    nipField,
    gusDataField,
    serviceTypeEditable,
    hasDueDate,
    /** What is to be sent; absent while something is missing or wrong. */
    entry: combine(queryValidated(form), buyer, (fields, company): InvoiceEntry | undefined =>
      fields.ok && company ? { ...fields.value, buyer: company } : undefined,
    ),
  };
}
export type EditInvoiceState = ReturnType<typeof editInvoiceState>;
