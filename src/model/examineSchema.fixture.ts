import { decodeJsonValue } from "../core/jsonText.ts";
import type { Result } from "../core/result.ts";
import { decode, isObject, unsafeDecode } from "../core/schema.ts";
import type { Json, Schema } from "../core/schema.ts";
import { parseLocaleCode } from "../i18n/locale.ts";

type Path = readonly (string | number)[];

const children = (json: Json): readonly (readonly [string | number, Json])[] =>
  Array.isArray(json) ? [...json.entries()] : isObject(json) ? Object.entries(json) : [];
const pathsIn = (json: Json, path: Path = []): readonly Path[] =>
  children(json).flatMap(([key, inner]) => [[...path, key], ...pathsIn(inner, [...path, key])]);

/** The same JSON with another value at the place, or without that property. */
function changed(json: Json, [key, ...rest]: Path, value: Json | undefined): Json {
  const entries = children(json).flatMap(([name, own]): readonly (readonly [string | number, Json])[] => {
    const inner = name !== key ? own : rest.length > 0 ? changed(own, rest, value) : value;
    return inner === undefined ? [] : [[name, inner]];
  });
  return Array.isArray(json) ? entries.map(([, inner]) => inner) : Object.fromEntries(entries);
}

const isOfConstructor = (key: string | number | undefined): boolean => key === "tag" || key === "contents";
/** A record's field, not a place in an array, a map's id or language, or what belongs to a constructor. */
const isLabel = (key: string | number | undefined): boolean =>
  typeof key === "string" && /^[a-z]\w*$/.test(key) && !isOfConstructor(key) && parseLocaleCode(key) === undefined;
const labelsOf = (path: Path): string => path.filter(isLabel).join(".");
/** Messages name a place by its labels, whatever maps and pairs lie on the way. */
const labelsIn = (message: string): string =>
  [...message.matchAll(/at \.(\w+): /g)].map(([, label]) => label).join(".");

const sortedLabels = (paths: readonly Path[]): readonly string[] => [...new Set(paths.map(labelsOf))].sort();

/** No schema reads this, except the one for raw JSON. */
const unreadable: Json = [[0]];

/** As `examineSchema`, for what only reads. */
export function examineReader(read: (json: Json) => Result<unknown, string>, whole: Json) {
  const isNoticed = (path: Path, value: Json | undefined): boolean => {
    const outcome = read(changed(whole, path, value));
    return !outcome.ok && labelsIn(outcome.error) === labelsOf(path);
  };
  const isOptional = (path: Path): boolean =>
    read(changed(whole, path, undefined)).ok && read(changed(whole, path, null)).ok;

  const unnoticed: Path[] = [];
  const isInside = (path: Path): boolean => unnoticed.some((outer) => outer.every((key, i) => path[i] === key));
  const examined = pathsIn(whole).filter((path) => {
    if (isInside(path)) return false;
    if (isNoticed(path, unreadable)) return true;
    unnoticed.push(path);
    return false;
  });
  const fields = examined.filter((path) => isLabel(path.at(-1)) || isOfConstructor(path.at(-1)));
  const optionals = fields.filter(isOptional);
  const required = fields.filter((path) => !optionals.includes(path));
  return {
    /** The fields that may be missing or null, "items.note" for that of any item. */
    optionals: sortedLabels(optionals),
    /** Where a fault is accepted or reported as another place's: fields that hold raw JSON, and no others. */
    unnoticed: sortedLabels([...unnoticed, ...required.filter((path) => !isNoticed(path, undefined))]),
  };
}

/** For tests: what a schema makes of JSON that was written by hand and has a value in every field. */
export function examineSchema<T>(schema: Schema<T>, whole: Json) {
  const read = (json: Json): Result<T, string> => {
    const result = decodeJsonValue(schema, json);
    return decode(schema, json).ok === result.ok ? result : { ok: false, error: "The two readers disagree." };
  };
  return { written: schema.encode(unsafeDecode(schema, whole)), ...examineReader(read, whole) };
}
