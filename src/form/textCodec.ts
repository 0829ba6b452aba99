import { Money, parseMoney } from "../core/money.ts";
import { parseDecimalInt } from "../core/number.ts";
import type { Result } from "../core/result.ts";
import { number } from "../core/schema.ts";
import type { PlainKey } from "../i18n/keys.ts";
import { translateText } from "../i18n/texts.ts";

/** How a field's value is shown in a text input and read back; the error is a text for the user. */
export interface FieldTextCodec<T> {
  readonly toString: (value: T) => string;
  readonly parse: (text: string) => Result<T, string>;
}

const orMessage = <T extends {}>(value: T | undefined, key: PlainKey): Result<T, string> =>
  value === undefined ? { ok: false, error: translateText(key) } : { ok: true, value };

export const fieldTextCodecString: FieldTextCodec<string> = {
  toString: (value) => value,
  parse: (text) => ({ ok: true, value: text }),
};

/** The number at the start of a text; one comma between digits is a decimal point, more marks separate thousands. */
function leadingNumber(text: string): number | undefined {
  const value = parseFloat(/^[^,]*\d,\d[^,.]*$/.test(text) ? text.replace(",", ".") : text);
  return Number.isFinite(value) ? value : undefined;
}

export const fieldTextCodecNumber: FieldTextCodec<number> = {
  toString: (value) => number.show(value),
  parse: (text) => orMessage(leadingNumber(text), "_common.form.errors.invalid_number"),
};

export const fieldTextCodecMoney: FieldTextCodec<Money> = {
  toString: (value) => Money.show(value),
  parse: (text) => orMessage(parseMoney(text), "_common.form.errors.invalid_money"),
};

export const fieldTextCodecInt: FieldTextCodec<number> = {
  toString: String,
  parse: (text) => orMessage(parseDecimalInt(text), "_common.form.errors.invalid_int"),
};

export const fieldTextCodecMaybe = <T extends {}>(inner: FieldTextCodec<T>): FieldTextCodec<T | undefined> => ({
  toString: (value) => (value === undefined ? "" : inner.toString(value)),
  parse: (text) => (text === "" ? { ok: true, value: undefined } : inner.parse(text)),
});
