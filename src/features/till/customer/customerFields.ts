import type { TZLabel } from "../../../core/localDateTime.ts";
import type { Storage } from "../../../core/storage.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import type { ChoiceRef } from "../../../fennic/choiceRef.ts";
import { combine, constDyn, holdDyn, onDynChange } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import type { Event } from "../../../fennic/event.ts";
import { persistentRef } from "../../../fennic/persistent.ts";
import { newRef, Ref } from "../../../fennic/ref.ts";
import { showErrorsContext } from "../../../form/context.ts";
import { moneyConverter, validationErrors } from "../../../form/converters.ts";
import { formField, touchField } from "../../../form/field.ts";
import type { FieldOptions, Rule } from "../../../form/field.ts";
import { selectOption } from "../../../form/fieldOperations.ts";
import { addContext, makeForm, queryParsedOrDefault, queryValidated } from "../../../form/form.ts";
import { recordForm } from "../../../form/recordForm.ts";
import { storedFormField } from "../../../form/storedFormField.ts";
import {
  failWhen,
  validateIfPresent,
  validatePhone,
  validateRequired,
  validateWhen,
} from "../../../form/validations.ts";
import { mapValidatedDyn, validDyn } from "../../../form/value.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { StreetAddress } from "../../../model/checkout/checkoutCalls.ts";
import { draftItem } from "../../../model/checkout/draftItems.ts";
import type { DraftItem, DraftKey } from "../../../model/checkout/draftItems.ts";
import { makeFulfillmentTimeChoices } from "../../../model/checkout/fulfillmentTime.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import { orderOriginLabel } from "../../../model/orders/orderTexts.ts";
import type { OrderOrigin } from "../../../model/orders/origin.ts";
import type { PaymentMethod } from "../../../model/orders/payment.ts";
import type { OrderFulfillmentMethod } from "../../../model/orders/phoneCall.ts";
import type { DineInLocation } from "../../../model/places.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import { orderDraftItems } from "../../../model/storedItems.ts";
import type { Session } from "../../session.ts";
import { lookUpAddress, uniqueAddress } from "./addressLookup.ts";

export interface CustomerFormEnv extends Pick<Session, "backend" | "hasServingLocations" | "timer"> {
  readonly restaurant: RestaurantInfo;
  /** The restaurant's. */
  readonly tz: TZLabel;
  readonly time: Dynamic<UTCTime>;
  /** What the customer was told when the order was placed; it holds for that way of getting it. */
  readonly promise:
    | { readonly isKept: Ref<boolean>; readonly method: MenuFulfillmentMethod; readonly time: UTCTime }
    | undefined;
  readonly submitOccured: Event<void>;
  /** The draft's entries. */
  readonly storage: Storage;
  readonly initialPhone: string | undefined;
  readonly initialUserName: string | undefined;
  readonly mInitialFulfillmentMethod: MenuFulfillmentMethod | undefined;
  readonly mInitialDineInLocation: DineInLocation | undefined;
  readonly mInitialDeliveryDetails: Extract<OrderFulfillmentMethod, { readonly tag: "Delivery" }> | undefined;
  readonly chosenFulfillmentMethod: ChoiceRef<MenuFulfillmentMethod>;
  readonly changeDineInLocation: (restaurantId: RestaurantId) => void;
}

const kept = <T>() => storedFormField(formField<T>());
const orderForm = recordForm({
  customer: recordForm({ fullName: kept<string>(), phone: kept<string | undefined>() }),
  origin: kept<OrderOrigin>(),
  paymentMethod: kept<PaymentMethod>(),
  userNote: kept<string | undefined>(),
  vatId: kept<string | undefined>(),
});
const addressForm = recordForm({
  apartmentNumber: kept<string>(),
  city: kept<string>(),
  floor: kept<string>(),
  street: kept<string>(),
  streetNumber: kept<string>(),
});

/** The options of a field that is kept under its item of the draft. */
const inDraft =
  ({ storage }: CustomerFormEnv) =>
  <K extends DraftKey>(key: K, label: PlainKey, options: FieldOptions<DraftItem<K>>) => ({
    item: draftItem(key),
    store: storage,
    options: { ...options, label: validDyn(translateText(label)) },
  });

