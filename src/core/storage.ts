import { readJsonText, showErrors, writeJsonText } from "./jsonText.ts";
import type { Result } from "./result.ts";
import { string } from "./schema.ts";
import type { Schema, TypeOf } from "./schema.ts";
import { stringKey, textMap } from "./sortedMap.ts";
import { reportUncaught } from "./uncaught.ts";

declare const isListed: unique symbol;
/** Only the table of `model/storedItems.ts` makes these: so no two things are kept under one key. */
export type StorageKey = string & { readonly [isListed]: true };

/** A row of that table. */
export interface StoredItem<T> {
  readonly key: StorageKey;
  readonly schema: Schema<T>;
}

/** Kept settings and records: texts by key. A store that is full or blocked throws when an item is set. */
export interface Storage<Key extends string = StorageKey> {
  readonly setRawItem: (key: Key, value: string) => void;
  readonly getRawItem: (key: Key) => string | undefined;
  readonly removeRawItem: (key: Key) => void;
  /** Calls the handler after each change made through this very record; gives the end of the subscription. */
  readonly onModification: (handler: () => void) => () => void;
  /** Removes every key. */
  readonly nuke: () => void;
}

function newSubscribers(): { readonly fire: () => void; readonly onModification: Storage["onModification"] } {
  let subscribers: readonly { readonly handler: () => void }[] = [];
  return {
    fire() {
      for (const { handler } of subscribers) {
        try {
          handler();
        } catch (error) {
          reportUncaught(error);
        }
      }
    },
    onModification(handler) {
      const own = { handler };
      subscribers = [...subscribers, own];
      return () => void (subscribers = subscribers.filter((other) => other !== own));
    },
  };
}

/** A store that lives as long as its holder, who may look into its items. */
export function memoryStorage(): Storage<string> & { readonly items: Map<string, string> } {
  const items = new Map<string, string>();
  const { fire, onModification } = newSubscribers();
  return {
    items,
    setRawItem(key, value) {
      items.set(key, value);
      fire();
    },
    getRawItem: (key) => items.get(key),
    removeRawItem(key) {
      items.delete(key);
      fire();
    },
    onModification,
    nuke: () => items.clear(),
  };
}

/** The page's own storage. It survives restarts, and all these records share it, but not their subscribers. */
export function localStorageBackend(): Storage<string> {
  const { fire, onModification } = newSubscribers();
  return {
    setRawItem(key, value) {
      localStorage.setItem(key, value);
      fire();
    },
    getRawItem(key) {
      try {
        return localStorage.getItem(key) || undefined;
      } catch {
        return undefined; // the browser blocks the page's storage
      }
    },
    removeRawItem(key) {
      try {
        localStorage.removeItem(key);
      } catch {
        return; // a blocked storage has no items
      }
      fire();
    },
    onModification,
    nuke: () => localStorage.clear(),
  };
}

/** What a store holds that is an item of another one. */
export const NestedItems = textMap(stringKey, string);
export type NestedItems = TypeOf<typeof NestedItems>;

/** A store kept as one JSON object under a key of its parent, which it reads afresh each time. */
export function subStorage(item: StoredItem<NestedItems>, parent: Storage): Storage<string> {
  const { fire, onModification } = newSubscribers();
  const read = (): ReadonlyMap<string, string> => readStorageItemMaybe(item, parent) ?? new Map();
  function write(items: ReadonlyMap<string, string>): void {
    writeStorageItem(item, parent, items);
    fire();
  }
  function change(name: string, value: string | undefined): void {
    const items = new Map(read());
    if (items.get(name) === value) return; // writing them all would undo what another window has just changed
    if (value === undefined) items.delete(name);
    else items.set(name, value);
    write(items);
  }
  return {
    setRawItem: change,
    getRawItem: (name) => read().get(name),
    removeRawItem: (name) => change(name, undefined),
    onModification,
    nuke: () => write(new Map()),
  };
}

export const writeStorageItem = <T>({ key, schema }: StoredItem<T>, store: Storage, value: T): void =>
  store.setRawItem(key, writeJsonText(schema, value));

export const removeStorageItem = ({ key }: Pick<StoredItem<unknown>, "key">, store: Storage): void =>
  store.removeRawItem(key);

export function readStorageItem<T>({ key, schema }: StoredItem<T>, store: Storage): Result<T, string> {
  const held = store.getRawItem(key);
  const place = `Storage key ${JSON.stringify(key)}`;
  if (held === undefined) return { ok: false, error: `Unable to find ${place}` };
  const result = readJsonText(schema, held);
  return result.ok ? result : { ok: false, error: `Unable to decode ${place}: ${showErrors(result.error)}` };
}

/** The item, or undefined when it is missing or unreadable. */
export function readStorageItemMaybe<T>(item: StoredItem<T>, store: Storage): T | undefined {
  const result = readStorageItem(item, store);
  return result.ok ? result.value : undefined;
}
