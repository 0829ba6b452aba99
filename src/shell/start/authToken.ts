import { readStorageItemMaybe, removeStorageItem } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import { storeOrLog } from "../../fennic/persistent.ts";
import { deviceItems } from "../../model/storedItems.ts";

// The login of this device. Only this file reads and writes it; no log line or event may ever hold it.
const item = deviceItems.authToken;

export const readAuthToken = (globalStorage: Storage): string | undefined => readStorageItemMaybe(item, globalStorage);
export const writeAuthToken = (globalStorage: Storage, token: string): void => storeOrLog(item, globalStorage, token);
export const removeAuthToken = (globalStorage: Storage): void => removeStorageItem(item, globalStorage);

/** Runs the handler whenever another window of this device has logged out or in, for as long as the page lives. */
export const onLoginElsewhere = (handler: () => void): void =>
  window.addEventListener("storage", ({ key }) => {
    if (key === item.key || key === null) handler(); // null: everything has been removed
  });
