import { expect, test } from "vitest";
import { sortByReferenceOrder, takeGreatestBy } from "./arrays.ts";
import { naturalCompare } from "./naturalSort.ts";

test("sorts names as people do", () => {
  const sorted = ["", "10 Pizza", "A2", "A10", "B", "Pizza", "Table 9", "Table 9 b", "Table 10", "a", "é 2"];
  expect([...sorted].reverse().sort(naturalCompare)).toEqual(sorted);
  expect(naturalCompare("Table 007", "Table 7")).toBe(0);
});

test("takes the greatest, of equal ones the first", () => {
  const items = ["3a", "1", "3b", "2"];
  const take = (count: number) => takeGreatestBy(Number.parseInt, count, items);
  expect([take(0), take(2), take(10)]).toEqual([[], ["3a", "3b"], ["3a", "3b", "2", "1"]]);
});

test("sorts by a reference, with the unnamed last as they came", () => {
  expect(sortByReferenceOrder((item) => item.charAt(0), ["b", "a", "b"], ["x2", "b1", "x1", "a1", "b0"])).toEqual([
    "a1",
    "b1",
    "b0",
    "x2",
    "x1",
  ]);
});
