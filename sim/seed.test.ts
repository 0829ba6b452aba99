import { expect, test } from "vitest";
import { add, additiveNegate, additiveSum, moneyFromNumber } from "../src/core/money.ts";
import { equal, unsafeDecode } from "../src/core/schema.ts";
import { decodeMenuDocument, MenuDocument } from "../src/model/menu/menuDocument.ts";
import { orderLines, OrderInfo } from "../src/model/orders/orderInfo.ts";
import { orderDeliveryPrice } from "../src/model/orders/orderQuestions.ts";
import { StaffInfo } from "../src/model/staff/staffInfo.ts";
import { createWorld } from "./seed.ts";
import { encodeMenuDocument } from "./subjects/menus.ts";
import { staffInfoOf } from "./world.ts";

const world = createWorld();
const orders = world.orders.all();

test("terminals can read everything", () => {
  for (const order of orders)
    expect(equal(OrderInfo, unsafeDecode(OrderInfo, OrderInfo.encode(order)), order)).toBe(true);
  for (const member of world.staff.all()) {
    const info = staffInfoOf(world, member);
    expect(equal(StaffInfo, unsafeDecode(StaffInfo, StaffInfo.encode(info)), info)).toBe(true);
  }
  for (const menu of world.menus.all()) {
    const read = decodeMenuDocument(encodeMenuDocument(menu));
    expect(read.ok ? equal(MenuDocument, read.value, menu) : read.error).toBe(true);
  }
});

test("every order adds up", () => {
  const zero = moneyFromNumber(0);
  for (const order of orders) {
    const lines = additiveSum(orderLines(order).map(({ total }) => total));
    const discounts = additiveNegate(additiveSum(order.discounts.map(({ value }) => value)));
    const extras = add(orderDeliveryPrice(order) ?? zero, order.tip?.contents ?? zero);
    expect([order.id, additiveSum([lines, discounts, extras])]).toEqual([order.id, order.total]);
  }
});

test("there is an order of every kind", () => {
  const kinds = (of: (order: OrderInfo) => string | undefined) => new Set(orders.map(of).filter(Boolean)).size;
  expect(kinds((order) => order.originV2.tag)).toBe(13);
  expect(kinds((order) => order.fulfillmentMethod.tag)).toBe(4);
  expect(kinds((order) => order.invalidation?.originator.tag)).toBe(3);
  expect(kinds((order) => `${order.state} ${order.lifecycle}`)).toBe(5);
});
