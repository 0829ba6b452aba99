/*
 * Builds the plugin registry that the program finds in the iOS app. The native plugin answers
 * permission checks from the link's state, passes fixes to the shared `fix`, and leaves fetching
 * and sounds to the phone app. The messaging plugin turns the simulator's pushes and new tokens
 * into the form its listeners expect.
 */
import type { PluginRegistry, PushMessagingPlugin } from "../../../src/device/hostGlobals.ts";
import type { DeviceCheck, DeviceFix } from "../../../src/device/mobileDevice.ts";
import type { HostLink } from "./link.ts";
import type { PhoneApp } from "./phoneApp.ts";
import { fix } from "./phoneBridge.ts";

/**
 * Each name becomes a method of the native plugin. `isLocationServiceDisabled` is the one check
 * here without a counterpart among the fixes.
 */
const checks: readonly DeviceCheck[] = [
  "isBackgroundRefreshPermissionDenied",
  "isLocationServiceDisabled",
  "isLocationPermissionDenied",
  "isBackgroundLocationPermissionDenied",
  "isFullAccuracyLocationDenied",
  "isNotificationPermissionDenied",
];
const fixes: readonly DeviceFix[] = [
  "fixBackgroundRefreshPermission",
  "fixLocationPermission",
  "fixBackgroundLocationPermission",
  "fixFullAccuracyLocation",
  "fixNotificationPermission",
];

const pushMessaging = (link: HostLink): PushMessagingPlugin => ({
  // A refusal is an ordinary answer, "denied", not a rejected promise. "never answers" gives a
  // promise that stays pending.
  requestPermissions: () =>
    link.state.pushRegistration === "never answers"
      ? new Promise(() => {})
      : Promise.resolve({ receive: link.state.pushRegistration === "works" ? "granted" : "denied" }),
  getToken: () => Promise.resolve({ token: link.token }),
  addListener(event, handler) {
    // Any event other than "tokenReceived" is treated as a wish to hear of pushes.
    if (event === "tokenReceived") return link.on("NewPushToken", ({ token }) => handler({ token }));
    // The id is written after the spread, so it wins over an entry of the same name in the data.
    // `aps` is null for a push without a notification, as `pushSync` makes them.
    link.on("Push", ({ push: { id, data, notification } }) =>
      handler({ notification: { data: { ...data, "gcm.message_id": id }, aps: notification } }),
    );
  },
});

/** The iOS app's plugins. */
export function iosRegistry(link: HostLink, app: PhoneApp): PluginRegistry {
  type Method = (argument?: unknown) => Promise<unknown>;
  // The checks look at the state at each call: with only `isLocationPermissionDenied` among the
  // problems, that method gives `denied: true` and the others false.
  const VekNative: { readonly [name: string]: Method } = {
    ...Object.fromEntries(
      checks.map((name): [string, Method] => [name, async () => ({ denied: link.state.problems.includes(name) })]),
    ),
    ...Object.fromEntries(fixes.map((name): [string, Method] => [name, async () => fix(link, name)])),
    async onConfigurationChanged(listener) {
      link.onProblemsChanged(listener as () => void);
    },
    fetch(request) {
      const { url, options } = request as { readonly url: string; readonly options: unknown };
      return app.fetch(url, options);
    },
    playNotification(sound) {
      const { soundName, isLooped } = sound as { readonly soundName: string; readonly isLooped: boolean };
      return app.play(soundName, isLooped);
    },
    // `async` makes a promise of it, which the type `Method` demands.
    stopNotification: async () => app.silence(),
  };
  return { getPlatform: () => "ios", plugins: { VekNative, PushMessaging: pushMessaging(link) } };
}
