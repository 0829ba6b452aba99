/*
 * Pins which texts the field codecs accept and how they show values, mostly as tables of a text
 * and its expected result. The number codec reads as far as it can and ignores the rest, while the
 * int codec wants the whole text to fit.
 */
import { expect, test } from "vitest";
import { moneyFromHundredths } from "../core/money.ts";
import {
  fieldTextCodecInt,
  fieldTextCodecMaybe,
  fieldTextCodecMoney,
  fieldTextCodecNumber,
  fieldTextCodecString,
} from "./textCodec.ts";

const value = (of: unknown) => ({ ok: true, value: of });
const error = (message: string) => ({ ok: false, error: message });
/**
 * The number and int codecs look up different keys, yet both are expected to give this text.
 */
const noNumber = error("Enter a valid number");

// A single comma between digits, with no other mark after it, becomes a point, so "1,5e2" is read
// as 1.5e2, or 150. Otherwise parseFloat gets the text unchanged and stops at the first comma, so
// "1,234.5" gives 1.
test.each([
  ["12", value(12)],
  [" 12 kg", value(12)],
  ["3,5", value(3.5)],
  ["-3,5 kg", value(-3.5)],
  ["1,5e2", value(150)],
  ["1,234.5", value(1)],
  ["1,2,3", value(1)],
  ["1.5,2", value(1.5)],
  [",5", noNumber],
  ["", noNumber],
  ["kg 5", noNumber],
  ["Infinity", noNumber],
])("reads the number at the start of %j", (text, result) => {
  expect(fieldTextCodecNumber.parse(text)).toEqual(result);
});

// Whole numbers get a ".0" from this codec. The int codec refuses such a text, so one codec's
// output can't be fed to the other.
test("shows numbers as they can be read again", () => {
  expect([12, -3, 1.5, 1e21, 1e-7].map(fieldTextCodecNumber.toString)).toEqual([
    "12.0",
    "-3.0",
    "1.5",
    "1e+21",
    "1e-7",
  ]);
});

// 2147483648 is 2^31, one more than a signed 32-bit integer holds. For the optional codec only ""
// means absent; a blank goes on to the inner codec and fails there.
test.each([
  [fieldTextCodecString, " a ", value(" a ")],
  [fieldTextCodecInt, "007", value(7)],
  [fieldTextCodecInt, "1.0", noNumber],
  [fieldTextCodecInt, " 5", noNumber],
  [fieldTextCodecInt, "2147483648", noNumber],
  [fieldTextCodecMoney, "12,5", value(moneyFromHundredths(1250))],
  [fieldTextCodecMoney, "1 000", error("Enter a valid amount")],
  [fieldTextCodecMaybe(fieldTextCodecInt), "", value(undefined)],
  [fieldTextCodecMaybe(fieldTextCodecInt), " ", noNumber],
  [fieldTextCodecMaybe(fieldTextCodecInt), "5", value(5)],
])("codec %#: reads %j", (codec, text, result) => {
  expect(codec.parse(text)).toEqual(result);
});

test("shows amounts with two decimals and an absent value as nothing", () => {
  expect(fieldTextCodecMoney.toString(moneyFromHundredths(-5))).toBe("-0.05");
  expect(fieldTextCodecMaybe(fieldTextCodecInt).toString(undefined)).toBe("");
});
