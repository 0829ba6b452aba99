import { addDomListener } from "../fennic/dom/builder.ts";
import { newRootDynamic } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";

/** Whether the device is in no network at all, which it knows at once. In one it may still reach nothing. */
export function deviceIsOffline(): Dynamic<boolean> {
  const offline = newRootDynamic(!navigator.onLine);
  addDomListener("offline", window, () => offline.set(true));
  addDomListener("online", window, () => offline.set(false));
  return offline.dynamic;
}
