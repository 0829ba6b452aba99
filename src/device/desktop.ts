/*
 * Builds the `MobileDevice` for a page inside the desktop shell. It starts from the idle device
 * and lays sounds, system notifications and calls to the shell's bridge over it, so whatever isn't
 * replaced keeps its idle behaviour. Making the device already has effects: it may install the
 * socket shim, and it starts the analytics, for which later analytics calls wait. Push messages
 * and new tokens come the other way, from the shell's receiver to the handlers that callers
 * register.
 */
import { isObject } from "../core/schema.ts";
import { abortable, startTask } from "../core/task.ts";
import { hostTimer, withTimeout } from "../core/timer.ts";
import type { AppConfig } from "./appConfig.ts";
import { hostGlobals } from "./hostGlobals.ts";
import type { DesktopBridge, DesktopPushReceiver } from "./hostGlobals.ts";
import { deliverPushMessage, idleDevice } from "./mobileDevice.ts";
import type { LocalNotification, MobileDevice } from "./mobileDevice.ts";
import { fetchResult } from "./nativeFetch.ts";
import { pushMessageJson, readPushSettings, startWebAnalytics } from "./pushSdk.ts";
import type { WebAnalytics } from "./pushSdk.ts";
import { simulatedBluetooth } from "./simulatedBluetooth.ts";
import { installSocketShim } from "./socketShim.ts";
import { newSoundPlayer, soundOperations } from "./sounds.ts";

/** The system's notifications, each kept by its id so that it can be taken back. */
function systemNotifications(): Pick<MobileDevice, "scheduleNotification" | "clearNotification"> {
  // Holds at most one notification per id. An entry stays when the user dismisses its
  // notification; closing that one again does nothing.
  const shown = new Map<number, Notification>();
  const clearNotification = (id: number): void => {
    shown.get(id)?.close();
    shown.delete(id);
  };
  return {
    clearNotification,
    scheduleNotification({ id, title, text }: LocalNotification) {
      console.log(`[Notification] Scheduling ${id}`);
      startTask(async () => {
        const answer = await Notification.requestPermission();
        console.log(`[Notification] Permission: ${answer}`);
        // Has to come after the wait for the permission. If two calls with the same id wait
        // together, clearing earlier would find nothing for either, and the second would overwrite
        // the first's entry, leaving a notification that can't be taken back.
        clearNotification(id);
        shown.set(id, new Notification(title, { body: text }));
      });
    },
  };
}

/**
 * Gives the token, or undefined when the service fails or doesn't answer in time. Without a sender
 * id it throws, as there is nothing to register with.
 */
async function registerPushToken(receiver: DesktopPushReceiver, signal: AbortSignal): Promise<string | undefined> {
  const senderId = readPushSettings()?.messagingSenderId;
  if (senderId === undefined) throw new Error("No web firebase config");
  // The token is wrapped in an object so that a service that failed, `{ token: undefined }`,
  // differs from a timeout, which gives plain undefined and is logged separately below.
  const register = () =>
    new Promise<{ readonly token: string | undefined }>((resolve) => {
      // Both handlers are registered before the service is started, because the answer may come
      // during that very call. Only the first answer counts, as a promise settles once.
      receiver.onNotificationServiceStarted((_, token) => {
        console.log("[Desktop Push Receiver] Notification service started");
        resolve({ token });
      });
      receiver.onNotificationServiceError((_, error) => {
        console.error("[Desktop Push Receiver] Notification service failed", error);
        resolve({ token: undefined });
      });
      console.log(`[Desktop Push Receiver] Starting notification service for sender ${senderId}`);
      receiver.startNotificationService(senderId);
    });
  const answer = await withTimeout(hostTimer, 5000, register, signal);
  if (answer === undefined) {
    console.error("[Desktop Push Receiver] Starting notification service timed out after 5 seconds");
  }
  return answer?.token;
}

/** The page in the desktop application. */
export function desktopDevice(config: AppConfig, shell: DesktopBridge): MobileDevice {
  const { platform, appVersion } = config;
  const { pushReceiver } = shell;
  if (hostGlobals.SocketAPI !== undefined) installSocketShim(hostGlobals.SocketAPI);
  // A failed start is logged here once and becomes undefined, so the promise never rejects and
  // later calls don't each report the same failure.
  const analytics = startWebAnalytics(appVersion).catch((error: unknown) => {
    console.error("Unable to start analytics", error);
    return undefined;
  });
  // Callers return at once. What they log before the analytics are ready is passed on afterwards;
  // if the start failed, it is dropped.
  const withAnalytics = (use: (analytics: WebAnalytics) => void): void =>
    startTask(async () => {
      const started = await analytics;
      if (started) use(started);
    });

  // The order matters: later entries override earlier ones, so the idle device has to come first.
  return {
    ...idleDevice,
    ...soundOperations(newSoundPlayer()),
    ...systemNotifications(),
    getDeviceName: () => `Desktop ${platform}`,
    getDeviceInfo: () => ({
      ...idleDevice.getDeviceInfo(),
      manufacturer: platform === "IOS" ? "Apple" : undefined,
      platform,
    }),
    mEnableAutostart:
      platform === "Windows"
        ? async (on, signal) => {
            await abortable(shell.enableAutostart(on), signal);
          }
        : undefined,

    registerPushToken: (signal) => registerPushToken(pushReceiver, signal),
    onPushNotification: (handler) =>
      pushReceiver.onNotificationReceived((_, message) => {
        console.debug(`[Desktop Push Receiver] Notification received: ${JSON.stringify(message)}`);
        // Anything but an object is replaced by an empty message, so the handler still hears of
        // it.
        deliverPushMessage(pushMessageJson(isObject(message) ? message : {}), "web push SDK", handler);
      }),
    onTokenRefresh: (handler) =>
      pushReceiver.onTokenUpdated((_, token) => {
        console.log("[Desktop Push Receiver] Token updated");
        handler(token);
      }),
    analyticsSetUserId: (id) => withAnalytics((started) => started.setUserId(id)),
    logAnalytics: (name, parameters) => withAnalytics((started) => started.logEvent(name, parameters)),

    printBackend: () => [{ tag: "WebPrint" }, { tag: "ElectronPrint" }],
    bluetooth: simulatedBluetooth,
    // The names swap roles: the shell's `displayName` becomes `name`, and its `name` becomes
    // `systemName`. A printer shown as "Office" may be "HP_1" to the system.
    listPrinters: () => shell.getPrinters().map(({ displayName, name }) => ({ name: displayName, systemName: name })),
    async printSilent({ printerName, html, copies }, signal) {
      console.log("Printing start");
      await abortable(shell.printSilent({ deviceName: printerName ?? null, html, copies }), signal);
      console.log("Printing success");
    },
    tcpSocketsAvailable: true,
    supportedPrinters: ["FiscalNetwork", "VoucherNetwork", "System"],
    // A body is sent only with a post, and is "{}" if the caller gave none; for "FetchGet" a given
    // body is ignored.
    fetch: ({ method, url, ssl, body = "{}" }, signal) =>
      fetchResult(
        shell.fetchNode(url, ssl, method === "FetchGet" ? { method: "get" } : { method: "post", body }),
        signal,
      ),

    checkForUpgrades: (signal) => abortable(shell.attemptAutoUpgrade(), signal),
    upgradeAction: { tag: "RunShellUpgrade", run: () => shell.quitAndUpgrade() },
  };
}
