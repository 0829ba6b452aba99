/*
 * Runs each rule on a constant value and reads the outcome once. The table covers values that can
 * be judged, where the outcome is valid and carries the messages. The tests after it cover values
 * or limits that are themselves invalid, and the two plain helpers for digits and patterns.
 */
import { expect, test } from "vitest";
import { Money, moneyFromHundredths, noMoney } from "../core/money.ts";
import { int } from "../core/schema.ts";
import { constDyn } from "../fennic/dynamic.ts";
import type { Rule } from "./field.ts";
import {
  chainValidations,
  leadingTenDigits,
  matchesRegex,
  requireNonEmptyText,
  validateAtLeast,
  validateAtMost,
  validateEmail,
  validateGreaterThan,
  validateIfPresent,
  validateLessThan,
  validateNotEmpty,
  validatePhone,
  validatePostcode,
  validateRange,
  validateRequired,
  validateWhen,
} from "./validations.ts";
import { formErrorOf, invalid, unknownError, valid, validDyn } from "./value.ts";

/**
 * The two limits can't both fail for one number, so the table's 150 and -5 show that either place
 * in the chain can supply the message.
 */
const percent = chainValidations([validateAtLeast(validDyn(0), int), validateAtMost(validDyn(100), int)]);
const atLeastZero = validateAtLeast(validDyn(noMoney), Money);

// Rule<never> lets rules for texts, numbers and lists stand in one table. An empty last column
// means that the rule has nothing to say. Rows that sit exactly on a limit tell strict rules from
// inclusive ones: 5 fails "less than 5", while 10 passes a range up to 10.
test.each<[string, Rule<never>, unknown, string]>([
  ["required text", requireNonEmptyText, "", "Required"],
  ["required text", requireNonEmptyText, " ", ""],
  ["required", validateRequired, undefined, "Required"],
  ["required", validateRequired, 0, ""],
  ["not empty", validateNotEmpty, [], "Required"],
  ["less", validateLessThan(validDyn(5), int), 5, "Value should be less than 5"],
  ["greater", validateGreaterThan(validDyn(5), int), 5, "Value should be greater than 5"],
  ["at least", atLeastZero, moneyFromHundredths(-1), "Value should be greater than or equal to 0.00"],
  ["range", validateRange({ min: 1, max: 10 }), 11, "Value should be between 1 and 10"],
  ["range", validateRange({ min: 1, max: 10 }), 10, ""],
  ["chain", percent, 150, "Value should be less than or equal to 100"],
  ["chain", percent, -5, "Value should be greater than or equal to 0"],
  ["chain", percent, 50, ""],
  ["phone", validatePhone, "  ", ""],
  ["phone", validatePhone, "+48 123 456 789", ""],
  ["phone", validatePhone, "+48123456789", ""],
  ["phone", validatePhone, "12-34", "Invalid phone number"],
  ["phone", validatePhone, "12345a", "Invalid phone number"],
  ["phone", validatePhone, " +4812345", "Invalid phone number"],
  ["phone", validatePhone, "1234567890123456", "Invalid phone number"],
  ["e-mail", validateEmail, "", ""],
  ["e-mail", validateEmail, "a@b.pl", ""],
  ["e-mail", validateEmail, "a@b", "Invalid email address"],
  ["postcode", validatePostcode, "25-437", ""],
  ["postcode", validatePostcode, "", "Kod pocztowy to np. 25-437"],
  ["if present", validateIfPresent(validatePhone), undefined, ""],
  ["if present", validateIfPresent(validatePhone), "1", "Invalid phone number"],
  ["when", validateWhen(constDyn(false), validateEmail), "a@b", ""],
])("%s rule on %j", (_, rule, value, message) => {
  // A broken rule still gives a valid outcome, with the message as its value. An invalid outcome
  // means that the rule could not judge.
  expect(rule(validDyn(value as never)).read()).toEqual(valid(message === "" ? [] : [message]));
});

test("passes on what is wrong with the value itself", () => {
  const wrong = invalid(formErrorOf("no number"));
  // The chain hands back the value's own errors and doesn't ask its rules.
  expect(percent(constDyn(wrong)).read()).toEqual(wrong);
  expect(validateIfPresent(validatePhone)(constDyn(wrong)).read()).toEqual(wrong);
  // A condition that doesn't hold hides even the errors of the value itself, so the outcome is an
  // empty list.
  expect(validateWhen(constDyn(false), percent)(constDyn(wrong)).read()).toEqual(valid([]));
  const unknownLimit = validateAtMost(constDyn(invalid(unknownError)), int);
  // The value 1 is fine, but the limit is not known, so a limit rule standing alone passes on the
  // limit's error.
  expect(unknownLimit(validDyn(1)).read()).toEqual(invalid(unknownError));
});

test("reads leading digits and bears patterns that don't compile", () => {
  // The leading zero counts as a digit of its own, and the letters after the tenth digit are
  // ignored.
  expect(leadingTenDigits("0123456789ab")).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9]);
  // Nine digits are one too few, and nothing is padded.
  expect(leadingTenDigits("012345678")).toBeUndefined();
  // "(" is an unclosed group, so RegExp throws; the caller gets false instead of an exception.
  expect([matchesRegex("^a", "ab"), matchesRegex("(", "(")]).toEqual([true, false]);
});
