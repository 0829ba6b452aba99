/*
 * Checks how ordered maps insert, delete, join and pass through JSON. The cases pin the split
 * between the entries, which may hold a key twice, and the index, which has one value per key.
 */
import { expect, test } from "vitest";
import { decodeJsonText, writeJsonText } from "./jsonText.ts";
import {
  appendOrderedMaps,
  deleteFromOrderedMap,
  insertIntoOrderedMap,
  lookupOrderedMap,
  orderedMap,
  orderedMapFromArray,
  orderedMapKeys,
} from "./orderedMap.ts";
import { int, string } from "./schema.ts";

const map = orderedMapFromArray([
  ["b", 1],
  ["a", 2],
]);

test("an entry put in again moves to the end", () => {
  const moved = insertIntoOrderedMap("b", 3, map);
  expect(orderedMapKeys(moved)).toEqual(["a", "b"]);
  expect(lookupOrderedMap("b", moved)).toBe(3);
  expect(lookupOrderedMap("b", deleteFromOrderedMap("b", moved))).toBe(undefined);
});

test("of two maps the left one wins", () => {
  const joined = appendOrderedMaps(
    map,
    orderedMapFromArray([
      ["c", 5],
      ["a", 6],
    ]),
  );
  // The right map's "a" is dropped, so "a" keeps both its value 2 and its place.
  expect(joined.entries).toEqual([
    ["b", 1],
    ["a", 2],
    ["c", 5],
  ]);
});

test("keeps the order of the JSON, and both entries of a repeated key", () => {
  const schema = orderedMap(string, int);
  const source = '[["b",1],["a",2],["b",3]]';
  const read = decodeJsonText(schema, source);
  if (!read.ok) throw new Error(read.error);
  // The later 3 overwrites 1 in the index, while writing goes by the entries and so gives back
  // both.
  expect(lookupOrderedMap("b", read.value)).toBe(3);
  expect(writeJsonText(schema, read.value)).toBe(source);
  expect(decodeJsonText(schema, '[["b"]]')).toEqual({
    ok: false,
    error: "at [0]: Invalid array length in Tuple representation",
  });
});
