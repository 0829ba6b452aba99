import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createWorld } from "../../../sim/seed.ts";
import { staffInfoOf } from "../../../sim/world.ts";
import type { JsonRpcCallError } from "../../backend/jsonRpc.ts";
import { readStorageItemMaybe, writeStorageItem, memoryStorage } from "../../core/storage.ts";
import type { Result } from "../../core/result.ts";
import { SortedSet } from "../../core/sortedMap.ts";
import { string, unsafeDecode } from "../../core/schema.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import { StaffInfo } from "../../model/staff/staffInfo.ts";
import { deviceItems } from "../../model/storedItems.ts";
import { refreshStaffInfo, staffCrashTags } from "./staffInfo.ts";

beforeEach(() => void ["log", "error"].map((name) => vi.spyOn(console, name as "log").mockImplementation(() => {})));
afterEach(() => void vi.restoreAllMocks());

const world = createWorld({ orderEvery: 0 });
const staffInfo = staffInfoOf(world, world.staff.all()[0]!);

async function refreshWith(answer: Result<StaffInfo, JsonRpcCallError>, isLoggedIn = true, isFull = false) {
  const globalStorage = { ...memoryStorage() };
  writeStorageItem(deviceItems.staffInfo, globalStorage, staffInfo);
  if (isFull) {
    globalStorage.setRawItem = () => {
      throw new Error("full");
    };
  }
  const restart = vi.fn<() => void>();
  const backend = { getStaffInfo: () => Promise.resolve(answer) };
  const deviceInfo = idleDevice.getDeviceInfo();
  const refresh = { backend, globalStorage, staffInfo, deviceInfo, isLoggedIn: () => isLoggedIn, restart };
  await refreshStaffInfo(refresh, new AbortController().signal);
  return { restarts: restart.mock.calls.length, stored: readStorageItemMaybe(deviceItems.staffInfo, globalStorage) };
}
/** The same record read once more. */
const again = unsafeDecode(StaffInfo, StaffInfo.encode(staffInfo));
const promoted: StaffInfo = { ...staffInfo, permissions: new SortedSet(string, ["Kds_Access"]) };
const status = (contents: number) => ({ ok: false, error: { tag: "UnexpectedStatus", contents } }) as const;

test("the session starts anew when rights have changed or the login has ended, and only then", async () => {
  expect(await refreshWith({ ok: true, value: again })).toEqual({ restarts: 0, stored: staffInfo });
  expect(await refreshWith({ ok: true, value: promoted })).toEqual({ restarts: 1, stored: promoted });
  expect(await refreshWith(status(401))).toEqual({ restarts: 1, stored: undefined });
  expect(await refreshWith(status(404))).toEqual({ restarts: 0, stored: staffInfo });
  await expect(refreshWith(status(500))).rejects.toThrow("StatusCode 500"); // to be tried again
});

test("a full storage keeps no right that was taken away", async () => {
  expect(await refreshWith({ ok: true, value: promoted }, true, true)).toEqual({ restarts: 1, stored: undefined });
});

test("an answer that comes after the logout leaves nothing for the next person", async () => {
  expect(await refreshWith({ ok: true, value: promoted }, false)).toEqual({ restarts: 0, stored: staffInfo });
});

test("crash reports name who was working, in single lines", () => {
  const restaurants = [{ ...staffInfo.restaurants[0]!, name: "Pod\nPlatanem" }];
  const tags = staffCrashTags({ ...staffInfo, phone: undefined, restaurants });
  expect(tags).toMatchObject({
    ventarro_staff_restaurants: `${restaurants[0]!.id}:Pod Platanem`,
    ventarro_staff_timezone: '"Europe/Warsaw"',
    ventarro_feature_Preorder: "true",
    ventarro_feature_TaxRateADeliveryJobs: "false",
  });
  expect(tags).not.toHaveProperty("ventarro_staff_phone");
});
