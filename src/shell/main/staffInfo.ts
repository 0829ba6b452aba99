import type { Backend } from "../../backend/backend.ts";
import { isConnectionFailure, showJsonRpcCallError } from "../../backend/jsonRpc.ts";
import { equal } from "../../core/schema.ts";
import { removeStorageItem } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import type { CrashReportTags } from "../../device/crashReports.ts";
import { storeOrRemove } from "../../fennic/persistent.ts";
import { allDevelopmentFeatures, hasDevelopmentFeature } from "../../model/staff/permissions.ts";
import type { DeviceInfo } from "../../model/staff/sessionRequests.ts";
import { StaffInfo } from "../../model/staff/staffInfo.ts";
import { deviceItems } from "../../model/storedItems.ts";

/** Who was working, for the crash reports. A line break would have the service drop the whole tag. */
export function staffCrashTags(staff: StaffInfo): CrashReportTags {
  const { staffId, username, fullName, restaurants, email, timezone, country, accountId, phone, terminalId } = staff;
  const tags: { [name: string]: string } = {
    ventarro_staff_id: String(staffId),
    ventarro_staff_username: username,
    ventarro_staff_fullname: fullName,
    ventarro_staff_restaurants: restaurants.map(({ id, name }) => `${id}:${name}`).join(","),
    ventarro_staff_email: email,
    ventarro_staff_timezone: JSON.stringify(timezone),
    ventarro_staff_country: country,
    ventarro_staff_account_id: String(accountId),
    ...(phone === undefined ? {} : { ventarro_staff_phone: phone }),
  };
  for (const [name, value] of Object.entries(tags)) tags[name] = value.replace("\n", " ");
  const features = allDevelopmentFeatures.map((feature) => [
    `ventarro_feature_${feature}`,
    String(hasDevelopmentFeature(staff, feature)),
  ]);
  return { ...tags, ventarro_terminal_id: String(terminalId), ...Object.fromEntries(features) };
}

interface StaffRefresh {
  readonly backend: Pick<Backend, "getStaffInfo">;
  readonly globalStorage: Storage;
  readonly staffInfo: StaffInfo;
  readonly deviceInfo: DeviceInfo;
  /** Whether the session is still that of the stored login. */
  readonly isLoggedIn: () => boolean;
  readonly restart: () => void;
}

/**
 * Asks again who is logged in; the session starts anew when that, or what this person may do, has changed. Fails when it
 * should be tried once more, because the backend couldn't be reached.
 */
export async function refreshStaffInfo(refresh: StaffRefresh, signal: AbortSignal): Promise<void> {
  const { backend, globalStorage, staffInfo, deviceInfo, isLoggedIn, restart } = refresh;
  const answer = await backend.getStaffInfo({ deviceInfo }, signal);
  if (!isLoggedIn()) return; // else the next person would start with the record of the one before
  if (answer.ok) {
    if (equal(StaffInfo, answer.value, staffInfo)) return console.log("StaffInfo unchanged");
    console.log("StaffInfo changed, restarting MainMode...");
    storeOrRemove(deviceItems.staffInfo, globalStorage, answer.value);
    return restart();
  }
  if (answer.error.tag === "UnexpectedStatus" && answer.error.contents === 401) {
    removeStorageItem(deviceItems.staffInfo, globalStorage);
    return restart();
  }
  const reason = showJsonRpcCallError(answer.error);
  const failure = `refreshStaffInfo failed: ${reason}`;
  if (isConnectionFailure(reason)) throw new Error(failure);
  console.error(failure);
}
