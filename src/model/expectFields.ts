import { expect } from "vitest";
import type { Result } from "../core/result.ts";
import { isObject } from "../core/schema.ts";
import type { Json } from "../core/schema.ts";

type Path = readonly (string | number)[];

const children = (json: Json): readonly (readonly [string | number, Json])[] =>
  Array.isArray(json) ? [...json.entries()] : isObject(json) ? Object.entries(json) : [];
const pathsIn = (json: Json, path: Path = []): readonly Path[] =>
  children(json).flatMap(([key, inner]) => [[...path, key], ...pathsIn(inner, [...path, key])]);

/** The same JSON with another value at the place, or without the property. */
function changed(json: Json, [key, ...rest]: Path, value: Json | undefined): Json {
  const inner = (own: Json): Json | undefined => (rest.length === 0 ? value : changed(own, rest, value));
  const entries = children(json).map(([name, own]) => [name, name === key ? inner(own) : own] as const);
  if (Array.isArray(json)) return entries.map(([, own]) => own ?? null);
  return Object.fromEntries(entries.filter((entry): entry is readonly [string, Json] => entry[1] !== undefined));
}

/** Not a place in an array or a key of a map, as the fixtures choose them. */
const isField = (key: string | number | undefined): key is string =>
  typeof key === "string" && !/^(pl|en|\d+|[0-9a-f-]{36})$/.test(key);
const isLabel = (key: string | number): boolean => isField(key) && key !== "tag" && key !== "contents";
const labelsIn = (message: string): string =>
  [...message.matchAll(/at \.(\w+): /g)].map(([, label]) => label).join(".");

/** No schema reads this, except the one for raw JSON. */
const unreadable: Json = [[0]];

/**
 * For tests of types with maps and pairs in them, whose messages name a place by its labels alone. `whole` has a value in
 * every field: each must be named when it can't be read, and only the `optionals` ("items.note") may be missing or null.
 * Fields in `raw` hold any JSON.
 */
export function expectFields(
  read: (json: Json) => Result<unknown, string>,
  whole: Json,
  { optionals = [], raw = [] }: { readonly optionals?: readonly string[]; readonly raw?: readonly string[] },
): void {
  expect(read(whole)).toMatchObject({ ok: true });
  const found = new Set<string>();
  for (const path of pathsIn(whole).filter((keys) => !keys.some((key) => raw.includes(String(key))))) {
    const [place, labels] = [path.join("."), path.filter(isLabel).join(".")];
    const broken = read(changed(whole, path, unreadable));
    expect(broken.ok ? "is read" : labelsIn(broken.error), `broken ${place}`).toBe(labels);

    if (!isField(path.at(-1))) continue;
    const isOptional = isLabel(path.at(-1)!) && optionals.includes(labels);
    expect(read(changed(whole, path, undefined)).ok, `without ${place}`).toBe(isOptional);
    if (!isOptional) continue;
    found.add(labels);
    expect(read(changed(whole, path, null)).ok, `with null for ${place}`).toBe(true);
  }
  expect([...found].sort()).toEqual([...optionals].sort());
}
