import { noMoney } from "../../../core/money.ts";
import type { Storage } from "../../../core/storage.ts";
import { addMilliseconds } from "../../../core/utcTime.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { dynChanges, withPrevious } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRootEvent, subscribeEvent } from "../../../fennic/event.ts";
import { persistentRef } from "../../../fennic/persistent.ts";
import { newRef } from "../../../fennic/ref.ts";
import {
  categoryConverter,
  moneyConverter,
  nonEmptyTextConverter,
  optionalConverter,
  phoneConverter,
} from "../../../form/converters.ts";
import type { Converter } from "../../../form/converters.ts";
import { persistentFormField } from "../../../form/simpleField.ts";
import type { SimpleFormField } from "../../../form/simpleField.ts";
import { fieldPathId } from "../../../form/value.ts";
import type { FieldPath } from "../../../form/value.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { GetAddressInfoResponse } from "../../../model/checkout/checkoutCalls.ts";
import type { ValidationErrors } from "../../../model/checkout/checkoutResult.ts";
import type { CreateDeliveryJobRequest } from "../../../model/delivery/deliveryRequests.ts";
import { RestaurantId } from "../../../model/ids.ts";
import { deliveryDraftItems as items } from "../../../model/storedItems.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";

export type DeliveringRestaurant = Pick<RestaurantInfo, "city" | "country" | "currency" | "id" | "name">;

const orNothing = <T extends {}>(converter: Converter<T>): Converter<T | undefined> =>
  optionalConverter("", (a, b) => a === b, converter);

/** Until somebody has been in the field, or has entered something else, its text is that of the source. */
function following<T>(source: Dynamic<string>, field: SimpleFormField<T>): SimpleFormField<T> {
  let hasBeenLeft = false; // a form that was sent in vain still completes itself
  subscribeEvent(
    ({ current, previous }) => {
      if (!hasBeenLeft && field.editRef.read() === previous) field.editRef.write(current);
    },
    dynChanges(withPrevious(source)),
  );
  function focusOutCallback(): void {
    hasBeenLeft = true;
    field.focusOutCallback();
  }
  return { ...field, focusOutCallback };
}

type TextItem = typeof items.name;

/** What is entered of a new delivery. Each field is kept in the draft under its item. */
export function newDeliveryForm(draft: Storage, restaurants: readonly DeliveringRestaurant[]) {
  const submitted = newRootEvent<void>();
  const refusals = newRef<ValidationErrors>([]);
  const paths = new Set<string>();
  /** The backend names the field by its path. */
  function checked<T>(setting: TextItem, path: FieldPath, converter: Converter<T>): SimpleFormField<T> {
    const id = fieldPathId(path);
    paths.add(id);
    const ownMessages = (errors: ValidationErrors): readonly string[] =>
      errors.flatMap((error) => (fieldPathId(error.path) === id ? error.message : []));
    const remoteState = { submitOccured: submitted.event, remoteErrors: refusals.dynamic.map(ownMessages) };
    return persistentFormField({ setting, store: draft, converter, remoteState });
  }
  const [first] = restaurants;
  const plain = (item: TextItem, path: FieldPath): SimpleFormField<string> => checked(item, path, categoryConverter());
  const phone = phoneConverter(translateText("generic.errors.phone"));
  const money = moneyConverter(translateText("generic.errors.moneyError"));
  const given = nonEmptyTextConverter(translateText("generic.errors.nonEmpty"));

  const restaurant = persistentRef({ ...items.restaurant, initial: first?.id ?? RestaurantId(0) }, draft);
  const cityOf = (id: RestaurantId): string => restaurants.find((one) => one.id === id)?.city ?? "";
  const city = plain({ ...items["address.city"], initial: first?.city ?? "" }, ["destinationAddress", "city"]);
  const value = checked(items.value, ["value"], orNothing(money));
  const paymentDue = checked(items.paymentDue, ["paymentDue"], orNothing(money));

  const fields = {
    restaurant,
    source: persistentRef(items["deliveryRef.source"], draft),
    externalId: plain(items["deliveryRef.externalId"], ["deliveryRef", "externalId"]),
    name: checked(items.name, ["destinationName"], given),
    phone: checked(items.phone, ["destinationPhone"], orNothing(phone)),
    street: plain(items["address.street"], ["destinationAddress", "street"]),
    streetNumber: plain(items["address.stretNumber"], ["destinationAddress", "streetNumber"]),
    apartmentNumber: plain(items["address.apartmentNumber"], ["destinationAddress", "apartmentNumber"]),
    floor: plain(items["address.floor"], ["destinationAddress", "floor"]),
    city: following(restaurant.dynamic.map(cityOf), city),
    value,
    /** Without one the delivery has been paid for. */
    paymentMethod: persistentRef(items.paymentMethod, draft),
    paymentDue: following(value.editRef.dynamic, paymentDue),
    deliveryTime: persistentRef(items.deliveryTime, draft),
    customerRemarks: plain(items.customerRemarks, ["customerRemarks"]),
    note: plain(items.note, ["note"]),
  };
  return {
    fields,
    /** From now on each field tells what speaks against it. */
    submit: submitted.fire,
    /** Shows under the fields what the backend has against them, and gives back what belongs to none. */
    refuse(errors: ValidationErrors): ValidationErrors {
      refusals.write(errors);
      return errors.filter(({ path }) => !paths.has(fieldPathId(path)));
    },
  };
}
export type DeliveryForm = ReturnType<typeof newDeliveryForm>;

