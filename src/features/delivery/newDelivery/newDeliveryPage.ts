import "./newDelivery.css";
import { onCleanup } from "../../../core/environment.ts";
import { debugLog } from "../../../core/log.ts";
import { optional, string } from "../../../core/schema.ts";
import { readStorageItemMaybe, removeStorageItem } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { scopedTasks } from "../../../core/task.ts";
import { withTimeout } from "../../../core/timer.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn } from "../../../fennic/dom/dynWidget.ts";
import { attr, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import { storeOrLog } from "../../../fennic/persistent.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import {
  choicesFromList,
  fieldWithId,
  liveInput,
  selectChoices,
  selectOption,
  textInput,
} from "../../../form/fieldOperations.ts";
import type { NamedChoice, TextInput } from "../../../form/fieldOperations.ts";
import {
  formElement,
  formGroup,
  formGroupField,
  formSection,
  groupFieldFull,
  sectionHeadline,
} from "../../../form/formLayout.ts";
import { mdcIndeterminateProgress } from "../../../form/mdcProgress.ts";
import { mdcRadioGroupField } from "../../../form/mdcRadio.ts";
import { mdcSelectField } from "../../../form/mdcSelect.ts";
import { groupTextField, mdcTextArea, requiredSignClass } from "../../../form/mdcTextField.ts";
import type { TextFieldOptions } from "../../../form/mdcTextField.ts";
import { replacedByTyping } from "../../../form/replacedByTyping.ts";
import type { SimpleFormField } from "../../../form/simpleField.ts";
import { currencyUnit } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import { ValidationErrors } from "../../../model/checkout/checkoutResult.ts";
import { makeFulfillmentTimeChoices } from "../../../model/checkout/fulfillmentTime.ts";
import { FulfillmentTimeId } from "../../../model/checkout/orderDraft.ts";
import { DeliveryPaymentMethod } from "../../../model/delivery/deliveryJob.ts";
import { RestaurantId } from "../../../model/ids.ts";
import type { DeliveryJobId } from "../../../model/ids.ts";
import { deliveryDraftItems } from "../../../model/storedItems.ts";
import { watchStaleDeliveries } from "../../../stores/deliveryStore.ts";
import { withFieldId } from "../../../ui/action.ts";
import { addressFields, zoneLabel } from "../../../ui/addressFields.ts";
import { alertBox } from "../../../ui/alertBox.ts";
import { disabledWhen } from "../../../ui/attributes.ts";
import { leadingIcon, mdcButton, rejectActionButton } from "../../../ui/buttons.ts";
import { distanceMapButton } from "../../../ui/distanceMapButton.ts";
import { container, mainContent } from "../../../ui/elements.ts";
import { alwaysTrue, fixedFooter } from "../../../ui/fixedFooter.ts";
import { iconCheck } from "../../../ui/icons.ts";
import { coordinatesText, showMapDialog } from "../../../ui/mapDialog.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import type { Session } from "../../session.ts";
import { findSuchJob } from "../commandSteps.ts";
import { commandFailureText, deliveryCommand } from "../deliveryCommands.ts";
import { optionalPaymentMethodLabel } from "../deliveryStatus.ts";
import { relativeDayTimeText } from "../jobTexts.ts";
import { tellOfTwin } from "../jobs/twinJobs.ts";
import { deliveryDraft, discardDraft, putDraftAway } from "./deliveryDraft.ts";
import { deliveryJobRequest, newDeliveryForm } from "./deliveryForm.ts";
import type { DeliveryForm } from "./deliveryForm.ts";
import { lookUpPlace } from "./placeLookup.ts";
import type { PlaceLookup } from "./placeLookup.ts";

type OfSession =
  | "backend"
  | "currentTime"
  | "deliveryStore"
  | "embedMapApiKey"
  | "globalInfo"
  | "logAnalytics"
  | "networkError"
  | "notifyStaleDelivery"
  | "openMessageBox"
  | "restaurants"
  | "timer"
  | "tz"
  | "userStorage";
interface NewDeliveryEnv extends Pick<Session, OfSession> {
  readonly openDeliveryJob: (id: DeliveryJobId) => void;
  /** Leads to the deliveries that nobody has taken yet. */
  readonly exit: () => void;
}

