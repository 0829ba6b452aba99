/*
 * Exercises the plain browser's device in a real page: its answers without push messages, the
 * request for the notification permission, the simulated Bluetooth and the choice of the device at
 * start-up. Each test makes its own device from a minimal configuration. The settings that devices
 * read from the page's globals are removed after each test, so that none reaches the next.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppConfig } from "./appConfig.ts";
import { webDevice } from "./browser.ts";
import { hostGlobals } from "./hostGlobals.ts";
import type { MobileDevice } from "./mobileDevice.ts";
import { selectMobileDevice } from "./selectDevice.ts";

const config = { appVersion: "1", platform: "Web" } as AppConfig;
/**
 * Never aborted; it only fills the parameter.
 */
const { signal } = new AbortController();
const page = globalThis as { config?: unknown; _mobileDevice?: MobileDevice };

beforeEach(() => {
  for (const level of ["log", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
  vi.spyOn(document, "addEventListener").mockReturnValue(); // a device listens to every touch as long as the page lives
});
afterEach(() => {
  vi.restoreAllMocks();
  delete hostGlobals.E2E;
  delete page.config;
  delete page._mobileDevice;
});

test("Without push settings there is no token, and notifications count as denied except in a test run", async () => {
  const device = webDevice(config);
  expect(await device.registerPushToken(signal)).toBeUndefined();
  expect(await device.isNotificationPermissionDenied(signal)).toBe(true);
  expect(await device.isBluetoothDevicesPermissionDenied(signal)).toBe(false);
  expect(device.supportedPrinters).toEqual([]);
  // Has to be set before the second device is made, because a device reads the flag once, on
  // creation.
  hostGlobals.E2E = true;
  const inTest = webDevice(config);
  expect(await inTest.isNotificationPermissionDenied(signal)).toBe(false);
  expect(inTest.supportedPrinters).toHaveLength(4);
});

test("A push start-up that throws leaves push not ready", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  // Push settings without content make the start-up fail; the device must catch that and answer as
  // if there were no push.
  page.config = { firebase: {} };
  expect(await webDevice(config).isNotificationPermissionDenied(signal)).toBe(true);
});

test("After the permission was asked for, the device is checked again unless it was denied", async () => {
  const device = webDevice(config);
  const [changed, shown] = [vi.fn<() => void>(), vi.spyOn(globalThis, "alert").mockReturnValue()];
  device.onConfigurationChanged(changed);
  const request = vi.spyOn(Notification, "requestPermission").mockResolvedValue("default");
  device.fixNotificationPermission();
  await expect.poll(() => changed).toHaveBeenCalledOnce();
  // A denial leads to the alert and returns before the handler, so `changed` stays at its one call
  // from the "default" answer.
  request.mockResolvedValue("denied");
  device.fixNotificationPermission();
  await expect.poll(() => shown).toHaveBeenCalledOnce();
  expect(changed).toHaveBeenCalledOnce();
});

test("The simulated Bluetooth has a good device and a broken one", async () => {
  vi.useFakeTimers();
  const { bluetooth } = webDevice(config);
  // `allSettled` takes hold of both promises before the clock moves, so the rejection of the
  // address ending in 0 is already handled when it comes.
  const attempts = Promise.allSettled(["1", "0"].map((end) => bluetooth.connect(`00:00:00:00:00:0${end}`, signal)));
  await vi.advanceTimersByTimeAsync(1000);
  expect(await attempts).toMatchObject([{ status: "fulfilled" }, { reason: new Error("device is broken") }]);
  vi.useRealTimers();
});

test("The device is chosen also when the page has loaded long ago", () => {
  const start = vi.fn<(device: MobileDevice) => void>();
  selectMobileDevice(config, start);
  // The callback must have run by the time `selectMobileDevice` returns, with the same device that
  // is put on the page.
  expect(start.mock.calls).toEqual([[page._mobileDevice]]);
  expect(page._mobileDevice?.getDeviceName()).toBe("Web");
});
