export type Key = string | number;

interface Keyed {
  readonly key: Key | undefined;
}
interface Match<E> {
  /** For each new key the element that it keeps. */
  readonly sources: readonly (E | undefined)[];
  /** The kept elements that needn't move, as their order is right. */
  readonly stays: readonly boolean[];
  /** The elements that no key keeps, in the order in which they end. */
  readonly removed: readonly E[];
  /** Whether a new key occurs twice. */
  readonly repeats: boolean;
}

/** Finds each new key's element. Of elements with the same key, the first new key gets the first one. */
export function matchKeys<E extends Keyed>(old: readonly E[], keys: readonly Key[], oldRepeats: boolean): Match<E> {
  const quick = oldRepeats ? undefined : match(old, keys, true);
  if (quick?.isComplete) return { ...quick, repeats: false };
  const repeats = new Set(keys).size < keys.length;
  return { ...(quick && !repeats ? quick : match(old, keys, false)), repeats };
}

/** Looks from both ends first, which is quick for the usual changes, but finds the wrong one of several equal keys. */
function match<E extends Keyed>(old: readonly E[], keys: readonly Key[], fromBothEnds: boolean) {
  const sources = keys.map((): E | undefined => undefined);
  const stays = keys.map(() => false);
  const isKept = new Uint8Array(old.length);
  let kept = 0;
  let last = -1; // the last element kept
  function keep(from: number, to: number, isInOrder: boolean): void {
    sources[to] = old[from]!;
    stays[to] = isInOrder;
    isKept[from] = 1;
    kept++;
    if (from > last) last = from;
  }

  let [start, newStart, end, newEnd] = [0, 0, old.length - 1, keys.length - 1];
  while (fromBothEnds && start <= end && newStart <= newEnd) {
    const [first, final] = [old[start]!.key, old[end]!.key];
    if (first === keys[newStart]) keep(start++, newStart++, true);
    else if (final === keys[newEnd]) keep(end--, newEnd--, true);
    else if (final === keys[newStart]) keep(end--, newStart++, false);
    else if (first === keys[newEnd]) keep(start++, newEnd--, false);
    else break;
  }
  if (start <= end && newStart <= newEnd) {
    const places = placesByKey(old, start, end);
    let passed = start;
    for (let to = newStart; to <= newEnd; to++) {
      const from = places(keys[to]!);
      if (from === undefined) continue;
      keep(from, to, from >= passed);
      if (from >= passed) passed = from + 1;
    }
  }

  const isComplete = kept === keys.length;
  const removed = kept === old.length ? [] : old.filter((_, i) => isKept[i] === 0);
  if (!isComplete || removed.length === 0) return { sources, stays, removed, isComplete };
  // What stands behind all kept elements goes first.
  const behind = old.slice(last + 1);
  return { sources, stays, removed: [...behind, ...removed.slice(0, removed.length - behind.length)], isComplete };
}

/** Gives the places of a key's elements, one at each call. */
function placesByKey(old: readonly Keyed[], start: number, end: number): (key: Key) => number | undefined {
  const first = new Map<Key | undefined, number | undefined>();
  const nextSame: (number | undefined)[] = old.map(() => undefined);
  for (let i = end; i >= start; i--) {
    nextSame[i] = first.get(old[i]!.key);
    first.set(old[i]!.key, i);
  }
  return (key) => {
    const place = first.get(key);
    if (place !== undefined) first.set(key, nextSame[place]);
    return place;
  };
}
