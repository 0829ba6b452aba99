import { afterEach, expect, test, vi } from "vitest";
import type { Backend } from "../backend/backend.ts";
import { runCleanupScope } from "../core/environment.ts";
import { handClock } from "../core/handClock.fixture.ts";
import { memoryStorage } from "../core/storage.ts";
import { delay } from "../core/timer.ts";
import { replaceReport } from "../core/uncaught.ts";
import { idleDevice } from "../device/mobileDevice.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { RestaurantId } from "../model/ids.ts";
import type { RestaurantPhoneCall } from "../model/orders/phoneCall.ts";
import { testRestaurant } from "../model/staff/testStaff.fixture.ts";
import { initVekCaller } from "./callerIdentification.ts";
import { newPhoneCallsStore } from "./phoneCallsStore.ts";

afterEach(() => vi.restoreAllMocks());

const restaurants = [
  testRestaurant({ id: RestaurantId(1), name: "Pizza" }),
  testRestaurant({ id: RestaurantId(2), name: "Sushi", vekCallerEnabled: true }),
  testRestaurant({ id: RestaurantId(3), name: "Soup", vekCallerEnabled: true }),
];
const call: RestaurantPhoneCall = {
  isActive: true,
  lastOrder: undefined,
  phoneNumber: "+48600100200",
  recentlyOrderedItems: [],
  restaurantId: RestaurantId(1),
  userBadge: undefined,
  userFullname: undefined,
  userOrdersCount: undefined,
};

function startCalls(isOrderManager: boolean) {
  const clock = handClock();
  const getUnclaimedRestaurantsPhoneCalls = vi.fn<Backend["getUnclaimedRestaurantsPhoneCalls"]>();
  getUnclaimedRestaurantsPhoneCalls.mockResolvedValue({ ok: true, value: [call] });
  const claimPhoneCall = vi.fn<Backend["claimPhoneCall"]>().mockResolvedValue({ ok: true, value: undefined });
  const backend = { getUnclaimedRestaurantsPhoneCalls, claimPhoneCall };
  const options = { backend, device: { pollingInterval: 15 }, staffInfo: { isOrderManager, restaurants } };
  const [store, end] = runCleanupScope(() => newPhoneCallsStore({ ...options, timer: clock.timer }));
  return { store, end, clock, poll: getUnclaimedRestaurantsPhoneCalls, claimPhoneCall };
}

test("calls are asked for at once, at intervals and on demand, for all restaurants, until the scope ends", async () => {
  const { store, end, clock, poll } = startCalls(true);
  await clock.pass(14_999);
  expect([store.phoneCallsD.read(), poll.mock.calls.length]).toEqual([[call], 1]);
  expect(poll.mock.calls[0]![0]).toEqual({ restaurantIds: [1, 2, 3] });
  poll.mockResolvedValue({ ok: false, error: "Network error" });
  await clock.pass(1);
  await store.syncNow(new AbortController().signal);
  expect([store.phoneCallsD.read(), poll.mock.calls.length]).toEqual([[call], 3]);
  end();
  await store.syncNow(new AbortController().signal);
  await clock.pass(60_000);
  expect([poll.mock.calls.length, clock.pending()]).toEqual([3, 0]);
});

test("polls overlap, and the last answer wins", async () => {
  const { store, end, clock, poll } = startCalls(true);
  await clock.pass(0);
  const late = (answer: readonly RestaurantPhoneCall[]) => async (): ReturnType<typeof poll> => {
    await delay(clock.timer, 20_000, new AbortController().signal);
    return { ok: true, value: answer };
  };
  poll.mockImplementationOnce(late([]));
  poll.mockReturnValue(new Promise(() => {}));
  await clock.pass(34_999);
  expect(store.phoneCallsD.read()).toEqual([call]);
  await clock.pass(1);
  expect(store.phoneCallsD.read()).toEqual([]);
  end();
  expect(poll.mock.lastCall![1].aborted).toBe(true);
});

test("others get no calls", async () => {
  const { store, clock, poll } = startCalls(false);
  await clock.pass(60_000);
  store.claimPhoneCall(call, () => expect.unreachable());
  expect([poll.mock.calls.length, clock.pending(), store.restaurantNames.size]).toEqual([0, 0, 0]);
});

