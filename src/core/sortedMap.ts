import { array, DecodeError, isObject, make, mismatch, plain, string } from "./schema.ts";
import type { Schema } from "./schema.ts";
import { json, pair } from "./containers.ts";
import { parseDecimalInt } from "./number.ts";
import { MenuEntityId } from "./uuid.ts";

/** Whatever orders the keys or elements; every schema does. */
export type Order<K> = Pick<Schema<K>, "compare">;

/** The members in ascending order; of equal ones the last. */
function ascending<K, T>(keys: Order<K>, keyOf: (member: T) => K, members: Iterable<T>): readonly T[] {
  const sorted = [...members].sort((a, b) => keys.compare(keyOf(a), keyOf(b)));
  const isLast = (member: T, i: number): boolean =>
    i + 1 === sorted.length || keys.compare(keyOf(member), keyOf(sorted[i + 1]!)) !== 0;
  return sorted.filter(isLast);
}

/** The member that equals the key, or the key itself. Ascending members only. */
function equalMember<K>({ compare }: Order<K>, members: readonly K[], key: K): K {
  let [from, to] = [0, members.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    const side = compare(members[middle]!, key);
    if (side === 0) return members[middle]!;
    if (side < 0) from = middle + 1;
    else to = middle;
  }
  return key;
}

