import { readStorageItemMaybe, removeStorageItem, subStorage } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { onCleanup } from "../../../core/environment.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import { refreshDynOn } from "../../../fennic/dom/dynWidget.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { deliveryDraftItems, userItems } from "../../../model/storedItems.ts";

const item = userItems.delivery;
/** What has been entered of a delivery that isn't sent yet, item by item. */
export const deliveryDraft = (userStorage: Storage): Storage => subStorage(item, userStorage);
export const discardDraft = (userStorage: Storage): void => removeStorageItem(item, userStorage);

/** Whether a delivery has been begun and not been sent: one counts from its name on. */
export function watchDeliveryDraft(userStorage: Storage): Dynamic<boolean> {
  const draft = deliveryDraft(userStorage);
  const changes = newRootEvent<void>();
  onCleanup(userStorage.onModification(changes.fire));
  return refreshDynOn(() => Boolean(readStorageItemMaybe(deliveryDraftItems.name, draft)), changes.event);
}

/** Discards the draft for now. */
export function putDraftAway(userStorage: Storage) {
  const held = userStorage.getRawItem(item.key);
  discardDraft(userStorage);
  let stopWaiting = (): void => {};
  function putBack(): void {
    if (held === undefined || userStorage.getRawItem(item.key) !== undefined) return;
    stopWaiting();
    userStorage.setRawItem(item.key, held);
  }
  return {
    /** At once or, where another has been begun meanwhile, after that one. */
    bringBack(): void {
      stopWaiting();
      stopWaiting = userStorage.onModification(putBack);
      putBack();
    },
    forget: (): void => stopWaiting(),
  };
}
