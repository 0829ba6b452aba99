import type { Schema } from "../core/schema.ts";
import { readStorageItem, writeStorageItem } from "../core/storage.ts";
import type { Storage } from "../core/storage.ts";
import { newChoiceRef } from "./choiceRef.ts";
import type { ChoiceRef } from "./choiceRef.ts";
import { foldDyn, forEachDyn } from "./dynamic.ts";
import type { Dynamic } from "./dynamic.ts";
import type { Event } from "./event.ts";
import { newRef } from "./ref.ts";
import type { Ref } from "./ref.ts";

/** Writes the item. A store that refuses, being full or blocked, must not stop the program: the value is kept in memory. */
export function storeOrLog<T>(schema: Schema<T>, store: Storage, key: string, value: T): void {
  try {
    writeStorageItem(schema, store, key, value);
  } catch (error) {
    console.error(error);
  }
}

/** Where a value is kept, and what it is while the key is missing or unreadable. */
export interface Stored<T> {
  readonly schema: Schema<T>;
  readonly store: Storage;
  readonly key: string;
  readonly initial: T;
}
function stored<T>({ schema, store, key, initial }: Stored<T>): T {
  const item = readStorageItem(schema, store, key);
  return item.ok ? item.value : initial;
}
/** Writes the value at once and at each change, until the scope ends. */
const keep = <T>({ schema, store, key }: Stored<T>, dynamic: Dynamic<T>): void =>
  forEachDyn((value) => storeOrLog(schema, store, key, value), dynamic);

/** A ref whose value is there again at the next start. */
export function persistentRef<T>(schema: Schema<T>, store: Storage, key: string, initial: T): Ref<T> {
  const item = { schema, store, key, initial };
  const ref = newRef(stored(item));
  keep(item, ref.dynamic);
  return ref;
}

/** A fold that goes on from its stored result. */
export function persistentFoldDyn<T, U>(
  step: (payload: T, value: U) => U,
  event: Event<T>,
  item: Stored<U>,
): Dynamic<U> {
  const result = foldDyn(step, stored(item), event);
  keep(item, result);
  return result;
}

/** A stored choice. One that is no longer offered stays until the next write. */
export function persistentChoiceRef<T>(choices: Dynamic<readonly T[]>, item: Stored<T>): ChoiceRef<T> {
  const ref = newChoiceRef(item.schema, choices, stored(item));
  keep(item, ref.currentChoice.dynamic);
  return ref;
}
