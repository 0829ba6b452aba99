import "./invoices.css";
import type { Day } from "../../core/day.ts";
import { text } from "../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { combine, constDyn, holdUniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { FormField } from "../../form/field.ts";
import { refLike, selectLike, textInput } from "../../form/fieldOperations.ts";
import {
  formElement,
  formGroup,
  formGroupField,
  formSection,
  groupFieldNoGrow,
  groupFieldWide,
  onSubmitPrevent,
} from "../../form/formLayout.ts";
import { mdcRadioGroupField } from "../../form/mdcRadio.ts";
import { mdcDateSelect } from "../../form/mdcSelect.ts";
import { groupTextField } from "../../form/mdcTextField.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import { InvoiceServiceType } from "../../model/invoices/invoice.ts";
import type { Invoice } from "../../model/invoices/invoice.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { orderWithFallback } from "../../stores/orderById.ts";
import { dataFieldId, testIdAttr } from "../../ui/attributes.ts";
import { makeSimpleDialog } from "../../ui/dialog.ts";
import { mainContent, section, pageColumn } from "../../ui/elements.ts";
import { formDialog } from "../../ui/formDialog.ts";
import { whenLoaded } from "../../ui/loading.ts";
import { defaultToolbar, pageWithToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { saveFooter } from "../../ui/saveFooter.ts";
import { gusCompanyData } from "./companyData.ts";
import { editInvoiceState, storedInvoice } from "./editInvoiceState.ts";
import type { EditInvoiceEnv, EditInvoiceState } from "./editInvoiceState.ts";
import { submitInvoice } from "./submitInvoice.ts";

function dateField(field: FormField<Day>, label: PlainKey): void {
  const day = refLike(field);
  const valid = day.displayedErrors.map((messages) => messages.length === 0);
  formGroupField([groupFieldNoGrow], () =>
    mdcDateSelect({ field: day, label: translateText(label), valid, outlined: true }),
  );
}

function invoiceFields({ form, hasDueDate }: EditInvoiceState): void {
  formSection(() => {
    formGroup(() => {
      dateField(form.issueDate, "print.invoice.issueDate");
      dateField(form.saleDate, "print.invoice.saleDate");
      whenDyn(hasDueDate, () => dateField(form.dueDate, "print.invoice.dueDate"));
    });
    formGroup(() =>
      groupTextField({ field: textInput(form.note), label: translateText("print.invoice.note") }, groupFieldWide),
    );
  });
  formSection(() =>
    mdcRadioGroupField({
      field: selectLike(form.invoiceServiceType, InvoiceServiceType),
      label: translateText("print.invoice.serviceName.label"),
      wrapper: (radio) => formGroupField([groupFieldNoGrow], radio),
    }),
  );
}

/** What the buttons say, by what they do. */
const actionLabels = {
  CreateInvoice: { print: "invoice.action.issueAndPrint", only: "invoice.action.issue" },
  EditInvoice: { print: "invoice.action.saveAndPrint", only: "generic.save" },
} as const;
const questions = { print: "invoice.message.saveAndReprintConfirm", only: "invoice.message.saveConfirm" } as const;

function invoiceFooter(env: EditInvoiceEnv, state: EditInvoiceState, isVatIdShown: Dynamic<boolean>): void {
  const { exit, mode, print, restaurantId } = env;
  const { isRunning, run } = submitInvoice(env);
  const canSubmit = combine(state.entry, isVatIdShown, (entry, isShown) => entry !== undefined && isShown);
  function submit(): void {
    const entry = state.entry.read();
    if (entry && canSubmit.read()) run(entry);
  }
  const way = print.mPrintInvoiceD(restaurantId).map((printInvoice) => (printInvoice ? "print" : "only"));
  const confirm = makeSimpleDialog((close) => {
    const kind = way.read();
    formDialog(
      {
        title: translateText(questions[kind]),
        submit,
        close,
        testId: "EditInvoice",
        confirm: translateText(actionLabels.EditInvoice[kind]),
        isRunning,
      },
      () => text(translateText("invoice.message.invoiceEditWarning")),
    );
  });
  dynWidgetWith(holdUniqDyn(way), (kind) =>
    saveFooter({
      cancel: exit,
      cancelProps: [testIdAttr("reject"), dataFieldId("EditInvoice.reject")],
      save: { isRunning, run: mode === "EditInvoice" ? confirm : submit },
      canSave: canSubmit,
      confirm: translateText(actionLabels[mode][kind]),
      confirmProps: [testIdAttr("accept"), dataFieldId("EditInvoice.accept")],
    }),
  );
}

function invoiceEditor(env: EditInvoiceEnv, order: Dynamic<OrderInfo | undefined>, stored: Invoice | undefined): void {
  const state = editInvoiceState(env, order, stored);
  const isVatIdShown = pageColumn(() =>
    section([withClass("section--no-header")], () =>
      formElement([withClass("invoice-form"), onSubmitPrevent(() => {})], () => {
        const isShown = gusCompanyData({
          ...state,
          backend: env.backend,
          readOnly: state.serviceTypeEditable.map((isEditable) => !isEditable),
          editMode: env.mode === "EditInvoice",
        });
        invoiceFields(state);
        return isShown;
      }),
    ),
  );
  invoiceFooter(env, state, isVatIdShown);
}

/** Issues the invoice of an order, or corrects it. */
export function editInvoicePage(env: EditInvoiceEnv): PageLayout {
  const { order } = orderWithFallback(env, env);
  const stored = storedInvoice(env, order);
  const title = env.mode === "CreateInvoice" ? "print.invoice.createInvoice" : "print.invoice.editInvoice";
  return pageWithToolbar({
    toolbar: { ...defaultToolbar(env.globalInfo), title: constDyn(translateText(title)) },
    // Not before the stored invoice is there: what staff type would mix with it, or take the place of its dates and note.
    body: () => whenLoaded(stored, (invoice) => invoiceEditor(env, order, invoice), mainContent),
  });
}