const delivering = ({ restaurants }: NewDeliveryEnv) => restaurants.filter((one) => one.vekDeliveryEnabled);

type EntryOptions = Pick<TextFieldOptions, "disabled" | "inputMode" | "inputProps" | "props" | "unit">;
// Each key counts: it is kept in the draft, asks for the place and completes other fields.
const entered = (id: string, field: SimpleFormField<unknown>): TextInput =>
  fieldWithId(`NewDelivery.${id}`, liveInput(textInput(field)));
const entry = (id: string, label: PlainKey, field: SimpleFormField<unknown>, options: EntryOptions = {}): void =>
  groupTextField({ field: entered(id, field), label: translateText(label), ...options });
const formPart = (headline: PlainKey, body: () => void): void =>
  formSection(() => {
    sectionHeadline(() => text(translateText(headline)));
    body();
  });

// The portals' names are also what is sent.
const sources = ["Pyszne", "PizzaPortal"];

function orderPart(env: NewDeliveryEnv, { fields }: DeliveryForm): void {
  const offered = delivering(env);
  const isClear = offered.length === 1 && env.restaurants.length === 1;
  const none = { id: RestaurantId(0), name: "Error: Empty restaurant list" };
  const restaurants = constDyn<readonly NamedChoice<RestaurantId>[]>(offered.length > 0 ? offered : [none]);
  const sourceChoices = [
    selectOption<string | undefined>(translateText("delivery.deliveryJobs.otherSource"), undefined),
    ...sources.map((name) => selectOption<string | undefined>(name, name)),
  ];
  const hasNoSource = fields.source.dynamic.map((source) => source === undefined);

  formPart("views.delivery.newDelivery.order", () => {
    if (!isClear) {
      const field = choicesFromList(fields.restaurant, restaurants, RestaurantId);
      const label = translateText("order.attributes.restaurant");
      formGroup(() =>
        formGroupField(() => mdcSelectField({ field: fieldWithId("NewDelivery.restaurantChoices", field), label })),
      );
    }
    formGroup(() => {
      const field = selectChoices(fields.source, optional(string), constDyn(sourceChoices));
      const label = translateText("delivery.deliveryJobs.source");
      formGroupField(() => mdcSelectField({ field: fieldWithId("NewDelivery.delivery.source", field), label }));
      entry("delivery.externalId", "delivery.deliveryJobs.externalId", fields.externalId, {
        disabled: hasNoSource,
        inputProps: [disabledWhen(hasNoSource)],
      });
    });
    formGroup(() => {
      entry("name", "generic.personName", fields.name, { props: [requiredSignClass] });
      entry("phone", "generic.phone", fields.phone, { inputProps: [attr("type", "tel")] });
    });
  });
}

function placeLine({ fields }: DeliveryForm, { place }: PlaceLookup, showMap: (place: string) => void): void {
  const hasStreet = uniqDyn(fields.street.editRef.dynamic.map((street) => street !== ""));
  formGroupField([groupFieldFull, withClass("new-delivery__place")], () =>
    dynWidgetWith(
      combine(place, hasStreet, (at, isNamed) => (at === "Unknown" && !isNamed ? undefined : at)),
      (at) => {
        if (at === undefined) return;
        if (at === "Unknown") {
          return alertBox("warning", translateText("deliveryAddress.validation.locationDataMissing"));
        }
        const { coordinates, distance, zone } = at;
        distanceMapButton(distance, () => showMap(coordinatesText(coordinates)));
        if (zone === undefined) {
          return alertBox("warning", translateText("deliveryAddress.validation.outsideDeliveryZone"));
        }
        zoneLabel(zone);
      },
    ),
  );
}

function addressPart(form: DeliveryForm, lookup: PlaceLookup, showMap: (place: string) => void): void {
  formPart("views.delivery.newDelivery.deliveryAddress", () =>
    formGroup(() => {
      addressFields((part) => entered(`address.${part}`, form.fields[part]));
      placeLine(form, lookup, showMap);
    }),
  );
}

const methods: readonly (DeliveryPaymentMethod | undefined)[] = [
  undefined,
  { tag: "Cash" },
  { tag: "Card" },
  { tag: "BankTransfer" },
];

