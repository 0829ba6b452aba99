/*
 * Drives the phone's background geolocation plugin, which posts positions to a server in the form
 * of a JSON template. `initialize` hands the template and the settings to the plugin and
 * subscribes once to the server's request to stop; the other operations pass straight on to the
 * plugin.
 */
import type { JsonObject } from "../core/schema.ts";
import type { BackgroundGeolocation } from "./hostGlobals.ts";
import type { BackgroundLocation } from "./mobileDevice.ts";
import { phonePlugins } from "./phonePlugins.ts";

/** The body posted for each position; the plugin fills in the values. */
export const iosPosition = {
  time: "@time",
  coordinates: { lat: "@latitude", lon: "@longitude" },
  accuracy: "@accuracy",
  altitude: "@altitude",
  speed: "@speed",
  bearing: "@bearing",
  provider: "@provider",
};
export const androidPosition = {
  ...iosPosition,
  isFromMockProvider: "@isFromMockProvider",
  mockLocationsEnabled: "@mockLocationsEnabled",
};

/**
 * Looked up at each use, so neither loading the module nor creating the object touches the
 * plugins.
 */
const plugin = (): BackgroundGeolocation => phonePlugins().backgroundGeolocation;

/** Uploads positions in the form of the template. */
export function phoneBackgroundLocation(postTemplate: JsonObject): BackgroundLocation {
  let isListening = false;
  return {
    initialize(options) {
      const { activityProvider, highAccuracy } = plugin();
      // The caller's options come last and win over the defaults, for example over the interval of
      // 20,000.
      plugin().configure({
        locationProvider: activityProvider,
        desiredAccuracy: highAccuracy,
        debug: false,
        interval: 20_000,
        fastestInterval: 5000,
        activitiesInterval: 10_000,
        postTemplate,
        notificationIconSmall: "@mipmap/icon_notification",
        notificationIconColor: "#1B1543",
        startForeground: true,
        ...options,
      });
      // A repeated `initialize` renews the settings but must not add a second listener, or one
      // abort would be handled twice.
      if (isListening) return;
      isListening = true;
      plugin().on("abort_requested", () => {
        console.log("[BackgroundLocation] Server responded with 285 Updates Not Required");
        plugin().stop();
      });
    },
    setStopOnStill: (stop) => plugin().configure({ stopOnStillActivity: stop }),
    start: () => plugin().start(),
    stop: () => plugin().stop(),
  };
}
