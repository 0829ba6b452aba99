import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createWorld } from "../../../sim/seed.ts";
import { staffInfoOf } from "../../../sim/world.ts";
import { memoryStorage, subStorage } from "../../core/storage.ts";
import type { Attr } from "../../core/timeTrace.ts";
import { StaffId } from "../../model/ids.ts";
import { StaffInfo } from "../../model/staff/staffInfo.ts";
import { userStorageItem } from "../../model/storedItems.ts";
import { startupFlow } from "./startupFlow.ts";
import { migrateUserStorageKeys } from "./userStorage.ts";

const log = vi.spyOn(console, "log");
beforeEach(() => void log.mockImplementation(() => {}));
afterEach(() => void log.mockReset());

const world = createWorld({ orderEvery: 0 });
const [anna, ola] = world.staff.all().map((member) => staffInfoOf(world, member)) as [StaffInfo, StaffInfo];

/** Runs the flow; the backend's answers come in the given order, nothing meaning that the person logs in again. */
async function start(storage = memoryStorage(), answers: readonly (StaffInfo | undefined)[] = []) {
  const steps: string[] = [];
  const events: (readonly [string, readonly Attr[]])[] = [];
  const left = [...answers];
  const session = await startupFlow(
    { storage, trackEvent: (name, attributes) => void events.push([name.replace("vek:login:", ""), attributes]) },
    {
      login() {
        steps.push(`login over ${[...storage.items.keys()].join()}`);
        return Promise.resolve("new token");
      },
      loadStaffInfo(token) {
        steps.push(`load with ${token}`);
        return Promise.resolve(left.shift());
      },
    },
    new AbortController().signal,
  );
  return { storage, session, steps, events };
}

test("the first start asks for everything, the second for nothing", async () => {
  const first = await start(undefined, [anna]);
  expect(first.steps).toEqual(["login over ", "load with new token"]);
  expect(first.events).toEqual([
    ["read_auth_token", [["found", false]]],
    ["save_auth_token", []],
    [
      "load_staff_info",
      [
        ["success", true],
        ["cached", false],
      ],
    ],
  ]);
  expect(log.mock.calls.join()).not.toContain("new token");

  const second = await start(first.storage);
  expect([second.steps, second.session.authToken, second.session.staffInfo]).toEqual([[], "new token", anna]);
  expect(second.events.at(-1)![1]).toContainEqual(["cached", true]);
});

test("a record that no longer reads is loaded anew with the same token", async () => {
  const { storage } = await start(undefined, [anna]);
  storage.setRawItem("staffInfo", '{"staffId":1}');
  expect((await start(storage, [anna])).steps).toEqual(["load with new token"]);
});

test("logging in again forgets the login and the person", async () => {
  const { storage } = await start(undefined, [anna]);
  storage.removeRawItem("staffInfo");
  const { steps, session } = await start(storage, [undefined, ola]);
  expect(steps).toEqual(["load with new token", "login over ", "load with new token"]);
  expect(session.staffInfo).toEqual(ola);
});

test("nobody is taken for the person who was here before", async () => {
  const { storage } = await start(undefined, [anna]);
  storage.setRawItem("authToken", "a plain text"); // counts as none
  const { steps, session } = await start(storage, [ola]);
  expect(steps.at(-1)).toBe("load with new token");
  expect([session.staffInfo, storage.getRawItem("staffInfo")]).toEqual([ola, JSON.stringify(StaffInfo.encode(ola))]);
});

test("the device's old settings go to the first person who has none, and to nobody else", async () => {
  const storage = memoryStorage();
  storage.setRawItem("cartState", '{"items": [1]}');
  storage.setRawItem("filter", "not JSON");
  storage.setRawItem("tileLayout", '"old"');
  storage.setRawItem("deviceId", "abc");
  subStorage(userStorageItem(StaffId(1)), storage).setRawItem("tileLayout", '"own"');
  const kept = (id: number) => (key: string) => subStorage(userStorageItem(StaffId(id)), storage).getRawItem(key);
  await start(storage, [anna]);
  expect(["cartState", "filter", "tileLayout"].map(kept(1))).toEqual(['{"items":[1]}', undefined, '"own"']);
  expect(["cartState", "filter", "tileLayout", "deviceId"].map(storage.getRawItem)).toEqual([
    undefined,
    "not JSON",
    '"old"',
    "abc",
  ]);
  storage.removeRawItem("authToken");
  await start(storage, [ola]);
  expect(kept(2)("cartState")).toBeUndefined();
});

test("a store that is full keeps nobody from working, and loses nothing", () => {
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  const storage = memoryStorage();
  storage.setRawItem("cartState", "{}");
  const full = {
    ...memoryStorage(),
    setRawItem() {
      throw new Error("QuotaExceededError");
    },
  };
  migrateUserStorageKeys(storage, full);
  expect(storage.getRawItem("cartState")).toBeDefined();
});
