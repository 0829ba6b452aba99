/*
 * Checks that form values outlive their form, and when a simple field shows which messages. Forms
 * are built inside runCleanupScope, which hands back the result together with a function that ends
 * the scope; calling that function stands for closing the form. A memory store is inspected
 * directly to see what was written and when. The first write of a stored form field is deferred,
 * so these tests wait one microtask before they look for it.
 */
import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { array, int, string } from "../core/schema.ts";
import { SortedMap } from "../core/sortedMap.ts";
import { memoryStorage } from "../core/storage.ts";
import { storedItem } from "../core/storedItem.fixture.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { newRootEvent } from "../fennic/event.ts";
import { nonEmptyTextConverter } from "./converters.ts";
import { formField } from "./field.ts";
import { textInput } from "./fieldOperations.ts";
import { makeForm, merge, queryParsed } from "./form.ts";
import { recordForm } from "./recordForm.ts";
import { newSimpleFormFieldConst, persistentFormField, remoteStateForField, simpleFieldErrors } from "./simpleField.ts";
import { simpleFieldValue } from "./simpleField.ts";
import { storedFormField } from "./storedFormField.ts";
import { fieldTextCodecInt } from "./textCodec.ts";
import { unknownError, invalid, valid } from "./value.ts";

/**
 * The kind holds no store of its own, so the tests can share it; item, store and start value come
 * with the options of each makeForm call.
 */
const seats = storedFormField(formField<number>());

test("a stored field starts from its store and keeps each value that parses", async () => {
  const store = memoryStorage();
  store.setRawItem("seats", "4");
  store.setRawItem("other", '"x"');
  // The start value 1 only counts where the store has nothing readable: "seats" holds 4 and keeps
  // it, while the text filed under "other" is no int and gives way to 1.
  const own = (key: string) => ({ item: storedItem(key, int), store, options: { initial: 1 } });
  const kind = recordForm({ seats, table: seats });
  const [form, end] = runCleanupScope(() => makeForm(["Booking"], kind, { seats: own("seats"), table: own("other") }));
  expect(queryParsed(form).read()).toEqual(valid({ seats: 4, table: 1 }));
  // Making the form has not written anything yet, so the unreadable text is still there.
  expect(store.items.get("other")).toBe('"x"');
  // Lets the deferred scope run. It starts by storing the current value, which replaces the
  // unreadable text with 1.
  await Promise.resolve();
  expect(store.items.get("other")).toBe("1");
  textInput(form.seats, fieldTextCodecInt).onChange("7");
  // "7x" makes the form invalid, and invalid results are skipped when storing, so the 7 from the
  // line before stays.
  textInput(form.seats, fieldTextCodecInt).onChange("7x");
  expect(store.items.get("seats")).toBe("7");
  end();
  // The subscription ended with the scope, so this 9 never reaches the store.
  merge(9, form.seats);
  expect(store.items.get("seats")).toBe("7");
});

test("a field whose scope has ended at once writes nothing, and one whose store refuses goes on", async () => {
  const store = memoryStorage();
  // Index 1 is the ending function. It is called before the microtask runs, so the deferred write
  // must not start at all.
  runCleanupScope(() => makeForm(["a"], seats, { item: storedItem("a", int), store, options: { initial: 1 } }))[1]();
  await Promise.resolve();
  expect(store.items.size).toBe(0);

  const log = vi.spyOn(console, "error").mockReturnValue(undefined);
  // expect.unreachable throws, so each write to this store fails.
  const full = { ...store, setRawItem: () => expect.unreachable("full") };
  const [field, end] = runCleanupScope(() =>
    makeForm(["a"], seats, { item: storedItem("a", int), store: full, options: { initial: 1 } }),
  );
  await Promise.resolve();
  merge(2, field);
  // The two logged errors are the deferred write of 1 and the write of 2 after the merge. The form
  // holds 2 although neither was stored.
  expect([queryParsed(field).read(), log.mock.calls.length]).toEqual([valid(2), 2]);
  log.mockRestore();
  end();
});

test("a simple field shows its own messages once it was left or sent, the backend's at once", () => {
  const submitOccured = newRootEvent<void>();
  const path = ["ref", "id"];
  const remoteErrors = constDyn(
    new SortedMap(array(string), [
      [["ref"], ["other"]],
      [path, ["taken"]],
    ]),
  );
  // The path is copied so that the lookup gets an equal but different array. It still finds
  // "taken", because SortedMap compares keys by content; a plain Map would miss it. The entry for
  // the shorter path ["ref"] must not show up.
  const remote = remoteStateForField([...path], { submitOccured: submitOccured.event, remoteErrors });
  const [[left, sent], end] = runCleanupScope(() => {
    // Both fields share the remote state but have separate focus events, which lets the test tell
    // leaving one from sending both.
    const make = () => newSimpleFormFieldConst(nonEmptyTextConverter("empty"), remote, "");
    return [make(), make()] as const;
  });
  const errors = [left, sent].map(simpleFieldErrors);
  const read = () => errors.map((messages) => messages.read());
  expect(read()).toEqual([["taken"], ["taken"]]);
  left.focusOutCallback();
  // Only the left field was left, so the other one still holds back "empty". The converter's
  // message comes before the backend's.
  expect(read()).toEqual([["empty", "taken"], ["taken"]]);
  submitOccured.fire();
  expect(read()).toEqual([
    ["empty", "taken"],
    ["empty", "taken"],
  ]);
  // The entry is still empty, and the value says only that something is wrong, not "empty".
  expect(simpleFieldValue(left).read()).toEqual(invalid(unknownError));
  left.editRef.write("x");
  expect(simpleFieldValue(left).read()).toEqual(valid("x"));
  end();
});

test("a persistent field is there again at the next start", () => {
  const store = memoryStorage();
  const remoteState = { submitOccured: newRootEvent<void>().event, remoteErrors: constDyn([]) };
  const open = () =>
    runCleanupScope(() =>
      persistentFormField({
        setting: { ...storedItem("host", string), initial: "localhost" },
        store,
        converter: nonEmptyTextConverter("empty"),
        remoteState,
      }),
    );
  const [first, end] = open();
  // No wait is needed here: a persistent ref has its start value in the store as soon as it is
  // made, unlike the deferred write of storedFormField.
  expect(store.items.get("host")).toBe('"localhost"');
  first.editRef.write("printer");
  end();
  const [second, endAgain] = open();
  // The stored entry wins over the setting's initial "localhost".
  expect(second.editRef.read()).toBe("printer");
  endAgain();
});