function paymentPart({ fields: { paymentDue, paymentMethod, value } }: DeliveryForm, currency: Currency): void {
  const amount = { unit: currencyUnit(currency), inputMode: "decimal", inputProps: [replacedByTyping] } as const;
  const choices = constDyn(methods.map((method) => selectOption(optionalPaymentMethodLabel(method), method)));
  const chosen = selectChoices(paymentMethod, optional(DeliveryPaymentMethod), choices);
  const field = fieldWithId("NewDelivery.paymentMethod", chosen);
  const isDue = paymentMethod.dynamic.map((method) => method !== undefined);
  formPart("views.delivery.newDelivery.payment", () => {
    formGroup(() => entry("value", "delivery.deliveryJobs.value", value, amount));
    const label = translateText("delivery.deliveryJobs.paymentMethod");
    mdcRadioGroupField({ field, groupName: "radios-payment-method", label });
    whenDyn(isDue, () => formGroup(() => entry("paymentDue", "delivery.deliveryJobs.paymentDue", paymentDue, amount)));
  });
}

/** The times on offer, and the chosen one, though that may have passed since it was chosen. */
function timeChoices({ currentTime, tz }: NewDeliveryEnv, chosen: Ref<FulfillmentTimeId>) {
  return combine(currentTime, chosen.dynamic, (now, time) => {
    const offered = makeFulfillmentTimeChoices(tz, now).map(({ id, name, secondaryName }) =>
      selectOption(secondaryName === "" ? name : `${name} (${secondaryName})`, id),
    );
    const isPast = time.tag === "SpecificTime" && time.contents <= now;
    return isPast ? [selectOption(relativeDayTimeText(tz, now, time.contents), time), ...offered] : offered;
  });
}

function otherPart(env: NewDeliveryEnv, { fields: { customerRemarks, deliveryTime, note } }: DeliveryForm): void {
  const time = selectChoices(deliveryTime, FulfillmentTimeId, timeChoices(env, deliveryTime));
  const area = (id: string, label: PlainKey, field: SimpleFormField<unknown>): void =>
    formGroupField(() => mdcTextArea({ field: entered(id, field), label: translateText(label) }));
  formPart("views.delivery.newDelivery.other_", () =>
    formGroup(() => {
      formGroupField([groupFieldFull], () =>
        mdcSelectField({
          field: fieldWithId("NewDelivery.deliveryTime", time),
          label: translateText("delivery.deliveryJobs.deliveryTime"),
        }),
      );
      area("customerRemarks", "delivery.deliveryJobs.customerRemarks", customerRemarks);
      area("note", "delivery.deliveryJobs.note", note);
    }),
  );
}

const focusFirstMistake = (): void =>
  document.querySelector<HTMLElement>(".new-delivery .mdc-text-field--invalid .mdc-text-field__input")?.focus();

const draftName = (userStorage: Storage): string | undefined =>
  readStorageItemMaybe(deliveryDraftItems.name, deliveryDraft(userStorage));

/** After so many milliseconds one can send again what was sent before a reload and hasn't arrived. */
const patience = 5000;

/** Goes on once the delivery is there that a page before this one has sent. Says whether one should wait for it. */
function watchSentDraft({ deliveryStore, timer, userStorage }: NewDeliveryEnv, goOn: (id: DeliveryJobId) => void) {
  const sent = readStorageItemMaybe(deliveryDraftItems.sent, deliveryDraft(userStorage));
  if (!sent || sent.destinationName !== draftName(userStorage)) return constDyn(false); // begun since
  const made = deliveryStore.state.map((state) => findSuchJob(sent, state));
  const isAwaited = newRef(true);
  scopedTasks()(async (signal) => {
    if (!(await withTimeout(timer, patience, (inTime) => untilJust(made, inTime), signal))) {
      await deliveryStore.syncNow(signal);
      if (made.read() === undefined) isAwaited.write(false);
    }
    const id = await untilJust(made, signal);
    if (sent.destinationName === draftName(userStorage)) goOn(id);
    else isAwaited.write(false);
  });
  return isAwaited.dynamic;
}

