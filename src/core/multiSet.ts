import { pair } from "./containers.ts";
import { array, int, make, compareValues } from "./schema.ts";
import type { Schema } from "./schema.ts";
import { sortedEntries, SortedMap } from "./sortedMap.ts";

type Element = string | number;
type Occurrence<T> = readonly [element: T, count: number];

/** How often each element occurs: counts are positive, elements ascending. */
export type MultiSet<T extends Element> = ReadonlyMap<T, number>;

const ascending = { compare: compareValues<Element> };

export const multiSetEmpty: MultiSet<never> = new SortedMap<never, number>(ascending);

/** The counts of the pairs added up; what ends at zero or below is left out. */
export function multiSetFromOccurrences<T extends Element>(occurrences: Iterable<Occurrence<T>>): MultiSet<T> {
  const counts = new Map<T, number>();
  for (const [element, count] of occurrences) {
    const sum = (counts.get(element) ?? 0) + count;
    if (sum > 0) counts.set(element, sum);
    else counts.delete(element);
  }
  return new SortedMap<T, number>(ascending, counts);
}

export const multiSetFromFoldable = <T extends Element>(elements: Iterable<T>): MultiSet<T> =>
  multiSetFromOccurrences([...elements].map((element) => [element, 1]));

export const multiSetCount = <T extends Element>(element: T, set: MultiSet<T>): number => set.get(element) ?? 0;

/** Replaces an element's count, 0 when it is absent, by what `f` makes of it; zero or less removes the element. */
export function multiSetAlter<T extends Element>(
  f: (count: number) => number,
  element: T,
  set: MultiSet<T>,
): MultiSet<T> {
  const others = [...set].filter(([other]) => other !== element);
  return multiSetFromOccurrences([...others, [element, f(multiSetCount(element, set))]]);
}
export const multiSetInsert = <T extends Element>(element: T, set: MultiSet<T>, times = 1): MultiSet<T> =>
  multiSetAlter((count) => count + times, element, set);
export const multiSetRemove = <T extends Element>(element: T, set: MultiSet<T>, times = 1): MultiSet<T> =>
  multiSetAlter((count) => count - times, element, set);

/** The number of occurrences; `set.size` is that of distinct elements. */
export const multiSetSize = (set: ReadonlyMap<unknown, number>): number =>
  [...set.values()].reduce((sum, count) => sum + count, 0);
const multiSetOccurrences = <T extends Element>(set: MultiSet<T>): readonly Occurrence<T>[] =>
  sortedEntries<T, number>(ascending, set);
export const multiSetDistinct = <T extends Element>(set: MultiSet<T>): readonly T[] =>
  multiSetOccurrences(set).map(([element]) => element);
/** Each element once for every occurrence, ascending. */
export const multiSetToArray = <T extends Element>(set: MultiSet<T>): readonly T[] =>
  multiSetOccurrences(set).flatMap(([element, count]) => Array<T>(count).fill(element));

export const multiSetUnion = <T extends Element>(a: MultiSet<T>, b: MultiSet<T>): MultiSet<T> =>
  multiSetFromOccurrences([...a, ...b]);
export const multiSetDifference = <T extends Element>(a: MultiSet<T>, b: MultiSet<T>): MultiSet<T> =>
  multiSetFromOccurrences([...a].map(([element, count]) => [element, count - multiSetCount(element, b)]));
export const multiSetIntersection = <T extends Element>(a: MultiSet<T>, b: MultiSet<T>): MultiSet<T> =>
  multiSetFromOccurrences([...a].map(([element, count]) => [element, Math.min(count, multiSetCount(element, b))]));

/** The occurrences in the order of a list, then those that it doesn't name. */
export function multiSetOccurrencesInOrder<T extends Element>(
  elements: Iterable<T>,
  set: MultiSet<T>,
): readonly Occurrence<T>[] {
  const inTurn = new Set([...elements, ...multiSetDistinct(set)]);
  return [...inTurn].filter((element) => set.has(element)).map((element) => [element, multiSetCount(element, set)]);
}

/** A multiset written as an array that holds each element as often as it occurs. */
export function multiSet<T extends Element>(element: Schema<T>): Schema<MultiSet<T>> {
  const elements = array(element);
  const occurrences = array(pair(element, int));
  return make<MultiSet<T>>({
    encode: (set) => elements.encode(multiSetToArray(set)),
    read: (json, form) => multiSetFromFoldable(elements.read(json, form)),
    compare: (a, b) => occurrences.compare(multiSetOccurrences(a), multiSetOccurrences(b)),
    show: (set) => `(fromOccurArray ${occurrences.show(multiSetOccurrences(set))})`,
  });
}

/** Like a multiset, but its elements keep the order in which they first arrived. */
export type OrderedMultiSet<T extends Element> = readonly Occurrence<T>[];

/** As `multiSetAlter`; a new element goes to the end, one that was there keeps its place. */
function orderedMultiSetAlter<T extends Element>(
  f: (count: number) => number,
  element: T,
  set: OrderedMultiSet<T>,
): OrderedMultiSet<T> {
  const isThere = set.some(([other]) => other === element);
  const entries: OrderedMultiSet<T> = isThere ? set : [...set, [element, 0]];
  return entries
    .map(([other, count]): Occurrence<T> => [other, other === element ? f(count) : count])
    .filter(([, count]) => count > 0);
}
export const orderedMultiSetAdd = <T extends Element>(
  element: T,
  set: OrderedMultiSet<T>,
  times = 1,
): OrderedMultiSet<T> => orderedMultiSetAlter((count) => count + times, element, set);

export const orderedMultiSetFromCounts = <T extends Element>(counts: Iterable<Occurrence<T>>): OrderedMultiSet<T> =>
  [...counts].reduce<OrderedMultiSet<T>>((set, [element, count]) => orderedMultiSetAdd(element, set, count), []);
export const orderedMultiSetFromArray = <T extends Element>(elements: Iterable<T>): OrderedMultiSet<T> =>
  orderedMultiSetFromCounts([...elements].map((element) => [element, 1]));

/** The multiset's occurrences in the order of the reference, then those that it lacks. */
export const orderedMultiSetFromMultiSet = <T extends Element>(
  reference: OrderedMultiSet<T>,
  set: MultiSet<T>,
): OrderedMultiSet<T> =>
  multiSetOccurrencesInOrder(
    reference.map(([element]) => element),
    set,
  );