test("the claimed call is there while the effect runs, and only then", async () => {
  const { store, end, clock, poll, claimPhoneCall } = startCalls(true);
  const seen: unknown[] = [];
  const look = (): void => void seen.push(store.claimedPhoneCallD.read());
  store.claimPhoneCall(call, look);
  look();
  await clock.pass(0);
  look();
  expect(seen).toEqual([undefined, call, undefined]);
  expect([claimPhoneCall.mock.calls[0]![0], poll.mock.calls.length]).toEqual([
    { phoneNumber: "+48600100200", restaurantId: 1 },
    2,
  ]);

  const report = vi.fn<(error: unknown) => void>();
  const restoreReport = replaceReport(report);
  store.claimPhoneCall(call, () => {
    throw new Error("no such page");
  });
  await clock.pass(0);
  expect([store.claimedPhoneCallD.read(), report.mock.calls.length]).toEqual([undefined, 1]);
  restoreReport();

  const effect = vi.fn<() => void>();
  claimPhoneCall.mockResolvedValue({ ok: false, error: "Somebody else has taken the call" });
  poll.mockResolvedValue({ ok: true, value: [] });
  store.claimPhoneCall(call, effect);
  await clock.pass(0);
  expect(store.phoneCallsD.read()).toEqual([]);
  claimPhoneCall.mockResolvedValue({ ok: true, value: undefined });
  store.claimPhoneCall(call, effect);
  end();
  await clock.pass(0);
  expect(effect).not.toHaveBeenCalled();
});

const config = { appVersion: "7.1", platform: "Android", securityPolicy: "unrestricted" } as const;
function startCaller(
  items: { readonly [key: string]: string },
  configuration: Parameters<typeof initVekCaller>[1] = config,
) {
  const calls: unknown[] = [];
  const storage = memoryStorage();
  for (const [key, value] of Object.entries(items)) storage.setRawItem(key, value);
  const device = {
    ...idleDevice,
    configureVekCaller: (caller) => void calls.push(caller),
    enableVekCaller: (on) => void calls.push(on),
    onConfigurationChanged: vi.fn<MobileDevice["onConfigurationChanged"]>(),
    isVekCallerEnabled: vi.fn<MobileDevice["isVekCallerEnabled"]>().mockResolvedValue(false),
  } satisfies MobileDevice;
  const backend = { authRpcUrl: "https://b/rpc", authToken: "secret" };
  const [caller, end] = runCleanupScope(() => initVekCaller({ device, storage, backend, restaurants }, configuration));
  return { caller, end, device, storage, calls };
}

test("the phone's service follows the settings, and the settings the service", async () => {
  const { caller, end, device, storage, calls } = startCaller({ enableVekCaller: "true" });
  const configuration = {
    restaurantId: 2,
    reportUrl: "https://b/rpc?ReportPhoneCallState",
    authToken: "secret",
    localeName: "EN",
    appVersion: "7.1",
    securityPolicy: "unrestricted",
    notificationTitle: "Ventarro Caller",
    notificationText: "Phone call numbers are forwarded to Ventarro",
  };
  expect(calls).toEqual([configuration, true]);
  const { enable, restaurant, restaurantOptions } = caller!;
  restaurant.write(restaurantOptions[1]!);
  expect(calls.at(-1)).toEqual({ ...configuration, restaurantId: 3 });
  expect(storage.items.get("vekCallerRestaurant")).toBe('{"name":"Soup","id":3}');

  const [changed] = device.onConfigurationChanged.mock.calls[0]!;
  changed();
  await expect.poll(() => enable.read()).toBe(false);
  expect([storage.items.get("enableVekCaller"), calls.at(-1)]).toEqual(["false", false]);

  const error = vi.spyOn(console, "error").mockReturnValue();
  device.isVekCallerEnabled.mockRejectedValue(new Error("no service"));
  changed();
  await expect.poll(() => error).toHaveBeenCalledWith("Failed to get VEK Caller enabled: no service");
  end();
  changed();
  expect(device.isVekCallerEnabled).toHaveBeenCalledTimes(2);
});

test("a stored restaurant stays, whatever it has switched off since", () => {
  const { caller, end } = startCaller({ vekCallerRestaurant: '{"id":9,"name":"Old"}' });
  expect([caller!.restaurant.read(), caller!.enable.read()]).toEqual([{ id: 9, name: "Old" }, false]);
  end();
});

test.each([
  { platform: "IOS" },
  { platform: "Windows" },
  { securityPolicy: "play" },
  { securityPolicy: "appstore" },
] as const)("no such service with %o", (other) => {
  const { caller, device, storage, calls } = startCaller({}, { ...config, ...other });
  expect([caller, calls, storage.items.size]).toEqual([undefined, [], 0]);
  expect(device.onConfigurationChanged).not.toHaveBeenCalled();
});
