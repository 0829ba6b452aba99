import { decodeJsonValue } from "./jsonText.ts";
import type { Result } from "./result.ts";
import type { Any, Json } from "./schema.ts";

type Alternatives = { readonly [label: string]: Any };
/** A value of one of several types, with the label of its type. */
export type OneOf<A extends Alternatives> = {
  readonly [L in keyof A]: { readonly tag: L; readonly contents: A[L]["Type"] };
}[keyof A];

/** Reads JSON as the alternative that a tag names, which came from elsewhere. */
export function decodeWithTag<A extends Alternatives>(
  alternatives: A,
  tag: string,
  json: Json,
): Result<OneOf<A>, string> {
  const schema = new Map(Object.entries(alternatives)).get(tag);
  if (schema === undefined) return { ok: false, error: `Unable to find tag for: ${tag}` };
  const result = decodeJsonValue(schema, json);
  if (!result.ok) return { ok: false, error: `Failed to decode ${tag}: ${result.error}` };
  return { ok: true, value: { tag, contents: result.value } as OneOf<A> };
}
