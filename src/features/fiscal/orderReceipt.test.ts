import { expect, test } from "vitest";
import { additiveSum, Money, sub } from "../../core/money.ts";
import type { JsonObject } from "../../core/schema.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../model/fiscal/fiscalReceipt.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { receiptOfOrder } from "./orderReceipt.ts";
import { fiscalItemNameWithVat } from "./receiptLines.ts";
import { itemOf, orderWith, showLine, soldOrders } from "./soldOrders.fixture.ts";

function receiptOf(order: OrderInfo, mode: ReceiptDiscountMode = "KeepReceiptDiscounts"): FiscalReceipt {
  const receipt = receiptOfOrder("VatE", order);
  if (!receipt.ok) throw new Error(receipt.error.join(","));
  return receipt.value(mode);
}
const refusalOf = (fields: JsonObject): unknown => {
  const receipt = receiptOfOrder("VatB", orderWith(fields));
  return receipt.ok ? undefined : receipt.error;
};

const isFree = (line: string): boolean => /= (\S+) - \1 /.test(line); // which invoices show, but no device takes
test.each(soldOrders)("receipt lines: $title", ({ order, lines }) => {
  const delivery = order.fulfillmentMethod.tag === "Delivery" ? ["Dostawa.E 1 x 7.99 = 7.99"] : [];
  expect(receiptOf(order).items.map(showLine)).toEqual([...lines.filter((line) => !isFree(line)), ...delivery]);
  // For a device that knows only the lines' discounts.
  const { items, total } = receiptOf(order, "DistributeReceiptDiscounts");
  expect(additiveSum(items.map((line) => sub(line.total, line.discount!.value)))).toBe(total);
});

test("a name keeps its VAT letter, whatever the device's limit", () => {
  const name = fiscalItemNameWithVat(`${"🍕".repeat(37)}abcde`, "VatA");
  expect([40, 80, 2, 1].map(name)).toEqual([`${"🍕".repeat(19)}.A`, `${"🍕".repeat(37)}abcd.A`, ".A", ".A"]);
});

const items = [[itemOf({ price: 100 })]];
test.each<readonly [string, JsonObject, readonly string[]]>([
  ["cash", {}, ["Cash 100.00"]],
  ["card", { paymentMethod: "Card" }, ["Card 100.00"]],
  ["online", { paymentMethod: "Online" }, ["Other 100.00 Online (Korvane)"]],
  ["prepaid", { paymentMethod: "Prepaid" }, ["Other 100.00 Zapłacono"]],
  ["offline", { paymentMethod: "Offline" }, ["Other 100.00"]],
  ["bank transfer", { paymentMethod: "BankTransfer" }, ["WireTransfer 100.00"]],
  ["cash with a tip", { tip: 10 }, ["Cash 100.00"]],
  ["split", { cash: 30, card: 70 }, ["Cash 30.00", "Card 70.00"]],
  ["split, card alone", { cash: 0, card: 100 }, ["Card 100.00"]],
  ["split, the cash covers the tip", { tip: 10, cash: 30, card: 80 }, ["Cash 20.00", "Card 80.00"]],
  ["split, the tip is more than the cash", { tip: 40, cash: 30, card: 110 }, ["Card 100.00"]],
  ["split, more than is due", { cash: 70, card: 60 }, ["Cash 40.00", "Card 60.00"]],
])("paid by %s", (_, { tip = 0, cash, card, ...fields }, expected) => {
  const split = cash !== undefined && {
    paymentMethod: "CashAndCard",
    splitPaymentInfo: { tag: "SplitPaymentInfo", cashAmount: cash, cardAmount: card! },
  };
  const order = orderWith({
    items,
    total: 100 + (tip as number),
    tip: { tag: "Tip", contents: tip },
    ...fields,
    ...split,
  });
  const payments = receiptOf(order).paymentMethod.map(({ id, amount, description }) =>
    [id, Money.show(amount), description].filter(Boolean).join(" "),
  );
  expect(payments).toEqual(expected);
});

test("below the receipt stand the order's number and the tip, which is no part of any amount", () => {
  const tip = { tag: "Tip", contents: 5 };
  const {
    footerExtra,
    total,
    vatId,
    items: lines,
  } = receiptOf(orderWith({ items, total: 108, tip, fulfillmentMethod: { tag: "CourierPickup", deliveryFee: 3 } }));
  expect(footerExtra).toEqual({ orderNumber: "Korvane 1234567", info: ["Tip Ola PLN 5,00"] });
  expect([Money.show(total), vatId, showLine(lines[1]!)]).toEqual([
    "103.00",
    "6762499998",
    "Dostawa.E 1 x 3.00 = 3.00",
  ]);
  expect(receiptOf(orderWith({ items, total: 100 })).footerExtra.info).toEqual([]);
  const longName = receiptOf(orderWith({ items, total: 105, tip, waiterName: "Aleksandra Wiśniewska" }));
  expect(longName.footerExtra.info).toEqual(["Tip Aleksandra Wiśniewska", "PLN 5,00"]);
});

test.each([
  ["676-249-99-98", "6762499998"],
  ["676 249 99 98 ", "6762499998"],
  ["PL 676-249-99-98", "6762499998"],
  ["DE676249999", "DE676249999"],
  ["", undefined],
])("the VAT id %j is printed as %s", (vatId, printed) => {
  expect(receiptOf(orderWith({ items, total: 100, vatId })).vatId).toBe(printed);
});

test("what can't be sold is refused with its reason", () => {
  const untaxed = itemOf({ price: 5, description: { tag: "TextDescription", description: "", vatRate: null } });
  expect(refusalOf({ total: 105, items: [...items, [untaxed]] })).toEqual([
    'Missing VAT for product "Pizza" or its addon.',
  ]);
  expect(refusalOf({ total: 100, items: [[{ ...itemOf({ price: 100 }), subtotal: 99.99 }]] })).toEqual([
    "Item's total must match item quantity and price",
  ]);
  const noSplit = { paymentMethod: "CashAndCard", splitPaymentInfo: null };
  expect(refusalOf({ total: 100, items, ...noSplit })).toEqual([expect.stringContaining("z sumą płatności 0.00")]);
});
