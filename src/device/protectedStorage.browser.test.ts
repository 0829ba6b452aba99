/*
 * Checks the storage of secrets against the browser's real IndexedDB and Web Crypto, and its
 * fallback in memory. The tests share one database name, so it is deleted after each of them.
 */
import { deleteDB, openDB } from "idb";
import { afterEach, expect, test, vi } from "vitest";
import { openProtectedStorage } from "./protectedStorage.ts";

const name = "ProtectedStorage";
afterEach(async () => {
  vi.restoreAllMocks();
  await deleteDB(name);
});

test("a text is there again for its owner alone, and the database holds neither it nor a key to take away", async () => {
  const before = openProtectedStorage("user_1");
  // Neither write is awaited before the read, so only the queue of the storage makes the second
  // text the one that is read.
  const writes = [before.write("tokens", "first"), before.write("tokens", "żółty-token")];
  expect(await before.read("tokens")).toBe("żółty-token"); // after the writes that were asked for earlier
  await Promise.all(writes);
  expect(await openProtectedStorage("user_1").read("tokens")).toBe("żółty-token");
  expect(await openProtectedStorage("user_2").read("tokens")).toBeUndefined();

  const database = await openDB(name);
  const held: unknown[] = await database.getAll("texts");
  database.close();
  // The key lies in the same table as the encrypted texts, so it is told apart by its type.
  const key = held.find((one) => one instanceof CryptoKey)!;
  await expect(crypto.subtle.exportKey("raw", key)).rejects.toThrow("not extractable");
  const sealed = held.find((one) => one !== key) as { readonly data: ArrayBuffer };
  expect(new TextDecoder().decode(sealed.data)).not.toContain("token");
});

test("an operation that fails holds up none of the next", async () => {
  const storage = openProtectedStorage("user_1");
  // Only the first encryption fails; the second write has to get its turn after the rejection.
  vi.spyOn(crypto.subtle, "encrypt").mockRejectedValueOnce(new Error("no"));
  await expect(storage.write("a", "1")).rejects.toThrow("no");
  await storage.write("a", "2");
  expect(await storage.read("a")).toBe("2");
});

test("without encryption nothing outlasts the session", async () => {
  // Without subtle the texts are held in memory, and each opening starts with an empty map, even
  // for the same owner.
  vi.stubGlobal("crypto", { getRandomValues: () => {} });
  const storage = openProtectedStorage("user_1");
  await storage.write("a", "1");
  expect(await storage.read("a")).toBe("1");
  expect(await openProtectedStorage("user_1").read("a")).toBeUndefined();
  vi.unstubAllGlobals();
});
