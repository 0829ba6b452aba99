/*
 * Pins which texts count as integers; `| 0` makes "-0" plain 0, which `toEqual` tells from -0.
 */
import { expect, test } from "vitest";
import { parseDecimalInt } from "./number.ts";

test("integers are read from digits alone, within 32 bits", () => {
  const texts = ["5", "+5", "-2147483648", "2147483648", "5.0", "1e3", " 5", "", "-", "0x5", "-0"];
  expect(texts.map(parseDecimalInt)).toEqual([5, 5, -2147483648, ...Array<undefined>(7).fill(undefined), 0]);
});
