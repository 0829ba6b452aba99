/*
 * Tests the listing of maximal cliques on small graphs, then uses it as the reference for the
 * direct search on random ones.
 */
import { expect, test } from "vitest";
import { lastLargestClique, maximalCliques } from "./cliques.ts";

type Adjacent = (v: number, w: number) => boolean;
/**
 * Edges count in both directions, and no vertex is adjacent to itself unless such an edge is
 * given.
 */
const graph =
  (...edges: readonly (readonly [number, number])[]): Adjacent =>
  (v, w) =>
    edges.some(([a, b]) => (a === v && b === w) || (a === w && b === v));

test("cliques are listed in the order of the search", () => {
  expect(maximalCliques(4, graph([0, 1], [1, 2], [2, 3], [1, 3]))).toEqual([
    [0, 1],
    [1, 2, 3],
  ]);
  expect(maximalCliques(3, graph())).toEqual([[0], [1], [2]]);
  // Without vertices the empty clique is the one result, so the largest length below is 0 and not
  // `-Infinity`.
  expect(maximalCliques(0, graph())).toEqual([[]]);
});

/** Numbers from 0 up to, but not including, 1; the same in each run. */
function pseudoRandom(seed: number): () => number {
  let state = seed;
  return () => {
    // The product stays far below 2 ** 53, so the arithmetic is exact.
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

test("the last of the largest cliques is found without the listing", () => {
  const random = pseudoRandom(7);
  for (let round = 0; round < 500; round++) {
    const [count, density] = [Math.floor(random() * 9), random()];
    const edges = Array.from({ length: count * count }, () => random() < density);
    // Reads one cell for both directions, which keeps the relation symmetric.
    const adjacent: Adjacent = (v, w) => v !== w && edges[Math.min(v, w) * count + Math.max(v, w)]!;
    // Plain exhaustive search: each vertex is tried as the smallest of the clique, followed by
    // later neighbours.
    const fits = (size: number, among: readonly number[]): boolean =>
      size === 0 ||
      among.some((v) =>
        fits(
          size - 1,
          among.filter((w) => w > v && adjacent(v, w)),
        ),
      );
    const cliques = maximalCliques(count, adjacent);
    const largest = Math.max(...cliques.map(({ length }) => length));
    expect(lastLargestClique(count, adjacent, fits)).toEqual(cliques.filter(({ length }) => length === largest).at(-1));
  }
});
