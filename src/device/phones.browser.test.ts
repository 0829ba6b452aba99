/*
 * Runs the Android and iOS devices against a host made of plain objects. The setup before each
 * test puts those objects into hostGlobals, and what a device asks of them is mostly noted in one
 * shared list, calls, so a single comparison shows both what was asked and in which order. A test
 * steers the native side by filling answers, keyed by action, or by adding an entry to plugins,
 * then uses the device's methods or fires page events. Android is reached through phoneBridge and
 * phonePlugins, iOS through the pluginRegistry that startIos installs.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Json, JsonObject } from "../core/schema.ts";
import { deployment } from "../model/deployment.ts";
import { androidDevice } from "./android.ts";
import type { AppConfig } from "./appConfig.ts";
import { hostGlobals } from "./hostGlobals.ts";
import type { PhonePlugins, PluginRegistry } from "./hostGlobals.ts";
import { iosDevice } from "./ios.ts";
import type { PushMessage, UpgradeAction } from "./mobileDevice.ts";

const config = { platform: "Android", securityPolicy: "unrestricted", environment: "production" } as AppConfig;
/**
 * The controller is dropped at once, so this signal never aborts and no test here covers
 * cancelling.
 */
const { signal } = new AbortController();
/**
 * Notes the bare sound name, not an array as the other fakes do. It may refer to calls before its
 * declaration, since it runs only inside a test.
 */
const sounds = { start: (sound: { readonly soundName: string }) => void calls.push(sound.soundName), stop: () => {} };

/** Everything that was asked of the host, in order. */
let calls: unknown[] = [];
/** What the native service answers to an action; an error is a failure, and without an answer there is none. */
let answers: { [action: string]: unknown } = {};
let plugins: { [plugin: string]: object } = {};

type Answer = (value: unknown) => void;
/**
 * Callbacks are left out of the note, as the devices create them and no expected value could equal
 * them: a setItem call with a key, a value and two functions is noted as the name, the key and the
 * value.
 */
const noted =
  (name: string) =>
  (...args: readonly unknown[]): void =>
    void calls.push([name, ...args.filter((arg) => typeof arg !== "function")]);

beforeEach(() => {
  calls = [];
  answers = {};
  plugins = {
    backgroundMode: { wakeUp: noted("wakeUp") },
    nativeStorage: { clear: noted("clear"), setItem: noted("setItem") },
  };
  // The same object, not a copy: a plugin that a test adds to plugins later is visible to the
  // device too.
  hostGlobals.phonePlugins = plugins as unknown as PhonePlugins;
  hostGlobals.phoneBridge = {
    call(service, action, args, success, failure) {
      calls.push([service, action, ...args]);
      // Three outcomes, all before call returns: an Error goes to failure, a listed answer to
      // success, and an unlisted action calls neither. The check with "in" lets null count as an
      // answer, which the push token test needs.
      const answer = answers[action];
      if (answer instanceof Error) failure(answer.message);
      else if (action in answers) success(answer);
    },
    exitApp: noted("exit"),
  };
  for (const level of ["log", "error"] as const) vi.spyOn(console, level).mockReturnValue();
});
afterEach(() => {
  // Goes first, because one test makes the localStorage getter throw; if it failed halfway, the
  // clearing below would throw as well.
  vi.restoreAllMocks();
  localStorage.clear();
  // Without this the registry of an iOS test would still be there for the Android tests after it.
  for (const name of ["phoneBridge", "phonePlugins", "pluginRegistry"] as const) delete hostGlobals[name];
});

