import { make, number, compareValues } from "./schema.ts";
import type { Branded, Schema } from "./schema.ts";

/** An amount in hundredths of its currency's unit, within 32 bits: sums wrap there, conversions from decimals stop. */
export type Money = Branded<number, "Money">;

export const moneyFromHundredths = (hundredths: number): Money => (hundredths | 0) as Money;
export const moneyToHundredths = (amount: Money): number => amount;
export const moneyToNumber = (amount: Money): number => amount / 100;

const greatest = moneyFromHundredths(2147483647);
function clamped(hundredths: number): Money {
  if (!Number.isFinite(hundredths)) return noMoney;
  return moneyFromHundredths(Math.min(Math.max(hundredths, -2147483648), greatest));
}

export const noMoney = moneyFromHundredths(0);

/** Rounds half to even. */
export function moneyFromNumber(value: number): Money {
  const product = value * 100;
  const magnitude = Math.abs(product);
  const whole = Math.floor(magnitude);
  const rounded = magnitude - whole === 0.5 ? whole + (whole % 2) : Math.round(magnitude);
  return moneyFromHundredths(Math.sign(product) * clamped(rounded));
}

export const Money: Schema<Money> = make<Money>({
  encode: moneyToNumber,
  read: (json, form) => clamped(Math.round(number.read(json, form) * 100)), // halves up, unlike everything else
  compare: compareValues,
  show: (amount) => moneyToNumber(amount).toFixed(2),
});

/** The amount times a decimal factor. Every quantity times a price goes through it, so that receipts add up. */
export const scaleMoney = (factor: number, amount: Money): Money => moneyFromNumber(factor * moneyToNumber(amount));
export const percentOfMoney = (percentage: number, amount: Money): Money => scaleMoney(percentage * 0.01, amount);

/** An amount as people type it: 12, 12.5, -0,05; `undefined` for anything else, and for more than 32 bits hold. */
export function parseMoney(text: string): Money | undefined {
  if (!/^-?\d+([,.]\d{0,2})?$/.test(text)) return undefined;
  const value = Number(text.replace(",", "."));
  return Math.abs(value) <= moneyToNumber(greatest) ? moneyFromNumber(value) : undefined;
}

export const add = (a: Money, b: Money): Money => moneyFromHundredths(a + b);
export const sub = (a: Money, b: Money): Money => moneyFromHundredths(a - b);
/** The amount times a whole number. */
export const scale = (factor: number, amount: Money): Money => moneyFromHundredths(Math.imul(factor, amount));

export const additiveNegate = (amount: Money): Money => moneyFromHundredths(0 - amount);
export const additiveAbs = (amount: Money): Money => (amount < 0 ? additiveNegate(amount) : amount);
export const additiveSum = (amounts: Iterable<Money>): Money => {
  let sum = noMoney;
  for (const amount of amounts) sum = add(sum, amount);
  return sum;
};
/** A sum only for people to read: it may be more than an amount can hold. */
export const shownSum = (amounts: Iterable<Money>): Money => {
  let sum = 0;
  for (const amount of amounts) sum += amount;
  return sum as Money;
};
