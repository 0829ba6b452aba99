import { merge, queryParsedOrDefault } from "../../../form/form.ts";
import type { CustomerForm, CustomerFormEnv } from "../newOrder/newOrderEnv.ts";
import { customerFields } from "./customerFields.ts";
import type { CustomerFields } from "./customerFields.ts";
import { customerFieldStates, customerStatusOf } from "./customerStatus.ts";
import { newOrderFormResult } from "./formResult.ts";

/** All about an order that isn't its cart. Each entry is kept in the draft. */
export function newOrderFormState(env: CustomerFormEnv): CustomerForm & CustomerFields {
  const fields = customerFields(env);
  const { address, chosenFulfillmentMethod, order } = fields;
  return {
    ...fields,
    phone: queryParsedOrDefault<string | undefined>(undefined, order.customer.phone),
    result: newOrderFormResult(env.restaurant.country, env.time, fields),
    customerStatus: customerFieldStates(fields).map(customerStatusOf),
    takeAddress({ apartmentNumber = "", city, floor = "", street, streetNumber }) {
      merge({ apartmentNumber, city, floor, street, streetNumber }, address);
      chosenFulfillmentMethod.currentChoice.write("Delivery");
    },
  };
}