test("Android keeps a copy of the page's storage, but not of the login", () => {
  const device = androidDevice(config, sounds);
  const remove = device.onPause(noted("paused"));
  document.dispatchEvent(new Event("pause"));
  // The page's storage is empty here, and then the native copy isn't even cleared.
  expect(calls).toEqual([["paused"]]);

  localStorage.setItem("authToken", '"s3cret"');
  localStorage.setItem("drawerOpened", "true");
  document.dispatchEvent(new Event("pause"));
  // The text true arrives as JSON, with its quotes, and authToken is missing. The copy is complete
  // before the pause handler runs.
  expect(calls.slice(1)).toEqual([["clear"], ["setItem", "drawerOpened", '"true"'], ["paused"]]);
  remove();
  document.dispatchEvent(new Event("pause"));
  device.closeApp!();
  // Entries 0 to 3 come from the first two pauses. The pause after remove() and closeApp together
  // add one copy and the exit, with no "paused". The splice empties the list for the next
  // comparison.
  expect(calls.splice(0).slice(4)).toEqual([["clear"], ["setItem", "drawerOpened", '"true"'], ["exit"]]);

  // Some browsers throw on the mere access to localStorage when it is blocked. Closing must still
  // reach the exit.
  vi.spyOn(window, "localStorage", "get").mockImplementation(() => {
    throw new DOMException("Access is denied", "SecurityError");
  });
  device.closeApp!();
  expect(calls).toEqual([["exit"]]);
  vi.restoreAllMocks();
});

test("Android asks its native service for problems and fixes, except background refresh", async () => {
  const device = androidDevice(config, sounds);
  answers = { isReadCallLogDenied: true, isPowerSaveModeEnabled: new Error("no answer") };
  expect(await device.isReadCallLogDenied(signal)).toBe(true);
  await expect(device.isPowerSaveModeEnabled(signal)).rejects.toThrow("no answer");
  // Answered without the bridge: with no answer listed for it, a question to the host would stay
  // pending for good.
  expect(await device.isBackgroundRefreshPermissionDenied(signal)).toBe(false);
  device.fixBackgroundRefreshPermission();
  device.fixReadCallLog();
  const asked = ["isReadCallLogDenied", "isPowerSaveModeEnabled", "fixReadCallLog"];
  // The two background refresh calls are absent from this list, which proves that they never
  // reached the host.
  expect(calls).toEqual(asked.map((action) => ["VEK", action]));
});

test("A request of the phone answers with its response or the host's text", async () => {
  const device = androidDevice(config, sounds);
  answers = { fetch: { status: 500, text: "broken" } };
  const request = { method: "FetchPost", url: "http://register/", ssl: false } as const;
  // Here ok means that a response arrived, whatever its status: 500 is still a value. Only a
  // failure of the host gives ok: false, and that as a result, not a rejection.
  expect(await device.fetch(request, signal)).toEqual({ ok: true, value: { status: 500, text: "broken" } });
  // The request had no body, yet a POST goes out with an empty JSON object.
  expect(calls).toEqual([["VEK", "fetch", "http://register/", false, { method: "POST", body: "{}" }]]);
  answers = { fetch: new Error("no route to host") };
  expect(await device.fetch({ ...request, method: "FetchGet" }, signal)).toEqual({
    ok: false,
    error: "no route to host",
  });
});

test("Android's push messages and token come from the native service", async () => {
  const device = androidDevice(config, sounds);
  const received = vi.fn<(message: PushMessage) => void>();
  // Must be set before onPushNotification, since the bridge answers onMessage the moment it is
  // called.
  answers = { getToken: null, onMessage: { notification: null, payload: { sync: "[]" } } };
  expect(await device.registerPushToken(signal)).toBeUndefined();
  device.onPushNotification(received);
  expect(received.mock.calls).toEqual([[{ messageId: undefined, notification: null, payload: { sync: "[]" } }]]);
  answers = { getToken: "t0ken" };
  expect(await device.registerPushToken(signal)).toBe("t0ken");
});

