import { DecodeError, make, compareValues, plain, string } from "./schema.ts";
import type { Schema } from "./schema.ts";

interface TextForm<T> {
  /** The value that the text stands for; `undefined` when it stands for none. */
  readonly parse: (text: string) => T | undefined;
  readonly print: (value: T) => string;
  readonly failure: (text: string) => string;
  /** Tells the developer of a wrong constant, which is no bad input. */
  readonly wrongConstant?: (text: string) => string;
  readonly compare?: (a: T, b: T) => number;
  readonly show?: (value: T) => string;
}

/** The schema of a type that is written as a text of a fixed form; called with a constant, it makes the value. */
export function textValue<T extends string | number>(form: TextForm<T>): Schema<T> & ((constant: string) => T) {
  const schema = make<T>({
    encode: form.print,
    read(json, wanted) {
      const source = string.read(json, wanted);
      const value = form.parse(source);
      if (value !== undefined) return value;
      const message = form.failure(source);
      throw new DecodeError(message, plain(message));
    },
    compare: form.compare ?? compareValues,
    show: form.show ?? form.print,
  });
  const fromConstant = (constant: string): T => {
    const value = form.parse(constant);
    if (value === undefined) throw new Error((form.wrongConstant ?? form.failure)(constant));
    return value;
  };
  return Object.assign(fromConstant, schema);
}
