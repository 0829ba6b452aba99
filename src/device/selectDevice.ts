import type { AppConfig } from "./appConfig.ts";
import { webDevice } from "./browser.ts";
import type { MobileDevice } from "./mobileDevice.ts";

function createDevice(config: AppConfig): MobileDevice {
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
  if (document.readyState === "complete") load();
  else window.onload = load;
}
