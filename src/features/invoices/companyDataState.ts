import type { Backend } from "../../backend/backend.ts";
import { services } from "../../backend/methods.ts";
import { callRpcService } from "../../backend/rpcService.ts";
import { asyncRequest } from "../../fennic/asyncRequest.ts";
import { combine, constDyn, forEachDyn, holdUniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import type { Ref } from "../../fennic/ref.ts";
import { showErrorsContext } from "../../form/context.ts";
import { formField } from "../../form/field.ts";
import { textInput } from "../../form/fieldOperations.ts";
import type { TextInput } from "../../form/fieldOperations.ts";
import { addContext, makeForm, merge, queryValidated } from "../../form/form.ts";
import { recordForm } from "../../form/recordForm.ts";
import { chainValidations, requireNonEmptyText, validatePostcode } from "../../form/validations.ts";
import { translateText } from "../../i18n/texts.ts";
import { fieldTextCodecVatId, VatId } from "../../model/ids.ts";
import { normalizeVatId, validateVatIdChecksum, validateVatIdLength } from "../../model/invoices/vatIdRules.ts";
import { detailsFromRegister, isCompanyDataComplete } from "./buyerDetails.ts";
import type { BuyerDetails } from "./buyerDetails.ts";

export interface CompanyDataInput {
  readonly backend: Pick<Backend, "fetch" | "requestHeaders" | "url">;
  /** Gets the VAT id once it is right. One that it has already is shown. */
  readonly nipField: Ref<VatId | undefined>;
  /** Gets the company: at any time the one of that VAT id, or none. */
  readonly gusDataField: Ref<BuyerDetails | undefined>;
  /** The VAT id can't be changed. */
  readonly readOnly: Dynamic<boolean>;
  /** The buyer of an invoice that exists: it stays until staff type another VAT id. */
  readonly editMode: boolean;
}

const text = formField<string>();
const detailsForm = recordForm({
  name: text,
  street: text,
  streetNumber: text,
  apartmentNumber: text,
  postcode: text,
  city: text,
});
const required = { initial: "", validations: [requireNonEmptyText] };
const noDetails = detailsFromRegister({});

export function companyDataState({ backend, nipField, gusDataField, editMode }: CompanyDataInput) {
  const vatId = makeForm(["nip"], formField(VatId), {
    normalize: constDyn(normalizeVatId),
    validations: [chainValidations([validateVatIdLength, validateVatIdChecksum])],
  });
  /** What staff type in; it counts only once they have confirmed it. */
  const details = makeForm(["gusData"], detailsForm, {
    name: required,
    street: required,
    streetNumber: required,
    apartmentNumber: { initial: "" },
    postcode: { initial: "", validations: [validatePostcode] },
    city: required,
  });
  const editing = newRef(false);
  const canEdit = newRef(editMode);

  const sought = newRef<VatId | undefined>(undefined);
  // Another VAT id ends the look-up before it, so that no company gets a VAT id that isn't its own.
  const lookup = asyncRequest(
    sought.dynamic.map((id) => {
      if (id === undefined) return undefined;
      const request = { krsNumber: undefined, registry: "GUS", vatId: id } as const;
      return (signal: AbortSignal) => callRpcService(services.fetchCompanyData, backend, request, signal);
    }),
  );
  const problems = lookup.map((state) =>
    state.tag === "RequestDone" && !state.contents.ok
      ? [translateText("views.gusCompanyData.retrieveDataFailedFillDataManually")]
      : [],
  );

  const entered = holdUniqDyn(queryValidated(vatId).map((state) => (state.ok ? state.value : undefined)));
  forEachDyn((id) => {
    if (id !== undefined && id !== entered.read()) merge(id, vatId);
  }, nipField.dynamic);
  let canReplace = !editMode; // an old invoice keeps its buyer until staff type
  forEachDyn((id) => {
    const company = gusDataField.read();
    if (id === undefined || !canReplace || (company && id === nipField.read())) return sought.write(undefined);
    if (company) merge(noDetails, details); // else they were typed in, and only the VAT id was wrong
    gusDataField.write(undefined);
    nipField.write(id);
    sought.write(id);
  }, entered);
  forEachDyn((state) => {
    if (state.tag !== "RequestDone") return;
    canEdit.write(true);
    const found = state.contents.ok ? detailsFromRegister(state.contents.value) : undefined;
    if (found) {
      merge(found, details);
      gusDataField.write(found);
    }
    if (!found || !isCompanyDataComplete(found)) editing.write(true);
  }, lookup);

  const input = textInput(vatId, fieldTextCodecVatId);
  // Also of an order's own VAT id staff are told what is wrong with it.
  addContext(showErrorsContext(input.displayedValue.map((shown) => !editMode && shown !== "")), vatId);
  const isUnfinished = newRef(false);
  const vatIdInput: TextInput = {
    ...input,
    isLive: true,
    onChange(typed) {
      canReplace = true;
      isUnfinished.write(normalizeVatId(typed).length < 10);
      input.onChange(typed);
    },
    onTouch() {
      isUnfinished.write(false);
      input.onTouch();
    },
    displayedErrors: combine(isUnfinished.dynamic, input.displayedErrors, problems, (unfinished, errors, failures) =>
      unfinished ? [] : [...errors, ...failures],
    ),
  };

  const typedDetails = queryValidated(details);
  function edit(): void {
    const company = gusDataField.read();
    if (company) merge(company, details);
    editing.write(true);
  }
  function confirm(): void {
    const typed = typedDetails.read();
    if (typed.ok) {
      sought.write(undefined); // staff know better than the register
      gusDataField.write(typed.value);
    }
    editing.write(false);
  }

  return {
    vatIdInput,
    /** What the input shows is the caller's VAT id, hyphens aside. */
    isVatIdShown: combine(
      input.displayedValue,
      nipField.dynamic,
      (shown, id = VatId("")) => normalizeVatId(shown) === id,
    ),
    isLookingUp: lookup.map(({ tag }) => tag === "RequestPending"),
    details,
    canConfirm: typedDetails.map(({ ok }) => ok),
    editing: editing.dynamic,
    canEdit: canEdit.dynamic,
    edit,
    cancel: () => editing.write(false),
    confirm,
  };
}
export type CompanyDataState = ReturnType<typeof companyDataState>;
