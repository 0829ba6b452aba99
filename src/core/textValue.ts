import { DecodeError, make, order, plain, text } from "./schema.ts";
import type { Schema } from "./schema.ts";

interface TextForm<T> {
  /** The value that the text stands for; `undefined` when it stands for none. */
  readonly parse: (text: string) => T | undefined;
  readonly print: (value: T) => string;
  readonly failure: (text: string) => string;
  readonly compare?: (a: T, b: T) => number;
  readonly show?: (value: T) => string;
}

/** The schema of a type that is written as a text of a fixed form; called with a constant, it makes the value. */
export function textValue<T extends string | number>(form: TextForm<T>): Schema<T> & ((constant: string) => T) {
  const parse = (source: string): T => {
    const value = form.parse(source);
    if (value !== undefined) return value;
    const message = form.failure(source);
    throw new DecodeError(message, plain(message));
  };
  const schema = make<T>({
    encode: form.print,
    read: (json, wanted) => parse(text.read(json, wanted)),
    compare: form.compare ?? order,
    show: form.show ?? form.print,
  });
  return Object.assign((constant: string) => parse(constant), schema);
}
