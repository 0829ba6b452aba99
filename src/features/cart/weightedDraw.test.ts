/*
 * Checks how chances are shared out, which place a point falls on, and that draws don't repeat.
 */
import { expect, test } from "vitest";
import { crossSellingWeights, drawWithoutReplacement, pickByWeight } from "./weightedDraw.ts";

test("the unweighted candidates share a fifth of the chance", () => {
  // Two unweighted ones get 0.2 / 2 each; the weights 3 and 1 split the other 0.8.
  const weights = crossSellingWeights(0.2, [
    ["a", 3],
    ["b", undefined],
    ["c", 1],
    ["d", undefined],
  ]);
  expect(weights.map(([name, weight]) => [name, Number(weight.toFixed(6))])).toEqual([
    ["a", 0.6],
    ["b", 0.1],
    ["c", 0.2],
    ["d", 0.1],
  ]);
  expect(crossSellingWeights(0.2, [["a", undefined]])).toEqual([["a", 0.2]]);
});

const things = [
  ["a", 1],
  ["b", 2],
] as const;
// The first thing covers 0 up to but not including 1, so 1 is already the second's, as is anything
// past the total of 3.
test.each([
  [0.5, 0],
  [1, 1],
  [1.5, 1],
  [5, 1],
])("%f points to place %i", (at, place) => {
  expect(pickByWeight(things, at)).toBe(place);
});
test("nothing can't be picked from", () => {
  expect(() => pickByWeight([], 0)).toThrow("pickByWeight: empty list");
});

test("what is drawn doesn't come again", () => {
  // 0.99 * 4 = 3.96 points to c; of the remaining 3, 0.5 * 3 = 1.5 points to b. The 0 is left for
  // the next draw.
  const chances = [0.99, 0.5, 0];
  const random = (): number => chances.shift()!;
  const three = [...things, ["c", 1]] as const;
  expect(drawWithoutReplacement(2, three, random)).toEqual(["c", "b"]);
  expect(drawWithoutReplacement(5, things.slice(0, 1), random)).toEqual(["a"]);
  expect(drawWithoutReplacement(0, things, random)).toEqual([]);
});
