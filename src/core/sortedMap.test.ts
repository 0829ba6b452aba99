import { expect, test } from "vitest";
import { decodeJsonText, readJsonText, renderForeignError, writeJsonText } from "./jsonText.ts";
import { array, integerId, number, optional, record, string } from "./schema.ts";
import type { Any } from "./schema.ts";
import { intMap, menuEntityKey, pairMap, set, SortedMap, SortedSet, stringKey, textMap } from "./sortedMap.ts";

const TableId = integerId("TableId");
const Place = record({ floor: number, room: optional(string) });

test("finds records by their content and keeps the last of equal keys", () => {
  const map = new SortedMap(Place, [
    [{ floor: 2, room: "b" }, "first"],
    [{ floor: 1, room: undefined }, "cellar"],
    [{ floor: 2, room: "b" }, "second"],
  ]);
  expect([...map.values()]).toEqual(["cellar", "second"]);
  expect(map.get({ floor: 2, room: "b" })).toBe("second");
  expect(map.has({ floor: 2, room: "a" })).toBe(false);
  expect(new SortedSet(Place, map.keys()).has({ floor: 1, room: undefined })).toBe(true);
});

test.each<[string, Any, string, string]>([
  ["texts", textMap(stringKey, number), '{"b":1,"a":2,"__proto__":3}', '{"__proto__":3,"a":2,"b":1}'],
  ["integers", intMap(TableId, string), '{"10":"x","9":"y","-1":"z"}', '{"9":"y","10":"x","-1":"z"}'],
  [
    "any keys",
    pairMap(optional(TableId), string),
    '[[10,"a"],[null,"b"],[9,"c"],[10,"d"]]',
    '[[null,"b"],[9,"c"],[10,"d"]]',
  ],
  ["a set", set(TableId), "[3,1,3,20]", "[1,3,20]"],
])("reads %s in any order and writes them ascending", (_, schema, source, written) => {
  const result = readJsonText(schema, source);
  expect(result.ok && writeJsonText(schema, result.value)).toBe(written);
});

test("writes and compares a plain map as if it were sorted", () => {
  const schema = textMap(stringKey, number);
  const plain = new Map([
    ["b", 1],
    ["a", 2],
  ]);
  expect(writeJsonText(schema, plain)).toBe('{"a":2,"b":1}');
  expect(schema.compare(plain, new SortedMap(string, plain))).toBe(0);
  expect(schema.show(plain)).toBe('(fromFoldable [(Tuple "a" 2.0),(Tuple "b" 1.0)])');
});

test.each<[Any, string, string, string]>([
  [intMap(TableId, string), '{"12a":"x"}', 'Invalid Int: "12a"', "Invalid Int"],
  [intMap(TableId, string), '{"12a":"x","b":2}', 'Invalid Int: "12a"', "Type mismatch: expected String, found Number"],
  [textMap(menuEntityKey, string), '{"ABC":"x"}', 'Invalid UUID: "ABC"', "invalid UUID"],
  [textMap(stringKey, string), "[]", "Expected Object", "Type mismatch: expected Object, found Array"],
  [
    pairMap(TableId, string),
    '[[1,"a"],[2]]',
    "at [1]: Invalid array length in Tuple representation",
    "Error at array index 1: Not enough constructor arguments",
  ],
  [
    pairMap(TableId, string),
    "[[1,2]]",
    "Expected String",
    "Error at array index 0: Error at array index 1: Type mismatch: expected String, found Number",
  ],
])("says in both forms what is wrong, case %#", (schema, source, message, error) => {
  expect(decodeJsonText(schema, source)).toEqual({ ok: false, error: message });
  const result = readJsonText(schema, source);
  expect(result.ok || result.error.map(renderForeignError)).toEqual([error]);
});

test("takes null for an empty object of texts, but only with the reader of messages", () => {
  const schema = array(textMap(stringKey, string));
  expect(decodeJsonText(schema, "[null]")).toEqual({ ok: true, value: [new SortedMap(string)] });
  expect(readJsonText(schema, "[null]").ok).toBe(false);
});
