import { compareValues } from "./schema.ts";

type Chunk = number | string;

/** The text's runs of digits, as numbers, and of other characters. */
export const naturalSortKey = (text: string): readonly Chunk[] =>
  (text.match(/[0-9]+|[^0-9]+/g) ?? []).map((run) => (/^[0-9]/.test(run) ? Number(run) : run));

function compareChunks(a: Chunk, b: Chunk): number {
  if (typeof a === typeof b) return compareValues(a, b);
  return typeof a === "number" ? -1 : 1;
}

/** The order in which "Table 9" comes before "Table 10", "10 Pizza" before "Pizza", and "B" before "a". */
export function naturalCompare(a: string, b: string): number {
  const [left, right] = [naturalSortKey(a), naturalSortKey(b)];
  const differs = left.findIndex((chunk, i) => i >= right.length || compareChunks(chunk, right[i]!) !== 0);
  if (differs < 0 || differs >= right.length) return left.length - right.length;
  return compareChunks(left[differs]!, right[differs]!);
}
