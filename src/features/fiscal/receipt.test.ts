import { expect, test } from "vitest";
import { Money, moneyFromNumber as money } from "../../core/money.ts";
import type { FiscalReceipt, ReceiptItem } from "../../model/fiscal/fiscalReceipt.ts";
import { prepareReceipt, receiptItem } from "./receipt.ts";

const line = (total: number, discount?: ReceiptItem["discount"]): ReceiptItem => ({
  productName: () => "Soup",
  vat: "VatB",
  quantity: 1,
  price: money(total),
  total: money(total),
  description: undefined,
  discount,
});
const cash = (amount: number) => ({ id: "Cash", amount: money(amount), description: undefined }) as const;
const receipt = (total: number, fields: Partial<FiscalReceipt>): FiscalReceipt => ({
  items: [line(total)],
  discounts: [],
  total: money(total),
  paymentMethod: [cash(total)],
  vatId: undefined,
  footerExtra: { orderNumber: undefined, info: [] },
  ...fields,
});

test.each([
  [3, 3.33, 9.99, true],
  [3, 3.33, 10, false],
  [0.5, 0.05, 0.02, true], // half to even
  [0.5, 0.05, 0.03, false],
])("a line of %d x %d = %d", (quantity, price, total, isRight) => {
  expect(receiptItem({ ...line(0), quantity, price: money(price), total: money(total) }).ok).toBe(isRight);
});

const many = (count: number) => ({ items: Array.from({ length: count }, () => line(1)) });
test.each<readonly [FiscalReceipt, string | undefined]>([
  [receipt(0, { items: [] }), "suma paragonu 0.00 nie jest dodatnia"],
  [
    receipt(9.99, { items: [line(10)], paymentMethod: [] }),
    "suma paragonu 9.99 nie pokrywa się z sumą pozycji i zniżek 10.00",
  ],
  [receipt(10, { paymentMethod: [cash(4), cash(6.01)] }), "suma paragonu 10.00 nie pokrywa sie z sumą płatności 10.01"],
  [receipt(501, many(501)), "liczba pozycji 501 jest większa niż 500"],
  [receipt(500, many(500)), undefined],
  [
    receipt(9, { items: [line(12, { name: "Promo", value: money(2) })], discounts: [{ name: "", value: money(1) }] }),
    undefined,
  ],
])("checks a receipt: %#", (checked, refusal) => {
  const result = prepareReceipt(checked);
  expect(result.ok ? result.value("KeepReceiptDiscounts") : result.error).toEqual(
    refusal === undefined ? checked : [`Nie można zafiskalizować: ${refusal}`],
  );
});

test.each<readonly [discount: number, items: readonly ReceiptItem[], expected: string]>([
  [1, [line(10), line(10), line(10)], "- 0.34, - 0.33, - 0.33"],
  [0.01, [line(1), line(1)], "- 0.01, - 0.00"],
  [-1, [line(10), line(10), line(10)], "- -0.33, - -0.33, - -0.34"],
  [1, [line(10, { name: "Promo", value: money(2) }), line(10)], "Promo 2.50, - 0.50"],
  [5, [line(10, { name: "Promo", value: money(8) }), line(10)], "- 3.00"],
])("a discount of %d on all is spread over the lines", (discount, items, expected) => {
  const before = items.reduce((sum, { total, discount: own }) => sum + total - (own?.value ?? 0), 0) / 100;
  const result = prepareReceipt(
    receipt(before - discount, { items, discounts: [{ name: "All", value: money(discount) }] }),
  );
  if (!result.ok) throw new Error(result.error.join());
  const spread = result.value("DistributeReceiptDiscounts");
  expect(spread.discounts).toEqual([]);
  expect(spread.items.map((item) => `${item.discount!.name} ${Money.show(item.discount!.value)}`).join(", ")).toBe(
    expected,
  );
});
