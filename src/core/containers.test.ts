import { expect, test } from "vitest";
import { either, json, nonEmpty, pair, tuple, unit } from "./containers.ts";
import { decodeJsonValue, renderForeignError } from "./jsonText.ts";
import { array, decode, equal, int, record, string } from "./schema.ts";
import type { Any, Json } from "./schema.ts";

const few = "Not enough constructor arguments";
const many = "Expected 2 constructor arguments";
const place = "Error at array index 1: Type mismatch: expected String, found Number";

test.each<[Any, Json, string, string[]]>([
  [tuple(int, string), [1], "Invalid number of constructor arguments", [few]],
  [tuple(int, string), [1, "a", 2], "Invalid number of constructor arguments", [many]],
  [tuple(int, string), [1, 2], "Expected String", [place]],
  [tuple(int, string), {}, "Expected Array", ["Type mismatch: expected array, found Object"]],
  [pair(int, string), [1], "Invalid array length in Tuple representation", [few]],
  [array(pair(int, string)), [[1, 2]], "at [0]: Expected String", [`Error at array index 0: ${place}`]],
  [nonEmpty(int), [], "NonEmptyArray should not be empty", ["Expected non empty array."]],
  [nonEmpty(int), null, "Expected Array", ["Type mismatch: expected array, found Null"]],
  [
    either(string, int),
    {},
    "required key not found: Right",
    ["required key not found: Left", "required key not found: Right"],
  ],
  [
    either(string, int),
    { Left: 5 },
    "Expected String",
    ["Type mismatch: expected String, found Number", "required key not found: Right"],
  ],
])("what is wrong with a container is told in both forms: %#", (schema, value, message, errors) => {
  expect(decodeJsonValue(schema, value)).toEqual({ ok: false, error: message });
  const result = decode(schema, value);
  expect(result.ok ? [] : result.error.map(renderForeignError)).toEqual(errors);
});

test("an answer is an error on the left or a value on the right", () => {
  const Answer = either(string, array(int));
  for (const [source, answer] of [
    [{ Right: [1] }, { ok: true, value: [1] }],
    [{ Left: "no" }, { ok: false, error: "no" }],
    [
      { Left: 5, Right: [1] },
      { ok: true, value: [1] },
    ],
  ] as const) {
    expect(decode(Answer, source)).toEqual({ ok: true, value: answer });
  }
  expect(Answer.encode({ ok: false, error: "no" })).toEqual({ Left: "no" });
});

test("unit reads from anything and is written as an empty array", () => {
  const Holder = record({ nothing: unit });
  expect(decode(Holder, { nothing: 5 })).toEqual({ ok: true, value: { nothing: undefined } });
  expect(Holder.encode({ nothing: undefined })).toEqual({ nothing: [] });
});

test("raw JSON is kept as it is, and the order of its keys counts", () => {
  const value = { b: [1, null], a: "x" };
  expect(decode(json, value)).toEqual({ ok: true, value });
  expect(equal(json, value, { b: [1, null], a: "x" })).toBe(true);
  expect(equal(json, value, { a: "x", b: [1, null] })).toBe(false);
});
