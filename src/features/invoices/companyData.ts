import "./invoices.css";
import { el, text } from "../../fennic/dom/builder.ts";
import type { Prop } from "../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../fennic/dom/dynWidget.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { combine } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { FormField } from "../../form/field.ts";
import { liveInput, textInput } from "../../form/fieldOperations.ts";
import { formGroup, formSection, groupFieldFull, groupFieldTight, groupFieldWide } from "../../form/formLayout.ts";
import { mdcIndeterminateProgress } from "../../form/mdcProgress.ts";
import { groupTextField, requiredSignClass } from "../../form/mdcTextField.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import { withFieldId } from "../../ui/action.ts";
import { autofocus, disabledWhen } from "../../ui/attributes.ts";
import { mdcTextButton } from "../../ui/buttons.ts";
import { makeSimpleDialog } from "../../ui/dialog.ts";
import { lineBreak, plainDiv } from "../../ui/elements.ts";
import { formDialog } from "../../ui/formDialog.ts";
import { isFilled } from "./buyerDetails.ts";
import type { BuyerDetails } from "./buyerDetails.ts";
import { companyDataState } from "./companyDataState.ts";
import type { CompanyDataInput, CompanyDataState } from "./companyDataState.ts";

function companyDataSummary({ name, street, streetNumber, apartmentNumber, postcode, city }: BuyerDetails): void {
  const apartment = isFilled(apartmentNumber) ? `/ ${apartmentNumber}` : apartmentNumber;
  plainDiv([withClass("invoice-buyer__summary")], () => {
    el("strong", [], () => text(name));
    lineBreak();
    text([street, streetNumber, apartment].join(" "));
    lineBreak();
    text(`${postcode} ${city}`);
  });
}

const acceptChangesDialog = (save: () => void): (() => void) =>
  makeSimpleDialog((close) => {
    const submit = (): void => {
      save();
      close();
    };
    const confirm = translateText("generic.save");
    formDialog({ title: undefined, submit, close, testId: "GUSCompanyData", confirm }, () =>
      text(translateText("generic.acceptChanges")),
    );
  });

function companyDataEditForm({ details, canConfirm, cancel }: CompanyDataState, confirm: () => void): void {
  const entry = (field: FormField<string>, label: PlainKey, size: readonly Prop[] = [], isRequired = true): void => {
    const props = isRequired ? [requiredSignClass] : [];
    groupTextField({ field: liveInput(textInput(field)), label: translateText(label), props }, ...size);
  };
  formGroup(() => entry(details.name, "print.invoice.companyName", [groupFieldFull]));
  formGroup(() => {
    entry(details.street, "print.invoice.street");
    entry(details.streetNumber, "print.invoice.houseNumber", [groupFieldTight]);
    entry(details.apartmentNumber, "deliveryAddress.apartmentNumber", [groupFieldTight], false);
  });
  formGroup(() => {
    entry(details.city, "print.invoice.city", [groupFieldWide]);
    entry(details.postcode, "print.invoice.postCode", [groupFieldTight]);
  });
  formGroup(() => {
    mdcTextButton(withFieldId("GUSCompanyData.cancel", cancel), [], () => text(translateText("generic.cancel")));
    const props = [withClass("mdc-button--raised"), disabledWhen(canConfirm.map((can) => !can))];
    mdcTextButton(withFieldId("GUSCompanyData.confirm", confirm), props, () => text(translateText("generic.confirm")));
  });
}

/**
 * Asks for a buyer's VAT id and looks the company up, or has staff type it in. Tells whether the VAT id that the caller has
 * is the one shown: else it must not be used.
 */
export function gusCompanyData(input: CompanyDataInput): Dynamic<boolean> {
  const { gusDataField, readOnly } = input;
  const state = companyDataState(input);
  const { canEdit, edit, editing, isLookingUp, isVatIdShown, vatIdInput } = state;
  const confirm = acceptChangesDialog(state.confirm);
  const isAskedFor = !input.editMode && vatIdInput.displayedValue.read() === "";
  const company = combine(isVatIdShown, gusDataField.dynamic, (isShown, details) => (isShown ? details : undefined));
  formSection([withClass("invoice-buyer")], () => {
    formGroup(() =>
      groupTextField({
        field: vatIdInput,
        label: translateText("generic.vatId"),
        inputMode: "numeric",
        disabled: readOnly,
        inputProps: [disabledWhen(readOnly), ...(isAskedFor ? [autofocus] : [])],
      }),
    );
    whenDyn(isLookingUp, mdcIndeterminateProgress);
    whenDyn(editing, () => companyDataEditForm(state, confirm));
    whenDyn(
      editing.map((isOpen) => !isOpen),
      () => {
        dynWidgetWith(company, (details) => details && companyDataSummary(details));
        whenDyn(
          combine(canEdit, isVatIdShown, (can, isShown) => can && isShown),
          () => mdcTextButton(withFieldId("GUSCompanyData.edit", edit), [], () => text(translateText("generic.edit"))),
        );
      },
    );
  });
  return isVatIdShown;
}
