import { readStorageItemMaybe, subStorage } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { onCleanup } from "../../../core/environment.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import { refreshDynOn } from "../../../fennic/dom/dynWidget.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { deliveryDraftItems, userItems } from "../../../model/storedItems.ts";

/** Whether a delivery has been begun and not been sent: one counts from its name on. */
export function watchDeliveryDraft(userStorage: Storage): Dynamic<boolean> {
  const draft = subStorage(userItems.delivery, userStorage);
  const changes = newRootEvent<void>();
  onCleanup(userStorage.onModification(changes.fire));
  return refreshDynOn(() => Boolean(readStorageItemMaybe(deliveryDraftItems.name, draft)), changes.event);
}
