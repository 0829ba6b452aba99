import { inOwnTurn } from "../core/turns.ts";
import { keyedTable } from "./database.ts";

/** Keeps one person's secrets on this device. */
export interface ProtectedStorage {
  readonly read: (key: string) => Promise<string | undefined>;
  readonly write: (key: string, text: string) => Promise<void>;
}

interface Sealed {
  readonly iv: Uint8Array<ArrayBuffer>;
  readonly data: ArrayBuffer;
}

const table = keyedTable("ProtectedStorage");

const algorithm = "AES-GCM";
/** The device's own. The browser uses it, but shows it to nobody, the program included. */
async function encryptionKey(): Promise<CryptoKey> {
  const held = (await table().use("readonly", (store) => store.get("key"))) as CryptoKey | undefined;
  if (held) return held;
  const made = await crypto.subtle.generateKey({ name: algorithm, length: 256 }, false, ["encrypt", "decrypt"]);
  return table().use("readwrite", async (store) => {
    const other = (await store.get("key")) as CryptoKey | undefined; // of another window, made meanwhile
    if (!other) await store.put(made, "key");
    return other ?? made;
  });
}

/** Encrypted in the browser's database. */
const databaseStorage = (owner: string): ProtectedStorage => ({
  async read(key) {
    const sealed = (await table().use("readonly", (store) => store.get(`${owner}:${key}`))) as Sealed | undefined;
    if (!sealed) return undefined;
    const text = await crypto.subtle.decrypt({ name: algorithm, iv: sealed.iv }, await encryptionKey(), sealed.data);
    return new TextDecoder().decode(text);
  },
  async write(key, text) {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const secret = await encryptionKey();
    const data = await crypto.subtle.encrypt({ name: algorithm, iv }, secret, new TextEncoder().encode(text));
    const sealed: Sealed = { iv, data };
    await table().use("readwrite", (store) => store.put(sealed, `${owner}:${key}`));
  },
});

export function memoryProtectedStorage(): ProtectedStorage {
  const texts = new Map<string, string>();
  return {
    read: (key) => Promise.resolve(texts.get(key)),
    write: (key, text) => Promise.resolve(void texts.set(key, text)),
  };
}

/** Its operations take effect in the order of their calls. Pages at an insecure address keep the texts for the session. */
export function openProtectedStorage(owner: string): ProtectedStorage {
  const canEncrypt = "subtle" in crypto && "indexedDB" in globalThis;
  const storage = canEncrypt ? databaseStorage(owner) : memoryProtectedStorage();
  return {
    read: (key) => inOwnTurn(storage, () => storage.read(key)),
    write: (key, text) => inOwnTurn(storage, () => storage.write(key, text)),
  };
}
