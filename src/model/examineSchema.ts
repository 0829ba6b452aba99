import { decodeJsonValue } from "../core/jsonText.ts";
import { decode, isObject, unsafeDecode } from "../core/schema.ts";
import type { ForeignError, Json, JsonObject, Schema } from "../core/schema.ts";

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

/** Messages and labels leave out what belongs to a constructor. */
const isNamed = (key: string | number): boolean => key !== "tag" && key !== "contents";
const messagePlace = (path: Path): string =>
  path
    .filter(isNamed)
    .map((key) => (typeof key === "number" ? `at [${key}]: ` : `at .${key}: `))
    .join("");
const labels = (path: Path): string => path.filter((key) => typeof key === "string" && isNamed(key)).join(".");

const errorPlace = (error: ForeignError): Path =>
  error.tag === "ErrorAtIndex"
    ? [error.index, ...errorPlace(error.inner)]
    : error.tag === "ErrorAtProperty"
      ? [error.key, ...errorPlace(error.inner)]
      : [];

/** Both readers refuse the JSON and say where. */
function isRefusedAt(schema: Schema<unknown>, json: Json, path: Path): boolean {
  const [message, errors] = [decodeJsonValue(schema, json), decode(schema, json)];
  const isInside = (found: Path): boolean => path.every((key, i) => found[i] === key);
  return (
    !message.ok &&
    message.error.startsWith(messagePlace(path)) &&
    !errors.ok &&
    errors.error.some((error) => isInside(errorPlace(error)))
  );
}

/** No schema reads this, except the one for raw JSON. */
const unreadable: Json = [[0]];

/**
 * For tests: what a schema makes of JSON that was written by hand and has a value in every field. Properties called "extra"
 * hold raw JSON and are passed over.
 */
export function examineSchema<T>(schema: Schema<T>, whole: JsonObject) {
  const paths = pathsIn(whole).filter((path) => !path.includes("extra"));
  const fields = paths.filter((path) => typeof path.at(-1) === "string");
  const isOptional = (path: Path): boolean =>
    decode(schema, changed(whole, path, undefined)).ok && decode(schema, changed(whole, path, null)).ok;
  const required = fields.filter((path) => !isOptional(path));
  return {
    written: schema.encode(unsafeDecode(schema, whole)),
    /** The fields that may be missing or null, "items.note" for that of any item. */
    optionals: [...new Set(fields.filter(isOptional).map(labels))].sort(),
    /** Where a fault is accepted or reported as another place's. */
    unnoticed: [
      ...paths.filter((path) => !isRefusedAt(schema, changed(whole, path, unreadable), path)),
      ...required.filter((path) => !isRefusedAt(schema, changed(whole, path, undefined), path)),
    ].map((path) => path.join(".")),
  };
}
