import { expect, test } from "vitest";
import {
  add,
  additiveAbs,
  additiveNegate,
  additiveSum,
  Money,
  moneyFromHundredths,
  moneyFromNumber,
  parseMoney,
  percentOfMoney,
  scale,
  scaleMoney,
  sub,
} from "./money.ts";
import { unsafeDecode } from "./schema.ts";

const money = moneyFromHundredths;
const [least, greatest] = [-2147483648, 2147483647];

test.each([
  [0.5, 25, 12],
  [0.5, 75, 38],
  [0.5, -25, -12],
  [3, 1999, 5997],
  [0, -5, 0],
  [1e9, 100, greatest],
  [-1e9, 100, -greatest],
  [Infinity, 100, 0],
])("%s times %s hundredths are %s, halves rounded to even", (factor, amount, product) => {
  expect(scaleMoney(factor, money(amount))).toBe(product);
});

test("a percentage of an amount", () => {
  expect(percentOfMoney(10, money(1999))).toBe(200);
});

test.each([
  [1.005, 100],
  [0.125, 13],
  [-0.125, -12],
  [-0.001, 0],
  [1e300, greatest],
])("JSON %s reads as %s hundredths, halves rounded up", (json, hundredths) => {
  expect(unsafeDecode(Money, json)).toBe(hundredths);
});

test("amounts are written as decimal numbers and shown with two decimals", () => {
  expect([1200, 7, -5].map((amount) => Money.encode(money(amount)))).toEqual([12, 0.07, -0.05]);
  expect([1234, 5, -5, 0, greatest].map((amount) => Money.show(money(amount)))).toEqual([
    "12.34",
    "0.05",
    "-0.05",
    "0.00",
    "21474836.47",
  ]);
});

test.each([
  ["12,5", 1250],
  ["-0.05", -5],
  ["1.15", 115],
  ["12,", 1200],
  ["12.", 1200],
  ["12,345", undefined],
  ["1 000", undefined],
  ["+5", undefined],
  [".5", undefined],
  ["", undefined],
  ["5\n", undefined],
  ["21474836,47", 2147483647],
  ["21474836,48", undefined],
  ["-30000000", undefined],
])("the typed text %j means %s hundredths", (text, hundredths) => {
  expect(parseMoney(text)).toBe(hundredths);
});

test("sums and products wrap at 32 bits", () => {
  expect(add(money(greatest), money(1))).toBe(least);
  expect(sub(money(least), money(1))).toBe(greatest);
  expect(scale(1_000_000_007, money(999_999_937))).toBe(Number(BigInt.asIntN(32, 1_000_000_007n * 999_999_937n)));
  expect(additiveSum([money(1), money(2), money(-5)])).toBe(-2);
  expect(additiveSum([])).toBe(0);
  expect(additiveAbs(money(-350))).toBe(350);
  expect(additiveNegate(money(0))).toBe(0);
  expect(moneyFromNumber(-0)).toBe(0);
});
