import { debugLog } from "../../core/log.ts";
import { readStorageItemMaybe, removeStorageItem } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import type { TrackEvent } from "../../core/timeTrace.ts";
import { storeOrLog } from "../../fennic/persistent.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import { deviceItems } from "../../model/storedItems.ts";
import { readAuthToken, removeAuthToken, writeAuthToken } from "./authToken.ts";
import { openUserStorage } from "./userStorage.ts";

interface StartupFlowEnv {
  /** Shared by everybody who uses this device. */
  readonly storage: Storage;
  readonly trackEvent: TrackEvent;
}
interface StartupPages {
  readonly login: (signal: AbortSignal) => Promise<string>;
  /** Gives nothing when the person wants to log in again. */
  readonly loadStaffInfo: (authToken: string, signal: AbortSignal) => Promise<StaffInfo | undefined>;
}
interface StaffSession {
  readonly staffInfo: StaffInfo;
  readonly authToken: string;
  readonly userStorage: Storage;
}

const staffItem = deviceItems.staffInfo;

async function obtainToken({ storage, trackEvent }: StartupFlowEnv, pages: StartupPages, signal: AbortSignal) {
  const stored = readAuthToken(storage);
  trackEvent("vek:login:read_auth_token", [["found", stored !== undefined]]);
  if (stored !== undefined) return stored;
  const token = await pages.login(signal);
  // What is stored belongs to whoever was here before; it goes first, so that no reload can pair it with the new token.
  removeStorageItem(staffItem, storage);
  writeAuthToken(storage, token);
  trackEvent("vek:login:save_auth_token", []);
  return token;
}

async function logIn(env: StartupFlowEnv, pages: StartupPages, signal: AbortSignal): Promise<StaffSession | undefined> {
  const { storage, trackEvent } = env;
  const authToken = await obtainToken(env, pages, signal);
  const cached = readStorageItemMaybe(staffItem, storage);
  if (!cached) {
    debugLog(
      `Unable to decode staff info from local storage (key "${staffItem.key}"), loading staff info from backend`,
    );
  }
  const staffInfo = cached ?? (await pages.loadStaffInfo(authToken, signal));
  trackEvent("vek:login:load_staff_info", [
    ["success", staffInfo !== undefined],
    ["cached", cached !== undefined],
  ]);
  if (!staffInfo) {
    removeAuthToken(storage);
    removeStorageItem(staffItem, storage);
    return undefined;
  }
  storeOrLog(staffItem, storage, staffInfo);
  return { staffInfo, authToken, userStorage: openUserStorage(storage, staffInfo.staffId) };
}

/** Finds out who is working here: from what the device has kept, else by asking. */
export async function startupFlow(
  env: StartupFlowEnv,
  pages: StartupPages,
  signal: AbortSignal,
): Promise<StaffSession> {
  for (;;) {
    const session = await logIn(env, pages, signal);
    if (session) return session;
  }
}
