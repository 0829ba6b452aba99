import { decodeJsonTextMaybe, writeJsonText } from "../../core/jsonText.ts";
import { parseDecimalInt } from "../../core/number.ts";
import { array, bool, decode, optional } from "../../core/schema.ts";
import type { Schema } from "../../core/schema.ts";

/** One parameter of a route: the schema of its value, and the text that stands for the value in an address. */
export interface RouteParam<T> extends Schema<T> {
  /** Nothing when the address leaves the parameter out. */
  toParam(this: void, value: T): string | undefined;
  /** The value wrapped, as it may itself be absent. Nothing when the text, or its absence, stands for no value. */
  fromParam(this: void, text: string | undefined): { readonly value: T } | undefined;
}
interface RequiredParam<T> extends RouteParam<T> {
  toParam(this: void, value: T): string;
}

function required<T extends {}>(
  schema: Schema<T>,
  toParam: (value: T) => string,
  parse: (text: string) => T | undefined,
): RequiredParam<T> {
  const fromParam = (text: string | undefined) => {
    const value = text === undefined ? undefined : parse(text);
    return value === undefined ? undefined : { value };
  };
  return { ...schema, toParam, fromParam };
}

/** An identifier, as a decimal number. */
export const idParam = <T extends number>(id: Schema<T> & ((value: number) => T)): RequiredParam<T> =>
  required(id, String, (text) => {
    const value = parseDecimalInt(text);
    return value === undefined ? undefined : id(value);
  });

/** A value whose JSON is a text: a day, one of several names, or text itself. */
export const textParam = <T extends string>(schema: Schema<T>): RequiredParam<T> =>
  required(
    schema,
    (value) => schema.encode(value) as string,
    (text) => {
      const result = decode(schema, text);
      return result.ok ? result.value : undefined;
    },
  );

const flags: ReadonlyMap<string, boolean> = new Map([
  ["true", true],
  ["false", false],
]);
export const boolParam: RequiredParam<boolean> = required(bool, String, (text) => flags.get(text.toLowerCase()));

/** A record or a union, as its JSON text. */
export const jsonParam = <T extends {}>(schema: Schema<T>): RequiredParam<T> =>
  required(
    schema,
    (value) => writeJsonText(schema, value),
    (text) => decodeJsonTextMaybe(schema, text),
  );

/** Values joined by commas. The empty list is written as an empty text, which doesn't read. */
export const listParam = <T>(item: RequiredParam<T>): RequiredParam<readonly T[]> =>
  required(
    array(item),
    (values) => values.map(item.toParam).join(","),
    (text) => {
      const parts = text.split(",");
      const values = parts.flatMap((part) => item.fromParam(part) ?? []).map(({ value }) => value);
      return values.length === parts.length ? values : undefined;
    },
  );

export const optionalParam = <T extends {}>(param: RequiredParam<T>): RouteParam<T | undefined> => ({
  ...optional(param),
  toParam: (value) => (value === undefined ? undefined : param.toParam(value)),
  fromParam: (text) => (text === undefined ? { value: undefined } : param.fromParam(text)),
});
