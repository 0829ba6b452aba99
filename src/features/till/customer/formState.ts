import type { Result } from "../../../core/result.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { merge, queryParsedOrDefault } from "../../../form/form.ts";
import type { FulfillmentTimeChoice } from "../../../model/checkout/fulfillmentTime.ts";
import type { FulfillmentTimeId } from "../../../model/checkout/orderDraft.ts";
import type { OrderOrigin } from "../../../model/orders/origin.ts";
import type { DeliveryAddress } from "../../../model/places.ts";
import type { AddressLookup } from "./addressLookup.ts";
import { customerFields } from "./customerFields.ts";
import type { CustomerFields, CustomerFormEnv } from "./customerFields.ts";
import { customerFieldStates, customerStatusOf } from "./customerStatus.ts";
import type { CustomerStatus } from "./customerStatus.ts";
import { newOrderFormResult } from "./formResult.ts";
import type { NewOrderFormResult, UnfinishedForm } from "./formResult.ts";

/** The customer's form as the rest of the screen knows it. */
export interface CustomerForm {
  readonly origin: Dynamic<OrderOrigin>;
  /** As typed. */
  readonly phone: Dynamic<string | undefined>;
  readonly fulfillmentTime: Ref<FulfillmentTimeId>;
  readonly fulfillmentTimeChoices: Dynamic<readonly FulfillmentTimeChoice[]>;
  /** What the customer was told, while it holds: nobody is asked for the time again. */
  readonly keptTime: Dynamic<UTCTime | undefined>;
  readonly addressLookup: Dynamic<AddressLookup>;
  readonly result: Dynamic<Result<NewOrderFormResult, UnfinishedForm>>;
  readonly customerStatus: Dynamic<CustomerStatus>;
  /** Fills in an address that was found, and makes the order a delivery. */
  readonly takeAddress: (address: DeliveryAddress) => void;
}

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
