import { parseMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import type { Result } from "../../../core/result.ts";
import { addMilliseconds } from "../../../core/utcTime.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { queryValidated } from "../../../form/form.ts";
import { errorsToArray, fieldPathId, validDyn } from "../../../form/value.ts";
import type { ValidatedDyn, Validation } from "../../../form/value.ts";
import type { CheckoutCustomer, CheckoutFulfillmentMethod } from "../../../model/checkout/checkoutRequest.ts";
import type { FulfillmentTimeId } from "../../../model/checkout/orderDraft.ts";
import { VatId } from "../../../model/ids.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import { isAwaitedAtCounter } from "../../../model/orders/orderQuestions.ts";
import type { OrderOrigin } from "../../../model/orders/origin.ts";
import type { PaymentMethod } from "../../../model/orders/payment.ts";
import type { Country } from "../../../model/places.ts";
import type { CustomerFields } from "./customerFields.ts";

export interface DeliveryPriceParameters {
  readonly deliveryCost: Money;
  /** From this sum on delivery is free. */
  readonly freeDeliveryThreshold: Money | undefined;
}

/** What the checkout request takes from the customer's form. */
export interface NewOrderFormResult {
  readonly customer: CheckoutCustomer;
  readonly fulfillmentMethod: CheckoutFulfillmentMethod;
  readonly fulfillmentTime: { readonly isASAP: boolean; readonly time: UTCTime };
  readonly origin: OrderOrigin;
  readonly paymentMethod: PaymentMethod;
  readonly typicalDeliveryPrice: DeliveryPriceParameters | undefined;
  readonly userNote: string | undefined;
  readonly vatId: VatId | undefined;
}
/** Why there is no result: an address look-up runs, or what speaks against the fields, each text with its field's label. */
export interface UnfinishedForm {
  readonly loading: boolean;
  readonly errors: readonly string[];
  /** The ids of the fields that are meant. */
  readonly fieldIds: readonly string[];
}

type Part<K extends keyof NewOrderFormResult> = Result<Pick<NewOrderFormResult, K>, UnfinishedForm>;
type Fulfillment = Part<"fulfillmentMethod" | "typicalDeliveryPrice">;

function unfinished(loading: boolean, ...entered: readonly Validation<unknown>[]): UnfinishedForm {
  const all = entered.flatMap((part) => (part.ok ? [] : errorsToArray(part.error)));
  return {
    loading,
    errors: all.map(({ fieldLabel, message }) => (fieldLabel === undefined ? message : `[${fieldLabel}]: ${message}`)),
    fieldIds: all.flatMap(({ fieldName }) => (fieldName ? fieldPathId(fieldName) : [])),
  };
}

/** An address that wasn't found, or is far away, can be delivered to all the same. */
function delivery(
  country: Country,
  { address, addressLookup, deliveryPrice, hasOwnPrice }: CustomerFields,
): Dynamic<Fulfillment> {
  const ownPrice = hasOwnPrice.bind((has): ValidatedDyn<string | undefined> =>
    has ? queryValidated(deliveryPrice) : validDyn(undefined),
  );
  return combine(queryValidated(address), ownPrice, addressLookup, (where, price, lookup): Fulfillment => {
    const loading = lookup.tag === "Loading";
    if (loading || !where.ok || !price.ok) {
      return { ok: false, error: unfinished(loading, where, price) };
    }
    const { coordinates, deliveryInfo } = lookup.tag === "Done" ? lookup.contents : {};
    const { apartmentNumber, floor } = where.value;
    const deliveryAddress = {
      ...where.value,
      apartmentNumber: apartmentNumber || undefined,
      coordinates,
      country,
      extra: undefined,
      floor: floor || undefined,
      formattedAddress: undefined,
      postCode: undefined,
    };
    const customDeliveryPrice = price.value === undefined ? undefined : parseMoney(price.value);
    return {
      ok: true,
      value: {
        fulfillmentMethod: { tag: "Delivery", customDeliveryPrice, deliveryAddress },
        typicalDeliveryPrice: deliveryInfo && {
          deliveryCost: deliveryInfo.deliveryCost,
          freeDeliveryThreshold: deliveryInfo.freeDeliveryThreshold,
        },
      },
    };
  });
}

function fulfillment(country: Country, fields: CustomerFields): Dynamic<Fulfillment> {
  const withoutDelivery = (fulfillmentMethod: NewOrderFormResult["fulfillmentMethod"]): Fulfillment => ({
    ok: true,
    value: { fulfillmentMethod, typicalDeliveryPrice: undefined },
  });
  return fields.chosenFulfillmentMethod.currentChoice.dynamic.bind((method) => {
    switch (method) {
      case "Delivery":
        return delivery(country, fields);
      case "Takeaway":
        return constDyn(withoutDelivery({ tag: "Takeaway" }));
      case "DineIn":
        return fields.place.map((location) => withoutDelivery({ tag: "DineIn", location }));
    }
  });
}

function timeOf(
  now: UTCTime,
  method: MenuFulfillmentMethod,
  origin: OrderOrigin,
  wanted: FulfillmentTimeId,
  kept: UTCTime | undefined,
) {
  if (method === "DineIn") return { isASAP: true, time: now };
  if (wanted.tag === "SpecificTime") return { isASAP: false, time: wanted.contents };
  const minutes = isAwaitedAtCounter(method, origin) ? 0 : wanted.minutes; // nobody was asked, and an hour is preset
  return { isASAP: true, time: kept ?? addMilliseconds(now, minutes * 60_000) };
}

export const noNewsletters = {
  subscribeEmail: false,
  subscribeKorvaneEmail: false,
  subscribeKorvanePhone: false,
  subscribePhone: false,
  subscribed: false,
  subscribedKorvane: false,
};

/** What has been entered, once it is complete. */
export function newOrderFormResult(
  country: Country,
  time: Dynamic<UTCTime>,
  fields: CustomerFields,
): Dynamic<Result<NewOrderFormResult, UnfinishedForm>> {
  const { chosenFulfillmentMethod, fulfillmentTime, keptTime, order, origin } = fields;
  const method = chosenFulfillmentMethod.currentChoice.dynamic;
  const when = combine(time, method, origin, fulfillmentTime.dynamic, keptTime, timeOf);
  return combine(queryValidated(order), fulfillment(country, fields), when, (entered, how, at) => {
    if (!entered.ok || !how.ok) {
      const own = unfinished(false, entered);
      if (how.ok) return { ok: false, error: own };
      const { errors, fieldIds, loading } = how.error;
      return {
        ok: false,
        error: { loading, errors: [...own.errors, ...errors], fieldIds: [...own.fieldIds, ...fieldIds] },
      };
    }
    const { customer, vatId } = entered.value;
    return {
      ok: true,
      value: {
        ...entered.value,
        ...how.value,
        customer: { ...customer, ...noNewsletters, email: undefined },
        fulfillmentTime: at,
        vatId: vatId === undefined ? undefined : VatId(vatId),
      },
    };
  });
}