test.for<[environment: AppConfig["environment"], channel: keyof typeof deployment.androidPackageUrls]>([
  ["production", "production"],
  ["test", "development"],
])("In %s Android installs the package of the %s channel", ([environment, channel]) => {
  const urls = vi.spyOn(deployment, "androidPackageUrls", "get");
  // Each address is the name of its channel, so the address noted by download tells which channel
  // was chosen.
  urls.mockReturnValue({ production: "production", beta: "beta", staging: "staging", development: "development" });
  plugins["packageUpdater"] = {
    // Reports progress, success and failure in one go, so that one run passes through all the
    // callbacks.
    download(url: string, success: () => void, failure: Answer, onProgress: (percent: number) => void) {
      calls.push(url);
      onProgress(42);
      success();
      failure("disk full");
    },
    install: (_: () => void, failure: Answer) => failure("not allowed"),
  };
  const { upgradeAction } = androidDevice({ ...config, environment }, sounds);
  (upgradeAction as Extract<UpgradeAction, { readonly tag: "DownloadAndInstall" }>).start({
    onProgress: noted("progress"),
    onDownloadSuccess: noted("downloaded"),
    onError: noted("error"),
  });
  // The refused installation comes before the full disk because install is started inside the
  // download's success callback, before failure is called.
  expect(calls).toEqual([channel, ["progress", 42], ["downloaded"], ["error", "not allowed"], ["error", "disk full"]]);
});

test("The builds for stores lead to their own store only", () => {
  vi.spyOn(deployment, "playStoreUrl", "get").mockReturnValue("https://play");
  vi.spyOn(deployment, "appStoreUrl", "get").mockReturnValue("https://apps");
  // Gives the order play on Android, play on iOS, appstore on Android, appstore on iOS; hence the
  // two undefined in the middle.
  const actions = (["play", "appstore"] as const).flatMap((securityPolicy) =>
    [androidDevice, iosDevice].map((create) => create({ ...config, securityPolicy }, sounds).upgradeAction),
  );
  expect(actions).toEqual([
    { tag: "OpenStorePage", url: "https://play" },
    undefined,
    undefined,
    { tag: "OpenStorePage", url: "https://apps" },
  ]);
});

test("A sound wakes the phone first", () => {
  androidDevice(config, sounds).playAlert();
  // bringToForeground gets no answer here, so the sound must not wait for one.
  expect(calls).toEqual([["wakeUp"], ["VEK", "bringToForeground"], "vek_alert"]);
});

test("A Bluetooth scan gives each device once, under the last name heard", async () => {
  const { bluetooth } = androidDevice(config, sounds);
  // Device 1 gets its name from a later entry, and the final null doesn't erase "New bar" of
  // device 2. The plugin reads this variable at each scan, so the test can replace it below.
  let found: Json = [
    { address: "1" },
    { address: "2", name: "Bar" },
    { address: "1", name: "Kitchen", class: 1664 },
    { address: "2", name: "New bar" },
    { address: "2", name: null },
  ];
  plugins["bluetoothSerial"] = {
    discoverUnpaired: (success: Answer) => success(found),
    isConnected: (_: Answer, failure: Answer) => failure("Not connected"),
    connect: (address: string, _: Answer, failure: Answer) => failure(`${address} is off`),
    write: (bytes: ArrayBuffer, success: Answer) => success(calls.push([...new Uint8Array(bytes)])),
  };
  expect(await bluetooth.discoverUnpaired(signal)).toEqual([
    { address: "1", name: "Kitchen" },
    { address: "2", name: "New bar" },
  ]);
  // An entry without an address makes the whole scan fail; it isn't skipped.
  found = [{ name: "Kitchen" }];
  await expect(bluetooth.discoverUnpaired(signal)).rejects.toThrow("Decoding error on FFI boundary: ");
  // The plugin reports "not connected" as a failure, which the device turns into false, while a
  // failed connect does reject.
  expect(await bluetooth.isConnected(signal)).toBe(false);
  await expect(bluetooth.connect("1", signal)).rejects.toThrow("1 is off");
  // A view of bytes 1 and 2 in a buffer of four. Handing over the view's underlying buffer would
  // send 0 and 3 too.
  await bluetooth.write(Uint8Array.of(0, 1, 2, 3).subarray(1, 3), signal);
  expect(calls).toEqual([[1, 2]]);
});

