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
  store.setRawItem("a", "1");
  expect([onParent.mock.calls.length, onStore.mock.calls.length]).toEqual([4, 2]);
});

test("who writes what is there already undoes nothing that another window has just changed", () => {
  const [user, shared] = [storedItem("user_7", NestedItems), memoryStorage()];
  const window = subStorage(user, shared);
  window.setRawItem("sounds", "true");
  window.setRawItem("layout", "1");
  const before = shared.getRawItem("user_7");
  const late = subStorage(user, { ...shared, getRawItem: () => before }); // a browser shows changes some milliseconds later
  window.setRawItem("layout", "2");
  late.setRawItem("sounds", "true");
  late.removeRawItem("draft");
  expect(window.getRawItem("layout")).toBe("2");
});