// The native index finds texts and numbers at once. Of objects it knows only the very ones it holds.
class AscendingMap<K, V> extends Map<K, V> {
  readonly #order: Order<K>;
  #keys: readonly K[] | undefined;
  constructor(keys: Order<K>, entries: Iterable<readonly [K, V]> = []) {
    super(ascending(keys, ([key]) => key, entries));
    this.#order = keys;
  }
  #own(key: K): K {
    if (typeof key !== "object" || super.has(key)) return key;
    return equalMember(this.#order, (this.#keys ??= [...this.keys()]), key);
  }
  override get(key: K): V | undefined {
    return super.get(this.#own(key));
  }
  override has(key: K): boolean {
    return super.has(this.#own(key));
  }
}

class AscendingSet<T> extends Set<T> {
  readonly #order: Order<T>;
  #elements: readonly T[] | undefined;
  constructor(elements: Order<T>, members: Iterable<T> = []) {
    super(ascending(elements, (member) => member, members));
    this.#order = elements;
  }
  override has(element: T): boolean {
    if (typeof element !== "object" || super.has(element)) return super.has(element);
    return super.has(equalMember(this.#order, (this.#elements ??= [...this]), element));
  }
}

/**
 * A map that never changes, ascending by its keys, which may be records: `new SortedMap(ProductKey, entries)`.
 * A later entry replaces an earlier one: `new SortedMap(OrderId, [...orders, [id, order]])` is the map with one more.
 */
export type SortedMap<K, V> = ReadonlyMap<K, V>;
export const SortedMap: new <K, V>(keys: Order<K>, entries?: Iterable<readonly [K, V]>) => SortedMap<K, V> =
  AscendingMap;

/** A set that never changes, ascending; its elements may be records. */
export type SortedSet<T> = ReadonlySet<T>;
export const SortedSet: new <T>(elements: Order<T>, members?: Iterable<T>) => SortedSet<T> = AscendingSet;

/** The entries of any map in ascending order of their keys. */
export const sortedEntries = <K, V>(keys: Order<K>, map: ReadonlyMap<K, V>): readonly (readonly [K, V])[] => [
  ...(map instanceof AscendingMap ? (map as ReadonlyMap<K, V>) : new SortedMap(keys, map)),
];

/** What all maps have in common, whatever their JSON looks like. */
function mapOf<K, V>(key: Schema<K>, value: Schema<V>) {
  const entries = array(pair(key, value));
  const sorted = (map: ReadonlyMap<K, V>) => sortedEntries(key, map);
  return {
    sorted,
    compare: (a: ReadonlyMap<K, V>, b: ReadonlyMap<K, V>) => entries.compare(sorted(a), sorted(b)),
    show: (map: ReadonlyMap<K, V>) => `(fromFoldable ${entries.show(sorted(map))})`,
  };
}

/** A key that becomes the name of a JSON property. `parse` throws a DecodeError. */
interface MapKey<K> extends Schema<K> {
  readonly print: (key: K) => string;
  readonly parse: (name: string) => K;
}

/** The key form of any type whose JSON is a text. */
export const textKey = <K extends string>(schema: Schema<K>): MapKey<K> => ({
  ...schema,
  print: (key) => schema.encode(key) as string,
  parse: (name) => schema.read(name, "message"),
});
export const stringKey: MapKey<string> = textKey(string);

const entityKey = textKey(MenuEntityId);
export const menuEntityKey: MapKey<MenuEntityId> = {
  ...entityKey,
  parse(name) {
    try {
      return entityKey.parse(name);
    } catch (error) {
      // The error list words it in its own way.
      if (error instanceof DecodeError) error.errors = [plain("invalid UUID")];
      throw error;
    }
  },
};

function integerKey<K extends number>(id: Schema<K>): MapKey<K> {
  const parse = (name: string): K => {
    const key = parseDecimalInt(name);
    if (key === undefined) throw new DecodeError(`Invalid Int: ${JSON.stringify(name)}`, plain("Invalid Int"));
    return key as K;
  };
  return { ...id, print: String, parse };
}

/** A map written as a JSON object. */
export function textMap<K, V>(key: MapKey<K>, value: Schema<V>): Schema<ReadonlyMap<K, V>> {
  const { sorted, compare, show } = mapOf(key, value);
  return make<ReadonlyMap<K, V>>({
    encode: (map) => Object.fromEntries(sorted(map).map(([k, v]) => [key.print(k), value.encode(v)])),
    read(object, form) {
      if (object === null && form === "message") return new SortedMap(key);
      if (!isObject(object)) throw new DecodeError("Expected Object", mismatch("Object", object));
      const properties = Object.entries(object);
      // The error list names a bad value before a bad key, wherever they stand.
      if (form === "errors") for (const [, held] of properties) value.read(held, form);
      const entries = properties.map(([name, held]) => [key.parse(name), value.read(held, form)] as const);
      return new SortedMap(key, entries);
    },
    compare,
    show,
  });
}

/** A map by integers or integer identifiers, written as a JSON object whose names are decimal. */
export const intMap = <K extends number, V>(id: Schema<K>, value: Schema<V>): Schema<ReadonlyMap<K, V>> =>
  textMap(integerKey(id), value);

/** A map by anything else, written as an array of [key, value] pairs. */
export function pairMap<K, V>(key: Schema<K>, value: Schema<V>): Schema<ReadonlyMap<K, V>> {
  const { sorted, compare, show } = mapOf(key, value);
  const pairs = array(pair(json, json));
  const pairsWithValues = array(pair(json, value));
  return make<ReadonlyMap<K, V>>({
    encode: (map) => sorted(map).map(([k, v]) => [key.encode(k), value.encode(v)]),
    read(list, form) {
      // Only the error list names the place of a bad value; the message names just that of a bad pair.
      if (form === "errors") pairsWithValues.read(list, form);
      const entries = pairs.read(list, form).map(([k, v]) => [key.read(k, form), value.read(v, form)] as const);
      return new SortedMap(key, entries);
    },
    compare,
    show,
  });
}

/** A set written as an array. */
export function set<T>(element: Schema<T>): Schema<ReadonlySet<T>> {
  const elements = array(element);
  const sorted = (members: ReadonlySet<T>): readonly T[] => [
    ...(members instanceof AscendingSet ? members : new SortedSet(element, members)),
  ];
  return make<ReadonlySet<T>>({
    encode: (members) => elements.encode(sorted(members)),
    read: (list, form) => new SortedSet(element, elements.read(list, form)),
    compare: (a, b) => elements.compare(sorted(a), sorted(b)),
    show: (members) => `(fromFoldable ${elements.show(sorted(members))})`,
  });
}
