import type { Storage } from "../core/storage.ts";
import { DeviceId } from "../model/ids.ts";
import { deviceItems } from "../model/storedItems.ts";

const { key } = deviceItems.deviceId;
// Without the characters that are easily mistaken for others.
const alphabet = "123456789ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz";

/** The device's identifier, made at the first start. `random` gives numbers from 0 up to, but not including, 1. */
export function getDeviceId(storage: Storage, random: () => number): DeviceId {
  const stored = storage.getRawItem(key);
  if (stored) return DeviceId(stored);
  const id = Array.from({ length: 20 }, () => alphabet[Math.floor(random() * alphabet.length)]).join("");
  try {
    storage.setRawItem(key, id);
  } catch (error) {
    console.error(error); // a full or blocked store must not stop the program's start
  }
  return DeviceId(id);
}
