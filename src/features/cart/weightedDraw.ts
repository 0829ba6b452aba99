/** Things with their chances, which needn't add up to 1. */
type Weighted<T> = readonly (readonly [thing: T, weight: number])[];

const totalWeight = (things: Weighted<unknown>): number => things.reduce((sum, [, weight]) => sum + weight, 0);

/**
 * The chances in a draw: the unweighted ones share the given part of 1 evenly, the weighted ones the rest in proportion to
 * their weights.
 */
export function crossSellingWeights<T>(
  share: number,
  candidates: readonly (readonly [candidate: T, weight: number | undefined])[],
): Weighted<T> {
  const unweighted = candidates.filter(([, weight]) => weight === undefined).length;
  const total = candidates.reduce((sum, [, weight]) => sum + (weight ?? 0), 0);
  return candidates.map(([candidate, weight]) => {
    if (weight === undefined) return [candidate, share / unweighted];
    return [candidate, total === 0 ? 0 : (weight * (1 - share)) / total];
  });
}

/** The place of the thing that `at`, from 0 up to the total weight, points to; whatever is left over is the last one's. */
export function pickByWeight(things: Weighted<unknown>, at: number): number {
  if (things.length === 0) throw new Error("pickByWeight: empty list");
  let rest = at;
  const place = things.slice(0, -1).findIndex(([, weight]) => {
    if (rest < weight) return true;
    rest -= weight;
    return false;
  });
  return place < 0 ? things.length - 1 : place;
}

/** Draws up to `count` things, in draw order. `random` gives numbers from 0 up to, but not including, 1. */
export function drawWithoutReplacement<T>(count: number, things: Weighted<T>, random: () => number): readonly T[] {
  const left = [...things];
  const drawn: T[] = [];
  while (left.length > 0 && drawn.length < count) {
    const [[thing]] = left.splice(pickByWeight(left, random() * totalWeight(left)), 1) as [Weighted<T>[number]];
    drawn.push(thing);
  }
  return drawn;
}
