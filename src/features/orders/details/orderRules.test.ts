import { expect, test } from "vitest";
import { moneyFromNumber, noMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { unsafeDecode } from "../../../core/schema.ts";
import { addMilliseconds, UTCTime } from "../../../core/utcTime.ts";
import { VatId } from "../../../model/ids.ts";
import { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../../model/orders/wholeOrder.fixture.ts";
import type { Permission } from "../../../model/staff/permissions.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import { testRestaurant, testStaff } from "../../../model/staff/testStaff.fixture.ts";
import {
  canArchiveOrder,
  canEditInvoice,
  canInvalidateOrder,
  canIssueInvoice,
  canPrintReceipt,
  isPaymentOpen,
} from "./orderRules.ts";

const staff = (...permissions: readonly Permission[]): StaffInfo =>
  testStaff({
    isOrderManager: true,
    permissions,
    restaurants: [testRestaurant({ posEnabled: true, vekInvoicingEnabled: true })],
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

const whole = unsafeDecode(OrderInfo, wholeOrder);
const sold: OrderInfo = { ...whole, invalidation: undefined, invoiceInfo: undefined, receiptInfo: undefined };
const { invalidation, invoiceInfo, receiptInfo } = whole;
const rejected = { ...whole.confirmation!, status: { tag: "Rejected" } } as const;

test.each<[string, Partial<OrderInfo>, can: string]>([
  ["accepted", {}, "receipt, invoice"],
  [
    "with a receipt that was only announced",
    { receiptInfo: { ...receiptInfo!, preparedOnly: true } },
    "receipt, invoice",
  ],
  ["with a receipt that has a VAT id", { receiptInfo }, "invoice"],
  ["with a receipt that has none", { receiptInfo, vatId: undefined }, ""],
  ["with a receipt for a blank one", { receiptInfo, vatId: VatId("") }, ""],
  ["with an invoice", { invoiceInfo }, "another invoice"],
  ["rejected", { confirmation: rejected }, ""],
  ["cancelled", { invalidation }, ""],
  ["free", { total: noMoney }, ""],
])("an order that is %s", (_, changes, can) => {
  const order = { ...sold, ...changes };
  const accountant = staff("Invoices_Access", "Invoices_Edit");
  const possible = {
    receipt: canPrintReceipt(order),
    invoice: canIssueInvoice(order, accountant),
    "another invoice": canEditInvoice(order, accountant),
  };
  const names = Object.entries(possible).flatMap(([name, holds]) => (holds ? name : []));
  expect(names.join(", ")).toBe(can);
  expect([canIssueInvoice(order, staff()), canEditInvoice(order, staff("Invoices_Access"))]).toEqual([false, false]);
});

test("an order can be finished once it has its answer, on its own day", () => {
  const now = UTCTime("2025-03-10T12:00Z");
  const preorders = testStaff({ developmentFeatures: ["Preorder"], startOfDayOffset: 4 });
  const due = { requestedFulfillmentTime: addMilliseconds(now, 86_400_000) };
  const can = (changes: Partial<OrderInfo>, time = now): boolean =>
    canArchiveOrder({ ...sold, ...changes }, preorders, time);
  expect([can({}), can({ confirmation: rejected }), can({ confirmation: undefined, invalidation })]).toEqual([
    true,
    true,
    true,
  ]);
  expect([can({ confirmation: undefined }), can({ lifecycle: "Archived" }), can(due)]).toEqual([false, false, false]);
  expect(can(due, due.requestedFulfillmentTime)).toBe(true);
});

test("a payment in cash and by card is settled while it makes the total, and once there is a receipt", () => {
  const [cashAmount, cardAmount, total] = [30, 70, 100].map(moneyFromNumber) as [Money, Money, Money];
  const splitPaymentInfo = { tag: "SplitPaymentInfo", cardAmount, cashAmount } as const;
  const paid: OrderInfo = { ...sold, paymentMethod: "CashAndCard", splitPaymentInfo, total };
  const isOpen = (changes: Partial<OrderInfo>): boolean => isPaymentOpen({ ...paid, ...changes }, undefined);
  const more = { total: moneyFromNumber(125) };
  expect([{}, { ...more, receiptInfo }, { ...more, invalidation }].map(isOpen)).toEqual([false, false, false]);
  expect([more, { ...more, invoiceInfo }, { splitPaymentInfo: undefined }].map(isOpen)).toEqual([true, true, true]);
});
