import type { Backend } from "../backend/backend.ts";
import { errorText } from "../core/errorText.ts";
import type { Storage } from "../core/storage.ts";
import { scopedTasks } from "../core/task.ts";
import { readAppConfig } from "../device/appConfig.ts";
import type { AppConfig } from "../device/appConfig.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { forEachDyn } from "../fennic/dynamic.ts";
import { persistentRef } from "../fennic/persistent.ts";
import type { Ref } from "../fennic/ref.ts";
import { currentLocale } from "../i18n/locale.ts";
import { translateText } from "../i18n/texts.ts";
import type { CallerRestaurant } from "../model/staff/callerRestaurant.ts";
import type { RestaurantInfo } from "../model/staff/staffInfo.ts";
import { userItems } from "../model/storedItems.ts";

/** The settings of the phone's service that tells the backend who calls. */
export interface VekCaller {
  readonly enable: Ref<boolean>;
  /** The restaurant whose phone this is. */
  readonly restaurant: Ref<CallerRestaurant>;
  readonly restaurantOptions: readonly CallerRestaurant[];
}

interface VekCallerOptions {
  readonly device: Pick<
    MobileDevice,
    "configureVekCaller" | "enableVekCaller" | "isVekCallerEnabled" | "onConfigurationChanged"
  >;
  /** This person's. */
  readonly storage: Storage;
  readonly backend: Pick<Backend, "authRpcUrl" | "authToken">;
  readonly restaurants: readonly Pick<RestaurantInfo, "id" | "name" | "vekCallerEnabled">[];
}

/** Keeps the phone's service as the settings say until the scope ends. Only Android phones outside the stores have it. */
export function initVekCaller(
  { device, storage, backend, restaurants }: VekCallerOptions,
  config: Pick<AppConfig, "appVersion" | "platform" | "securityPolicy"> = readAppConfig(),
): VekCaller | undefined {
  const { appVersion, platform, securityPolicy } = config;
  const restaurantOptions = restaurants
    .filter((one) => one.vekCallerEnabled)
    .map(({ id, name }): CallerRestaurant => ({ id, name }));
  const [first] = restaurantOptions;
  if (platform !== "Android" || securityPolicy !== "unrestricted" || !first) return undefined;

  const restaurant = persistentRef({ ...userItems.vekCallerRestaurant, initial: first }, storage);
  forEachDyn(
    ({ id }) =>
      device.configureVekCaller({
        restaurantId: id,
        reportUrl: `${backend.authRpcUrl}?ReportPhoneCallState`,
        authToken: backend.authToken,
        localeName: currentLocale(),
        appVersion,
        securityPolicy,
        notificationTitle: translateText("vekcaller.foregroundNotification.title"),
        notificationText: translateText("vekcaller.foregroundNotification.text"),
      }),
    restaurant.dynamic,
  );
  const enable = persistentRef(userItems.enableVekCaller, storage);
  forEachDyn(device.enableVekCaller, enable.dynamic);

  /** People can switch the service off outside the program. */
  async function followDevice(signal: AbortSignal): Promise<void> {
    try {
      const isOn = await device.isVekCallerEnabled(signal);
      if (!signal.aborted && isOn !== enable.read()) enable.write(isOn);
    } catch (error) {
      if (signal.aborted) return;
      console.error(`Failed to get VEK Caller enabled: ${errorText(error)}`);
    }
  }
  const start = scopedTasks();
  device.onConfigurationChanged(() => start(followDevice));
  return { enable, restaurant, restaurantOptions };
}
