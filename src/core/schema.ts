import type { Result } from "./result.ts";

export type Json = null | boolean | number | string | readonly Json[] | JsonObject;
export type JsonObject = { readonly [key: string]: Json };
type Input = Json | undefined; // undefined: a missing property

export type ForeignError =
  | { readonly tag: "ForeignError"; readonly message: string }
  | { readonly tag: "ErrorAtIndex"; readonly index: number; readonly inner: ForeignError }
  | { readonly tag: "ErrorAtProperty"; readonly key: string; readonly inner: ForeignError }
  | { readonly tag: "TypeMismatch"; readonly expected: string; readonly found: string };

/** A failed read in both forms: one message with its place in front, and a list of errors as values. */
export class DecodeError extends Error {
  errors: readonly ForeignError[];
  constructor(message: string, ...errors: readonly ForeignError[]) {
    super(message);
    this.errors = errors;
  }
}
/**
 * What the reader is after. "quick" is the value alone: it accepts only what both other forms accept, and after a failure
 * the JSON is read again in one of these. They decide which field is read first and whether Int ends at 32 bits.
 */
type Form = "quick" | "message" | "errors";

export interface Schema<T> {
  readonly Type: T; // for the type checker only
  encode(this: void, value: T): Json;
  readonly read: (json: Input, form: Form) => T;
  compare(this: void, a: T, b: T): number;
  show(this: void, value: T): string;
}
/**
 * What a schema describes. A record's is made an interface, and its schema declared with that: else errors and hints would spell
 * out all its fields in place of its name, and those of the records in it.
 */
export type TypeOf<S extends { readonly Type: unknown }> = S["Type"];
export type Any = Schema<unknown>;
type Fields = { readonly [label: string]: Any };
export type RecordOf<F extends Fields> = { readonly [L in keyof F]: F[L]["Type"] };

export const equal = <T>(schema: Schema<T>, a: T, b: T): boolean => a === b || schema.compare(a, b) === 0;
function readIn<T>(form: Form, schema: Schema<T>, json: Json): T {
  try {
    return schema.read(json, "quick");
  } catch {
    return schema.read(json, form);
  }
}
export const unsafeDecode = <T>(schema: Schema<T>, json: Json): T => readIn("message", schema, json);
export function decode<T>(schema: Schema<T>, json: Json): Result<T, readonly ForeignError[]> {
  try {
    return { ok: true, value: readIn("errors", schema, json) };
  } catch (error) {
    if (error instanceof DecodeError) return { ok: false, error: error.errors };
    throw error;
  }
}

export const make = <T>(parts: Omit<Schema<T>, "Type">): Schema<T> => parts as Schema<T>;
export const compareValues = <T extends string | number | boolean>(a: T, b: T): number => (a < b ? -1 : a > b ? 1 : 0);
export const isObject = (json: Input): json is JsonObject =>
  typeof json === "object" && json !== null && !Array.isArray(json);
/** A property of the object's own: a missing "constructor" is missing. */
const property = (json: JsonObject, label: string): Input => (Object.hasOwn(json, label) ? json[label] : undefined);
export const plain = (message: string): ForeignError => ({ tag: "ForeignError", message });
export const at = (key: string | number, inner: ForeignError): ForeignError =>
  typeof key === "number" ? { tag: "ErrorAtIndex", index: key, inner } : { tag: "ErrorAtProperty", key, inner };
export function mismatch(expected: string, json: Input): ForeignError {
  const kind = json === null ? "null" : Array.isArray(json) ? "array" : typeof json;
  return { tag: "TypeMismatch", expected, found: kind.charAt(0).toUpperCase() + kind.slice(1) };
}
/** Reads a part of a value and puts its place in front of a decode error; other exceptions pass untouched. */
function within<T>(key: string | number, read: () => T): T {
  try {
    return read();
  } catch (error) {
    if (error instanceof DecodeError) {
      error.message = (typeof key === "number" ? `at [${key}]: ` : `at .${key}: `) + error.message;
      error.errors = error.errors.map((inner) => at(key, inner));
    }
    throw error;
  }
}

/** The readers that return what they accept unchanged. Records make these checks themselves, which spares a call. */
const checks = new WeakMap<Any["read"], "string" | "number" | "boolean" | "int">();
function accepts(check: string | undefined, json: Json): boolean {
  if (typeof json === "string") return check === "string";
  if (typeof json === "boolean") return check === "boolean";
  return typeof json === "number" && (check === "number" || (check === "int" && (json | 0) === json));
}

function primitive<T extends string | number | boolean>(kind: string, show: (value: T) => string): Schema<T> {
  const type = kind.toLowerCase();
  const read = (json: Input): T => {
    if (typeof json === type) return json as T;
    throw new DecodeError(`Expected ${kind}`, mismatch(kind, json));
  };
  return make<T>({ encode: (value) => value, read, compare: compareValues, show });
}
export const string = primitive<string>("String", JSON.stringify);
export const bool = primitive<boolean>("Boolean", String);
export const number = primitive<number>("Number", (n) => (/^-?\d+$/.test(String(n)) ? `${n}.0` : String(n)));
export const int: Schema<number> = {
  ...primitive<number>("Number", String),
  read(json, form) {
    if (Number.isInteger(json) && (form === "message" || ((json as number) | 0) === json)) return json as number;
    throw new DecodeError("Expected Int", mismatch(typeof json === "number" ? "Int" : "Number", json));
  },
};
checks.set(string.read, "string").set(number.read, "number").set(bool.read, "boolean").set(int.read, "int");

