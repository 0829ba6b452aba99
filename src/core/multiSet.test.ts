import { expect, test } from "vitest";
import { decodeJsonText, writeJsonText } from "./jsonText.ts";
import {
  multiSet,
  multiSetAlter,
  multiSetDifference,
  multiSetEmpty,
  multiSetFromFoldable,
  multiSetInsert,
  multiSetIntersection,
  multiSetOccurrencesInOrder,
  multiSetRemove,
  multiSetSize,
  multiSetUnion,
  orderedMultiSetAdd,
  orderedMultiSetFromArray,
  orderedMultiSetFromMultiSet,
} from "./multiSet.ts";
import { equal, string } from "./schema.ts";

const of = (elements: string) => multiSetFromFoldable(elements);

test("is written with each element as often as it occurs, ascending", () => {
  const read = decodeJsonText(multiSet(string), '["b","a","b"]');
  expect(read).toEqual({ ok: true, value: of("abb") });
  expect(read.ok && writeJsonText(multiSet(string), read.value)).toBe('["a","b","b"]');
  expect(multiSet(string).show(of("bab"))).toBe('(fromOccurArray [(Tuple "a" 1),(Tuple "b" 2)])');
  expect(decodeJsonText(multiSet(string), '["b",1]')).toEqual({ ok: false, error: "at [1]: Expected String" });
});

test("a map in any order is the same multiset", () => {
  const unordered = new Map([
    ["b", 1],
    ["a", 2],
  ]);
  expect(equal(multiSet(string), unordered, of("aab"))).toBe(true);
  expect(writeJsonText(multiSet(string), unordered)).toBe('["a","a","b"]');
});

test("counts never fall below one", () => {
  expect(multiSetAlter(() => -3, "x", multiSetEmpty)).toEqual(multiSetEmpty);
  expect(multiSetRemove("a", of("aab"), 2)).toEqual(of("b"));
  expect(multiSetInsert("a", of("b"), 2)).toEqual(of("aab"));
  expect(multiSetDifference(of("aabc"), of("abbd"))).toEqual(of("ac"));
  expect(multiSetIntersection(of("aabc"), of("aaabd"))).toEqual(of("aab"));
  expect(multiSetSize(multiSetUnion(of("ab"), of("bc")))).toBe(4);
});

test("a list gives the order, what it doesn't name follows ascending", () => {
  expect(multiSetOccurrencesInOrder("xcbc", of("abbcd"))).toEqual([
    ["c", 1],
    ["b", 2],
    ["a", 1],
    ["d", 1],
  ]);
});

test("an ordered multiset keeps the places of first arrival", () => {
  const set = orderedMultiSetFromArray("xyx");
  expect(set).toEqual([
    ["x", 2],
    ["y", 1],
  ]);
  expect(orderedMultiSetAdd("x", set, -2)).toEqual([["y", 1]]);
  expect(orderedMultiSetAdd("z", set, -1)).toEqual(set);
  expect(orderedMultiSetFromMultiSet(set, of("ayyx")).map(([element]) => element)).toEqual(["x", "y", "a"]);
});
