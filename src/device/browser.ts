/*
 * Implements the device interface for a page in a plain browser, on top of an idle device whose
 * answers it replaces where the browser can do more. Push messages are the main part:
 * `newPushStart` tries to start them with the page and again once the user grants the permission,
 * and the device's operations wait for whichever attempt they need. Incoming messages reach the
 * handler both through the service worker and directly from the SDK. Sounds, Bluetooth and
 * printing are delegated or answered with fixed values.
 */
import { isObject } from "../core/schema.ts";
import type { Json, JsonObject } from "../core/schema.ts";
import { abortable, startTask } from "../core/task.ts";
import { translateText } from "../i18n/texts.ts";
import { allPrinterTypes } from "../model/printing/printer.ts";
import type { AppConfig } from "./appConfig.ts";
import { hostGlobals } from "./hostGlobals.ts";
import { deliverPushMessage, idleDevice } from "./mobileDevice.ts";
import type { MobileDevice, PushMessage } from "./mobileDevice.ts";
import { pushMessageJson, startWebPush } from "./pushSdk.ts";
import type { WebPush } from "./pushSdk.ts";
import { simulatedBluetooth } from "./simulatedBluetooth.ts";
import { newSoundPlayer, soundOperations } from "./sounds.ts";

/** The message that the worker's post carries: as the SDK forwards it, or as our own worker does. */
function forwardedMessage(data: Json): JsonObject | undefined {
  // Posts of any other shape give `undefined`, which the listener ignores.
  if (!isObject(data)) return undefined;
  const message =
    data["firebase-messaging-msg-type"] === "push-msg-received"
      ? data["firebase-messaging-msg-data"]
      : data["type"] === "fcm_message_received"
        ? data["payload"]
        : undefined;
  return isObject(message) ? message : undefined;
}

/** Notifies about a message that the user should see while the page is open. */
function showNotification(message: JsonObject): void {
  // The title lies under the single key "web.title", dot included, within `data`; without a text
  // there, nothing is shown.
  const title = isObject(message["data"]) ? message["data"]["web.title"] : undefined;
  if (typeof title !== "string") return;
  try {
    new Notification(title);
  } catch (error) {
    console.error("Unable to show a notification", error); // phone browsers only let workers do it
  }
}

/**
 * Both sources end in `receive`, but only messages from the SDK's own callback also show a
 * notification here.
 */
function listenForMessages(push: WebPush, handler: (message: PushMessage) => void): void {
  function receive(message: JsonObject): void {
    console.debug(`[Web Push Receiver] Notification received: ${JSON.stringify(message)}`);
    deliverPushMessage(pushMessageJson(message), "web push SDK", handler);
  }
  navigator.serviceWorker.addEventListener("message", ({ data }: MessageEvent<Json>) => {
    console.log(`[MobileDevice.Web] Received message from Service Worker: ${JSON.stringify(data)}`);
    const message = forwardedMessage(data);
    if (message) receive(message);
  });
  push.onMessage((message) => {
    showNotification(message);
    receive(message);
  });
}

/** Push messages start with the page, or else once the user has allowed them. */
function newPushStart(appVersion: string) {
  // The promise runs its executor at once, so `announce` is set before `start` can use it; the
  // compiler can't see that, hence the `!`.
  let announce!: (push: WebPush) => void;
  const started = new Promise<WebPush>((resolve) => (announce = resolve));
  async function start(): Promise<WebPush | undefined> {
    try {
      const push = await startWebPush(appVersion);
      // Without a push object `started` stays pending, and what waits for it runs only if a later
      // attempt succeeds.
      if (push) announce(push);
      return push;
    } catch (error) {
      console.error("Unable to start push messages", error);
      return undefined;
    }
  }
  const first = start();
  let latest = first;
  // A retry is chained to the latest attempt: it waits for one under way, keeps a push object that
  // exists and starts again only after `undefined`. Two attempts therefore never overlap.
  return { started, first, latest: () => latest, retry: () => void (latest = latest.then((push) => push ?? start())) };
}

async function requestToken(push: WebPush): Promise<string | undefined> {
  try {
    return await push.getToken();
  } catch (error) {
    console.error("Unable to register FCM token: ", error);
    return undefined;
  }
}

/** The page in a plain browser. */
export function webDevice(config: AppConfig): MobileDevice {
  const isTestRun = hostGlobals.E2E === true;
  let configurationChanged = (): void => {};
  const pushStart = newPushStart(config.appVersion);
  // For work that can wait for as long as it takes: it is held back until push messages have
  // started, which may be never.
  const whenStarted = (use: (push: WebPush) => void): void => startTask(async () => use(await pushStart.started));

  return {
    ...idleDevice,
    ...soundOperations(newSoundPlayer()),
    getDeviceName: () => "Web",
    getDeviceInfo: () => ({ ...idleDevice.getDeviceInfo(), platform: "Web", platformVersion: navigator.userAgent }),
    enableBackgroundStuff: () => console.log("[Fake Background] Enabled"),
    disableBackgroundStuff: () => console.log("[Fake Background] Disabled"),

    // Any start that gave nothing counts as denied, whether settings were lacking or an error was
    // caught. A test run never reports it.
    isNotificationPermissionDenied: async (signal) =>
      (await abortable(pushStart.latest(), signal)) === undefined && !isTestRun,
    fixNotificationPermission: () =>
      startTask(async () => {
        // A browser without the Notification API gets the same manual instructions as a denial.
        const answer = "Notification" in globalThis ? await Notification.requestPermission() : "denied";
        if (answer === "denied") return alert(translateText("deviceSetup.help.notificationPermissionWebManualFix"));
        // Must come before the callback: a check made by the handler then waits for the new
        // attempt instead of reading the old result.
        if (answer === "granted") pushStart.retry();
        configurationChanged();
      }),
    onConfigurationChanged: (handler) => void (configurationChanged = handler),

    async registerPushToken(signal) {
      const push = await abortable(pushStart.latest(), signal);
      return push && abortable(requestToken(push), signal);
    },
    onTokenRefresh: (handler) =>
      startTask(async () => {
        // If the first attempt failed, the token is fetched after a later one succeeds, as when
        // the permission is granted with the page already open.
        if (await pushStart.first) return; // the registration gives the token
        const token = await requestToken(await pushStart.started);
        if (token !== undefined) handler(token);
      }),
    onPushNotification: (handler) => whenStarted((push) => listenForMessages(push, handler)),
    analyticsSetUserId: (id) => whenStarted((push) => push.setUserId(id)),
    // Unlike the user's id, an event isn't kept for later: it is dropped if the latest attempt
    // gave no push object.
    logAnalytics: (name, parameters) => startTask(async () => (await pushStart.latest())?.logEvent(name, parameters)),

    printBackend: () => [{ tag: "WebPrint" }],
    bluetooth: simulatedBluetooth,
    supportedPrinters: isTestRun ? allPrinterTypes : [],
    upgradeAction: { tag: "ReloadApp" },
  };
}
