/*
 * Keeps a changing number of subforms in a map from number to item, whose insertion order is the
 * order of the list. Making the list only sets up its state; `init` has to follow before an item
 * can be created, since the item source throws until it has its options. Items are created outside
 * the map and then written into it, so adding and merging go through the same `createItem`.
 * Queries follow the map and gather the answers of the items that are present. An item that leaves
 * the map through deletion or merging is also ended.
 */
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { requiredError } from "./field.ts";
import { form, merge, queryForm } from "./form.ts";
import type { Form, FormKind, QueryKind, ValueOf } from "./form.ts";
import { dumpItems, itemQuery, ItemSource } from "./items.ts";
import type { FormItem, ItemOptions } from "./items.ts";
import { allResults, failedResult, mapResult } from "./result.ts";
import type { ResultDyn } from "./result.ts";
import { assignErrorsToField } from "./value.ts";
import type { FieldPath } from "./value.ts";

interface Deletable {
  /** Takes the item out of its list and ends it. */
  readonly delete: () => void;
}
export type ListItem<F> = FormItem<number, F> & Deletable;
type ListOptions<F, O> = ItemOptions<ListItem<F>, O>;
type NonEmpty<T> = readonly [T, ...T[]];
type AnyForm = Form<unknown>;
type Pair<F> = readonly [key: number, value: ValueOf<F>];

/** Any number of subforms of one kind, in the order in which they were added. */
export interface ListForm<F extends AnyForm> extends Form<readonly ValueOf<F>[]> {
  readonly name: FieldPath;
  readonly items: Ref<ReadonlyMap<number, ListItem<F>>>;
  /** The next key: they count up from 1 and never return. */
  readonly generateId: () => number;
  /** Makes an item under a key of the caller's, outside the list as yet. */
  readonly createItem: (key: number) => ListItem<F>;
}

export function listForm<F extends AnyForm, O>(kind: FormKind<F, O>): FormKind<ListForm<F>, ListOptions<F, O>> {
  // Leads from a list to its item source, so `init` can reach the source without its being a
  // member of the list. The weak keys let a dropped list go.
  const sources = new WeakMap<ListForm<F>, ItemSource<number, F, Deletable, O>>();
  return {
    make(name) {
      const source = new ItemSource<number, F, Deletable, O>(kind, name, "List not fully initialized!");
      const items = newRef<ReadonlyMap<number, ListItem<F>>>(new Map());
      let lastKey = 0;
      const list: ListForm<F> = {
        name,
        items,
        generateId: () => ++lastKey,
        createItem(key) {
          // Keeps `generateId` ahead of keys that callers choose: after 6, a key of 9 makes the
          // next one 10, while a key of 3 changes nothing.
          lastKey = Math.max(lastKey, key);
          return source.create(key, String(key), { delete: () => deleteListItemByKey(list, key) });
        },
        [form]: {
          merge: (values) => mergeListValues(values, list),
          addContext: (context) => source.addContext(context, items.read().values()),
          query: (query) => queryListValues(query, list),
          dumpState: () => dumpItems(listItemsDyn(list), (key) => key),
        },
      };
      sources.set(list, source);
      return list;
    },
    // The items are passed as a function because they are wanted as they stand when the scope
    // ends, not as they are now.
    init: (list, options = {}) => sources.get(list)?.init(options, () => list.items.read().values()),
  };
}

/** Adds an item at the end, under the list's next key. */
export const addListItem = <F extends AnyForm>(list: ListForm<F>): ListItem<F> =>
  addListItemWithKey(list, list.generateId());
/**
 * The item is complete, its options applied, before the map shows it to those who follow the list.
 */
export function addListItemWithKey<F extends AnyForm>(list: ListForm<F>, key: number): ListItem<F> {
  const item = list.createItem(key);
  list.items.modify((items) => new Map([...items, [key, item]]));
  return item;
}

export const deleteListItem = (item: Deletable): void => item.delete();
/**
 * Finds the item by key in the current map, so deleting one that is already gone does nothing and
 * doesn't end it twice.
 */
export function deleteListItemByKey<F extends AnyForm>(list: ListForm<F>, key: number): void {
  const item = list.items.read().get(key);
  if (item === undefined) return;
  // The item leaves the list before it ends, so no one who reads the list meets an ended item
  // there.
  list.items.modify((items) => new Map([...items].filter(([other]) => other !== key)));
  item.cleanup();
}

/** Replaces all items by new ones with these keys and values. */
export function mergeListPairs<F extends AnyForm>(pairs: readonly Pair<F>[], list: ListForm<F>): void {
  // The old items end first, but stay in the map until the single write below. Followers therefore
  // go from the old list straight to the full new one, without a half-filled state.
  for (const item of list.items.read().values()) item.cleanup();
  const items = new Map<number, ListItem<F>>();
  for (const [key, value] of pairs) {
    // With a repeated key the last value wins and the earlier item is ended. It keeps the first
    // position: keys 1, 2, 1 with "a", "b", "c" give 1 with "c", then 2 with "b".
    items.get(key)?.cleanup();
    const item = list.createItem(key);
    merge<unknown>(value, item.subform);
    items.set(key, item);
  }
  list.items.write(items);
}
/**
 * Each value gets a fresh key, even where it equals an old one, so nothing of the former items is
 * carried over.
 */
export const mergeListValues = <F extends AnyForm>(values: readonly ValueOf<F>[], list: ListForm<F>): void =>
  mergeListPairs(
    values.map((value) => [list.generateId(), value] as const),
    list,
  );

/** The values of the items that count, with their keys. */
export function queryListPairs<F extends AnyForm>(kind: QueryKind, list: ListForm<F>): ResultDyn<readonly Pair<F>[]> {
  // Built once per query, outside the `bind`, so the answers it remembers for each item survive
  // when others are added or deleted.
  const queryItem = itemQuery(({ key, subform }: ListItem<F>) =>
    queryForm(kind, subform).map((result) => mapResult((value): Pair<F> => [key, value as ValueOf<F>], result)),
  );
  // Each answer is a list of one pair, or an empty one for an item that isn't present. `flat`
  // removes just that level: [[[1, "a"]], [], [[3, "c"]]] becomes [[1, "a"], [3, "c"]], and a
  // value that is itself an array stays whole.
  return listItemsDyn(list)
    .bind((items) => allResults(items.map(queryItem)))
    .map((result) => mapResult((values) => values.flat(), result));
}
export const queryListValues = <F extends AnyForm>(
  kind: QueryKind,
  list: ListForm<F>,
): ResultDyn<readonly ValueOf<F>[]> =>
  queryListPairs(kind, list).map((result) => mapResult((pairs) => pairs.map(([, value]) => value), result));

/** As the values, but to have none is an error of the list's own. */
export const queryNonEmptyList = <F extends AnyForm>(
  kind: QueryKind,
  list: ListForm<F>,
): ResultDyn<NonEmpty<ValueOf<F>>> =>
  queryListValues(kind, list).map((result) =>
    result.value?.value.length === 0
      ? failedResult(assignErrorsToField(list.name, undefined, requiredError()))
      : mapResult((values) => values as NonEmpty<ValueOf<F>>, result),
  );

export const listItemsDyn = <F extends AnyForm>(list: ListForm<F>): Dynamic<readonly ListItem<F>[]> =>
  list.items.dynamic.map((items) => [...items.values()]);
/**
 * Counts the items held, also those that aren't present, so it can exceed the number of values in
 * a query.
 */
export const listItemCount = <F extends AnyForm>(list: ListForm<F>): Dynamic<number> =>
  list.items.dynamic.map((items) => items.size);
