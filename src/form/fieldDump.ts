/*
 * Turns field states and arbitrary values into JSON for a dump. A state keeps its tag, and its
 * values go through the encoder that the caller passes; plainJson needs no schema and walks the
 * value itself.
 */
import type { Json } from "../core/schema.ts";
import { FormErrors } from "./value.ts";
import type { ValueState } from "./value.ts";

/** A value of unknown type as developers can read it. */
export function plainJson(value: unknown): Json {
  if (value === undefined || value === null) return null;
  if (typeof value === "string" || typeof value === "number" || typeof value === "boolean") return value;
  // A Map spreads into pairs, so one that maps "a" to 1 becomes [["a", 1]].
  if (value instanceof Map || value instanceof Set || Array.isArray(value)) return [...value].map(plainJson);
  if (typeof value !== "object") return `(${typeof value})`;
  return Object.fromEntries(Object.entries(value).map(([key, held]) => [key, plainJson(held)]));
}

export function encodeValueState<T>(encode: (value: T) => Json, state: ValueState<T>): Json {
  if (state.tag === "Valid") {
    return { value: encode(state.value), editValue: state.editValue ?? null, tag: state.tag };
  }
  // The last valid value sits in a wrapper, so a 0 or false in it is still encoded.
  const lastValid = state.lastValid ? encode(state.lastValid.value) : null;
  if (state.tag === "Undefined") return { lastValid, tag: state.tag };
  return { lastValid, error: FormErrors.encode(state.error), editValue: state.editValue ?? null, tag: state.tag };
}
