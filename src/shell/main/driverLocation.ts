import { onCleanup } from "../../core/environment.ts";
import type { BackgroundLocation } from "../../device/mobileDevice.ts";
import { combine, forEachDyn, holdUniqDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText } from "../../i18n/texts.ts";

interface DriverLocationEnv {
  readonly authToken: string;
  readonly backendUrl: string;
  /** The driver is on duty and his phone lets us know where it is. */
  readonly isTracked: Dynamic<boolean>;
  readonly isOnTrip: Dynamic<boolean>;
}

/** Uploads a driver's position, until the scope ends. While he stands still, only on a trip. */
export function trackDriverLocation(location: BackgroundLocation, env: DriverLocationEnv): void {
  const address = `${env.backendUrl}/api/v1/vek/location`;
  location.initialize({
    url: address,
    syncUrl: address,
    httpHeaders: { Authorization: `Token token="${env.authToken}"` },
    notificationTitle: translateText("views.delivery.locationTracking.notification.title"),
    notificationText: translateText("views.delivery.locationTracking.notification.text"),
  });
  const isTracked = holdUniqDyn(env.isTracked);
  const stopsOnStill = combine(env.isOnTrip, isTracked, (isOnTrip, tracked) => !(isOnTrip && tracked));
  forEachDyn((tracked) => (tracked ? location.start() : location.stop()), isTracked);
  forEachDyn(location.setStopOnStill, holdUniqDyn(stopsOnStill));
  onCleanup(location.stop);
}