export const usualOrigin = (method: MenuFulfillmentMethod): OrderOrigin => ({
  tag: method === "Delivery" ? "Phone" : "Bar",
});
const initialOrigin = ({ initialPhone, mInitialFulfillmentMethod = "Delivery" }: CustomerFormEnv): OrderOrigin =>
  initialPhone === undefined ? usualOrigin(mInitialFulfillmentMethod) : { tag: "Phone" };

/** Guests who stand at the bar can be called by their name. */
const isPhoneRequired = ({ tag }: OrderOrigin, method: MenuFulfillmentMethod): boolean =>
  tag !== "Custom" && (tag !== "Bar" || method === "Delivery");

const paymentMethods: readonly (readonly [PaymentMethod, PlainKey])[] = [
  ["Cash", "order.paymentMethod.cash"],
  ["Card", "order.paymentMethod.card"],
  ["BankTransfer", "order.paymentMethod.bankTransfer"],
  ["Prepaid", "order.paymentMethod.prepaid"],
];

function newOrderFields(env: CustomerFormEnv) {
  const { chosenFulfillmentMethod, initialPhone, initialUserName, restaurant, submitOccured } = env;
  const method = chosenFulfillmentMethod.currentChoice.dynamic;
  const held = inDraft(env);
  const order = orderForm.make(["NewOrder"]);
  const origin = queryParsedOrDefault(initialOrigin(env), order.origin);
  const phoneRequired = combine(origin, method, isPhoneRequired);
  const isDelivery = method.map((chosen) => chosen === "Delivery");
  const custom = restaurant.customOrigins.map((contents): OrderOrigin => ({ tag: "Custom", contents }));
  const origins: readonly OrderOrigin[] = [{ tag: "Phone" }, { tag: "Bar" }, ...custom];
  const mustBeChosen = failWhen<PaymentMethod>(
    translateText("_common.form.errors.required"),
    (way) => way === "Offline",
  );
  orderForm.init(order, {
    customer: {
      fullName: held("userName", "generic.personName", { initial: initialUserName ?? "" }),
      phone: held("phone", "generic.phone", {
        initial: initialPhone,
        validations: [validateIfPresent(validatePhone), validateWhen(phoneRequired, validateRequired)],
      }),
    },
    origin: held("origin", "views.delivery.newOrder.source.title", {
      initial: initialOrigin(env),
      options: validDyn(origins.map((one) => selectOption(orderOriginLabel(one), one))),
    }),
    paymentMethod: held("paymentMethod", "order.attributes.paymentMethod", {
      initial: "Offline",
      options: validDyn(paymentMethods.map(([way, label]) => selectOption(translateText(label), way))),
      validations: [validateWhen(isDelivery, mustBeChosen)],
    }),
    userNote: held("userNote", "views.newOrder.userNote", { initial: undefined }),
    vatId: held("vatId", "generic.vatId", { initial: undefined }),
  });
  const hasSubmitted = holdDyn(
    false,
    submitOccured.map(() => true),
  );
  addContext(showErrorsContext(hasSubmitted), order);
  return { order, origin, phoneRequired };
}

function addressFields(env: CustomerFormEnv) {
  const { mInitialDeliveryDetails, restaurant, submitOccured } = env;
  const before = mInitialDeliveryDetails?.deliveryAddress;
  const held = inDraft(env);
  const validations = [failWhen<string>(translateText("generic.errors.nonEmpty"), (entered) => entered.trim() === "")];
  const address = makeForm(["NewOrder", "deliveryAddress"], addressForm, {
    apartmentNumber: held("apartmentNumber", "deliveryAddress.apartmentNumber", {
      initial: before?.apartmentNumber ?? "",
    }),
    city: held("city", "deliveryAddress.city", { initial: before?.city ?? restaurant.city, validations }),
    floor: held("floor", "deliveryAddress.floor", { initial: before?.floor ?? "" }),
    street: held("street", "deliveryAddress.street", { initial: before?.street ?? "", validations }),
    streetNumber: held("streetNumber", "deliveryAddress.streetNumber", {
      initial: before?.streetNumber ?? "",
      validations,
    }),
  });
  const money = moneyConverter(translateText("generic.errors.moneyError"));
  const isMoney: Rule<string> = (value) =>
    mapValidatedDyn((entered) => validationErrors(money.toFinal(entered)), value);
  const deliveryPrice = makeForm(
    ["NewOrder", "overrideDeliveryPrice"],
    kept<string>(),
    held("deliveryPrice", "views.newOrder.deliveryCost", { initial: "", validations: [isMoney] }),
  );
  const { apartmentNumber, city, floor, street, streetNumber } = address;
  subscribeEvent(
    () => [street, streetNumber, apartmentNumber, floor, city, deliveryPrice].forEach(touchField),
    submitOccured,
  );
  return { address, deliveryPrice };
}

