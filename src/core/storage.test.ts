import { expect, test, vi } from "vitest";
import { bool, int } from "./schema.ts";
import { storedItem } from "./storedItem.fixture.ts";
import {
  memoryStorage,
  NestedItems,
  readStorageItem,
  readStorageItemMaybe,
  subStorage,
  writeStorageItem,
} from "./storage.ts";

test("says why an item can't be read", () => {
  const store = memoryStorage();
  const item = storedItem("a", int);
  expect(readStorageItem(item, store)).toEqual({ ok: false, error: 'Unable to find Storage key "a"' });
  store.setRawItem("a", "true");
  expect(readStorageItem(item, store)).toEqual({
    ok: false,
    error: 'Unable to decode Storage key "a": (NonEmptyList (NonEmpty (TypeMismatch "Number" "Boolean") Nil))',
  });
  store.setRawItem("a", "abc");
  expect(readStorageItemMaybe(item, store)).toBe(undefined);
});

test("a nested store is one object of texts in its parent, whatever the keys", () => {
  const parent = memoryStorage();
  const [user, autoPrint] = [storedItem("user_7", NestedItems), storedItem("print:autoPrint", bool)];
  const store = subStorage(user, parent);
  writeStorageItem(autoPrint, store, true);
  store.setRawItem("__proto__", "x");
  expect(parent.items.get("user_7")).toBe('{"__proto__":"x","print:autoPrint":"true"}');
  expect(readStorageItem(autoPrint, subStorage(user, parent))).toEqual({ ok: true, value: true });
  store.removeRawItem("__proto__");
  expect(store.getRawItem("__proto__")).toBe(undefined);
  expect(store.getRawItem("toString")).toBe(undefined);
  parent.setRawItem("user_7", '{"a":1}');
  expect(store.getRawItem("a")).toBe(undefined);
  store.setRawItem("b", "2");
  expect(parent.items.get("user_7")).toBe('{"b":"2"}');
});

test("tells of the changes made through it", () => {
  const parent = memoryStorage();
  const store = subStorage(storedItem("nested", NestedItems), parent);
  const [onParent, onStore] = [vi.fn<() => void>(), vi.fn<() => void>()];
  parent.onModification(onParent);
  const stop = store.onModification(onStore);
  store.setRawItem("a", "1");
  store.nuke();
  parent.setRawItem("nested", '{"a":"2"}');
  expect([onParent.mock.calls.length, onStore.mock.calls.length]).toEqual([3, 2]);
  parent.nuke(); // unlike the nested store's
  stop();
  store.removeRawItem("a");
  expect([onParent.mock.calls.length, onStore.mock.calls.length]).toEqual([4, 2]);
});
