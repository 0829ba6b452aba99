/*
 * Puts raw text into an in-memory store, builds persistent values on it and checks both the values
 * and the text left behind. Each value is made in a cleanup scope, whose end stops the writing but
 * not the value itself. A second value on the same store plays the next start of the program.
 */
import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { int, optional } from "../core/schema.ts";
import { memoryStorage } from "../core/storage.ts";
import { storedItem } from "../core/storedItem.fixture.ts";
import { constDyn } from "./dynamic.ts";
import { newRootEvent } from "./event.ts";
import { persistentChoiceRef, persistentFoldDyn, persistentRef } from "./persistent.ts";

test("a ref is written at once and at each change until its scope ends", () => {
  const store = memoryStorage();
  store.setRawItem("broken", "abc");
  // "abc" can't be read as an int, so the initial 5 is taken and at once replaces it.
  const [ref, end] = runCleanupScope(() => persistentRef({ ...storedItem("broken", int), initial: 5 }, store));
  expect(store.getRawItem("broken")).toBe("5");
  ref.write(6);
  end();
  ref.write(7);
  expect(store.getRawItem("broken")).toBe("6");
  const again = (schema = optional(int)): number | undefined =>
    runCleanupScope(() => persistentRef({ ...storedItem("broken", schema), initial: 1 }, store))[0].read();
  expect(again()).toBe(6);
  store.setRawItem("broken", "null"); // an absent value that was chosen
  // "null" was read successfully as undefined, so the initial 1 is not used.
  expect(again()).toBeUndefined();
});

test("folds and choices go on from what is stored, even from a choice that is no longer offered", () => {
  const store = memoryStorage();
  store.setRawItem("sum", "10");
  store.setRawItem("choice", "9");
  const { event, fire } = newRootEvent<number>();
  runCleanupScope(() => {
    persistentFoldDyn((payload, value) => value + payload, event, { ...storedItem("sum", int), initial: 0 }, store);
    const choices = constDyn([1, 2]);
    const { currentChoice } = persistentChoiceRef(choices, { ...storedItem("choice", int), initial: 1 }, store);
    expect(currentChoice.read()).toBe(9);
    currentChoice.write(2);
  });
  // The fold began at the stored 10, not at its initial 0, so 5 makes 15.
  fire(5);
  expect([...store.items]).toEqual([
    ["sum", "15"],
    ["choice", "2"],
  ]);
});

test("a store that refuses is logged, and the value lives on in memory", () => {
  const full = new Error("full");
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const store = {
    ...memoryStorage(),
    // Only writing fails. Reading still finds no key, so the ref starts at 1.
    setRawItem() {
      throw full;
    },
  };
  const [ref] = runCleanupScope(() => persistentRef({ ...storedItem("key", int), initial: 1 }, store));
  ref.write(2);
  // One error comes from the write at creation, the other from the change to 2.
  expect([ref.read(), logged.mock.calls]).toEqual([2, [[full], [full]]]);
  logged.mockRestore();
});
