import { pair } from "./containers.ts";
import { array, make } from "./schema.ts";
import type { Schema } from "./schema.ts";

type Key = string | number;
type Entries<K, V> = readonly (readonly [K, V])[];

/** A map that keeps the order in which its entries arrived, with an index for look-ups. */
export interface OrderedMap<K extends Key, V> {
  readonly entries: Entries<K, V>;
  readonly index: ReadonlyMap<K, V>;
}

/** Of entries with the same key all stay, and the look-up finds the last. */
export const orderedMapFromArray = <K extends Key, V>(entries: Entries<K, V>): OrderedMap<K, V> => ({
  entries,
  index: new Map(entries),
});

export const lookupOrderedMap = <K extends Key, V>(key: K, map: OrderedMap<K, V>): V | undefined => map.index.get(key);
export const orderedMapKeys = <K extends Key, V>(map: OrderedMap<K, V>): readonly K[] =>
  map.entries.map(([key]) => key);
export const orderedMapValues = <K extends Key, V>(map: OrderedMap<K, V>): readonly V[] =>
  map.entries.map(([, value]) => value);

export const deleteFromOrderedMap = <K extends Key, V>(key: K, map: OrderedMap<K, V>): OrderedMap<K, V> =>
  orderedMapFromArray(map.entries.filter(([other]) => other !== key));

/** Puts the entry at the end, also when the key was there before. */
export const insertIntoOrderedMap = <K extends Key, V>(key: K, value: V, map: OrderedMap<K, V>): OrderedMap<K, V> =>
  orderedMapFromArray([...deleteFromOrderedMap(key, map).entries, [key, value]]);

/** The left entries, then those right ones whose keys the left lacks. */
export const appendOrderedMaps = <K extends Key, V>(a: OrderedMap<K, V>, b: OrderedMap<K, V>): OrderedMap<K, V> =>
  orderedMapFromArray([...a.entries, ...b.entries.filter(([key]) => !a.index.has(key))]);

/** Written as an array of [key, value] pairs. */
export function orderedMap<K extends Key, V>(key: Schema<K>, value: Schema<V>): Schema<OrderedMap<K, V>> {
  const entries = array(pair(key, value));
  return make<OrderedMap<K, V>>({
    encode: (map) => entries.encode(map.entries),
    read: (json, form) => orderedMapFromArray(entries.read(json, form)),
    compare: (a, b) => entries.compare(a.entries, b.entries),
    show: (map) => entries.show(map.entries),
  });
}
