import type { Money } from "../core/money.ts";
import { enumeration } from "../core/schema.ts";
import type { TypeOf } from "../core/schema.ts";

export const Currency = enumeration(["PLN", "GBP", "USD", "EUR", "RUB", "RON", "CZK", "HRK", "BRL"]);
export type Currency = TypeOf<typeof Currency>;

interface DisplayFormat {
  /** "%n" stands for the number, "%u" for the unit. */
  readonly format: string;
  readonly separator: string;
  /** Between groups of three digits; empty for none. */
  readonly delimiter: string;
  readonly unit: string;
}
const displayFormats: { readonly [C in Currency]: DisplayFormat } = {
  PLN: { format: "%n %u", separator: ",", delimiter: " ", unit: "zł" },
  GBP: { format: "%u%n", separator: ".", delimiter: ",", unit: "£" },
  USD: { format: "%u%n", separator: ".", delimiter: "", unit: "$" },
  EUR: { format: "%n %u", separator: ",", delimiter: "", unit: "EUR" },
  RUB: { format: "%n %u", separator: ",", delimiter: " ", unit: "руб." },
  RON: { format: "%n %u", separator: ",", delimiter: " ", unit: "RON" },
  CZK: { format: "%n %u", separator: ",", delimiter: "", unit: "Kč" },
  HRK: { format: "%n %u", separator: ",", delimiter: " ", unit: "kn" },
  BRL: { format: "%u%n", separator: ".", delimiter: "", unit: "R$" },
};

function display({ format, separator, delimiter, unit }: DisplayFormat, amount: Money): string {
  const digits = String(Math.abs(amount)).padStart(3, "0");
  const whole = digits.slice(0, -2).replace(/\B(?=(\d{3})+$)/g, delimiter);
  const number = whole + separator + digits.slice(-2);
  return (amount < 0 ? "-" : "") + format.replace(/%[nu]/g, (marker) => (marker === "%n" ? number : unit));
}

/** The amount as people read it, "1 234,56 zł", in every locale alike. */
export const formatMoney = (currency: Currency, amount: Money): string => display(displayFormats[currency], amount);

/** "PLN 12,50" */
export const formatMoneyWithCode = (currency: Currency, amount: Money): string =>
  display({ ...displayFormats[currency], format: "%u %n", unit: currency }, amount);

export const currencyUnit = (currency: Currency): string => displayFormats[currency].unit;
