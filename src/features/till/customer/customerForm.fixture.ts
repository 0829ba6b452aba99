import type { Backend } from "../../../backend/backend.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { TZLabel } from "../../../core/localDateTime.ts";
import { moneyFromNumber } from "../../../core/money.ts";
import { memoryStorage } from "../../../core/storage.ts";
import { newChoiceRef } from "../../../fennic/choiceRef.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import type { GetAddressInfoResponse, StreetAddress } from "../../../model/checkout/checkoutCalls.ts";
import { allMenuFulfillmentMethods, MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import type { DeliveryAddress } from "../../../model/places.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import { testRestaurant } from "../../../model/staff/testStaff.fixture.ts";
import { testSession } from "../../testSession.fixture.ts";
import type { CustomerFormEnv } from "./customerFields.ts";
import { newOrderFormState } from "./formState.ts";

// For tests: the customer's form of a restaurant in Oslo. What the backend knows of an address depends on its street.

const coordinates = { lat: 59.9, lon: 10.7 };
const near: GetAddressInfoResponse = {
  coordinates,
  distance: 1300,
  deliveryInfo: {
    averageTime: undefined,
    deliveryCost: moneyFromNumber(7),
    distance: 1300,
    freeDeliveryThreshold: moneyFromNumber(100),
    minOrderValue: moneyFromNumber(20),
    zoneName: "Centre",
  },
};
const streets: { readonly [street: string]: GetAddressInfoResponse } = {
  Near: near,
  Far: { ...near, deliveryInfo: undefined },
  Nowhere: { coordinates: undefined, deliveryInfo: undefined, distance: undefined },
};

export const addressIn = (street: string, more: Partial<DeliveryAddress> = {}): DeliveryAddress => ({
  apartmentNumber: undefined,
  city: "Oslo",
  coordinates: undefined,
  country: "PL",
  extra: undefined,
  floor: undefined,
  formattedAddress: undefined,
  postCode: undefined,
  street,
  streetNumber: "5",
  ...more,
});

interface FormOptions extends Partial<Omit<CustomerFormEnv, "restaurant">> {
  readonly method?: MenuFulfillmentMethod;
  readonly restaurant?: Partial<RestaurantInfo>;
}
/** Belongs to the scope or page that is being built. An address in "Slow" street is never found, and all others fail. */
export function openForm({ method = "Delivery", restaurant, ...changes }: FormOptions = {}) {
  const clock = handClock();
  const lookedUp: StreetAddress[] = [];
  const accepted = newRootEvent<void>();
  const storage = memoryStorage();
  const getAddressInfo: Backend["getAddressInfo"] = async ({ address }) => {
    lookedUp.push(address);
    if (address.street === "Slow") return new Promise(() => {});
    const value = streets[address.street];
    return value ? { ok: true, value } : { ok: false, error: "Down" };
  };
  const form = newOrderFormState({
    ...testSession({ backend: { getAddressInfo }, hasServingLocations: constDyn(true), timer: clock.timer }),
    changeDineInLocation: () => {},
    chosenFulfillmentMethod: newChoiceRef(MenuFulfillmentMethod, constDyn(allMenuFulfillmentMethods), method),
    initialPhone: undefined,
    initialUserName: undefined,
    mInitialDeliveryDetails: undefined,
    mInitialDineInLocation: undefined,
    mInitialFulfillmentMethod: method,
    promise: undefined,
    restaurant: testRestaurant({ city: "Oslo", customOrigins: ["Food truck"], tablesCount: 3, ...restaurant }),
    storage,
    submitOccured: accepted.event,
    time: constDyn(clock.now()),
    tz: TZLabel("Europe/Oslo"),
    ...changes,
  });
  return { accept: () => accepted.fire(), clock, form, lookedUp, storage };
}
