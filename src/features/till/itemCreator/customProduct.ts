import { Money, noMoney } from "../../../core/money.ts";
import { optional } from "../../../core/schema.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { showErrorsContext } from "../../../form/context.ts";
import { formField } from "../../../form/field.ts";
import { liveInput, optionalSelectOptions, selectLike, textInput } from "../../../form/fieldOperations.ts";
import { addContext, makeForm, queryValidated } from "../../../form/form.ts";
import { formGroup, formGroupDense, formGroupField } from "../../../form/formLayout.ts";
import { mdcSelectField } from "../../../form/mdcSelect.ts";
import { mdcTextField } from "../../../form/mdcTextField.ts";
import { recordForm } from "../../../form/recordForm.ts";
import { replacedByTyping } from "../../../form/replacedByTyping.ts";
import { fieldTextCodecMoney } from "../../../form/textCodec.ts";
import { requireNonEmptyText, validateAtLeast } from "../../../form/validations.ts";
import { validatedDynMaybe, validDyn } from "../../../form/value.ts";
import { currencyUnit } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { CustomProductKey } from "../../../model/menu/cartKeys.ts";
import { VatRate } from "../../../model/menu/vocabulary.ts";
import { autofocus } from "../../../ui/attributes.ts";
import { vatRateOptions } from "../../cart/vatLabels.ts";

const customProductForm = recordForm({
  name: formField<string>(),
  price: formField<Money>(),
  vatRate: formField<VatRate | undefined>(),
});

interface CustomProductSettings {
  readonly initial: CustomProductKey;
  readonly currency: Currency;
  readonly fiscalizationEnabled: boolean;
  readonly showErrors: Dynamic<boolean>;
  /** Its name is still to be typed. */
  readonly isNew: boolean;
}

const inGroup = (content: () => void): void => formGroup([formGroupDense], () => formGroupField(content));

/** Fields for something that isn't in the menu. Gives it as entered, while everything about it is right. */
export function customProductEditor(settings: CustomProductSettings): Dynamic<CustomProductKey | undefined> {
  const { currency, fiscalizationEnabled, initial, isNew, showErrors } = settings;
  const form = makeForm(["CustomProduct"], customProductForm, {
    name: { initial: initial.name, validations: [requireNonEmptyText] },
    price: { initial: initial.price, validations: [validateAtLeast(validDyn(noMoney), Money)] },
    vatRate: {
      initial: fiscalizationEnabled ? initial.vatRate : undefined,
      options: validDyn(optionalSelectOptions("N/A", vatRateOptions)),
    },
  });
  addContext(showErrorsContext(showErrors), form);
  inGroup(() =>
    mdcTextField({
      field: liveInput(textInput(form.name)),
      label: translateText("views.newOrder.customProduct.name"),
      inputProps: isNew ? [autofocus, replacedByTyping] : [],
    }),
  );
  inGroup(() =>
    mdcTextField({
      field: liveInput(textInput(form.price, fieldTextCodecMoney)),
      label: translateText("views.newOrder.customProduct.price"),
      unit: currencyUnit(currency),
      inputMode: "decimal",
      inputProps: [replacedByTyping],
    }),
  );
  if (fiscalizationEnabled) {
    const field = selectLike(form.vatRate, optional(VatRate));
    inGroup(() => mdcSelectField({ field, label: translateText("views.newOrder.customProduct.vatRate") }));
  }
  return validatedDynMaybe(queryValidated(form));
}
