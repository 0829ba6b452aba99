type Adjacent = (v: number, w: number) => boolean;

/**
 * All maximal cliques of the vertices 0 to `count` - 1. Which dish gets a discount follows from their order; there may be
 * far too many to list, so the program takes the one that it needs with `lastLargestClique`.
 */
export function maximalCliques(count: number, adjacent: Adjacent): readonly (readonly number[])[] {
  const extend = (clique: readonly number[], candidates: readonly number[], done: readonly number[]): number[][] => {
    const [pivot] = candidates;
    if (pivot === undefined) return done.length === 0 ? [[...clique].sort((v, w) => v - w)] : [];
    let [open, closed] = [candidates, done];
    return candidates
      .filter((v) => !adjacent(pivot, v))
      .flatMap((v) => {
        const isNext = (w: number): boolean => adjacent(v, w);
        const found = extend([...clique, v], open.filter(isNext), closed.filter(isNext));
        open = open.filter((w) => w !== v);
        closed = [...closed, v];
        return found;
      });
  };
  return extend(
    [],
    Array.from({ length: count }, (_, v) => v),
    [],
  );
}

/**
 * The last of the largest cliques in the order of `maximalCliques`, found without listing them. `fits` tells whether there is
 * a clique of that size among these vertices.
 */
export function lastLargestClique(
  count: number,
  adjacent: Adjacent,
  fits: (size: number, among: readonly number[]) => boolean,
): readonly number[] {
  let rest: readonly number[] = Array.from({ length: count }, (_, v) => v);
  let size = 0;
  while (fits(size + 1, rest)) size++;
  const clique: number[] = [];
  for (; size > 0; size--) {
    const pivot = rest[0]!;
    const after = (v: number) => rest.filter((w) => adjacent(v, w) && (w > v || adjacent(pivot, w)));
    const next = [...rest].reverse().find((v) => !adjacent(pivot, v) && fits(size - 1, after(v)))!;
    clique.push(next);
    rest = after(next);
  }
  return clique.sort((v, w) => v - w);
}
