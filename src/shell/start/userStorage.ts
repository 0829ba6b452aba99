import { json } from "../../core/containers.ts";
import { readStorageItem, removeStorageItem, subStorage, writeStorageItem } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import type { StaffId } from "../../model/ids.ts";
import { formerDeviceKeys, userStorageItem } from "../../model/storedItems.ts";

/** Moves each key that the person has no value for; the next person then doesn't find it any more. */
export function migrateUserStorageKeys(globalStorage: Storage, userStorage: Storage): void {
  for (const key of formerDeviceKeys) {
    const item = { key, schema: json };
    const value = readStorageItem(item, globalStorage);
    if (!value.ok || readStorageItem(item, userStorage).ok) continue;
    try {
      writeStorageItem(item, userStorage, value.value);
      removeStorageItem(item, globalStorage);
    } catch (error) {
      console.error(error); // a full store must not keep anybody from working: the value stays where it is
    }
  }
}

/** What this person alone keeps on this device. */
export function openUserStorage(globalStorage: Storage, staffId: StaffId): Storage {
  const userStorage = subStorage(userStorageItem(staffId), globalStorage);
  migrateUserStorageKeys(globalStorage, userStorage);
  return userStorage;
}
