import { readJsonText, showErrors, writeJsonText } from "./jsonText.ts";
import type { Result } from "./result.ts";
import { string } from "./schema.ts";
import type { Schema } from "./schema.ts";
import { stringKey, textMap } from "./sortedMap.ts";
import { reportUncaught } from "./task.ts";

/** Kept settings and records: texts by key. A store that is full or blocked throws when it is written. */
export interface Storage {
  readonly setRawItem: (key: string, value: string) => void;
  readonly getRawItem: (key: string) => string | undefined;
  readonly removeRawItem: (key: string) => void;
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
export function memoryStorage(): Storage & { readonly items: Map<string, string> } {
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
export function localStorageBackend(): Storage {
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
      localStorage.removeItem(key);
      fire();
    },
    onModification,
    nuke: () => localStorage.clear(),
  };
}

const nestedItems = textMap(stringKey, string);

/** A store kept as one JSON object under a key of its parent, which it reads afresh each time. */
export function subStorage(key: string, parent: Storage): Storage {
  const { fire, onModification } = newSubscribers();
  const read = (): ReadonlyMap<string, string> => readStorageItemMaybe(nestedItems, parent, key) ?? new Map();
  function write(items: ReadonlyMap<string, string>): void {
    writeStorageItem(nestedItems, parent, key, items);
    fire();
  }
  return {
    setRawItem: (name, value) => write(new Map([...read(), [name, value]])),
    getRawItem: (name) => read().get(name),
    removeRawItem: (name) => write(new Map([...read()].filter(([other]) => other !== name))),
    onModification,
    nuke: () => write(new Map()),
  };
}

export const writeStorageItem = <T>(schema: Schema<T>, store: Storage, key: string, value: T): void =>
  store.setRawItem(key, writeJsonText(schema, value));

export const removeStorageItem = (store: Storage, key: string): void => store.removeRawItem(key);

export function readStorageItem<T>(schema: Schema<T>, store: Storage, key: string): Result<T, string> {
  const held = store.getRawItem(key);
  const place = `Storage key ${JSON.stringify(key)}`;
  if (held === undefined) return { ok: false, error: `Unable to find ${place}` };
  const result = readJsonText(schema, held);
  return result.ok ? result : { ok: false, error: `Unable to decode ${place}: ${showErrors(result.error)}` };
}

/** The item, or undefined when it is missing or unreadable. */
export function readStorageItemMaybe<T>(schema: Schema<T>, store: Storage, key: string): T | undefined {
  const result = readStorageItem(schema, store, key);
  return result.ok ? result.value : undefined;
}
