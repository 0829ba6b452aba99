import { json } from "../../core/containers.ts";
import { readStorageItem, removeStorageItem, subStorage, writeStorageItem } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import type { StaffId } from "../../model/ids.ts";

/** Settings and drafts that earlier versions kept for the whole device. */
const formerlyGlobal = [
  "cartState",
  "enableSounds",
  "filter",
  "autoTrips",
  "drawerOpened",
  "draftOrder",
  "delivery",
  "enableVekCaller",
  "forceCustomDeliveryPrice",
  "tileLayout",
  "orderSortBy",
  "fiscalPrinter:connection",
  "fiscalPrinter:autoPrintEnabled",
  "fiscalPrinter:cashDrawerEnabled",
  "fiscalPrinter:cashDrawerOpenTriggers",
  "printer",
  "print:printer",
  "print:printer:electron",
  "print:autoPrint",
  "print:numCopiesKey",
  "lastPrinterAddress",
];

/** Moves each key that the person has no value for; the next person then doesn't find it any more. */
export function migrateUserStorageKeys(globalStorage: Storage, userStorage: Storage): void {
  for (const key of formerlyGlobal) {
    const value = readStorageItem(json, globalStorage, key);
    if (!value.ok || readStorageItem(json, userStorage, key).ok) continue;
    try {
      writeStorageItem(json, userStorage, key, value.value);
      removeStorageItem(globalStorage, key);
    } catch (error) {
      console.error(error); // a full store must not keep anybody from working: the value stays where it is
    }
  }
}

/** What this person alone keeps on this device. */
export function openUserStorage(globalStorage: Storage, staffId: StaffId): Storage {
  const userStorage = subStorage(`user_${staffId}`, globalStorage);
  migrateUserStorageKeys(globalStorage, userStorage);
  return userStorage;
}