type AddressFields = ReturnType<typeof addressFields>;

/** What the backend knows of the address, and whether staff set the price of its delivery. */
function deliveryTerms(env: CustomerFormEnv, { address }: AddressFields) {
  const { chosenFulfillmentMethod, restaurant, storage } = env;
  const streetAddress = uniqueAddress(
    combine(
      queryValidated(address.street),
      queryValidated(address.streetNumber),
      queryValidated(address.city),
      (street, streetNumber, city): StreetAddress | undefined =>
        street.ok && streetNumber.ok && city.ok
          ? { city: city.value, street: street.value, streetNumber: streetNumber.value }
          : undefined,
    ),
  );
  const isPriceForced = persistentRef(orderDraftItems.forceCustomDeliveryPrice, storage);
  subscribeEvent(() => isPriceForced.write(false), onDynChange(streetAddress));
  const addressLookup = lookUpAddress(env, restaurant.id, streetAddress);
  const hasOwnPrice = combine(
    chosenFulfillmentMethod.currentChoice.dynamic,
    addressLookup,
    isPriceForced.dynamic,
    (method, lookup, isForced) =>
      isForced || (method === "Delivery" && lookup.tag === "Done" && lookup.contents.deliveryInfo === undefined),
  );
  return { addressLookup, hasOwnPrice, changeDeliveryPrice: () => isPriceForced.write(true) };
}

/** Where the guests sit. The table that is touched last counts, whatever the order was opened for. */
function servingPlace({ hasServingLocations, mInitialDineInLocation, restaurant, storage }: CustomerFormEnv) {
  const { tablesCount = 0, vekServingLocationsEnabled: hasFloorPlan } = restaurant;
  const location = persistentRef(orderDraftItems.dineInLocation, storage);
  if (mInitialDineInLocation) location.write(mInitialDineInLocation);
  const number = persistentRef(orderDraftItems.table, storage);
  const place = combine(location.dynamic, number.dynamic, (at, table): DineInLocation | undefined =>
    at || table === undefined ? at : { tag: "Table", number: table },
  );
  const table = new Ref(
    place.map((at) => (at?.tag === "Table" ? at.number : undefined)),
    (change) => {
      const chosen = change(table.read());
      location.write(undefined);
      number.write(chosen);
    },
  );
  return {
    place,
    table,
    tableNumbers: hasFloorPlan ? [] : Array.from({ length: tablesCount }, (_, i) => i + 1),
    dineInLocationSelectableD: hasFloorPlan ? hasServingLocations : constDyn(false),
  };
}

/** The promised time, as long as it can be kept and staff don't want another. */
function promisedTime({ chosenFulfillmentMethod, promise, time }: CustomerFormEnv) {
  const isKept = promise?.isKept ?? newRef(true);
  const keptTime = combine(isKept.dynamic, chosenFulfillmentMethod.currentChoice.dynamic, time, (kept, method, now) =>
    kept && promise && promise.method === method && promise.time > now ? promise.time : undefined,
  );
  return { keptTime, changeTime: () => isKept.write(false) };
}

export function customerFields(env: CustomerFormEnv) {
  const { chosenFulfillmentMethod, restaurant, storage, time, tz } = env;
  const whereTo = addressFields(env);
  return {
    ...newOrderFields(env),
    ...whereTo,
    ...deliveryTerms(env, whereTo),
    ...servingPlace(env),
    ...promisedTime(env),
    chosenFulfillmentMethod,
    fulfillmentTime: persistentRef(orderDraftItems.fulfillmentTime, storage),
    fulfillmentTimeChoices: time.map((now) => makeFulfillmentTimeChoices(tz, now)),
    changeDineInLocation: () => env.changeDineInLocation(restaurant.id),
  };
}
export type CustomerFields = ReturnType<typeof customerFields>;
