/*
 * Picks the device by the bridge found in hostGlobals: the phone's goes before the desktop's, and
 * with neither the browser's device is used. The choice is made once, when the page has loaded, so
 * a bridge must be in place by then.
 */
import { androidDevice } from "./android.ts";
import type { AppConfig } from "./appConfig.ts";
import { webDevice } from "./browser.ts";
import { desktopDevice } from "./desktop.ts";
import { hostGlobals } from "./hostGlobals.ts";
import { iosDevice } from "./ios.ts";
import type { MobileDevice } from "./mobileDevice.ts";
import { newSoundPlayer } from "./sounds.ts";

function createDevice(config: AppConfig): MobileDevice {
  if (hostGlobals.phoneBridge !== undefined) {
    console.log("The phone bridge is available: using the phone's device");
    // Every platform other than Android gets the iOS device here.
    const createPhone = config.platform === "Android" ? androidDevice : iosDevice;
    return createPhone(config, newSoundPlayer());
  }
  if (hostGlobals.desktopBridge !== undefined) {
    console.log("The desktop bridge is available: using the desktop's device");
    return desktopDevice(config, hostGlobals.desktopBridge);
  }
  console.log("No phone bridge is available: using the browser's device");
  return webDevice(config);
}

/** Once the page has loaded, creates the device of this host and, when that is ready, starts the program on it. */
export function selectMobileDevice(config: AppConfig, start: (device: MobileDevice) => void): void {
  function load(): void {
    console.log("The page has loaded: choosing the device");
    const device = createDevice(config);
    (globalThis as { _mobileDevice?: MobileDevice })._mobileDevice = device; // for inspection from outside
    device.onDeviceReady(() => start(device));
  }
  // After the load event a handler set on onload would never run, so a late call loads directly.
  if (document.readyState === "complete") load();
  else window.onload = load;
}
