/*
 * Builds the page's view of the device inside the iOS app. Settings checks, fixes and network
 * requests go by method name to the app's native plugin, push messages to a separate plugin, and
 * the rest comes from services for phones in general. Questions wait for their answer under an
 * abort signal, whereas commands are sent off and their failures dropped. Push registration asks
 * for permission before it asks for the token.
 */
import type { Json } from "../core/schema.ts";
import { abortable } from "../core/task.ts";
import { deployment } from "../model/deployment.ts";
import type { AppConfig } from "./appConfig.ts";
import { iosPosition, phoneBackgroundLocation } from "./backgroundLocation.ts";
import { hostGlobals } from "./hostGlobals.ts";
import type { PushMessagingPlugin } from "./hostGlobals.ts";
import { byName, deliverPushMessage } from "./mobileDevice.ts";
import type { MobileDevice } from "./mobileDevice.ts";
import { fetchResult, phoneFetchOptions } from "./nativeFetch.ts";
import { vekNative } from "./nativePlugin.ts";
import { phoneServices, storePage } from "./phoneServices.ts";
import type { SoundPlayer } from "./sounds.ts";

/**
 * Each name is both the method on the device and the one called in the native plugin, so renaming
 * one here changes both.
 */
const checks = [
  "isBackgroundRefreshPermissionDenied",
  "isLocationServiceDisabled",
  "isLocationPermissionDenied",
  "isBackgroundLocationPermissionDenied",
  "isFullAccuracyLocationDenied",
  "isNotificationPermissionDenied",
] as const;
const fixes = [
  "fixBackgroundRefreshPermission",
  "fixLocationPermission",
  "fixBackgroundLocationPermission",
  "fixFullAccuracyLocation",
  "fixNotificationPermission",
] as const;

async function callPlugin(method: string, argument?: unknown): Promise<unknown> {
  const plugin = vekNative();
  // Thrown inside an async function, so callers meet a missing plugin or method as a rejection,
  // not as a direct throw.
  if (plugin?.[method] === undefined) throw new Error(`The app's native plugin has no ${method}`);
  return plugin[method](argument);
}
/** A call whose answer nobody needs. */
const tellPlugin = (method: string, argument?: unknown): void => void callPlugin(method, argument).catch(() => {});

/**
 * Each check must answer with an object holding `denied`, even those named for something disabled.
 * The cast doesn't verify this.
 */
const isDenied = async (check: string, signal: AbortSignal): Promise<boolean> =>
  ((await abortable(callPlugin(check), signal)) as { readonly denied: boolean }).denied;

function pushPlugin(): PushMessagingPlugin {
  // In `registerPushToken` this is thrown inside `answered`, which logs it and gives undefined.
  // The two methods that add listeners pass it on to their caller.
  if (hostGlobals.pluginRegistry === undefined) throw new Error("The app's push plugin is missing");
  return hostGlobals.pluginRegistry.plugins.PushMessaging;
}

/** What the plugin answers, or undefined when it can't. */
async function answered<T>(request: () => Promise<T>, signal: AbortSignal): Promise<T | undefined> {
  try {
    // `request()` is called inside the try, so a direct throw is handled like a rejected promise.
    return await abortable(request(), signal);
  } catch (error) {
    // An abort is passed on; otherwise a cancelled registration would look like a plugin without a
    // token.
    if (signal.aborted) throw error;
    console.error("[vek:fcm] Unable to register for push messages", error);
    return undefined;
  }
}

/**
 * Ends in one of three ways: a token, undefined when the plugin couldn't answer, or an error
 * carrying the plugin's own word when permission is refused.
 */
async function registerPushToken(signal: AbortSignal): Promise<string | undefined> {
  const permission = await answered(() => pushPlugin().requestPermissions(), signal);
  if (permission === undefined) return undefined;
  if (permission.receive !== "granted") {
    console.error("[vek:fcm] Push messaging is not allowed");
    throw new Error(permission.receive);
  }
  console.log("[vek:fcm] Push messaging is allowed");
  const registration = await answered(() => pushPlugin().getToken(), signal);
  if (registration !== undefined) console.log("[vek:fcm] Device token received");
  return registration?.token;
}

/** The page in the iOS app. */
export function iosDevice(config: AppConfig, sounds: SoundPlayer): MobileDevice {
  return {
    ...phoneServices(sounds),
    ...byName(checks, (check) => (signal: AbortSignal) => isDenied(check, signal)),
    ...byName(fixes, (fix) => () => tellPlugin(fix)),
    // The handler itself is the plugin's argument. If registering it fails, `tellPlugin` swallows
    // the error.
    onConfigurationChanged: (handler) => tellPlugin("onConfigurationChanged", handler),

    registerPushToken,
    onPushNotification: (handler) =>
      void pushPlugin().addListener("notificationReceived", ({ notification = {} }) => {
        console.log(`[vek:fcm] New FCM message: ${JSON.stringify(notification)}`);
        const { data = null, aps = null } = notification;
        // The key contains a dot and is a single name, not a path. With `{"gcm.message_id": "7"}`
        // as data the id is "7"; without data it is null, and the message is still delivered.
        const messageId = (data as { readonly [key: string]: Json } | null)?.["gcm.message_id"] ?? null;
        deliverPushMessage({ messageId, payload: data, notification: aps }, "VEK plugin", handler);
      }),
    onTokenRefresh: (handler) =>
      void pushPlugin().addListener("tokenReceived", ({ token }) => {
        console.log("[vek:fcm] Device token updated");
        // The event's type allows a missing token, and then the handler isn't called.
        if (token !== undefined) handler(token);
      }),

    backgroundLocation: phoneBackgroundLocation(iosPosition),
    supportedPrinters: ["FiscalNetwork", "VoucherNetwork"],
    upgradeAction: config.securityPolicy === "appstore" ? storePage(deployment.appStoreUrl) : undefined,
    fetch: (request, signal) =>
      fetchResult(
        callPlugin("fetch", { url: request.url, ssl: request.ssl, options: phoneFetchOptions(request) }),
        signal,
      ),
  };
}
