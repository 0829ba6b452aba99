import { add, noMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { combine } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import { cartTotal } from "../../cart/cart.ts";
import type { Cart } from "../../cart/cart.ts";
import type { DeliveryPriceParameters } from "../customer/formResult.ts";
import type { CustomerForm } from "../customer/formState.ts";

function priceParameters(result: CustomerForm["result"] extends Dynamic<infer R> ? R : never) {
  if (!result.ok || result.value.fulfillmentMethod.tag !== "Delivery") return undefined;
  const { fulfillmentMethod, typicalDeliveryPrice } = result.value;
  const { customDeliveryPrice: deliveryCost } = fulfillmentMethod;
  return deliveryCost === undefined ? typicalDeliveryPrice : { deliveryCost, freeDeliveryThreshold: undefined };
}

function deliveryPriceFor(parameters: DeliveryPriceParameters | undefined, total: Money): Money | undefined {
  if (!parameters) return undefined;
  const { deliveryCost, freeDeliveryThreshold } = parameters;
  return freeDeliveryThreshold !== undefined && total >= freeDeliveryThreshold ? noMoney : deliveryCost;
}

export interface Totals {
  readonly deliveryPrice: Dynamic<Money | undefined>;
  readonly packagingContainersCost: Dynamic<Money>;
  readonly grandTotal: Dynamic<Money>;
}
/** What the customer pays beside the dishes, and with them. */
export function orderTotals(
  cart: Dynamic<Cart>,
  method: Dynamic<MenuFulfillmentMethod>,
  { result }: Pick<CustomerForm, "result">,
): Totals {
  const total = cart.map(cartTotal);
  const deliveryPrice = combine(result, total, (form, sum) => deliveryPriceFor(priceParameters(form), sum));
  const packagingContainersCost = combine(cart, method, (held, chosen) =>
    chosen === "DineIn" ? noMoney : held.packagingContainersCost,
  );
  const grandTotal = combine(total, deliveryPrice, packagingContainersCost, (dishes, delivery = noMoney, boxes) =>
    add(add(dishes, delivery), boxes),
  );
  return { deliveryPrice, packagingContainersCost, grandTotal };
}
