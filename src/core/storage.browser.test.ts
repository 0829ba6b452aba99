import { expect, test, vi } from "vitest";
import { localStorageBackend } from "./storage.ts";

test("the page's storage is shared, an empty text is no item, and a full store says so", () => {
  const [one, other] = [localStorageBackend(), localStorageBackend()];
  const changed = vi.fn<() => void>();
  one.onModification(changed);
  other.setRawItem("a", "1");
  expect(one.getRawItem("a")).toBe("1");
  other.setRawItem("a", "");
  expect(one.getRawItem("a")).toBe(undefined);
  expect(changed).not.toHaveBeenCalled();
  expect(() => one.setRawItem("b", "x".repeat(6_000_000))).toThrow("quota");
  expect(changed).not.toHaveBeenCalled();
  one.removeRawItem("a");
  expect(changed).toHaveBeenCalledOnce();
  one.setRawItem("a", "1");
  other.nuke();
  expect(one.getRawItem("a")).toBe(undefined);
});

test("a blocked storage has no items, and removing one is nothing", () => {
  const blocked = vi.spyOn(window, "localStorage", "get").mockImplementation(() => {
    throw new DOMException("Access is denied", "SecurityError");
  });
  try {
    const store = localStorageBackend();
    expect(store.getRawItem("a")).toBe(undefined);
    store.removeRawItem("a");
  } finally {
    blocked.mockRestore();
  }
});
