import { readStorageItemMaybe, removeStorageItem } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import { storeOrLog } from "../../fennic/persistent.ts";
import { deviceItems } from "../../model/storedItems.ts";

// The login of this device. Only this file reads and writes it; no log line or event may ever hold it.
const item = deviceItems.authToken;

export const readAuthToken = (globalStorage: Storage): string | undefined => readStorageItemMaybe(item, globalStorage);
export const writeAuthToken = (globalStorage: Storage, token: string): void => storeOrLog(item, globalStorage, token);
export const removeAuthToken = (globalStorage: Storage): void => removeStorageItem(item, globalStorage);
