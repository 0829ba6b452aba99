/*
 * Checks that the tag picks the schema that reads the JSON. "toString" must find nothing, although
 * plain objects inherit a member so named.
 */
import { expect, test } from "vitest";
import { decodeWithTag } from "./oneOf.ts";
import { int, string } from "./schema.ts";

test.each([
  ["Busy", "soon", { ok: true, value: { tag: "Busy", contents: "soon" } }],
  ["Full", "soon", { ok: false, error: "Failed to decode Full: Expected Int" }],
  ["toString", 1, { ok: false, error: "Unable to find tag for: toString" }],
])("reads %s with %j", (tag, json, result) => {
  expect(decodeWithTag({ Busy: string, Full: int }, tag, json)).toEqual(result);
});
