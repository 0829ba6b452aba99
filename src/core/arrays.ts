import { compareValues } from "./schema.ts";

type Key = string | number;

export const sameItems = <T>(a: readonly T[], b: readonly T[]): boolean =>
  a.length === b.length && a.every((item, i) => item === b[i]);

/** The ordering of optional values in which the absent ones come last. */
export const ordNothingLast =
  <T>(compare: (a: T, b: T) => number) =>
  (a: T | undefined, b: T | undefined): number => {
    if (a === undefined) return b === undefined ? 0 : 1;
    return b === undefined ? -1 : compare(a, b);
  };

/** Sorted by key, without one last; equal keys keep their order. */
export function sortWithStable<T>(key: (item: T) => Key | undefined, items: readonly T[]): readonly T[] {
  const compare = ordNothingLast<Key>(compareValues);
  return [...items].sort((a, b) => compare(key(a), key(b)));
}

/** Sorted by where each key stands in the reference (the last place counts); the others follow in their own order. */
export function sortByReferenceOrder<T, K extends Key>(
  key: (item: T) => K,
  reference: readonly K[],
  items: readonly T[],
): readonly T[] {
  const places = new Map(reference.map((name, place) => [name, place]));
  return sortWithStable((item) => places.get(key(item)), items);
}

/** The items with the greatest keys, greatest first; of equal ones the first. */
export const takeGreatestBy = <T>(key: (item: T) => Key, count: number, items: readonly T[]): readonly T[] =>
  [...items].sort((a, b) => compareValues(key(b), key(a))).slice(0, Math.max(0, count));
