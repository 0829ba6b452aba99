/*
 * Feeds entries to the converters and compares the value or message that comes out, then checks
 * the way back from a value to an entry.
 */
import { expect, test } from "vitest";
import { moneyFromHundredths } from "../core/money.ts";
import {
  boundedIntConverter,
  emailConverter,
  moneyConverter,
  nonEmptyTextConverter,
  nonNegativeMoneyConverter,
  optionalConverter,
  optionalTextConverter,
  phoneConverter,
} from "./converters.ts";
import type { Converter } from "./converters.ts";

const seats = boundedIntConverter({ intError: "no number", min: 1, max: 10, rangeIntError: "1 to 10" });
const email = emailConverter({ emptyErrorMsg: "empty", invalidEmailMsg: "wrong" });
const tip = nonNegativeMoneyConverter({ moneyError: "no amount", nonNegativeMoneyError: "negative" });
const phone = phoneConverter("no phone");
/**
 * Only "" means no phone here. A blank " " isn't equal to it, goes on to `phone` and is refused
 * there.
 */
const maybePhone = optionalConverter("", (a, b) => a === b, phone);

// An accepted entry is expected as an object with `value`, a refused one as its bare message. That
// keeps an accepted undefined apart from a refusal.
test.each<[Pick<Converter<unknown>, "toFinal">, string, unknown]>([
  [nonEmptyTextConverter("empty"), " a ", { value: " a " }],
  [nonEmptyTextConverter("empty"), "  ", "empty"],
  [optionalTextConverter, "", { value: undefined }],
  [optionalTextConverter, " ", { value: " " }],
  [seats, "10", { value: 10 }],
  [seats, "0", "1 to 10"],
  [seats, " 5", "no number"],
  [phone, " +48 12-34 ", { value: "+48 12-34" }],
  [phone, "", "no phone"],
  [maybePhone, "", { value: undefined }],
  [maybePhone, " ", "no phone"],
  [moneyConverter("no amount"), "-3,00", { value: moneyFromHundredths(-300) }],
  [moneyConverter("no amount"), "12", { value: moneyFromHundredths(1200) }],
  [moneyConverter("no amount"), "12,5", "no amount"],
  [moneyConverter("no amount"), "1.000,00", "no amount"],
  [tip, "-0.01", "negative"],
  [email, " a.b@c.de ", { value: "a.b@c.de" }],
  [email, " ", "empty"],
  [email, "a@b", "wrong"],
  [email, "a b@c.de", "wrong"],
])("converter %#: takes %j", (converter, entry, expected) => {
  const result = converter.toFinal(entry);
  // Joining the messages also catches a second one, as the text would no longer match.
  expect(result.ok ? { value: result.value } : result.error.join()).toEqual(expected);
});

test("shows an amount with two decimals, and no value as the empty entry", () => {
  // 1250 hundredths are 12.50; the trailing zero must stay.
  expect(tip.fromInitial(moneyFromHundredths(1250))).toBe("12.50");
  expect(maybePhone.fromInitial(undefined)).toBe("");
});
