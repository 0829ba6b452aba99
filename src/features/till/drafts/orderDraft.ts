import { memoryStorage, readStorageItemMaybe, removeStorageItem, subStorage } from "../../../core/storage.ts";
import type { NestedItems, Storage } from "../../../core/storage.ts";
import { scopedTasks, startInBackground } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import { storeOrLog } from "../../../fennic/persistent.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { DineInLocation } from "../../../model/places.ts";
import { orderDraftItems, userItems } from "../../../model/storedItems.ts";
import type { Session } from "../../session.ts";
import { isSameDraft } from "./sameDraft.ts";

const item = userItems.draftOrder;
const storedEntries = (parent: Storage): NestedItems => readStorageItemMaybe(item, parent) ?? new Map();
export function readStoredDraft(parent: Storage): OrderDraft {
  const stored = readStorageItemMaybe(item, parent);
  return stored ? Object.fromEntries(stored) : null;
}

/** Staff take what they are entering to another table. */
export const moveStoredDraft = (parent: Storage, to: DineInLocation): void =>
  storeOrLog(orderDraftItems.dineInLocation, subStorage(item, parent), to);

/** An unfinished order. It is there again when somebody comes back to it. */
export interface OpenDraft {
  /** Holds the entries of `orderDraftItems`. */
  readonly storage: Storage;
  /** The whole of it, as the backend keeps it with the order. */
  readonly read: () => OrderDraft;
  readonly clear: () => void;
  /**
   * Its order has been accepted: from now on the draft is kept there. The till is free for the next order once the device has noted
   * this one.
   */
  readonly moveTo: (parent: Storage, noted: Promise<void>) => void;
  /** Clears it for good: a field that loses the focus as its page goes writes once more, into the next customer's order. */
  readonly close: () => void;
}

/** Works on a copy, so that a full or blocked storage loses nothing, and another window's order never mixes with this one. */
export function openDraft(first: Storage): OpenDraft {
  const storage = memoryStorage();
  for (const [key, value] of storedEntries(first)) storage.setRawItem(key, value);
  let parent: Storage | undefined = first;
  storage.onModification(() => {
    if (parent) storeOrLog(item, parent, storage.items);
  });
  const read = (): OrderDraft => (storage.items.size === 0 ? null : Object.fromEntries(storage.items));
  function clear(): void {
    if (parent) removeStorageItem(item, parent);
    storage.nuke();
  }
  return {
    storage,
    read,
    clear,
    moveTo(next, noted) {
      const before = parent;
      const accepted = read();
      parent = next;
      startInBackground(async () => {
        await noted;
        if (before && isSameDraft(readStoredDraft(before), accepted)) removeStorageItem(item, before);
      });
    },
    close() {
      clear();
      parent = undefined;
    },
  };
}

/** Where the draft of an order that is being changed lives: what staff do to it never touches their own unfinished order. */
export function draftParentOf(draft: OrderDraft | undefined): Storage {
  const parent = memoryStorage();
  if (draft !== undefined) parent.setRawItem(item.key, JSON.stringify(draft));
  return parent;
}

/** So long staff go on with what they were doing to a placed order when the program was closed. */
export const longestChange = 3_600_000;
/**
 * For the start of the program: what nobody goes on with holds the customer's data. It stands here, and not in
 * order/editedOrder.ts, which comes with the till.
 */
export function dropAbandonedChange({ now, timer, userStorage }: Pick<Session, "now" | "timer" | "userStorage">): void {
  scopedTasks()(async (signal) => {
    await delay(timer, 10_000, signal); // a wrong clock has been put right by then
    const { since } = readStorageItemMaybe(userItems.editedOrder, userStorage) ?? {};
    if (since !== undefined && Math.abs(now() - since) >= longestChange) {
      removeStorageItem(userItems.editedOrder, userStorage);
    }
  });
}
