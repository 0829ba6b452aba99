import "../till.css";
import { noMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { enumeration, int } from "../../../core/schema.ts";
import type { TypeOf } from "../../../core/schema.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { attr, withClass } from "../../../fennic/dom/props.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import { showErrorsContext } from "../../../form/context.ts";
import { formField } from "../../../form/field.ts";
import type { Rule } from "../../../form/field.ts";
import { selectLike, selectOption, textInput } from "../../../form/fieldOperations.ts";
import { addContext, makeForm, merge, queryValidated } from "../../../form/form.ts";
import {
  formElement,
  formGroup,
  formGroupField,
  formSection,
  hiddenSubmitButton,
  onSubmitPrevent,
  sectionNoBorderTop,
} from "../../../form/formLayout.ts";
import { mdcRadioGroupField } from "../../../form/mdcRadio.ts";
import { mdcTextField } from "../../../form/mdcTextField.ts";
import type { TextFieldOptions } from "../../../form/mdcTextField.ts";
import { recordForm } from "../../../form/recordForm.ts";
import { replacedByTyping } from "../../../form/replacedByTyping.ts";
import { fieldTextCodecInt, fieldTextCodecMoney } from "../../../form/textCodec.ts";
import { requireNonEmptyText, validateAtLeast, validateAtMost } from "../../../form/validations.ts";
import { validDyn } from "../../../form/value.ts";
import { variantForm, variantFormWidget } from "../../../form/variantForm.ts";
import { currencyUnit } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { ExtraDiscount } from "../../../model/checkout/promotionalItem.ts";
import { withFieldId } from "../../../ui/action.ts";
import { autofocus, dataTestId } from "../../../ui/attributes.ts";
import { leadingIcon, mdcButton } from "../../../ui/buttons.ts";
import { container, mainContent, section } from "../../../ui/elements.ts";
import { alwaysTrue, fixedFooter } from "../../../ui/fixedFooter.ts";
import { iconRemove } from "../../../ui/icons.ts";
import { defaultToolbar } from "../../../ui/pageLayout.ts";
import { appToolbar } from "../../../ui/toolbar.ts";
import type { Session } from "../../session.ts";

const PrizeTag = enumeration(["PercentageDiscount", "PriceDiscount"]);
type PrizeTag = TypeOf<typeof PrizeTag>;
const discountForm = recordForm({
  name: formField<string>(),
  prize: variantForm({ PercentageDiscount: [formField<number>()], PriceDiscount: [formField<Money>()] }),
});
const notNegative: Rule<number> = validateAtLeast(validDyn(0), int); // an amount counts in hundredths

interface ExtraDiscountEnv extends Pick<Session, "globalInfo"> {
  readonly currency: Currency;
  readonly current: ExtraDiscount | undefined;
  readonly cancel: () => void;
  readonly save: (discount: ExtraDiscount) => void;
  readonly delete: () => void;
}

function newDiscountForm({ current }: ExtraDiscountEnv) {
  const form = makeForm(["ExtraDiscountForm"], discountForm, {
    name: { initial: translateText("views.newOrder.extraDiscount.defaultName"), validations: [requireNonEmptyText] },
    prize: {
      tag: {
        initial: "PercentageDiscount",
        options: validDyn([
          selectOption<PrizeTag>(translateText("views.newOrder.extraDiscount.kindPercentage"), "PercentageDiscount"),
          selectOption<PrizeTag>(translateText("views.newOrder.extraDiscount.kindAmount"), "PriceDiscount"),
        ]),
      },
      PercentageDiscount: { initial: 0, validations: [notNegative, validateAtMost(validDyn(100), int)] },
      PriceDiscount: { initial: noMoney, validations: [notNegative] },
    },
  });
  if (current) merge(current, form);
  return form;
}

function discountFields(form: ReturnType<typeof newDiscountForm>, currency: Currency): void {
  const inGroup = (content: () => void): void => formGroup(() => formGroupField(content));
  let isOpening = true;
  const valueField = (options: TextFieldOptions): void => {
    const focus = isOpening ? [autofocus] : []; // all else is mostly right as it stands
    isOpening = false;
    mdcTextField({ ...options, inputProps: [replacedByTyping, ...focus] });
  };
  inGroup(() =>
    mdcTextField({ field: textInput(form.name), label: translateText("views.newOrder.extraDiscount.description") }),
  );
  const kind = selectLike(form.prize.tag, PrizeTag);
  mdcRadioGroupField({ field: kind, label: translateText("views.newOrder.extraDiscount.kind") });
  inGroup(() =>
    variantFormWidget(form.prize, {
      PercentageDiscount(field) {
        const label = translateText("views.newOrder.extraDiscount.valuePercentage");
        valueField({ field: textInput(field, fieldTextCodecInt), label, inputMode: "numeric" });
      },
      PriceDiscount(field) {
        const label = translateText("views.newOrder.extraDiscount.valueAmount");
        const unit = currencyUnit(currency);
        valueField({ field: textInput(field, fieldTextCodecMoney), label, unit, inputMode: "decimal" });
      },
    }),
  );
}

/** The page on which staff take something off the order's price. */
export function extraDiscountFormView(env: ExtraDiscountEnv): void {
  const { cancel, globalInfo, save } = env;
  const form = newDiscountForm(env);
  const hasSubmitted = newRef(false);
  addContext(showErrorsContext(hasSubmitted.dynamic), form);
  const entered = queryValidated(form);
  function submit(): void {
    hasSubmitted.write(true);
    const discount = entered.read();
    if (discount.ok && discount.value.prize.contents !== 0) save(discount.value);
  }

  appToolbar({
    ...defaultToolbar(globalInfo),
    title: constDyn(translateText("views.newOrder.cart.extraDiscount")),
    button: constDyn("Back"),
    navigationButtonClicked: cancel,
  });
  const formProps = [dataTestId("extraDiscountForm"), attr("novalidate", ""), onSubmitPrevent(submit)];
  mainContent(() =>
    container([withClass("container--limited")], () =>
      section([withClass("section--no-header")], () =>
        formElement([withClass("till-form"), ...formProps], () => {
          formSection([sectionNoBorderTop], () => discountFields(form, env.currency));
          hiddenSubmitButton();
        }),
      ),
    ),
  );
  fixedFooter(alwaysTrue, "SpaceBetween", () => {
    mdcButton(withFieldId("ExtraDiscount.delete", env.delete), { icons: leadingIcon(iconRemove) }, () =>
      text(translateText("generic.remove")),
    );
    mdcButton(withFieldId("ExtraDiscount.save", submit), { props: [withClass("mdc-button--raised")] }, () =>
      text(translateText("generic.save")),
    );
  });
}
