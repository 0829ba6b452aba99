import { readStorageItem, removeStorageItem, writeStorageItem } from "../core/storage.ts";
import type { Storage, StoredItem } from "../core/storage.ts";
import { newChoiceRef } from "./choiceRef.ts";
import type { ChoiceRef } from "./choiceRef.ts";
import { foldDyn, forEachDyn } from "./dynamic.ts";
import type { Dynamic } from "./dynamic.ts";
import type { Event } from "./event.ts";
import { newRef } from "./ref.ts";
import type { Ref } from "./ref.ts";

/** A store that refuses, being full or blocked, must not stop the program. Whether it has done it. */
function succeeds(change: () => void): boolean {
  try {
    change();
    return true;
  } catch (error) {
    console.error(error);
    return false;
  }
}

/** Writes the item. Where the store refuses, the value is kept in memory alone. */
export const storeOrLog = <T>(item: StoredItem<T>, store: Storage, value: T): void =>
  void succeeds(() => writeStorageItem(item, store, value));

/** The same for what would mislead once it is out of date: where the new value isn't taken, the old one goes too. */
export function storeOrRemove<T>(item: StoredItem<T>, store: Storage, value: T): void {
  if (!succeeds(() => writeStorageItem(item, store, value))) succeeds(() => removeStorageItem(item, store));
}

/** A stored item with its value while the key is missing or unreadable. */
export interface StoredSetting<T> extends StoredItem<T> {
  readonly initial: T;
}
function stored<T>(setting: StoredSetting<T>, store: Storage): T {
  const item = readStorageItem(setting, store);
  return item.ok ? item.value : setting.initial;
}
/** Writes the value at once and at each change, until the scope ends. */
const keep = <T>(item: StoredItem<T>, store: Storage, dynamic: Dynamic<T>): void =>
  forEachDyn((value) => storeOrLog(item, store, value), dynamic);

/** A ref whose value is there again at the next start. */
export function persistentRef<T>(setting: StoredSetting<T>, store: Storage): Ref<T> {
  const ref = newRef(stored(setting, store));
  keep(setting, store, ref.dynamic);
  return ref;
}

/** A fold that goes on from its stored result. */
export function persistentFoldDyn<T, U>(
  step: (payload: T, value: U) => U,
  event: Event<T>,
  setting: StoredSetting<U>,
  store: Storage,
): Dynamic<U> {
  const result = foldDyn(step, stored(setting, store), event);
  keep(setting, store, result);
  return result;
}

/** A stored choice. One that is no longer offered stays until the next write. */
export function persistentChoiceRef<T>(
  choices: Dynamic<readonly T[]>,
  setting: StoredSetting<T>,
  store: Storage,
): ChoiceRef<T> {
  const ref = newChoiceRef(setting.schema, choices, stored(setting, store));
  keep(setting, store, ref.currentChoice.dynamic);
  return ref;
}
