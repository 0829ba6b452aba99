import { expect, test } from "vitest";
import { unsafeDecode } from "../../../core/schema.ts";
import { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../../model/orders/wholeOrder.fixture.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import { canEditOrder } from "./orderRules.ts";

const staff = (...permissions: readonly string[]): StaffInfo =>
  ({ isOrderManager: true, permissions: new Set(permissions), restaurants: [{ posEnabled: true }] }) as never;

test("an order of the till can be edited until it is on its way, has a receipt or an invoice that isn't ours to edit", () => {
  const draft = { ...unsafeDecode(OrderInfo, wholeOrder), hasOrderDraft: true, receiptInfo: undefined };
  const plain = { ...draft, invoiceInfo: undefined };
  expect(canEditOrder(plain, staff(), [])).toBe(true);
  expect(canEditOrder(plain, staff(), [undefined, "New"])).toBe(true);
  expect(canEditOrder(plain, staff(), ["New", "InProgress"])).toBe(false);
  expect(canEditOrder({ ...plain, hasOrderDraft: false }, staff(), [])).toBe(false);
  expect(canEditOrder(draft, staff("Invoices_Access"), [])).toBe(false);
  expect(canEditOrder(draft, staff("Invoices_Access", "Invoices_Edit"), [])).toBe(true);
});