export function optional<T>(inner: Schema<T>): Schema<T | undefined> {
  const read = (json: Input, form: Form) => (json === undefined || json === null ? undefined : inner.read(json, form));
  const check = checks.get(inner.read);
  if (check) checks.set(read, check);
  return make<T | undefined>({
    encode: (value) => (value === undefined ? null : inner.encode(value)),
    read,
    compare: (a, b) => (a === undefined ? (b === undefined ? 0 : -1) : b === undefined ? 1 : inner.compare(a, b)),
    show: (value) => (value === undefined ? "Nothing" : `(Just ${inner.show(value)})`),
  });
}

export const array = <T>(inner: Schema<T>): Schema<readonly T[]> =>
  make<readonly T[]>({
    encode: (values) => values.map((value) => inner.encode(value)),
    read(json, form) {
      if (!Array.isArray(json)) throw new DecodeError("Expected Array", mismatch("array", json));
      if (form === "quick") return json.map((item: Json) => inner.read(item, form));
      return json.map((item: Json, i) => within(i, () => inner.read(item, form)));
    },
    compare(a, b) {
      const i = a.findIndex((value, at) => at >= b.length || !equal(inner, value, b[at]!));
      return i < 0 || i >= b.length ? compareValues(a.length, b.length) : inner.compare(a[i]!, b[i]!);
    },
    show: (values) => `[${values.map((value) => inner.show(value)).join(",")}]`,
  });

type Row = { [label: string]: unknown };
/** Reads objects with these fields, without noting where it fails. */
function quickReader(fields: readonly (readonly [string, Any])[]): (json: JsonObject) => Row {
  const known = new Map(fields.map(([label, { read }]) => [label, { label, read, check: checks.get(read) }]));
  let expected = [...known.values()]; // in the order of the last object: the next one mostly has the same
  function isExpected(json: JsonObject): boolean {
    let i = 0;
    for (const label in json) if (expected[i++]?.label !== label) return false;
    return i === expected.length;
  }
  /** Learns the order of an object that has just the fields; of any other it takes the fields alone. */
  function adapt(json: JsonObject): JsonObject {
    const labels = Object.keys(json);
    const found = labels.flatMap((label) => known.get(label) ?? []);
    if (labels.length === known.size && found.length === known.size) {
      expected = found;
      return json;
    }
    const taken = Object.fromEntries(expected.map(({ label }) => [label, property(json, label)!]));
    return isExpected(taken) ? taken : adapt(taken);
  }
  return (json) => {
    const source = isExpected(json) ? json : adapt(json);
    const inOrder = expected; // an object of the same type further in may change it
    let row: Row = source; // copied as soon as a value reads as another one
    let i = 0;
    // The key of such a loop finds its value fastest.
    for (const label in source) {
      const { read, check } = inOrder[i++]!;
      const held = source[label]!;
      if (accepts(check, held)) continue;
      const value = read(held, "quick");
      if (value === held) continue;
      if (row === json) row = { ...json };
      row[label] = value;
    }
    return row;
  };
}

export function record<F extends Fields>(fields: F): Schema<RecordOf<F>> {
  const ascending = Object.entries(fields).sort(([a], [b]) => compareValues(a, b));
  const descending = [...ascending].reverse();
  const readQuickly = quickReader(descending);
  return make<Row>({
    encode: (row) => Object.fromEntries(descending.map(([label, field]) => [label, field.encode(row[label])])),
    read(json, form) {
      if (!isObject(json)) throw new DecodeError("Expected Object", mismatch("object", json));
      if (form === "quick") return readQuickly(json);
      const inTurn = form === "message" ? ascending : descending;
      return Object.fromEntries(
        inTurn.map(([label, { read }]) => [label, within(label, () => read(property(json, label), form))]),
      );
    },
    compare: (a, b) => ascending.reduce((result, [label, field]) => result || field.compare(a[label], b[label]), 0),
    show: (row) => `{ ${ascending.map(([label, field]) => `${label}: ${field.show(row[label])}`).join(", ")} }`,
  }) as Schema<RecordOf<F>>;
}

export function enumeration<const N extends string>(names: readonly N[]): Schema<N> {
  const unknown = names.map((name) => plain(`Expected "${name}" tag for unary constructor literal ${name}`));
  return make<N>({
    encode: (value) => value,
    read(json, form) {
      const name = string.read(json, form);
      if (names.includes(name as N)) return name as N;
      throw new DecodeError(`Invalid enum tag value: ${JSON.stringify(name)}`, ...unknown);
    },
    compare: (a, b) => compareValues(names.indexOf(a), names.indexOf(b)),
    show: (value) => value,
  });
}

