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
import {
  newSoundPlayer,
  playAlertSound,
  playIncomingOrderBell,
  playKdsBell,
  stopAllSounds,
  stopIncomingOrderBell,
} from "./sounds.ts";

/** The message that the worker's post carries: as the SDK forwards it, or as our own worker does. */
function forwardedMessage(data: Json): JsonObject | undefined {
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
  const title = isObject(message["data"]) ? message["data"]["web.title"] : undefined;
  if (typeof title !== "string") return;
  try {
    new Notification(title);
  } catch (error) {
    console.error("Unable to show a notification", error); // phone browsers only let workers do it
  }
}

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

/** The page in a plain browser. */
export function webDevice(config: AppConfig): MobileDevice {
  const isTestRun = hostGlobals.E2E === true;
  const sounds = newSoundPlayer();
  let configurationChanged = (): void => {};
  const pushReady: Promise<WebPush | undefined> = startWebPush(config.appVersion).catch((error: unknown) => {
    console.error("Unable to start push messages", error);
    return undefined;
  });
  const whenReady = (use: (push: WebPush) => void): void =>
    startTask(async () => {
      const push = await pushReady;
      if (push) use(push);
    });

  return {
    ...idleDevice,
    getDeviceName: () => "Web",
    getDeviceInfo: () => ({ ...idleDevice.getDeviceInfo(), platform: "Web", platformVersion: navigator.userAgent }),
    enableBackgroundStuff: () => console.log("[Fake Background] Enabled"),
    disableBackgroundStuff: () => console.log("[Fake Background] Disabled"),

    isNotificationPermissionDenied: async (signal) => (await abortable(pushReady, signal)) === undefined && !isTestRun,
    fixNotificationPermission: () =>
      startTask(async () => {
        const answer = "Notification" in globalThis ? await Notification.requestPermission() : "denied";
        if (answer === "denied") alert(translateText("deviceSetup.help.notificationPermissionWebManualFix"));
        else configurationChanged();
      }),
    onConfigurationChanged: (handler) => void (configurationChanged = handler),

    async registerPushToken(signal) {
      const push = await abortable(pushReady, signal);
      if (push === undefined) return undefined;
      try {
        return await abortable(push.getToken(), signal);
      } catch (error) {
        if (signal.aborted) throw error;
        console.error("Unable to register FCM token: ", error);
        return undefined;
      }
    },
    onPushNotification: (handler) => whenReady((push) => listenForMessages(push, handler)),
    analyticsSetUserId: (id) => whenReady((push) => push.setUserId(id)),
    logAnalytics: (name, parameters) => whenReady((push) => push.logEvent(name, parameters)),

    playAlert: () => playAlertSound(sounds),
    playIncomingOrder: () => playIncomingOrderBell(sounds),
    playKdsNewOrder: () => playKdsBell(sounds),
    stopNoise: () => stopAllSounds(sounds),
    stopIncomingOrder: () => stopIncomingOrderBell(sounds),

    printBackend: () => [{ tag: "WebPrint" }],
    bluetooth: simulatedBluetooth,
    supportedPrinters: isTestRun ? allPrinterTypes : [],
    upgradeAction: { tag: "ReloadApp" },
  };
}
