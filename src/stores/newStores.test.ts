import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { logIn } from "../../sim/logIn.ts";
import { createWorld } from "../../sim/seed.ts";
import { startSimulator } from "../../sim/startSimulator.ts";
import { ring } from "../../sim/subjects/phoneCalls.ts";
import { placeOrder } from "../../sim/subjects/placeOrder.ts";
import { staffInfoOf } from "../../sim/world.ts";
import type { World } from "../../sim/world.ts";
import type { Backend } from "../backend/backend.ts";
import { runCleanupScope } from "../core/environment.ts";
import { addMilliseconds, nowUTCTime } from "../core/utcTime.ts";
import { idleDevice } from "../device/mobileDevice.ts";
import { constDyn, newRootDynamic } from "../fennic/dynamic.ts";
import type { StaffInfo } from "../model/staff/staffInfo.ts";
import { newStores } from "./newStores.ts";
import type { StoresEnv } from "./newStores.ts";
import { scriptedLiveData } from "./scriptedLiveData.fixture.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const staffNamed = (world: World, name: string): StaffInfo =>
  staffInfoOf(
    world,
    world.staff.all().find((member) => member.name === name)!,
  );

type Used = Pick<StoresEnv, "backend" | "liveQueryClient" | "staffInfo"> & Partial<StoresEnv>;
const build = (url: string, used: Used) =>
  runCleanupScope(() =>
    newStores(
      {
        currentTimeD: constDyn(nowUTCTime()),
        device: idleDevice,
        anyPosEnabled: true,
        logAnalytics: () => {},
        isOffline: constDyn(false),
        ...used,
      },
      { cmsUrl: `${url}/cms`, alertUrl: `${url}/alert` },
    ),
  );

test("the stores of a session follow the restaurant until the session ends", async () => {
  const { world, url, close } = await startSimulator();
  const backend = await logIn(url, "1001");
  const client = backend.initLiveQuery(() => {});
  const [stores, end] = build(url, { backend, staffInfo: staffNamed(world, "manager"), liveQueryClient: client });
  const { orderStore, menuStore, kdsSettingsStore, servingLocationsStore, phoneCallsStore, alertStore } = stores;
  await expect.poll(() => [orderStore, kdsSettingsStore].every((one) => one.initialized.read())).toBe(true);

  const order = placeOrder(world);
  const restaurant = world.restaurants.all().find(({ vekCallerEnabled }) => vekCallerEnabled)!;
  ring(world, "+48600100200", restaurant.id);
  world.notices.set(1, { message: "Late", action: undefined, alarm: false });
  alertStore.triggerSync();
  await stores.syncAll(new AbortController().signal);
  expect(orderStore.incomingOrders.read()[0]!.id).toBe(order.id);
  expect(menuStore.menusVek.read().size).toBeGreaterThan(0);
  expect(stores.mErrorD.read()).toBeUndefined();
  await expect.poll(() => phoneCallsStore.phoneCallsD.read()).toHaveLength(1);
  await expect.poll(() => servingLocationsStore.servingLocations.read().size).toBeGreaterThan(0);
  const late = { contents: [{ message: { tag: "Html", contents: "Late" } }] };
  await expect.poll(() => alertStore.alert.read()).toMatchObject(late);

  const [connection] = world.connections;
  expect(connection!.subscriptions.size).toBe(6);
  end();
  await expect.poll(() => connection!.subscriptions.size).toBe(0);
  client.terminate();
  await close();
});

const idleBackend = new Proxy({} as Backend, { get: () => () => new Promise(() => {}) });
/** A session whose calls are never answered. */
function startScripted(name: string, currentTimeD: StoresEnv["currentTimeD"], more: Partial<StoresEnv> = {}) {
  vi.useFakeTimers();
  const live = scriptedLiveData();
  const staffInfo = staffNamed(createWorld(), name);
  const { liveQueryClient } = live;
  const [stores, end] = build("https://nowhere", {
    backend: idleBackend,
    staffInfo,
    liveQueryClient,
    currentTimeD,
    ...more,
  });
  return { live, stores, end };
}

test.each([
  ["manager", ["Orders", "Menus", "Deliveries", "DriverLocations", "KdsSettings", "ServingLocations"]],
  ["waiter", ["Orders", "Menus", "ExternalCourierJobs", "ServingLocations"]],
  ["cook", ["Orders", "Menus", "ExternalCourierJobs", "KdsSettings", "ServingLocations"]],
  ["driver", ["Menus", "ExternalCourierJobs", "ServingLocations"]],
] as const)("what a %s follows, and that nothing is left of it", async (name, kinds) => {
  const { live, stores, end } = startScripted(name, constDyn(nowUTCTime()));
  expect(live.followed()).toEqual(kinds);
  const synced = stores.syncAll(new AbortController().signal);
  await vi.advanceTimersByTimeAsync(10_000); // nobody waits longer for an answer
  await synced;
  expect(live.synced).toEqual(kinds.filter((kind) => kind !== "ServingLocations"));
  end();
  expect([live.followed(), vi.getTimerCount()]).toEqual([[], 0]);
});

test("unreadable data are a graver problem than missing ones, for which nobody waits during a pause", () => {
  const time = newRootDynamic(nowUTCTime());
  const { live, stores, end } = startScripted("cook", time.dynamic);
  const passMinutes = (): void => time.modify((now) => addMilliseconds(now, 120_000));
  const problem = (): string | undefined => stores.mErrorD.read()?.tag;
  stores.onPause();
  passMinutes();
  expect(problem()).toBeUndefined();
  stores.onResume();
  passMinutes();
  expect(problem()).toBe("WaitingForDataDownload");
  live.send("KdsSettings", 1);
  expect(problem()).toBe("DownloadedDataIsCorrupted");
  live.send("KdsSettings", { kdsSettings: null });
  expect(problem()).toBe("WaitingForDataDownload");
  end();
});

test("a lost network is told of at once, though the connection still looks sound, and so is its return", async () => {
  const isOffline = newRootDynamic(false);
  const { liveQueryClient, synced } = scriptedLiveData();
  const { stores, end } = startScripted("driver", constDyn(nowUTCTime()), {
    isOffline: isOffline.dynamic,
    backend: new Proxy(idleBackend, {
      get: (idle, name) =>
        name === "fetch" ? () => Promise.reject(new Error("offline")) : idle[name as keyof Backend],
    }),
    liveQueryClient: {
      ...liveQueryClient,
      subscribe(kind, onSubscribed, onUpdate) {
        onSubscribed();
        return liveQueryClient.subscribe(kind, onSubscribed, onUpdate);
      },
    },
  });
  const problem = () => stores.mErrorD.read()?.tag;
  await vi.advanceTimersByTimeAsync(0);
  expect([stores.alertStore.noInternet.read(), problem()]).toEqual([true, undefined]); // notices may be away by themselves
  isOffline.set(true);
  expect(problem()).toBe("WaitingForDataDownload");
  synced.length = 0;
  isOffline.set(false);
  expect(problem()).toBeUndefined();
  await vi.advanceTimersByTimeAsync(0);
  expect(synced).toContain("Menus"); // which shows whether the connection still answers
  end();
});
