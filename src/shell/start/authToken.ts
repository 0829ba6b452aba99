import { string } from "../../core/schema.ts";
import { readStorageItemMaybe, removeStorageItem } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import { storeOrLog } from "../../fennic/persistent.ts";

// The login of this device. Only this file knows where it is kept; no log line or event may ever hold it.
const key = "authToken";

export const readAuthToken = (globalStorage: Storage): string | undefined =>
  readStorageItemMaybe(string, globalStorage, key);
export const writeAuthToken = (globalStorage: Storage, token: string): void =>
  storeOrLog(string, globalStorage, key, token);
export const removeAuthToken = (globalStorage: Storage): void => removeStorageItem(globalStorage, key);