/** What a constructor holds: nothing [], one value [schema], or the fields of a record { ... }. */
type Shape = readonly [] | readonly [Any] | Fields;
// The fields are mapped by `keyof` of one type, so that the editor finds, renames and explains them.
type Case<Tag, S> = S extends readonly []
  ? { readonly tag: Tag }
  : S extends readonly [Schema<infer T>]
    ? { readonly tag: Tag; readonly contents: T }
    : {
        readonly [L in keyof (S & { tag: 0 })]: L extends "tag"
          ? Tag
          : S[L & keyof S] extends Schema<infer T>
            ? T
            : never;
      };
type Cases<C> = { [Name in keyof C]: Case<Name, C[Name]> };
interface SumSchema<C> extends Schema<Cases<C>[keyof C]> {
  readonly Constructors: C; // for the type checker only
}
/** The union of the constructors; unlike TypeOf it lets `type Payment = SumOf<typeof payment>` show as Payment. */
export type SumOf<S extends { readonly Constructors: unknown }> = Cases<S["Constructors"]>[keyof S["Constructors"]];

/** What a constructor holds, read from and written to the object that also carries the tag. */
function heldBy(shape: Shape): Any {
  if (!Array.isArray(shape)) return record(shape as Fields);
  if (shape.length === 0) return make({ encode: () => ({}), read: () => ({}), compare: () => 0, show: () => "" });
  const inner = shape[0] as Any;
  return make<{ readonly contents: unknown }>({
    encode: (value) => ({ contents: inner.encode(value.contents) }),
    read: (json, form) => ({ contents: inner.read((json as JsonObject)["contents"], form) }),
    compare: (a, b) => inner.compare(a.contents, b.contents),
    show: (value) => inner.show(value.contents),
  });
}

export function sum<const C extends { readonly [name: string]: Shape }>(constructors: C): SumSchema<C> {
  const names = Object.keys(constructors);
  const cases = new Map(Object.entries(constructors).map(([name, shape]) => [name, heldBy(shape)]));
  const quickReaders = new Map(
    Object.entries(constructors).map(([name, shape]) => {
      const fields = Array.isArray(shape)
        ? shape.map((inner: Any) => ["contents", inner] as const)
        : Object.entries(shape);
      return [name, quickReader([...fields, ["tag", string]])];
    }),
  );
  return make<{ readonly tag: string }>({
    encode: (value) => ({ ...(cases.get(value.tag)!.encode(value) as JsonObject), tag: value.tag }),
    read(json, form) {
      if (!isObject(json)) throw new DecodeError("Expected Object", mismatch("object", json));
      const { tag } = json;
      const isText = typeof tag === "string";
      const readQuickly = form === "quick" && isText ? quickReaders.get(tag) : undefined;
      if (readQuickly) return readQuickly(json) as { readonly tag: string };
      // The error list holds what each constructor in turn has against the value.
      const wrongTag = (name: string) => at("tag", isText ? plain(`Expected "${name}" tag`) : mismatch("String", tag));
      const all = (own: readonly ForeignError[]) => names.flatMap((name) => (name === tag ? own : wrongTag(name)));
      if (!isText) throw new DecodeError("Expected String", ...all([]));
      const held = cases.get(tag);
      if (held === undefined) throw new DecodeError(`Invalid sum type tag: ${JSON.stringify(tag)}`, ...all([]));
      try {
        return { ...(held.read(json, form) as object), tag };
      } catch (error) {
        const own = (inner: ForeignError) => (Array.isArray(constructors[tag]) ? at("contents", inner) : inner);
        if (error instanceof DecodeError) error.errors = all(error.errors.map(own));
        throw error;
      }
    },
    compare: (a, b) => compareValues(names.indexOf(a.tag), names.indexOf(b.tag)) || cases.get(a.tag)!.compare(a, b),
    show(value) {
      const held = cases.get(value.tag)!.show(value);
      return held === "" ? value.tag : `(${value.tag} ${held})`;
    },
  }) as Any as SumSchema<C>;
}

declare const brand: unique symbol;
/** Nests: a type of its own over another one is usable as that one. */
export type Branded<T, Name extends string> = T & { readonly [brand]: { readonly [N in Name]: true } };
/** A type of its own over a plain value, and the function that makes one: `OrderId(5)`. */
export function newtype<Name extends string, T>(name: Name, inner: Schema<T>) {
  const wrapped = { ...inner, show: (value: T) => `(${name} ${inner.show(value)})` } as Any as Schema<Branded<T, Name>>;
  return Object.assign((value: T) => value as Branded<T, Name>, wrapped);
}

/** An identifier: a newtype over `int` that shows as the bare number. */
export const integerId = <Name extends string>(name: Name) => {
  const id = newtype(name, int);
  id.show = String; // `Object.assign` would take over its type, and ids in lists or optional fields become `any`
  return id;
};

/** For recursive types: the schema is looked up when it is used. */
export const lazy = <T>(get: () => Schema<T>): Schema<T> =>
  make<T>({
    encode: (value) => get().encode(value),
    read: (json, form) => get().read(json, form),
    compare: (a, b) => get().compare(a, b),
    show: (value) => get().show(value),
  });
