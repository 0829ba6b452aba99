/*
 * Runs the desktop device against a hand-made shell and checks what passes between them in both
 * directions. The first test goes through `selectMobileDevice`, which reads the bridges from the
 * shared globals; the others build the device directly with just the parts of the bridge they
 * need. Since bridges, page settings and the chosen device are global, they are removed after each
 * test so that none leaks into the next.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppConfig } from "./appConfig.ts";
import { desktopDevice } from "./desktop.ts";
import { hostGlobals } from "./hostGlobals.ts";
import type { DesktopBridge, DesktopPushReceiver, PhoneBridge } from "./hostGlobals.ts";
import type { MobileDevice, PushMessage } from "./mobileDevice.ts";
import { selectMobileDevice } from "./selectDevice.ts";

const config = { appVersion: "1", platform: "Linux", securityPolicy: "unrestricted" } as AppConfig;
const { signal } = new AbortController();
const page = globalThis as { config?: unknown; _mobileDevice?: MobileDevice };
/**
 * The cast lets a test pass a partial bridge. That works because the device reaches for most of
 * the shell's functions only when the matching operation is called.
 */
const start = (shell: Partial<DesktopBridge>, platform: AppConfig["platform"] = "Linux") =>
  desktopDevice({ ...config, platform }, shell as DesktopBridge);

beforeEach(() => {
  for (const level of ["log", "warn", "error", "debug"] as const) vi.spyOn(console, level).mockReturnValue();
  vi.spyOn(document, "addEventListener").mockReturnValue(); // a device listens to every touch as long as the page lives
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
  delete page.config;
  delete page._mobileDevice;
  for (const name of ["desktopBridge", "phoneBridge"] as const) delete hostGlobals[name];
});

// The bridges decide, not the platform: a phone bridge wins even beside a desktop one, and a
// desktop bridge gives three kinds of printer also when the platform is Android. With neither, a
// device without printers is left.
test.for<[bridges: string, platform: AppConfig["platform"], printers: number, isPhone: boolean]>([
  ["phone", "Android", 3, true],
  ["phone", "Web", 2, true],
  ["phone desktop", "IOS", 2, true],
  ["desktop", "Android", 3, false],
  ["", "Android", 0, false],
])("With the bridges '%s' and the platform %s the right device is chosen", ([bridges, platform, printers, isPhone]) => {
  if (bridges.includes("phone")) hostGlobals.phoneBridge = {} as PhoneBridge;
  if (bridges.includes("desktop")) hostGlobals.desktopBridge = {} as DesktopBridge;
  selectMobileDevice({ ...config, platform }, () => {});
  expect(page._mobileDevice).toMatchObject({ isMobileDevice: isPhone });
  expect(page._mobileDevice!.supportedPrinters).toHaveLength(printers);
});

test.for<[platform: AppConfig["platform"], manufacturer: string | undefined, autostart: boolean]>([
  ["Windows", undefined, true],
  ["Linux", undefined, false],
  ["Macos", undefined, false],
  ["IOS", "Apple", false],
])(
  "On %s the device tells who made it, and starts with the system where it can",
  ([platform, manufacturer, starts]) => {
    const device = start({}, platform);
    expect(device.getDeviceName()).toBe(`Desktop ${platform}`);
    expect(device.getDeviceInfo()).toMatchObject({ manufacturer, platform });
    // The operation itself is absent where autostart isn't possible, so callers can tell from its
    // presence whether to offer it.
    expect(device.mEnableAutostart !== undefined).toBe(starts);
  },
);

test("A notification replaces the one with its id, and can be taken back", async () => {
  const shown: string[] = [];
  class FakeNotification {
    /**
     * The device logs the answer and goes on whatever it is, so "denied" still leads to a
     * notification here.
     */
    static requestPermission = () => Promise.resolve("denied");
    readonly close: () => void;
    constructor(title: string) {
      shown.push(title);
      // Must run once per notification: for a title already gone `indexOf` gives -1, and `splice`
      // would then take away the last title instead.
      this.close = () => void shown.splice(shown.indexOf(title), 1);
    }
  }
  vi.stubGlobal("Notification", FakeNotification);
  const device = start({});
  for (const title of ["one order", "two orders"]) device.scheduleNotification({ id: 43, title, text: "" });
  device.scheduleNotification({ id: 870, title: "upgrade", text: "" });
  // Each notification first waits for the permission, so the list fills later. The second one with
  // id 43 closes "one order" before it appears, which leaves two of the three titles.
  await expect.poll(() => shown).toEqual(["two orders", "upgrade"]);
  device.clearNotification(43);
  // The second call finds no entry for 43 and closes nothing. Were the old notification closed
  // again, "upgrade" would vanish from the list.
  device.clearNotification(43);
  expect(shown).toEqual(["upgrade"]);
});

