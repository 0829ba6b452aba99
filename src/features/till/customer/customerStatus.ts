import { combine, combineAll } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { fieldTouched } from "../../../form/field.ts";
import type { FormField } from "../../../form/field.ts";
import { queryValidated } from "../../../form/form.ts";
import type { CustomerFields } from "./customerFields.ts";

export type CustomerStatus = "CustomerInvalid" | "CustomerValid" | "CustomerUntouched" | "CustomerIncomplete";

interface FieldState {
  readonly isTouched: boolean;
  readonly isValid: boolean;
}
const stateOf = <T>(field: FormField<T>): Dynamic<FieldState> =>
  combine(fieldTouched(field), queryValidated(field), (isTouched, { ok: isValid }) => ({ isTouched, isValid }));

/** Of the fields that count for the order as it is to be fulfilled. */
export function customerFieldStates(fields: CustomerFields): Dynamic<readonly FieldState[]> {
  const { address, chosenFulfillmentMethod, deliveryPrice, hasOwnPrice, order } = fields;
  const { apartmentNumber, city, floor, street, streetNumber } = address;
  const always = [stateOf(order.customer.fullName), stateOf(order.customer.phone), stateOf(order.userNote)];
  const forDelivery = [street, streetNumber, apartmentNumber, floor, city].map(stateOf);
  const price = stateOf(deliveryPrice);
  return combine(chosenFulfillmentMethod.currentChoice.dynamic, hasOwnPrice, (method, hasPrice) => [
    ...always,
    ...(method === "Delivery" ? forDelivery : []),
    ...(hasPrice ? [price] : []),
  ]).bind(combineAll);
}

export function customerStatusOf(states: readonly FieldState[]): CustomerStatus {
  if (states.some(({ isTouched, isValid }) => isTouched && !isValid)) return "CustomerInvalid";
  if (states.every(({ isValid }) => isValid)) return "CustomerValid";
  return states.some(({ isTouched }) => isTouched) ? "CustomerIncomplete" : "CustomerUntouched";
}
