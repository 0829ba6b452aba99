import { maximalCliques } from "./cliques.ts";

/** Some of the candidates for a prize, as the bits of a number: they are compared for thousands of units. */
export type Some = number;
export const only = (candidate: number): Some => 1 << candidate;
export const has = (some: Some, candidate: number): boolean => (some & only(candidate)) !== 0;
function sizeOf(some: Some): number {
  let size = 0;
  for (let rest = some; rest !== 0; rest &= rest - 1) size++;
  return size;
}

/** What stands between a candidate and the others. */
export interface Candidate {
  /** Those that can share no unit with it, for their promotions can't be combined. */
  readonly rivals: Some;
  /** The rivals that require a unit which it requires too. */
  readonly clashing: Some;
  readonly requiresUnits: boolean;
}

/** A unit that a candidate's prize may go to. */
export interface Place {
  readonly candidate: number;
  readonly unit: number;
  /** Who requires the unit. */
  readonly requiredBy: Some;
}

/** Tells whether so many candidates find room at the same time, each at one of its places. */
export function roomFinder(candidates: readonly Candidate[]) {
  // Whoever requires units keeps them from its rivals: each is tried with and without.
  const combinations = candidates.reduce<readonly Some[]>(
    (all, { clashing, requiresUnits }, i) => {
      const joined = all.filter((some) => (some & clashing) === 0).map((some) => some | only(i));
      return requiresUnits ? [...joined, ...all] : joined;
    },
    [0],
  );
  const known = new Map<Some, readonly Some[]>();
  /** The largest groups of them that can share a unit. */
  function groupsOf(some: Some): readonly Some[] {
    const found = known.get(some);
    if (found) return found;
    const members = candidates.flatMap((_, i) => (has(some, i) ? i : []));
    const canShare = (v: number, w: number): boolean => v !== w && !has(candidates[members[v]!]!.rivals, members[w]!);
    const cliques = maximalCliques(members.length, canShare);
    const groups = cliques.map((clique) => clique.reduce((all, v) => all | only(members[v]!), 0));
    known.set(some, groups);
    return groups;
  }
  return (size: number, places: readonly Place[]): boolean => {
    const units = new Map<number, { readonly takers: Some; readonly requiredBy: Some }>();
    for (const { candidate, requiredBy, unit } of places) {
      units.set(unit, { takers: (units.get(unit)?.takers ?? 0) | only(candidate), requiredBy });
    }
    const present = [...units.values()].reduce((all, { takers }) => all | takers, 0);
    return combinations.some((combination) => {
      const spare = sizeOf(combination & present) - size;
      if (spare < 0) return false;
      // Who may still be without a unit after each of them.
      let waiting: ReadonlySet<Some> = new Set([combination & present]);
      const isEnough = (): boolean => [...waiting].some((left) => sizeOf(left) <= spare);
      for (const { requiredBy, takers } of units.values()) {
        if (isEnough()) return true;
        const claims = requiredBy & combination;
        const able = candidates.reduce(
          (all, { rivals }, i) => ((rivals & claims) === 0 ? all : all & ~only(i)),
          takers,
        );
        waiting = new Set([...waiting].flatMap((left) => groupsOf(left & able).map((group) => left & ~group)));
      }
      return isEnough();
    });
  };
}
