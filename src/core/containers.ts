import { at, DecodeError, make, mismatch, plain } from "./schema.ts";
import type { Any, Schema } from "./schema.ts";

type TupleOf<A extends readonly Any[]> = { readonly [I in keyof A]: A[I]["Type"] };

/** Several values by position. A constructor that holds several is written `Split: [tuple(money, Line)]`. */
export const tuple = <A extends readonly Any[]>(...items: A): Schema<TupleOf<A>> =>
  make<readonly unknown[]>({
    encode: (values) => items.map((item, i) => item.encode(values[i])),
    read(json, form) {
      if (!Array.isArray(json)) throw new DecodeError("Expected Array", mismatch("array", json));
      const few = json.length < items.length;
      const count = few ? "Not enough constructor arguments" : `Expected ${items.length} constructor arguments`;
      if (json.length !== items.length) throw new DecodeError("Invalid number of constructor arguments", plain(count));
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