/** Sends what has been entered, and goes on once the delivery is there. */
function sending(env: NewDeliveryEnv, form: DeliveryForm, { answer, askAgain }: PlaceLookup) {
  const { currentTime, deliveryStore, exit, logAnalytics, openDeliveryJob, userStorage } = env;
  // Who leaves while it is being sent has done with it. Should nothing come of it, the draft is there again.
  let hasFailed = false;
  let draft: ReturnType<typeof putDraftAway> | undefined;
  const networkError = (error: string): void => {
    hasFailed = true;
    env.networkError(error);
    draft?.bringBack();
  };
  const checkTwin = tellOfTwin(env);
  function done(id: DeliveryJobId): void {
    openDeliveryJob(id); // from here on the form is gone and writes no draft
    discardDraft(userStorage);
    exit();
  }
  const create = deliveryCommand({ ...env, networkError }, "createDeliveryJob", {
    follow(id, before) {
      debugLog(`New delivery: ${id}`);
      checkTwin(id, before);
      if (!hasFailed) return;
      // It is there after all: only another draft, begun since, is still to be sent.
      draft?.forget();
      if (draftName(userStorage) === form.fields.name.editRef.read()) discardDraft(userStorage);
    },
    done,
    refused(errors) {
      debugLog(`New delivery: ${ValidationErrors.show(errors)}`);
      removeStorageItem(deliveryDraftItems.sent, deliveryDraft(userStorage)); // nobody need wait for it
      const others = form.refuse(errors);
      if (others.length > 0) networkError(commandFailureText({ tag: "Refused", contents: others }));
      else focusFirstMistake();
    },
  });
  onCleanup(() => {
    if (create.isRunning.read()) draft = putDraftAway(userStorage);
  });

  function add(): void {
    logAnalytics("newdelivery_submit");
    form.submit();
    const known = answer.read();
    if (known && !known.ok) {
      networkError(known.error);
      return askAgain();
    }
    const surroundings = known && { restaurants: delivering(env), now: currentTime.read(), place: known.value };
    const request = surroundings && deliveryJobRequest(form, surroundings);
    if (!request) return focusFirstMistake();
    hasFailed = false;
    // One that is there already would be taken for this one.
    const isAlone = findSuchJob(request, deliveryStore.state.read()) === undefined;
    if (isAlone) storeOrLog(deliveryDraftItems.sent, deliveryDraft(userStorage), request);
    create.run(request);
  }
  function reject(): void {
    exit();
    discardDraft(userStorage);
  }
  const isAwaited = watchSentDraft(env, done);
  return { add, isSending: combine(create.isRunning, isAwaited, (runs, awaited) => runs || awaited), reject };
}

function footer({ add, isSending, reject }: ReturnType<typeof sending>): void {
  const isBusy = disabledWhen(isSending);
  fixedFooter(alwaysTrue, "SpaceBetween", () => {
    whenDyn(isSending, mdcIndeterminateProgress);
    rejectActionButton(reject, [isBusy]);
    const props = [withClass("mdc-button--raised"), isBusy];
    mdcButton(withFieldId("NewDelivery.submit", add), { icons: leadingIcon(iconCheck), props }, () =>
      text(translateText("generic.add")),
    );
  });
}

/** A delivery that no order of ours stands behind, typed in by hand. What has been entered is kept until it is sent. */
export function newDeliveryPage(env: NewDeliveryEnv): PageLayout {
  watchStaleDeliveries(env.deliveryStore, env.notifyStaleDelivery);
  const form = newDeliveryForm(deliveryDraft(env.userStorage), delivering(env));
  const lookup = lookUpPlace(env, form);
  const actions = sending(env, form, lookup);
  const showMap = showMapDialog(env);
  const currency = uniqDyn(
    form.fields.restaurant.dynamic.map((chosen) => env.restaurants.find(({ id }) => id === chosen)?.currency ?? "PLN"),
  );
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(env.globalInfo),
      title: constDyn(translateText("views.delivery.newDelivery.title")),
    },
    body() {
      mainContent([withClass("background")], () =>
        container([withClass("new-delivery")], () =>
          formElement([withClass("section section--no-header")], () => {
            orderPart(env, form);
            addressPart(form, lookup, showMap);
            dynWidgetWith(currency, (unit) => paymentPart(form, unit));
            otherPart(env, form);
          }),
        ),
      );
      footer(actions);
    },
  });
}
