import "../till.css";
import type { Money } from "../../../core/money.ts";
import { equal, int, optional } from "../../../core/schema.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { dynText, el, text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, dynWidgetWithUniq, whenDyn, whenJustDyn } from "../../../fennic/dom/dynWidget.ts";
import { attr, attrs, dynClassWhen, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, holdLastJustDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { afterPress } from "../../../form/afterPress.ts";
import {
  choiceFieldWithLabels,
  fieldWithId,
  selectChoices,
  selectLike,
  selectOption,
  textInput,
} from "../../../form/fieldOperations.ts";
import type { TextInput } from "../../../form/fieldOperations.ts";
import {
  formCaption,
  formElement,
  formGroup,
  formGroupField,
  formSection,
  groupFieldWide,
  onSubmitPrevent,
  sectionNoBorderTop,
} from "../../../form/formLayout.ts";
import { mdcRadioGroupField } from "../../../form/mdcRadio.ts";
import { mdcChoiceChips } from "../../../form/mdcTabs.ts";
import { groupTextField, mdcTextArea, requiredSignClass, requiredSignClassWhen } from "../../../form/mdcTextField.ts";
import type { TextFieldOptions } from "../../../form/mdcTextField.ts";
import { fieldTextCodecMaybe, fieldTextCodecString } from "../../../form/textCodec.ts";
import { currencyUnit, formatMoney } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { GetAddressInfoResponse } from "../../../model/checkout/checkoutCalls.ts";
import { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import { fulfillmentMethodLabel } from "../../../model/orders/orderTexts.ts";
import { OrderOrigin } from "../../../model/orders/origin.ts";
import { PaymentMethod } from "../../../model/orders/payment.ts";
import type { Coordinates } from "../../../model/places.ts";
import { withFieldId } from "../../../ui/action.ts";
import { addressFields, zoneLabel } from "../../../ui/addressFields.ts";
import { autofocus, dataTestId, disabledWhen, unaided } from "../../../ui/attributes.ts";
import { mdcTextButton } from "../../../ui/buttons.ts";
import { distanceMapButton } from "../../../ui/distanceMapButton.ts";
import {
  listCol,
  listItemText,
  mdcListDiv,
  plainSpan,
  section,
  sectionHeader,
  listColMain,
} from "../../../ui/elements.ts";
import { icon } from "../../../ui/icon.ts";
import { iconChevronRight } from "../../../ui/icons.ts";
import { listItemButton } from "../../../ui/listItems.ts";
import { diagnosticAlert, simpleDiagnostic } from "../diagnostics.ts";
import type { Diagnostic } from "../diagnostics.ts";
import type { newOrderFormState } from "./formState.ts";

interface CustomerTabEnv {
  readonly currency: Currency;
  /** About the address. */
  readonly diagnostics: Dynamic<readonly Diagnostic[]>;
  readonly deliveryPrice: Dynamic<Money | undefined>;
  /** As clocks show it where the restaurant is. */
  readonly timeText: (time: UTCTime) => string;
  readonly showMap: (coordinates: Coordinates) => void;
  readonly searchDeliveryAddresses: () => void;
}

type Form = ReturnType<typeof newOrderFormState>;

const optionalText = fieldTextCodecMaybe(fieldTextCodecString);
type Entry = Pick<TextFieldOptions, "inputProps" | "props" | "unit">;
const entry = (field: TextInput, label: PlainKey, { inputProps = [], ...options }: Entry = {}): void =>
  groupTextField({ ...options, field, label: translateText(label), inputProps: [unaided, ...inputProps] });

function contactPart({ chosenFulfillmentMethod, order, phoneRequired }: Form, env: CustomerTabEnv): void {
  const { fullName, phone } = order.customer;
  formGroup(() => {
    entry(textInput(fullName), "generic.personName");
    entry(textInput(phone, optionalText), "generic.phone", {
      props: [requiredSignClassWhen(phoneRequired)],
      inputProps: [attr("type", "tel")],
    });
  });
  const isNoDelivery = chosenFulfillmentMethod.currentChoice.dynamic.map((method) => method !== "Delivery");
  const search = withFieldId("NewOrder.searchDeliveryAddresses", env.searchDeliveryAddresses);
  mdcTextButton(search, [disabledWhen(isNoDelivery)], () => text(translateText("deliveryAddress.search.button")));
}

// How the guest gets the order

function fulfillmentPart(form: Form, env: CustomerTabEnv): void {
  const { chosenFulfillmentMethod } = form;
  const methods = choiceFieldWithLabels(
    chosenFulfillmentMethod,
    (tag) => fulfillmentMethodLabel({ tag }),
    MenuFulfillmentMethod,
  );
  mdcRadioGroupField({
    field: fieldWithId("radios-delivery-method", methods),
    label: translateText("views.delivery.newOrder.fulfillmentMethod.title"),
  });
  const isChosen = (method: MenuFulfillmentMethod): Dynamic<boolean> =>
    chosenFulfillmentMethod.currentChoice.dynamic.map((chosen) => chosen === method);
  whenDyn(isChosen("DineIn"), () => tablePart(form));
  whenDyn(isChosen("Delivery"), () => deliveryPart(form, env));
  whenJustDyn(form.keptTime, (kept) =>
    zoneLine(() => {
      const wording = "views.incomingOrderDetails.acceptWithTimeDialog.descriptionWithDateTime";
      plainSpan(() => dynText(kept.map((time) => translateWith(wording, { time: env.timeText(time) }))));
      mdcTextButton(withFieldId("NewOrder.changeTime", form.changeTime), [], () =>
        text(translateText("generic.change")),
      );
    }),
  );
}

function tablePart(form: Form): void {
  const { changeDineInLocation, dineInLocationSelectableD: isSelectable, place, table, tableNumbers } = form;
  const hasTables = tableNumbers.length > 0;
  whenDyn(
    isSelectable.map((selectable) => selectable || hasTables),
    () =>
      formGroup(() => {
        formCaption(() => text(translateText("order.attributes.table")));
        if (hasTables) {
          const numbers = constDyn(tableNumbers.map((number) => selectOption<number | undefined>(`${number}`, number)));
          const field = selectChoices(table, optional(int), numbers);
          mdcChoiceChips({ field: fieldWithId("NewOrder.fulfillmentMethod.DineIn.location.Table.number", field) });
        }
        whenDyn(isSelectable, () =>
          mdcListDiv([withClass("list-bordered u-full-width")], () =>
            listItemButton(withFieldId("NewOrder.selectServingPoint", changeDineInLocation), () => {
              listColMain(() =>
                dynWidgetWith(place, (at) => {
                  if (at?.tag !== "ServingLocation") return text(translateText("views.newOrder.selectServingPoint"));
                  listItemText(() => text(at.areaName));
                  el("strong", [], () => text(at.pointName));
                }),
              );
              listCol(() => icon(iconChevronRight));
            }),
          ),
        );
      }),
  );
}

function deliveryPart(form: Form, env: CustomerTabEnv): void {
  formGroup(() => addressFields((part) => textInput(form.address[part]), true));
  termsPart(form, env);
}

/** What is known of the address. While another one is looked up it stays, so that nothing below it moves. */
function knownTerms({ addressLookup, hasOwnPrice }: Form, { deliveryPrice, diagnostics }: CustomerTabEnv) {
  const known = combine(
    addressLookup,
    hasOwnPrice,
    diagnostics,
    deliveryPrice,
    (lookup, isPriceEntered, notices, price) => {
      if (lookup.tag === "Loading") return undefined;
      const hasFailed = lookup.tag === "Failed";
      const failure = simpleDiagnostic("Warning", translateText("deliveryAddress.search.loadingError"));
      const found = lookup.tag === "Done" ? lookup.contents : undefined;
      return {
        hasFailed,
        isPriceEntered,
        notices: hasFailed ? [failure] : notices,
        place: found?.coordinates && found.deliveryInfo && found,
        price,
      };
    },
  );
  return afterPress(holdLastJustDyn(known));
}
type Terms = NonNullable<ReturnType<ReturnType<typeof knownTerms>["read"]>>;

function costText({ currency }: CustomerTabEnv, { place, price: actual }: Terms): string {
  const info = place?.deliveryInfo;
  if (!info) return translateText("views.newOrder.deliveryCost");
  const amount = (sum: Money): string => formatMoney(currency, sum).replaceAll(" ", "\u00a0");
  const price = amount(actual ?? info.deliveryCost);
  const { freeDeliveryThreshold: threshold } = info;
  return threshold === undefined
    ? translateWith("views.newOrder.deliveryCostInfo", { price })
    : translateWith("views.newOrder.deliveryCostInfoWithFreeDelivery", {
        price,
        freeDeliveryThreshold: amount(threshold),
      });
}

const zoneLine = (body: () => void): void => el("div", [withClass("delivery-zone")], body);

function termsPart(form: Form, env: CustomerTabEnv): void {
  const terms = knownTerms(form, env);
  const placeForm = optional(GetAddressInfoResponse);
  dynWidgetWithUniq(
    (a, b) => a.length === b.length && a.every(({ message }, i) => message === b[i]!.message),
    terms.map((known) => known?.notices ?? []),
    (notices) => notices.forEach(diagnosticAlert),
  );
  dynWidgetWithUniq(
    (a, b) => equal(placeForm, a, b),
    terms.map((known) => known?.place),
    (place) => {
      if (!place?.coordinates || !place.deliveryInfo) return;
      const { coordinates, deliveryInfo } = place;
      zoneLine(() => {
        zoneLabel(deliveryInfo.zoneName);
        distanceMapButton(deliveryInfo.distance, () => env.showMap(coordinates));
      });
    },
  );
  let isAskedFor = false;
  const change = withFieldId("NewOrder.changeDeliveryPrice", () => {
    isAskedFor = true;
    form.changeDeliveryPrice();
  });
  whenDyn(
    terms.map((known) => known !== undefined && !known.isPriceEntered && (known.hasFailed || !!known.place)),
    () =>
      zoneLine(() => {
        plainSpan(() => dynText(terms.map((known) => known && costText(env, known))));
        mdcTextButton(change, [], () => text(translateText("generic.change")));
      }),
  );
  whenDyn(
    terms.map((known) => known?.isPriceEntered === true),
    () => {
      formGroup(() =>
        entry(textInput(form.deliveryPrice), "views.newOrder.deliveryCost", {
          props: [requiredSignClass],
          inputProps: [attr("inputmode", "decimal"), ...(isAskedFor ? [autofocus] : [])],
          unit: currencyUnit(env.currency),
        }),
      );
      isAskedFor = false;
    },
  );
}

/** Who orders, and how the order reaches them. */
export const newOrderCustomerTab = (form: Form, env: CustomerTabEnv): void =>
  section([dataTestId("deliveryForm")], () => {
    const { chosenFulfillmentMethod, order } = form;
    const isDelivery = chosenFulfillmentMethod.currentChoice.dynamic.map((method) => method === "Delivery");
    sectionHeader(() => text(translateText("views.newOrder.tab.customer")));
    formElement([withClass("till-form"), attrs({ novalidate: "" }), onSubmitPrevent(() => {})], () => {
      formSection([sectionNoBorderTop], () =>
        mdcRadioGroupField({
          field: selectLike(order.origin, OrderOrigin),
          label: translateText("views.delivery.newOrder.source.title"),
        }),
      );
      formSection(() => contactPart(form, env));
      formSection(() => fulfillmentPart(form, env));
      formSection(() =>
        formGroup(() => {
          const note = textInput(order.userNote, optionalText);
          formGroupField([groupFieldWide], () =>
            mdcTextArea({ field: note, label: translateText("views.newOrder.userNote") }),
          );
          entry(textInput(order.vatId, optionalText), "generic.vatId");
        }),
      );
      formSection(() =>
        mdcRadioGroupField({
          field: selectLike(order.paymentMethod, PaymentMethod),
          label: translateText("order.attributes.paymentMethod"),
          groupModifiers: [dynClassWhen(isDelivery, "form__group--required")],
        }),
      );
    });
  });
