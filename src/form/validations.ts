/*
 * Builds the rules that fields are checked with. A rule maps a validated value to a list of
 * messages, where an empty list means that it passes, and it follows the value as it changes.
 * Simple rules come from a predicate that says when to fail; limit rules also follow a threshold;
 * the last few wrap or join other rules. A value that is itself invalid isn't judged: its errors
 * are passed on, unless validateWhen hides them.
 */
import type { Schema } from "../core/schema.ts";
import { combine, constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { PlainKey } from "../i18n/keys.ts";
import { translateText, translateWith } from "../i18n/texts.ts";
import { isEmailAddress } from "./converters.ts";
import type { Rule } from "./field.ts";
import { combineValidatedDyn, mapValidatedDyn, valid, validDyn } from "./value.ts";
import type { ValidatedDyn } from "./value.ts";

type Messages = readonly string[];

/** Messages are looked up late: the language may have changed since the rule was made. */
const failWhenWith =
  <T>(message: () => string, fails: (value: T) => boolean): Rule<T> =>
  (value) =>
    mapValidatedDyn((current) => (fails(current) ? [message()] : []), value);
const failWhenKey = <T>(key: PlainKey, fails: (value: T) => boolean): Rule<T> =>
  failWhenWith(() => translateText(key), fails);

/**
 * The text is fixed when the rule is made and doesn't follow the language, unlike the rules built
 * from a key.
 */
export const failWhen = <T>(message: string, fails: (value: T) => boolean): Rule<T> =>
  failWhenWith(() => message, fails);

/**
 * Compares without trimming, so a single blank passes.
 */
export const requireNonEmptyText: Rule<string> = failWhenKey("_common.form.errors.required", (value) => value === "");
/**
 * Only undefined fails. Zero, false and an empty text count as given.
 */
export const validateRequired: Rule<unknown> = failWhenKey(
  "_common.form.errors.required",
  (value) => value === undefined,
);
/** For texts and lists. */
export const validateNotEmpty: Rule<string | readonly unknown[]> = failWhenKey(
  "_common.form.errors.required",
  (value) => value.length === 0,
);

type LimitKey = `_common.form.errors.${"greaterThan" | "lessThan"}${"" | "OrEqual"}`;
/** The limit may follow another field; the schema compares the values and writes the limit into the message. */
const limit =
  (key: LimitKey, fails: (side: number) => boolean) =>
  <T>(threshold: ValidatedDyn<T>, schema: Schema<T>): Rule<T> =>
  (value) =>
    combineValidatedDyn(threshold, value, (bound, current) =>
      fails(schema.compare(current, bound)) ? [translateWith(key, { threshold: schema.show(bound) })] : [],
    );
/**
 * The side is the sign of the value compared with its limit, and the predicate says when to fail,
 * so it is the opposite of the rule's name. For 150 against 100 the side is positive and the rule
 * fails.
 */
export const validateAtMost = limit("_common.form.errors.lessThanOrEqual", (side) => side > 0);
/**
 * Zero means equal and fails too, so 5 is not less than 5.
 */
export const validateLessThan = limit("_common.form.errors.lessThan", (side) => side >= 0);
export const validateAtLeast = limit("_common.form.errors.greaterThanOrEqual", (side) => side < 0);
export const validateGreaterThan = limit("_common.form.errors.greaterThan", (side) => side <= 0);

/**
 * Both ends belong to the range: with 1 to 10, 10 passes and 11 fails.
 */
export const validateRange = ({ min, max }: { readonly min: number; readonly max: number }): Rule<number> =>
  failWhenWith(
    () => translateWith("_common.validations.invalid_range", { min: String(min), max: String(max) }),
    (value) => value < min || value > max,
  );

function isPhone(value: string): boolean {
  // Counts digits without the country prefix, for which up to three digits after the plus are
  // taken. "+48 123 456 789" leaves 9 digits, while "+48123456789" loses "+481" and leaves 8; both
  // lie within 5 to 15.
  const digits = value.replace(/\+\d{1,3}/, "").replace(/\D/g, "").length;
  // The pattern sees the text untrimmed, so a blank before the plus fails although blanks between
  // digits are fine.
  return /^\+?[0-9 -]+$/.test(value) && digits >= 5 && digits <= 15;
}
/** An empty number passes; add a required rule where one is needed. */
export const validatePhone: Rule<string> = failWhenKey(
  "_common.validations.invalid_phone",
  (value) => value.trim() !== "" && !isPhone(value),
);
/**
 * A blank text passes, as with phone numbers, so an optional field needs no wrapper.
 */
export const validateEmail: Rule<string> = failWhenKey(
  "_common.validations.invalid_email",
  (value) => value.trim() !== "" && !isEmailAddress(value),
);
/**
 * Unlike the phone and e-mail rules this one fails on an empty text. For a field that may be
 * absent, wrap it in validateIfPresent, which lets undefined through but not "".
 */
export const validatePostcode: Rule<string> = failWhen(
  "Kod pocztowy to np. 25-437",
  (value) => !/^\d{2}-\d{3}$/.test(value),
);

/**
 * The pattern may match anywhere in the text; a caller that means the whole text must anchor it
 * with ^ and $.
 */
export function matchesRegex(pattern: string, text: string): boolean {
  try {
    return new RegExp(pattern).test(text);
  } catch {
    return false;
  }
}

/** The values of the first ten characters when all are digits; what follows doesn't matter. */
export function leadingTenDigits(text: string): readonly [number, ...number[]] | undefined {
  // Without a match the empty text is spread, which leaves first undefined. That check also proves
  // to the type checker that the list isn't empty.
  const [first, ...others] = /^\d{10}/.exec(text)?.[0] ?? "";
  return first === undefined ? undefined : [Number(first), ...others.map(Number)];
}

export const validateIfPresent =
  <T extends {}>(rule: Rule<T>): Rule<T | undefined> =>
  (value) =>
    value.bind((current): ValidatedDyn<Messages> => {
      // Only undefined excuses a value from the rule; one that failed to parse still reports its
      // own errors.
      if (!current.ok) return constDyn(current);
      return current.value === undefined ? validDyn([]) : rule(validDyn(current.value));
    });

/**
 * The rule is applied whether or not the condition holds, and only its outcome is swapped for an
 * empty list. The messages are therefore back as soon as the condition holds again.
 */
export const validateWhen =
  <T>(condition: Dynamic<boolean>, rule: Rule<T>): Rule<T> =>
  (value) =>
    combine(condition, rule(value), (holds, outcome) => (holds ? outcome : valid([])));

/** The messages of the first rule that has any. A rule that can't judge says nothing. */
export const chainValidations =
  <T>(rules: readonly Rule<T>[]): Rule<T> =>
  (value) =>
    value.bind((current): ValidatedDyn<Messages> => {
      // Has to come before the fold, which skips invalid outcomes: a wrong value would otherwise
      // end up as an empty list and look as if it had passed.
      if (!current.ok) return constDyn(current);
      // Folding from the right puts the first rule outermost, so its messages win. For rules "at
      // least 0" and "at most 100", 150 gets an empty list from the first and so takes the
      // second's message.
      return rules.reduceRight<ValidatedDyn<Messages>>(
        (later, rule) =>
          combine(rule(validDyn(current.value)), later, (own, others) =>
            own.ok && own.value.length > 0 ? own : others,
          ),
        validDyn([]),
      );
    });