interface Surroundings {
  readonly restaurants: readonly DeliveringRestaurant[];
  readonly now: UTCTime;
  /** What the backend knows of the address. */
  readonly place: GetAddressInfoResponse;
}
/** Absent while something speaks against a field. */
export function deliveryJobRequest(
  { fields }: DeliveryForm,
  { restaurants, now, place }: Surroundings,
): CreateDeliveryJobRequest | undefined {
  const restaurantId = fields.restaurant.read();
  const { country = "PL", currency = "PLN" } = restaurants.find(({ id }) => id === restaurantId) ?? {};
  const source = fields.source.read();
  const method = fields.paymentMethod.read();
  const time = fields.deliveryTime.read();
  const name = fields.name.finalValue.read();
  const phone = fields.phone.finalValue.read();
  const value = fields.value.finalValue.read();
  const due = method ? fields.paymentDue.finalValue.read() : ({ ok: true, value: noMoney } as const);
  if (!name.ok || !phone.ok || !value.ok || !due.ok) return undefined;
  const entered = (field: SimpleFormField<unknown>): string => field.editRef.read();
  const given = (field: SimpleFormField<unknown>): string | undefined => entered(field) || undefined;
  return {
    currency,
    customerNote: given(fields.customerRemarks),
    deliveryAtExactTime: time.tag === "SpecificTime",
    deliveryRef:
      source === undefined
        ? { tag: "OtherDelivery" }
        : { tag: "ExternalDelivery", source, externalId: given(fields.externalId) },
    deliveryTime: time.tag === "SpecificTime" ? time.contents : addMilliseconds(now, time.minutes * 60_000),
    destinationAddress: {
      apartmentNumber: given(fields.apartmentNumber),
      city: entered(fields.city),
      coordinates: place.coordinates,
      country,
      extra: undefined,
      floor: given(fields.floor),
      formattedAddress: undefined,
      postCode: undefined,
      street: entered(fields.street),
      streetNumber: entered(fields.streetNumber),
    },
    destinationName: name.value,
    destinationPhone: phone.value,
    destinationZoneName: place.deliveryInfo?.zoneName,
    note: given(fields.note),
    paymentDue: due.value ?? noMoney,
    paymentMethod: method ?? { tag: "Cash" },
    restaurantId,
    value: value.value,
  };
}
