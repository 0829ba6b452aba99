import { bool, DecodeError, enumeration, isObject, make, number, plain, record, string } from "../src/core/schema.ts";
import type { Json, Schema, TypeOf } from "../src/core/schema.ts";
import type { World } from "./world.ts";

type Option = readonly [value: string | number, label: string];
/** How a field of a command shows in its form. */
type Input =
  | { readonly kind: "text" | "number" | "json"; readonly value: string }
  | { readonly kind: "switch"; readonly value: boolean }
  | { readonly kind: "choice"; readonly blank: string; readonly options: (world: World) => readonly Option[] };

/** A field of a command. Each may be left out: `POST /simulator/ring` with {} does something sensible. */
export interface Field<T> {
  readonly schema: Schema<T>;
  readonly input: Input;
}

const orElse = <T, D>(inner: Schema<T>, absent: D): Schema<T | D> =>
  make<T | D>({
    ...(inner as unknown as Schema<T | D>),
    read: (json, form) => (json === undefined || json === null ? absent : inner.read(json, form)),
  });

export const textField = (value = ""): Field<string> => ({
  schema: orElse(string, value),
  input: { kind: "text", value },
});
export const numberField = (value: number): Field<number> => ({
  schema: orElse(number, value),
  input: { kind: "number", value: String(value) },
});
export const optionalNumberField: Field<number | undefined> = {
  schema: orElse(number, undefined),
  input: { kind: "number", value: "" },
};
export const switchField = (value: boolean): Field<boolean> => ({
  schema: orElse(bool, value),
  input: { kind: "switch", value },
});
/** One of a list that depends on the world; `blank` says what happens without a choice. */
export const choiceField = <T extends string | number>(
  schema: Schema<T>,
  blank: string,
  options: (world: World) => readonly (readonly [value: T, label: string])[],
): Field<T | undefined> => ({
  schema: orElse(schema, undefined),
  input: { kind: "choice", blank, options },
});
/** One of these words. */
export const optionField = <const W extends string>(blank: string, words: readonly W[]): Field<W | undefined> =>
  choiceField(enumeration(words), blank, () => words.map((word) => [word, word]));
/** Any JSON, null included. */
export const jsonField: Field<{ readonly json: Json } | undefined> = {
  schema: make<{ readonly json: Json } | undefined>({
    encode: (value) => value?.json ?? null,
    read: (json) => (json === undefined ? undefined : { json }),
    compare: () => 0,
    show: (value) => JSON.stringify(value?.json),
  }),
  input: { kind: "json", value: "" },
};

type Fields = { readonly [label: string]: Field<unknown> };
type Values<F extends Fields> = { readonly [L in keyof F]: TypeOf<F[L]["schema"]> };

/** Something that somebody does to the world: a form on the control page, a POST for scripts, a function for tests. */
export interface Command {
  readonly title: string;
  readonly fields: Fields;
  /** Says what it did; throws a DecodeError for values that it can't use. */
  readonly run: (world: World, values: Json) => string;
}

/** `run` may be called directly in a test, over the same world. */
export function command<F extends Fields>(
  title: string,
  fields: F,
  run: (world: World, values: Values<F>) => string,
): Command {
  const schema = record(Object.fromEntries(Object.entries(fields).map(([label, field]) => [label, field.schema])));
  return {
    title,
    fields,
    run(world, values) {
      const unknown = isObject(values) ? Object.keys(values).find((label) => !(label in fields)) : undefined;
      if (unknown !== undefined)
        refuse(`There is no field ${JSON.stringify(unknown)}, only ${Object.keys(fields).join(", ")}`);
      return run(world, schema.read(values, "message") as Values<F>);
    },
  };
}

/** Ends a command whose values can't be used. */
export function refuse(message: string): never {
  throw new DecodeError(message, plain(message));
}
