import { dayOf } from "../../core/day.ts";
import type { Day } from "../../core/day.ts";
import type { Result } from "../../core/result.ts";
import { asyncRequest } from "../../fennic/asyncRequest.ts";
import type { RequestState } from "../../fennic/asyncRequest.ts";
import { combine, constDyn, forEachDyn, holdLastJustDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { refreshDynOn } from "../../fennic/dom/dynWidget.ts";
import type { SelectEntry } from "../../fennic/dom/select.ts";
import type { Event } from "../../fennic/event.ts";
import { newRef } from "../../fennic/ref.ts";
import { showErrorsContext } from "../../form/context.ts";
import { formField } from "../../form/field.ts";
import { addContext, makeForm, merge, queryValidated } from "../../form/form.ts";
import { recordForm } from "../../form/recordForm.ts";
import { alwaysValidDyn } from "../../form/value.ts";
import { translateText } from "../../i18n/texts.ts";
import type { VatId } from "../../model/ids.ts";
import type { Invoice, InvoiceServiceType } from "../../model/invoices/invoice.ts";
import { normalizeVatId } from "../../model/invoices/vatIdRules.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { Session } from "../session.ts";
import { buyerFromCompanyData, detailsFromInvoice } from "./buyerDetails.ts";
import type { BuyerDetails } from "./buyerDetails.ts";
import { invoiceServiceTypeLabel } from "./orderInvoice.ts";
import { isPaidByTransfer, liveOrder } from "./submitInvoice.ts";
import type { InvoiceEntry, SubmitInvoiceEnv } from "./submitInvoice.ts";

export interface EditInvoiceEnv extends SubmitInvoiceEnv, Pick<Session, "globalInfo"> {}

/** The order, also one that is too old for live data or gets so meanwhile. */
export function invoicedOrder(env: EditInvoiceEnv): Dynamic<OrderInfo | undefined> {
  const { orderId, orderStore, restaurantId } = env;
  const found = orderStore.orderWithFallback(orderId, restaurantId);
  return holdLastJustDyn(combine(liveOrder(env), found, (live, asked) => live ?? asked));
}

type StoredInvoice = Result<Invoice | undefined, string>;
/** The invoice to be corrected, if there is one; a new one isn't asked for. */
export function storedInvoice({ backend, mode, networkError, orderId }: EditInvoiceEnv, again: Event<void>) {
  if (mode === "CreateInvoice") return constDyn<RequestState<StoredInvoice>>({ tag: "NotRequested" });
  async function load(signal: AbortSignal): Promise<StoredInvoice> {
    const answer = await backend.getInvoiceCompanyData({ orderId }, signal);
    const stored: StoredInvoice = answer.ok ? { ok: true, value: answer.value.invoiceData } : answer;
    if (!stored.ok || !stored.value) networkError(translateText("invoice.error.failedToDownloadData"));
    return stored;
  }
  return asyncRequest(refreshDynOn(() => load, again));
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
    if (held?.vatId !== undefined && nipField.read() === undefined) nipField.write(normalizeVatId(held.vatId));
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
