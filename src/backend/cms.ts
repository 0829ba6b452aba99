/*
 * Reads a collection from the content server with one GET request and decodes its entries by the
 * caller's schema. Filters become query parameters appended to the address, and every failure
 * after the request is sent as text, except that the caller's own abort rejects.
 */
import { decodeJsonText } from "../core/jsonText.ts";
import type { Result } from "../core/result.ts";
import { array, record, string } from "../core/schema.ts";
import type { Schema } from "../core/schema.ts";
import { exchange } from "./http.ts";
import type { Fetch } from "./http.ts";

interface CmsConfig {
  /** The code by which the server knows the language. */
  readonly locale: string;
  /** Without a slash at the end. */
  readonly url: string;
}

type FilterOperator =
  | `$${"eq" | "eqi" | "ne" | "nei" | "in" | "notIn" | "lt" | "lte" | "gt" | "gte" | "between"}`
  | `$${"contains" | "notContains" | "containsi" | "notContainsi" | "startsWith" | "endsWith"}`
  | `$${"null" | "and" | "or" | "not"}`;

interface OnField {
  readonly field: string;
  readonly operator: FilterOperator;
}
export type Filter =
  | (OnField & { readonly tag: "FieldFilter"; readonly value: string })
  /** On a field of a related entry. */
  | (OnField & { readonly tag: "NestedFieldFilter"; readonly subfield: string; readonly value: string })
  | (OnField & { readonly tag: "FieldValuesFilter"; readonly values: readonly string[] });

/**
 * The operator stands in the innermost brackets, save that a list adds an index after it.
 */
function filterQuery(filter: Filter): string {
  const { field, operator } = filter;
  switch (filter.tag) {
    case "FieldFilter":
      return `filters[${field}][${operator}]=${filter.value}`;
    case "NestedFieldFilter":
      // Field "menu", subfield "name" and operator "$eq" with value "x" give
      // `filters[menu][name][$eq]=x`.
      return `filters[${field}][${filter.subfield}][${operator}]=${filter.value}`;
    case "FieldValuesFilter":
      // The values "a" and "b" on field "tag" with "$in" give
      // `filters[tag][$in][0]=a&filters[tag][$in][1]=b`. An empty list gives an empty text and so
      // sets no condition.
      return filter.values.map((value, i) => `filters[${field}][${operator}][${i}]=${value}`).join("&");
  }
}
/** Nothing is encoded: fields and values must need none. */
const filtersQuery = (filters: readonly Filter[]): string =>
  filters.map((filter) => `&${filterQuery(filter)}`).join("");

interface CollectionRequest<T> {
  readonly fetch: Fetch;
  readonly config: CmsConfig;
  readonly collection: string;
  readonly entry: Schema<T>;
  readonly filters?: readonly Filter[];
}

/** The entries of a collection of the content server, or what went wrong. */
export async function fetchCollection<T>(
  { fetch, config, collection, entry, filters = [] }: CollectionRequest<T>,
  signal: AbortSignal,
): Promise<Result<readonly T[], string>> {
  // Each filter brings its own leading "&", so the fixed parameters must come first, after the
  // question mark.
  const address = `${config.url}/api/${collection}?locale=${config.locale}&pLevel=5${filtersQuery(filters)}`;
  const answer = await exchange(fetch, { address }, signal);
  // No answer was received; the text from `exchange` is passed on as it is.
  if (!answer.ok) return answer;
  const { status, body } = answer.value;
  // Any other status ends here, 204 included, and the body isn't read for a reason.
  if (status !== 200) return { ok: false, error: `(StatusCode ${status})` };
  // The entries are expected under `data`; the wrapper is taken off before they are returned.
  const read = decodeJsonText(record({ data: array(entry) }), body);
  return read.ok ? { ok: true, value: read.value.data } : { ok: false, error: string.show(read.error) };
}
