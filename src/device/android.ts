import { errorText } from "../core/errorText.ts";
import type { Json } from "../core/schema.ts";
import { abortable } from "../core/task.ts";
import { deployment } from "../model/deployment.ts";
import { deviceItems } from "../model/storedItems.ts";
import type { AppConfig, Environment } from "./appConfig.ts";
import { androidPosition, phoneBackgroundLocation } from "./backgroundLocation.ts";
import { captureUserReportedErrorMessage } from "./crashReports.ts";
import { hostGlobals } from "./hostGlobals.ts";
import { byName, deliverPushMessage, deviceChecks, deviceFixes, idleDevice } from "./mobileDevice.ts";
import type { Download, MobileDevice, UpgradeAction } from "./mobileDevice.ts";
import { fetchResult, phoneFetchOptions } from "./nativeFetch.ts";
import { callNative, listenNative } from "./nativePlugin.ts";
import { phonePlugins, tellNative } from "./phonePlugins.ts";
import { phoneServices, storePage } from "./phoneServices.ts";
import type { SoundPlayer } from "./sounds.ts";

function storedKeys(): readonly string[] {
  try {
    return Object.keys(localStorage);
  } catch {
    return []; // the page's storage is blocked
  }
}

/** Copies the page's storage into the phone's own, without the login. Waits for nothing: the app may be about to end. */
function backUpLocalStorage(): void {
  const keys = storedKeys();
  if (keys.length === 0) return;
  console.log("[NativeStorage] Backing up local storage");
  const { nativeStorage } = phonePlugins();
  nativeStorage.clear(
    () => {},
    (error) => console.error(`[NativeStorage] Unable to clear: ${errorText(error)}`),
  );
  for (const key of keys.filter((name) => name !== deviceItems.authToken.key)) {
    nativeStorage.setItem(
      key,
      JSON.stringify(localStorage.getItem(key)),
      () => console.log(`[NativeStorage] Saved ${key}`),
      (error) => {
        captureUserReportedErrorMessage("NativeStorage save error", undefined, {});
        console.error(`[NativeStorage] Unable to save ${key}: ${errorText(error)}`);
      },
    );
  }
}

function packageUrl(environment: Environment): string {
  const { androidPackageUrls: urls } = deployment;
  return environment === "test" ? urls.development : urls[environment];
}

function downloadAndInstall(url: string, { onProgress, onDownloadSuccess, onError }: Download): void {
  const { packageUpdater } = phonePlugins();
  const fail = (error: unknown): void => onError(errorText(error));
  packageUpdater.download(
    url,
    () => {
      onDownloadSuccess();
      packageUpdater.install(() => console.log("[Upgrade] Installed"), fail);
    },
    fail,
    (percent) => {
      console.log(`[Upgrade] Downloaded ${percent}%`);
      onProgress(percent);
    },
  );
}

function upgradeAction({ environment, securityPolicy }: AppConfig): UpgradeAction | undefined {
  switch (securityPolicy) {
    case "play":
      return storePage(deployment.playStoreUrl);
    case "unrestricted":
      return {
        tag: "DownloadAndInstall",
        start: (download) => downloadAndInstall(packageUrl(environment), download),
      };
    case "appstore":
      return undefined;
  }
}

const ask = (action: string, signal: AbortSignal): Promise<unknown> => abortable(callNative("VEK", action), signal);

/** The page in the Android app. */
export function androidDevice(config: AppConfig, sounds: SoundPlayer): MobileDevice {
  const shared = phoneServices(sounds);
  return {
    ...shared,
    ...byName(deviceChecks, (check) => async (signal: AbortSignal) => (await ask(check, signal)) === true),
    ...byName(deviceFixes, (fix) => () => tellNative(fix)),
    isBackgroundRefreshPermissionDenied: idleDevice.isBackgroundRefreshPermissionDenied,
    fixBackgroundRefreshPermission: idleDevice.fixBackgroundRefreshPermission,
    onConfigurationChanged: (handler) => listenNative("VEK", "onConfigurationChanged", [], handler),

    onPause: (handler) =>
      shared.onPause(() => {
        backUpLocalStorage();
        handler();
      }),
    closeApp() {
      backUpLocalStorage();
      hostGlobals.phoneBridge?.exitApp();
    },

    isVekCallerEnabled: async (signal) => (await ask("isVekCallerEnabled", signal)) === true,
    enableVekCaller: (on) => tellNative("enableVekCaller", on),
    configureVekCaller: (caller) =>
      tellNative(
        "configureVekCaller",
        caller.restaurantId,
        caller.reportUrl,
        caller.authToken,
        caller.localeName,
        caller.appVersion,
        caller.securityPolicy,
        caller.notificationTitle,
        caller.notificationText,
      ),

    registerPushToken: async (signal) => ((await ask("getToken", signal)) as string | null) ?? undefined,
    onPushNotification: (handler) =>
      listenNative("VEK", "onMessage", [], (message) => deliverPushMessage(message as Json, "VEK plugin", handler)),
    onTokenRefresh: (handler) => listenNative("VEK", "onTokenRefresh", [], (token) => handler(token as string)),

    backgroundLocation: phoneBackgroundLocation(androidPosition),
    supportedPrinters: ["FiscalNetwork", "VoucherNetwork", "Bluetooth"],
    upgradeAction: upgradeAction(config),
    fetch: (request, signal) =>
      fetchResult(callNative("VEK", "fetch", [request.url, request.ssl, phoneFetchOptions(request)]), signal),
  };
}
