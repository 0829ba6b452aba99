import { expect, test } from "vitest";
import { moneyFromNumber, moneyToNumber } from "../../core/money.ts";
import type { ExtraDiscountPrize } from "../../model/checkout/promotionalItem.ts";
import { extraDiscountValue } from "./cart.ts";

const amount = (value: number): ExtraDiscountPrize => ({ tag: "PriceDiscount", contents: moneyFromNumber(value) });
const percentage = (contents: number): ExtraDiscountPrize => ({ tag: "PercentageDiscount", contents });
test.each([
  [amount(50), 30, 30],
  [amount(20), 30, 20],
  [percentage(50), 10.01, 5], // 500.5 hundredths, halves to even
  [percentage(50), 10.03, 5.01], // in doubles a little less than 501.5 hundredths
  [percentage(100), 0, 0],
])("staff's discount of %j from %f is %f", (prize, total, value) => {
  expect(moneyToNumber(extraDiscountValue({ name: "", prize }, moneyFromNumber(total)).value)).toBe(value);
});