test("The shell prints and sends requests", async () => {
  const printSilent = vi.fn<DesktopBridge["printSilent"]>().mockResolvedValueOnce(undefined);
  const fetchNode = vi.fn<DesktopBridge["fetchNode"]>().mockResolvedValueOnce({ status: 200, text: "{}" });
  const getPrinters = () => [{ displayName: "Office", name: "HP_1" }];
  const device = start({ printSilent, fetchNode, getPrinters });
  expect(device.listPrinters()).toEqual([{ name: "Office", systemName: "HP_1" }]);
  const job = { printerName: undefined, html: "<p>", copies: 2 };
  await device.printSilent(job, signal);
  // The missing printer name reaches the shell as null, not as undefined.
  expect(printSilent.mock.calls).toEqual([[{ deviceName: null, html: "<p>", copies: 2 }]]);
  printSilent.mockRejectedValueOnce(new Error("out of paper"));
  // A failed print rejects, so the caller has to catch it; a failed request below is instead
  // fulfilled with `ok: false` and the error's text.
  await expect(device.printSilent(job, signal)).rejects.toThrow("out of paper");

  const request = { method: "FetchPost", url: "http://register/", ssl: true } as const;
  expect(await device.fetch(request, signal)).toEqual({ ok: true, value: { status: 200, text: "{}" } });
  // The request names no body, so an empty JSON object is posted.
  expect(fetchNode.mock.calls).toEqual([["http://register/", true, { method: "post", body: "{}" }]]);
  fetchNode.mockRejectedValueOnce(new Error("no route"));
  expect(await device.fetch(request, signal)).toEqual({ ok: false, error: "no route" });
});

/**
 * A receiver that gives the chosen answer from within `startNotificationService`, before that call
 * returns. A device that registered its handlers only afterwards would miss it. For "silent" no
 * handler is ever registered, so nothing happens.
 */
function pushReceiver(answer: "started" | "failed" | "silent") {
  const handlers: { [event: string]: (event: unknown, value: never) => void } = {};
  const listen = (event: string) => (handler: (event: unknown, value: never) => void) =>
    void (handlers[event] = handler);
  const receiver: DesktopPushReceiver = {
    startNotificationService: (sender) => handlers[answer]?.({}, `token for ${sender}` as never),
    onNotificationServiceStarted: listen("started"),
    onNotificationServiceError: listen("failed"),
    onNotificationReceived: listen("received"),
    onTokenUpdated: listen("updated"),
  };
  return { receiver, handlers };
}

test("The push receiver gives a token, or none after five seconds", async () => {
  vi.useFakeTimers();
  const register = async (answer: Parameters<typeof pushReceiver>[0]) => {
    delete page.config; // without it there are no analytics
    const device = start({ pushReceiver: pushReceiver(answer).receiver });
    // Set after the device is made, since the sender id is read only when the token is asked for.
    page.config = { firebase: { messagingSenderId: "12" } };
    return device.registerPushToken(signal);
  };
  expect(await register("started")).toBe("token for 12");
  expect(await register("failed")).toBeUndefined();
  const silent = register("silent");
  await vi.advanceTimersByTimeAsync(4999);
  // `silent` stands first in the race, so it would win if it had settled by now. "waiting"
  // therefore shows that 4999 milliseconds aren't enough, and the next one ends the wait.
  expect(await Promise.race([silent, Promise.resolve("waiting")])).toBe("waiting");
  await vi.advanceTimersByTimeAsync(1);
  expect(await silent).toBeUndefined();
  delete page.config;
  // Missing settings are an error, unlike a service that fails or stays silent, which merely gives
  // no token.
  await expect(start({ pushReceiver: pushReceiver("started").receiver }).registerPushToken(signal)).rejects.toThrow(
    "No web firebase config",
  );
});

test("The push receiver's messages are handed on", () => {
  const { receiver, handlers } = pushReceiver("started");
  const received = vi.fn<(message: PushMessage) => void>();
  start({ pushReceiver: receiver }).onPushNotification(received);
  handlers["received"]!({}, { fcmMessageId: "7", data: { sync: "[]" } } as never);
  // A message that isn't an object is treated like an empty one: the handler is still called, with
  // nothing in it.
  handlers["received"]!({}, null as never);
  expect(received.mock.calls).toEqual([
    [{ messageId: "7", payload: { sync: "[]" }, notification: null }],
    [{ messageId: undefined, payload: null, notification: null }],
  ]);
});
