import { keyedTable } from "./database.ts";

/**
 * One person's texts on this device. What a window has written the others read from then on; the page's own storage shows it to
 * them only some milliseconds later.
 */
export interface SharedTexts {
  readonly all: () => Promise<ReadonlyMap<string, string>>;
  readonly read: (key: string) => Promise<string | undefined>;
  /** Fulfilled once it is stored. Without a text the key goes. */
  readonly write: (key: string, text: string | undefined) => Promise<void>;
}

const table = keyedTable("SharedTexts", 5000);

function databaseTexts(owner: string): SharedTexts {
  const keyOf = (key: string): string => `${owner}:${key}`;
  const own = IDBKeyRange.bound(keyOf(""), keyOf("\uffff"));
  return {
    all: () =>
      table().use("readonly", async (store) => {
        const [keys, texts] = await Promise.all([
          store.getAllKeys(own) as Promise<string[]>,
          store.getAll(own) as Promise<string[]>,
        ]);
        return new Map(keys.map((key, i) => [key.slice(keyOf("").length), texts[i]!]));
      }),
    read: (key) => table().use("readonly", (store) => store.get(keyOf(key)) as Promise<string | undefined>),
    write: (key, text) =>
      table().use("readwrite", async (store) => {
        await (text === undefined ? store.delete(keyOf(key)) : store.put(text, keyOf(key)));
      }),
  };
}

/** Texts that live as long as their holder. */
export function memoryTexts(): SharedTexts {
  const texts = new Map<string, string>();
  return {
    all: async () => new Map(texts),
    read: async (key) => texts.get(key),
    async write(key, text) {
      if (text === undefined) texts.delete(key);
      else texts.set(key, text);
    },
  };
}

export const openSharedTexts = (owner: string): SharedTexts =>
  "indexedDB" in globalThis ? databaseTexts(owner) : memoryTexts();
