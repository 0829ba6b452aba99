import { expect, test } from "vitest";
import { unsafeDecode } from "../../../core/schema.ts";
import { addMilliseconds, UTCTime } from "../../../core/utcTime.ts";
import { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../../model/orders/wholeOrder.fixture.ts";
import type { Permission } from "../../../model/staff/permissions.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import { testRestaurant, testStaff } from "../../../model/staff/testStaff.fixture.ts";
import { canEditOrder, canInvalidateOrder } from "./orderRules.ts";

const staff = (...permissions: readonly Permission[]): StaffInfo =>
  testStaff({ isOrderManager: true, permissions, restaurants: [testRestaurant({ posEnabled: true })] });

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

test("an accepted order can be cancelled for three days", () => {
  const now = UTCTime("2025-03-10T12:00Z");
  const hoursAgo = (hours: number) => addMilliseconds(now, -hours * 3_600_000);
  const order: OrderInfo = {
    ...unsafeDecode(OrderInfo, wholeOrder),
    canBeInvalidatedFromVentarro: true,
    invalidation: undefined,
    orderedAt: hoursAgo(71),
    state: "Completed",
  };
  const can = (changes: Partial<OrderInfo>): boolean => canInvalidateOrder({ ...order, ...changes }, now);
  expect(can({})).toBe(true);
  expect(can({ orderedAt: hoursAgo(72) })).toBe(false);
  expect(can({ orderedAt: undefined })).toBe(false);
  expect(can({ state: "Cancelled" })).toBe(false);
  expect(can({ canBeInvalidatedFromVentarro: false })).toBe(false);
});
