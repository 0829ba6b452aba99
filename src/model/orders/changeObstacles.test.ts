/*
 * Starts from an order that may be both edited and split, then changes one circumstance per case
 * and compares both answers. An answer of undefined means that nothing stands in the way;
 * otherwise it is the key of the message to show.
 */
import { expect, test } from "vitest";
import { unsafeDecode } from "../../core/schema.ts";
import type { Permission } from "../staff/permissions.ts";
import { testRestaurant, testStaff } from "../staff/testStaff.fixture.ts";
import { editObstacle, splitObstacle } from "./changeObstacles.ts";
import type { ItemInfo } from "./item.ts";
import { OrderInfo } from "./orderInfo.ts";
import { wholeOrder } from "./wholeOrder.fixture.ts";

const whole = unsafeDecode(OrderInfo, wholeOrder);
const { invalidation, invoiceInfo, receiptInfo } = whole;
/**
 * The cast only tells the compiler that there is a first group with a first line; the fixture has
 * to provide it.
 */
const [[line]] = whole.items as [[ItemInfo]];
const two = [[{ ...line, quantity: 1 }], [{ ...line, quantity: 1 }]];
/**
 * The invoice, receipt and cancellation are taken off here so that single cases can put them back.
 */
const atTable: OrderInfo = {
  ...whole,
  fulfillmentMethod: { tag: "DineIn", location: undefined },
  hasOrderDraft: true,
  invalidation: undefined,
  invoiceInfo: undefined,
  items: two,
  originV2: { tag: "Bar" },
  receiptInfo: undefined,
};
const rejected = { ...whole.confirmation!, status: { tag: "Rejected" } } as const;
const restaurants = [testRestaurant({ posEnabled: true })];
const staff = (...permissions: readonly Permission[]) => testStaff({ isOrderManager: true, permissions, restaurants });

const [cancelled, no] = ["views.incomingOrderDetails.alreadyCancelled", "views.newOrder.errors.orderNotEditable"];
// The cancelled order also has a receipt, which shows that cancellation is asked about first and
// its message wins.
test.each<[string, Partial<OrderInfo>, edit: string | undefined, split: string | undefined]>([
  ["open at a table", {}, undefined, undefined],
  ["taken by a guest's phone", { originV2: { tag: "QrWaiter" } }, undefined, undefined],
  ["two of one dish", { items: [[{ ...line, quantity: 2 }]] }, undefined, undefined],
  ["one dish", { items: [[{ ...line, quantity: 1 }]] }, undefined, no],
  ["by telephone", { originV2: { tag: "Phone" } }, undefined, no],
  ["not the till's", { hasOrderDraft: false }, no, no],
  ["with a receipt", { receiptInfo }, no, no],
  ["with an invoice", { invoiceInfo }, no, no],
  ["rejected", { confirmation: rejected }, no, no],
  ["cancelled", { invalidation, receiptInfo }, cancelled, cancelled],
])("what keeps the till from editing and from splitting an order that is %s", (_, changes, edit, split) => {
  // With no trips given, `every` holds for the empty list, so trips decide nothing here. This
  // person may see invoices but not edit them.
  const order = { ...atTable, ...changes };
  expect([editObstacle(order, staff("Invoices_Access"), []), splitObstacle(order)]).toEqual([edit, split]);
});

test("an invoice stops only those who may not edit it, and a trip only once it has begun", () => {
  // A trip without a status counts as not begun, and a single one in progress is enough to block
  // the order.
  const obstacle = (...given: readonly ("New" | "InProgress" | undefined)[]) => editObstacle(atTable, staff(), given);
  expect([obstacle(undefined, "New"), obstacle("New", "InProgress")]).toEqual([undefined, no]);
  const accountant = staff("Invoices_Access", "Invoices_Edit");
  expect(editObstacle({ ...atTable, invoiceInfo }, accountant, [])).toBeUndefined();
});
