import { localStorageBackend, readStorageItemMaybe } from "../core/storage.ts";
import type { Storage } from "../core/storage.ts";
import { addMilliseconds, nowUTCTime } from "../core/utcTime.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { newRootEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import { storeOrRemove } from "../fennic/persistent.ts";
import { deviceItems } from "../model/storedItems.ts";
import type { Fetch } from "./http.ts";

/** The time as the backend has it: a device's clock may be wrong by minutes or by days. */
interface BackendClock {
  readonly now: () => UTCTime;
  /** Occurs when the clock has been put right. */
  readonly onCorrection: Event<void>;
  /** Learns the time from the backend's answers. One of another origin must expose their header `Date`. */
  readonly watching: (fetch: Fetch) => Fetch;
  /** The backend has noted this time already. */
  readonly notBefore: (time: UTCTime) => void;
}

/** Less is the way of an answer, or nobody's trouble. */
const tolerance = 30_000;

export function newBackendClock(deviceNow: () => UTCTime, storage: Storage): BackendClock {
  let ahead = readStorageItemMaybe(deviceItems.clockAhead, storage) ?? 0; // the device's clock
  const corrected = newRootEvent<void>();
  const now = (): UTCTime => addMilliseconds(deviceNow(), -ahead);

  /** The device's clock is ahead by so much, at least and at most. */
  function learn(least: number, most: number): void {
    if (ahead >= least - tolerance && ahead <= most + tolerance) return;
    ahead = Math.min(Math.max(ahead, least), most);
    console.warn(`The device's clock is ${Math.round(ahead / 1000)} s ahead of the backend's`);
    // Else the next start takes fresh work for old. A clock that is behind does no such harm, and may be set until then.
    storeOrRemove(deviceItems.clockAhead, storage, Math.max(ahead, 0));
    corrected.fire();
  }
  return {
    now,
    onCorrection: corrected.event,
    watching: (fetch) => async (address, init) => {
      const sent = deviceNow();
      const response = await fetch(address, init);
      // What is posted is answered afresh, never from a cache.
      const date = init.method === "POST" && response.ok ? Date.parse(response.headers.get("Date") ?? "") : NaN;
      if (!Number.isNaN(date)) learn(sent - date - 1000, deviceNow() - date);
      return response;
    },
    notBefore: (time) => learn(-Infinity, deviceNow() - time),
  };
}

/** This page's. */
export const backendClock = newBackendClock(nowUTCTime, localStorageBackend());
