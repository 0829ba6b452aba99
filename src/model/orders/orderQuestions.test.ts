import { expect, test } from "vitest";
import { moneyFromHundredths } from "../../core/money.ts";
import { unsafeDecode } from "../../core/schema.ts";
import type { Json } from "../../core/schema.ts";
import { menuFulfillmentMethodOf, splitFulfillmentMethodOf } from "./menuClasses.ts";
import { OrderInfo } from "./orderInfo.ts";
import { isAccepted, isConfirmed, orderDeliveryPrice } from "./orderQuestions.ts";
import { wholeOrder } from "./wholeOrder.fixture.ts";

const order = (changes: { readonly [field: string]: Json }): OrderInfo =>
  unsafeDecode(OrderInfo, { ...wholeOrder, ...changes });

test("only a delivery that costs something has a price", () => {
  const price = (fulfillmentMethod: Json) => orderDeliveryPrice(order({ fulfillmentMethod }));
  expect(orderDeliveryPrice(order({}))).toBe(moneyFromHundredths(799));
  expect(price({ ...(wholeOrder["fulfillmentMethod"] as object), deliveryCost: 0 })).toBeUndefined();
  expect(price({ tag: "CourierPickup", deliveryFee: 3 })).toBe(moneyFromHundredths(300));
  expect(price({ tag: "CourierPickup", deliveryFee: -3 })).toBeUndefined();
  expect(price({ tag: "DineIn" })).toBeUndefined();
});

test("a rejected order is confirmed, but not accepted", () => {
  const rejected = order({ confirmation: { ...(wholeOrder["confirmation"] as object), status: { tag: "Rejected" } } });
  const undecided = order({ confirmation: null });
  expect([order({}), rejected, undecided].map(isConfirmed)).toEqual([true, true, false]);
  expect([order({}), rejected, undecided].map(isAccepted)).toEqual([true, false, false]);
});

test("a courier's pickup is a delivery, until the order is split", () => {
  expect(menuFulfillmentMethodOf({ tag: "CourierPickup" })).toBe("Delivery");
  expect(splitFulfillmentMethodOf({ tag: "CourierPickup" })).toBe("Takeaway");
  expect(splitFulfillmentMethodOf({ tag: "Delivery" })).toBe("Delivery");
});