test("Positions are uploaded with the caller's settings, until the server needs no more", () => {
  let abortRequested = (): void => {};
  plugins["backgroundGeolocation"] = {
    activityProvider: 1,
    configure: noted("configure"),
    // Keeps the handler whatever the event's name, so the test can play the server's refusal
    // itself.
    on: (_: string, handler: () => void) => (abortRequested = handler),
    stop: noted("stop"),
  };
  androidDevice(config, sounds).backgroundLocation!.initialize({ url: "/location", interval: 500 });
  // The interval and url are the caller's; fastestInterval is the device's own, and
  // locationProvider equals the plugin's activityProvider.
  const settings = { interval: 500, fastestInterval: 5000, locationProvider: 1, url: "/location" };
  expect(calls).toMatchObject([
    ["configure", { ...settings, postTemplate: { isFromMockProvider: expect.anything() } }],
  ]);
  abortRequested();
  expect(calls[1]).toEqual(["stop"]);
});

/**
 * Installs a registry with the given native methods and permission answer, then creates the device
 * on it.
 */
function startIos(native: PluginRegistry["plugins"]["VekNative"], permission: () => Promise<{ receive: string }>) {
  let receive: (event: { readonly notification: JsonObject }) => void = () => {};
  hostGlobals.pluginRegistry = {
    getPlatform: () => "ios",
    plugins: {
      VekNative: native,
      PushMessaging: {
        requestPermissions: permission,
        getToken: () => Promise.resolve({ token: "t0ken" }),
        addListener: (_, handler) => (receive = handler),
      },
    },
  };
  // receive is handed out through a function because the device sets it only when it adds its
  // listener; the plain value would still be the empty handler.
  return { device: iosDevice({ ...config, platform: "IOS" }, sounds), receive: () => receive };
}

test("iOS asks its own plugin", async () => {
  const { device } = startIos(
    {
      isLocationServiceDisabled: () => Promise.resolve({ denied: true }),
      fixLocationPermission: async () => noted("fixLocationPermission")(),
      // Fails with the request as its text, so the error below shows exactly what the plugin was
      // given.
      fetch: (request) => Promise.reject(new Error(JSON.stringify(request))),
    },
    () => expect.unreachable(),
  );
  expect(await device.isLocationServiceDisabled(signal)).toBe(true);
  expect(await device.isReadCallLogDenied(signal)).toBe(false);
  // The plugin has no such method here, and the call must pass without throwing or leaving a note.
  device.fixLocationService();
  device.fixLocationPermission();
  expect(calls).toEqual([["fixLocationPermission"]]);
  expect(await device.fetch({ method: "FetchGet", url: "u", ssl: true }, signal)).toEqual({
    ok: false,
    error: '{"url":"u","ssl":true,"options":{"method":"GET"}}',
  });
});

test("iOS registers for push messages when the user allows them", async () => {
  const register = (permission: () => Promise<{ receive: string }>) =>
    startIos({}, permission).device.registerPushToken(signal);
  expect(await register(() => Promise.resolve({ receive: "granted" }))).toBe("t0ken");
  await expect(register(() => Promise.resolve({ receive: "denied" }))).rejects.toThrow("denied");
  // A refusal rejects, but when the question itself fails the result is just no token.
  expect(await register(() => Promise.reject(new Error("no plugin")))).toBeUndefined();
});

test("iOS reads a push message from its data", () => {
  // Listening for messages must not ask the user for permission: the request would throw.
  const { device, receive } = startIos({}, () => expect.unreachable());
  const received = vi.fn<(message: PushMessage) => void>();
  device.onPushNotification(received);
  // The identifier is taken from the data and also stays in the payload; the notification comes
  // from aps.
  receive()({ notification: { data: { "gcm.message_id": "7", sync: "[]" }, aps: { alert: "New order" } } });
  receive()({ notification: { data: {} } });
  expect(received.mock.calls).toEqual([
    [{ messageId: "7", payload: { "gcm.message_id": "7", sync: "[]" }, notification: { alert: "New order" } }],
    [{ messageId: undefined, payload: {}, notification: null }],
  ]);
});
