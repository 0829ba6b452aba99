import { expect, test, vi } from "vitest";
import { memoryStorage, readStorageItemMaybe, writeStorageItem } from "../../../core/storage.ts";
import { orderDraftItems } from "../../../model/storedItems.ts";
import { draftParentOf, openDraft } from "./orderDraft.ts";

test("a draft is there again, until it is closed", () => {
  const parent = memoryStorage();
  const first = openDraft(parent);
  expect(first.read()).toBe(null);
  writeStorageItem(orderDraftItems.userName, first.storage, "Jan");
  expect(parent.getRawItem("draftOrder")).toBe('{"userName":"\\"Jan\\""}');

  const second = openDraft(parent);
  expect(second.read()).toEqual({ userName: '"Jan"' });
  second.close();
  writeStorageItem(orderDraftItems.userNote, second.storage, "for Jan alone");
  expect(parent.getRawItem("draftOrder")).toBe(undefined);
});

test("a cleared draft takes the next customer's entries", () => {
  const parent = memoryStorage();
  const draft = openDraft(parent);
  writeStorageItem(orderDraftItems.userName, draft.storage, "Jan");
  draft.clear();
  expect([draft.read(), parent.getRawItem("draftOrder")]).toEqual([null, undefined]);
  writeStorageItem(orderDraftItems.city, draft.storage, "Kraków");
  expect(openDraft(parent).read()).toEqual({ city: '"Kraków"' });
});

test("a full storage loses nothing of the order at hand", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const full = () => {
    throw new Error("full");
  };
  const draft = openDraft({ ...memoryStorage(), setRawItem: full });
  writeStorageItem(orderDraftItems.userName, draft.storage, "Jan");
  expect(readStorageItemMaybe(orderDraftItems.userName, draft.storage)).toBe("Jan");
  expect(draft.read()).toEqual({ userName: '"Jan"' });
});

test.each([undefined, { userName: '"Jan"' }])("the draft of a stored order is opened as it came: %o", (stored) => {
  expect(openDraft(draftParentOf(stored)).read()).toEqual(stored ?? null);
});
