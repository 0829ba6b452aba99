/*
 * Translates between what a control holds and the value it stands for, with a bad entry answered
 * by messages. Larger converters are put together from small ones by `composeConverter`: an entry
 * passes the nearer one first and the first refusal ends the way. The converters keep no state, so
 * one can serve several fields.
 */
import { Money, parseMoney, noMoney } from "../core/money.ts";
import { parseDecimalInt } from "../core/number.ts";
import type { Result } from "../core/result.ts";

/** A value, or the messages that say why there is none. */
export type Validated<T> = Result<T, readonly string[]>;

/** What a control shows for a value, and the value that an entry stands for. */
export interface Converter<Final, Edit = string> {
  /**
   * Shows a value without judging it: a bounded converter with a maximum of 10 still shows 99 as
   * "99".
   */
  readonly fromInitial: (value: Final) => Edit;
  /**
   * The way there and back may tidy the entry: a phone typed with outer spaces comes back without
   * them.
   */
  readonly toFinal: (entry: Edit) => Validated<Final>;
}

const valid = <T>(value: T): Validated<T> => ({ ok: true, value });
const refused = (message: string): Validated<never> => ({ ok: false, error: [message] });
const same = <T>(value: T): T => value;

export const validationErrors = (result: Validated<unknown>): readonly string[] => (result.ok ? [] : result.error);

/**
 * For controls that already hold the final value, such as a choice from a list: nothing to
 * convert, nothing to refuse.
 */
export const categoryConverter = <T>(): Converter<T, T> => ({ fromInitial: same, toFinal: valid });

/** The first converter stands nearer to the control. */
export const composeConverter = <Edit, Middle, Final>(
  near: Converter<Middle, Edit>,
  far: Converter<Final, Middle>,
): Converter<Final, Edit> => ({
  // Runs in the reverse order of `toFinal`, as the value starts at the far end.
  fromInitial: (value) => near.fromInitial(far.fromInitial(value)),
  toFinal(entry) {
    const middle = near.toFinal(entry);
    // A refusal is passed on as it is and `far` isn't asked. So "x" in a bounded number gets the
    // message about the number, not the one about the range.
    return middle.ok ? far.toFinal(middle.value) : middle;
  },
});

/**
 * Judges a value and hands it on unchanged, so it can stand at the far end of any converter of the
 * same type.
 */
const check = <T>(holds: (value: T) => boolean, message: string): Converter<T, T> => ({
  fromInitial: same,
  toFinal: (value) => (holds(value) ? valid(value) : refused(message)),
});

/**
 * Trims for the test alone: " a " is accepted with its spaces, "  " is refused.
 */
export const nonEmptyTextConverter = (message: string): Converter<string> =>
  check((text) => text.trim() !== "", message);

export const optionalTextConverter: Converter<string | undefined> = {
  // Undefined and "" look alike in the control, and both come back as undefined.
  fromInitial: (value) => value ?? "",
  toFinal: (text) => valid(text === "" ? undefined : text),
};

export const intConverter = (message: string): Converter<number> => ({
  fromInitial: String,
  toFinal(text) {
    const value = parseDecimalInt(text);
    // Compared with undefined, as 0 is a number like any other.
    return value === undefined ? refused(message) : valid(value);
  },
});

/**
 * Both limits belong to the range: with 1 to 10, the entry "10" passes and "0" is refused.
 */
export const boundedIntConverter = (limits: {
  readonly intError: string;
  readonly max: number;
  readonly min: number;
  readonly rangeIntError: string;
}): Converter<number> =>
  composeConverter(
    intConverter(limits.intError),
    check((value) => value >= limits.min && value <= limits.max, limits.rangeIntError),
  );

export const phoneConverter = (message: string): Converter<string> => ({
  fromInitial: same,
  toFinal(text) {
    const phone = text.trim();
    // The plus may stand only in front. Spaces and hyphens between the digits stay in the value.
    return /^\+?[0-9 -]+$/.test(phone) ? valid(phone) : refused(message);
  },
});

export const moneyConverter = (message: string): Converter<Money> => ({
  fromInitial: (value) => Money.show(value),
  toFinal(text) {
    // The pattern decides first, so `parseMoney` sees nothing but digits with an optional minus
    // and exactly two decimals after a comma or dot. "12" and "-3,00" pass; "12,5", "1.000,00" and
    // an entry with outer spaces don't.
    const value = /^-?[0-9]+([,.][0-9]{2})?$/.test(text) ? parseMoney(text) : undefined;
    return value === undefined ? refused(message) : valid(value);
  },
});

/**
 * Zero is accepted. "-0.01" is a proper amount and so gets the second message, not the first.
 */
export const nonNegativeMoneyConverter = (messages: {
  readonly moneyError: string;
  readonly nonNegativeMoneyError: string;
}): Converter<Money> =>
  composeConverter(
    moneyConverter(messages.moneyError),
    check((value) => value >= noMoney, messages.nonNegativeMoneyError),
  );

/**
 * Asks for at least one dot after the @, so "a@b" fails. Without the `g` flag, `test` remembers no
 * position between calls.
 */
const emailAddress = /^[a-zA-Z0-9!#$%&'*+/=?^_`{|}~.-]+@[a-zA-Z0-9-]+(\.[a-zA-Z0-9-]+)+$/;
export const isEmailAddress = (text: string): boolean => emailAddress.test(text);

export const emailConverter = (messages: {
  readonly emptyErrorMsg: string;
  readonly invalidEmailMsg: string;
}): Converter<string> => ({
  fromInitial: same,
  toFinal(text) {
    const address = text.trim();
    // Asked before the pattern, which would refuse an empty address too, but with the wrong
    // message.
    if (address === "") return refused(messages.emptyErrorMsg);
    return isEmailAddress(address) ? valid(address) : refused(messages.invalidEmailMsg);
  },
});

/** An entry equal to `empty` stands for no value; any other must pass the inner converter. */
export const optionalConverter = <Final extends {}, Edit>(
  empty: Edit,
  same: (a: Edit, b: Edit) => boolean,
  inner: Converter<Final, Edit>,
): Converter<Final | undefined, Edit> => ({
  // The inner converter is never given undefined, which its type rules out.
  fromInitial: (value) => (value === undefined ? empty : inner.fromInitial(value)),
  // `same` is the parameter here and hides the module's function of that name. It compares
  // entries, so an `Edit` that is an object can be judged by its content.
  toFinal: (entry) => (same(entry, empty) ? valid(undefined) : inner.toFinal(entry)),
});
