import { array, at, DecodeError, isObject, make, mismatch, number, compareValues, plain, string } from "./schema.ts";
import type { Any, Json, JsonObject, Schema } from "./schema.ts";
import type { Result } from "./result.ts";

type TupleOf<A extends readonly Any[]> = { readonly [I in keyof A]: A[I]["Type"] };

function positional<A extends readonly Any[]>(items: A, wrongLength: string): Schema<TupleOf<A>> {
  return make<readonly unknown[]>({
    encode: (values) => items.map((item, i) => item.encode(values[i])),
    read(json, form) {
      if (!Array.isArray(json)) throw new DecodeError("Expected Array", mismatch("array", json));
      const few = json.length < items.length;
      const count = few ? "Not enough constructor arguments" : `Expected ${items.length} constructor arguments`;
      if (json.length !== items.length) throw new DecodeError(wrongLength, plain(count));
      return items.map((item, i) => {
        try {
          return item.read(json[i], form);
        } catch (error) {
          // The message names no position, the error list does.
          if (error instanceof DecodeError) error.errors = error.errors.map((inner) => at(i, inner));
          throw error;
        }
      });
    },
    compare: (a, b) => items.reduce((result, item, i) => result || item.compare(a[i], b[i]), 0),
    show: (values) => items.map((item, i) => item.show(values[i])).join(" "),
  }) as Schema<TupleOf<A>>;
}

/** Several values by position. A constructor that holds several is written `Split: [tuple(money, Line)]`. */
export const tuple = <A extends readonly Any[]>(...items: A): Schema<TupleOf<A>> =>
  positional(items, "Invalid number of constructor arguments");

/** An entry of a map or an ordered map, written [key, value]. */
export function pair<K, V>(key: Schema<K>, value: Schema<V>): Schema<readonly [K, V]> {
  const entry = positional([key, value] as const, "Invalid array length in Tuple representation");
  return { ...entry, show: (values) => `(Tuple ${entry.show(values)})` };
}

export type NonEmpty<T> = readonly [T, ...T[]];
export function nonEmpty<T>(inner: Schema<T>): Schema<NonEmpty<T>> {
  const all = array(inner);
  return make<NonEmpty<T>>({
    ...all,
    read(json, form) {
      const [first, ...others] = all.read(json, form);
      if ((json as readonly Json[]).length > 0) return [first as T, ...others];
      throw new DecodeError("NonEmptyArray should not be empty", plain("Expected non empty array."));
    },
    show: (values) => `(NonEmptyArray ${all.show(values)})`,
  });
}

/** Nothing at all: written [], and whatever stands in its place is not looked at. */
export const unit: Schema<undefined> = make<undefined>({
  encode: () => [],
  read: () => undefined,
  compare: () => 0,
  show: () => "unit",
});

/** A duration in seconds, fractions included. */
export const seconds: Schema<number> = number;

/** Any JSON, kept as it came; a missing one is null. Two are equal when their texts are: the order of keys counts. */
export const json: Schema<Json> = make<Json>({
  encode: (value) => value,
  read: (value) => value ?? null,
  compare: (a, b) => compareValues(JSON.stringify(a), JSON.stringify(b)),
  show: (value) => string.show(JSON.stringify(value)),
});

/** An answer that is either an error, {"Left": error}, or a value, {"Right": value}. */
export function either<T, E>(errorSchema: Schema<E>, schema: Schema<T>): Schema<Result<T, E>> {
  const held = (source: JsonObject, key: "Left" | "Right"): Json => {
    const value = source[key];
    const missing = `required key not found: ${key}`;
    if (value === undefined) throw new DecodeError(missing, plain(missing));
    return value;
  };
  return make<Result<T, E>>({
    encode: (result) =>
      result.ok ? { Right: schema.encode(result.value) } : { Left: errorSchema.encode(result.error) },
    read(source, form) {
      if (!isObject(source)) throw new DecodeError("Expected Object", mismatch("object", source));
      const left = (): Result<T, E> => ({ ok: false, error: errorSchema.read(held(source, "Left"), form) });
      const right = (): Result<T, E> => ({ ok: true, value: schema.read(held(source, "Right"), form) });
      if (form === "quick") return source["Left"] === undefined ? right() : left();
      try {
        return left();
      } catch (first) {
        try {
          return right();
        } catch (second) {
          if (!(first instanceof DecodeError && second instanceof DecodeError)) throw second;
          const told = source["Right"] === undefined && source["Left"] !== undefined ? first : second;
          throw new DecodeError(told.message, ...first.errors, ...second.errors);
        }
      }
    },
    compare(a, b) {
      if (a.ok) return b.ok ? schema.compare(a.value, b.value) : 1;
      return b.ok ? -1 : errorSchema.compare(a.error, b.error);
    },
    show: (result) => (result.ok ? `(Right ${schema.show(result.value)})` : `(Left ${errorSchema.show(result.error)})`),
  });
}
