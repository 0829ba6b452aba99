/*
 * Keeps one subform per key and separates the items that exist from the keys that count. The
 * active keys come from a replaceable source, at first the form's own `editableKeys`; when they
 * change, an update makes the items that are missing and removes none. Queries then join the
 * active keys with the held items, so a key that returns finds its old input. All creation passes
 * through `update`, which runs one update at a time, because making an item can itself change the
 * keys. `init` must come after `make` and before the first item.
 */
import { array, equal } from "../core/schema.ts";
import type { Schema } from "../core/schema.ts";
import { SortedMap } from "../core/sortedMap.ts";
import { combine, constDyn, forEachDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { toOptionId } from "../fennic/dom/select.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { formField } from "./field.ts";
import type { FieldOptions, FormField } from "./field.ts";
import { form, merge, queryForm, queryParsedOrDefault } from "./form.ts";
import type { Form, FormKind, QueryKind, ValueOf } from "./form.ts";
import { dumpItems, itemQuery, ItemSource } from "./items.ts";
import type { FormItem, ItemOptions } from "./items.ts";
import { allResults, failedResult, mapResult, namedResultDyn, withDefaultValue } from "./result.ts";
import type { FormResult, ResultDyn } from "./result.ts";
import { internalFormError } from "./value.ts";
import type { FieldPath } from "./value.ts";

type AnyForm = Form<unknown>;
interface Parent<K, F extends AnyForm> {
  readonly parent: MappingForm<K, F>;
}
export type MappingItem<K, F extends AnyForm> = FormItem<K, F> & Parent<K, F>;
type Pair<K, F> = readonly [key: K, value: ValueOf<F>];

interface MappingOptions<K, F extends AnyForm, O> extends ItemOptions<MappingItem<K, F>, O> {
  readonly initial?: ReadonlyMap<K, ValueOf<F>>;
  /** The keys that count, in their order; without it those that the user has chosen in `editableKeys`. */
  readonly keys?: Dynamic<readonly K[]>;
  readonly keyOptions?: NonNullable<FieldOptions<readonly K[]>["options"]>;
}

/** Keys, each with what is to be done with its item. */
type Update<K, F extends AnyForm> = readonly (readonly [key: K, act?: (item: MappingItem<K, F>) => void])[];

/** A subform for each key. One whose key no longer counts stays, with what was typed into it. */
export interface MappingForm<K, F extends AnyForm> extends Form<ReadonlyMap<K, ValueOf<F>>> {
  readonly name: FieldPath;
  readonly keySchema: Schema<K>;
  readonly items: Ref<SortedMap<K, MappingItem<K, F>>>;
  /**
   * A field like others, whose choice counts only while `keys` still points to it.
   */
  readonly editableKeys: FormField<readonly K[]>;
  /** Where the keys that count come from. */
  readonly keys: Ref<Dynamic<readonly K[]>>;
  readonly update: (update: Update<K, F>) => void;
  /** Has the action run for each item, the present ones and those to come. */
  readonly initItems: (action: (item: MappingItem<K, F>) => void) => void;
}

export function mappingForm<K, F extends AnyForm, O>(
  keySchema: Schema<K>,
  kind: FormKind<F, O>,
): FormKind<MappingForm<K, F>, MappingOptions<K, F, O>> {
  // Shared by `make` and `init`, which must use the same kind for the field they make and
  // initialize.
  const keysField = formField(array(keySchema));
  const sources = new WeakMap<MappingForm<K, F>, ItemSource<K, F, Parent<K, F>, O>>();
  return {
    make(name) {
      const source = new ItemSource<K, F, Parent<K, F>, O>(kind, name, "Mapping not fully initialized!");
      const items = newRef(new SortedMap<K, MappingItem<K, F>>(keySchema));
      const editableKeys = keysField.make([...name, "keys"]);

      function applyUpdate(update: Update<K, F>): void {
        // Read once for the whole update. The write at the end is built from this map, so an
        // overlapping update's items would be lost; `oneByOne` prevents that.
        const held = items.read();
        const created: (readonly [K, MappingItem<K, F>])[] = [];
        for (const [key, act] of update) {
          // Items made earlier in this update aren't in `held` yet, so they are looked up
          // separately. The keys 1, 1 thus give one item. `equal` compares by schema, since two
          // keys can be equal without being the same object.
          let item = held.get(key) ?? created.find(([other]) => equal(keySchema, other, key))?.[1];
          if (item === undefined) {
            item = source.create(key, toOptionId(keySchema, key), { parent: mapping });
            created.push([key, item]);
          }
          // Runs before a new item is in `items`, so a merged value is in place by the time
          // followers see the item.
          act?.(item);
        }
        // One write for all new items, and none if all existed. The map sorts by key; the order in
        // which keys were chosen lives only in the active keys.
        if (created.length > 0) items.write(new SortedMap(keySchema, [...held, ...created]));
      }

      const mapping: MappingForm<K, F> = {
        name,
        keySchema,
        items,
        editableKeys,
        keys: newRef(queryParsedOrDefault<readonly K[]>([], editableKeys)),
        update: oneByOne(applyUpdate),
        initItems: (action) => source.addAction(action, items.read().values()),
        [form]: {
          merge: (values) => mergeMapping(values, mapping),
          addContext: (context) => source.addContext(context, items.read().values()),
          query: (query) =>
            queryMappingPairs(query, mapping).map((result) =>
              mapResult((pairs) => new SortedMap(keySchema, pairs), result),
            ),
          dumpState: () =>
            dumpItems(
              items.dynamic.map((held) => [...held.values()]),
              (key) => keySchema.encode(key),
            ),
        },
      };
      sources.set(mapping, source);
      return mapping;
    },
    init(mapping, options = {}) {
      // Comes first, as the active keys may be read from this field as soon as they are followed
      // below.
      keysField.init(mapping.editableKeys, options.keyOptions && { options: options.keyOptions });
      // Replaces the default source before anything follows it, so no items are made for keys that
      // don't count.
      if (options.keys) mapping.keys.write(options.keys);
      // Must precede the two steps below: both can create items, and the source throws as long as
      // it has no options.
      sources.get(mapping)?.init(options, () => mapping.items.read().values());
      // Follows the active keys from here on, through a change of their source as well as a change
      // within it.
      forEachDyn((keys) => syncMappingKeys(mapping, keys), activeKeys(mapping));
      // Given together with `keys`, these values are stored under their own keys, but count only
      // for keys that `keys` names too.
      if (options.initial) mergeMapping(options.initial, mapping);
    },
  };
}

/** Updates never run inside one another. Of several lists of keys that wait only the last counts; merged values all do. */
function oneByOne<K, F extends AnyForm>(apply: (update: Update<K, F>) => void): (update: Update<K, F>) => void {
  let waiting: Update<K, F>[] = [];
  let isRunning = false;
  return (update) => {
    // Any new update drops waiting ones without actions. If [1, 2] and then [1, 4] arrive during a
    // run, only [1, 4] follows and no item 2 is made. An update with an action carries values and
    // must stay.
    waiting = [...waiting.filter((earlier) => earlier.some(([, act]) => act)), update];
    // The running loop picks this update up later, so a caller inside an update can't expect its
    // items to exist on return.
    if (isRunning) return;
    isRunning = true;
    try {
      // Reads `waiting` anew on each turn, since an update arriving meanwhile replaces the array.
      for (let next = waiting.shift(); next; next = waiting.shift()) apply(next);
    } finally {
      // After an error the rest of the queue is dropped and the flag reset; otherwise every later
      // update would wait for a loop that no longer runs. The error still reaches the caller.
      waiting = [];
      isRunning = false;
    }
  };
}

/**
 * Flattens the source and its keys into one value, so users needn't notice when `setMappingKeys`
 * swaps the source.
 */
const activeKeys = <K, F extends AnyForm>(mapping: MappingForm<K, F>): Dynamic<readonly K[]> =>
  mapping.keys.dynamic.bind((keys) => keys);

/** Makes the subforms that are still missing. */
export const syncMappingKeys = <K, F extends AnyForm>(mapping: MappingForm<K, F>, keys: readonly K[]): void =>
  mapping.update(keys.map((key) => [key]));
/**
 * From now on these keys count instead of the former source's. Items of former keys stay: going
 * from 1, 2, 3 to 3, 4 makes only 4.
 */
export const setMappingKeys = <K, F extends AnyForm>(keys: Dynamic<readonly K[]>, mapping: MappingForm<K, F>): void =>
  mapping.keys.write(keys);
export const initEmptyMapping = <K, F extends AnyForm>(
  action: (item: MappingItem<K, F>) => void,
  mapping: MappingForm<K, F>,
): void => mapping.initItems(action);

/** Writes each value into its key's subform and chooses these keys. */
export function mergeMapping<K, F extends AnyForm>(
  values: ReadonlyMap<K, ValueOf<F>>,
  mapping: MappingForm<K, F>,
): void {
  // Sets the order in which the keys will be chosen: values under "z" and "a" give the keys "a",
  // "z", whatever order the caller's map had.
  const ascending = new SortedMap(mapping.keySchema, values);
  // Items under other keys keep their input. Values go in before the keys are chosen, so the new
  // choice normally finds its items filled.
  mapping.update([...ascending].map(([key, value]) => [key, ({ subform }) => merge<unknown>(value, subform)]));
  merge([...ascending.keys()], mapping.editableKeys);
}

/** The values of the keys that count, in their order. Parsed, an item without a value is left out. */
export function queryMappingPairs<K, F extends AnyForm>(
  kind: QueryKind,
  mapping: MappingForm<K, F>,
): ResultDyn<readonly Pair<K, F>[]> {
  const queryItem = itemQuery(({ key, subform }: MappingItem<K, F>) =>
    queryForm(kind, subform).map((result): FormResult<Pair<K, F> | undefined> => {
      // The key joins the value here, as the combined answers no longer tell which item each came
      // from.
      const paired = mapResult((value): Pair<K, F> => [key, value as ValueOf<F>], result);
      // An item without a value yields `undefined` instead of failing the whole, and is filtered
      // out at the end. Other query kinds keep the failure, so one empty required field makes the
      // mapping invalid.
      return kind === "QueryParsed" ? withDefaultValue(paired, undefined) : paired;
    }),
  );
  // Stands in for a key that counts while its item isn't in the map, as between a change of keys
  // and the update that follows. `mappingItemsDyn` skips such keys instead.
  const missing = failedResult(internalFormError("Mapping key not found"));
  const answers = combine(activeKeys(mapping), mapping.items.dynamic, (keys, items) =>
    keys.map((key) => items.get(key)),
  ).bind((items) => allResults(items.map((item) => (item ? queryItem(item) : constDyn(missing)))));
  return namedResultDyn(
    "query Mapping",
    answers.map((result) => mapResult((pairs) => pairs.flat().filter((pair) => pair !== undefined), result)),
  );
}

/** The items of the keys that count, in their order. */
export const mappingItemsDyn = <K, F extends AnyForm>(
  mapping: MappingForm<K, F>,
): Dynamic<readonly MappingItem<K, F>[]> =>
  combine(activeKeys(mapping), mapping.items.dynamic, (keys, items) =>
    keys.map((key) => items.get(key)).filter((item) => item !== undefined),
  );
