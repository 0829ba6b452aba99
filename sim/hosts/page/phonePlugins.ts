/*
 * Supplies the phone's plugins to the page, with the simulator's page as the place where their
 * effects are seen. Notifications and background mode work on the shared `PhoneApp`: its `pause`
 * and `resume` events drive the background handlers, and a clicked notification brings it to the
 * front. The package updater follows `link.state.packageUpdate`, which decides whether a download
 * or an installation fails.
 */
import type { JsonObject } from "../../../src/core/schema.ts";
import type {
  BackgroundMode,
  LocalNotifications,
  PackageUpdater,
  PhonePlugins,
} from "../../../src/device/hostGlobals.ts";
import { plainText } from "../../plainText.ts";
import type { Host } from "../hostState.ts";
import { backgroundGeolocation } from "./backgroundGeolocation.ts";
import { bluetoothSerial } from "./bluetoothSerial.ts";
import type { HostLink } from "./link.ts";
import type { PhoneApp } from "./phoneApp.ts";

function notifications(link: HostLink, app: PhoneApp): LocalNotifications {
  const shown = new Map<number, JsonObject>();
  const show = (options: JsonObject): void => {
    const { id, title, text } = options;
    // Setting an existing key would leave it at its old place in the map, so it is deleted first
    // and moves to the end. After showing 1, 2 and 1 again the order is 2, 1, and a click finds 1.
    shown.delete(Number(id));
    shown.set(Number(id), options);
    link.report("Notification", `${plainText(title)}: ${plainText(text)}`);
  };
  return {
    schedule: show,
    update(options) {
      // An update of a notification that isn't shown, or has been cleared, does nothing.
      if (shown.has(Number(options["id"]))) show(options);
    },
    clear: (id) => void shown.delete(id),
    on: (_, handler) =>
      link.on("ClickNotification", () => {
        // The click goes to the notification shown or updated last; with none shown it is ignored.
        // It stays in the map until it is cleared.
        const id = [...shown.keys()].at(-1);
        if (id === undefined) return;
        // Sends `resume` before the handler runs, if the app was in the background.
        app.toForeground();
        handler({ id });
      }),
  };
}

function backgroundMode(link: HostLink, app: PhoneApp): BackgroundMode {
  // One handler for each event: a later one replaces the earlier.
  const handlers = new Map<string, (message?: string) => void>();
  let isOn = false;
  const turn = (on: boolean): void => {
    // Handlers hear only of real changes, so enabling twice calls `enable` once.
    if (on === isOn) return;
    isOn = on;
    handlers.get(on ? "enable" : "disable")?.();
  };
  // Going to the background activates the mode only if it has been enabled by then.
  document.addEventListener("pause", () => isOn && handlers.get("activate")?.());
  document.addEventListener("resume", () => isOn && handlers.get("deactivate")?.());
  return {
    setDefaults: ({ title, text }) => link.report("Keeps running", `${plainText(title)}: ${plainText(text)}`),
    on: (event, handler) => void handlers.set(event, handler),
    enable: () => turn(true),
    disable: () => turn(false),
    wakeUp: app.toForeground,
    moveToBackground: app.toBackground,
    disableWebViewOptimizations: () => {},
  };
}

const packageUpdater = (link: HostLink): PackageUpdater => ({
  download(url, success, failure, onProgress) {
    let percent = 0;
    const timer = setInterval(() => {
      // Progress runs 7, 14 and so on to 98; the fifteenth step would be 105 and is reported as
      // 100, after about 2.25 seconds. A download set to fail breaks off at 56, the first step
      // above 50. The setting is read at each step, so changing it during the download still
      // counts.
      percent += 7;
      const breaksOff = link.state.packageUpdate === "download fails" && percent > 50;
      if (percent < 100 && !breaksOff) return onProgress(percent);
      clearInterval(timer);
      if (breaksOff) return failure("The download broke off");
      onProgress(100);
      link.report("Package", `loaded from ${url || "an empty address"}`);
      success();
    }, 150);
  },
  install(success, failure) {
    if (link.state.packageUpdate === "installation fails") return failure("The package can't be installed");
    link.report("Package", "installed: the app starts anew");
    // Cleared before the reload, so that the page doesn't start again with the same upgrade
    // waiting.
    link.change({ isUpgradeReady: false });
    success();
    // The delay lets `success` and the messages to the simulator finish first.
    setTimeout(() => location.reload(), 500);
  },
});

export function phonePlugins(link: HostLink, app: PhoneApp, host: Host): PhonePlugins {
  const stored = new Map<string, string>();
  return {
    device: {
      manufacturer: host === "ios" ? "Apple" : "Simulated",
      model: host === "ios" ? "iPhone" : "Phone",
      serial: "0001",
      version: host === "ios" ? "18.1" : "15",
    },
    notifications: notifications(link, app),
    backgroundMode: backgroundMode(link, app),
    analytics: {
      setUserId: (id) => console.debug("[Simulated analytics] user", id),
      logEvent: (name, parameters) => console.debug("[Simulated analytics]", name, parameters),
    },
    bluetoothSerial: bluetoothSerial(link),
    backgroundGeolocation: backgroundGeolocation(link),
    nativeStorage: {
      clear(success) {
        stored.clear();
        // Answers after the call has returned, not within it.
        setTimeout(success);
      },
      setItem(key, json, success) {
        stored.set(key, json);
        setTimeout(success);
      },
    },
    packageUpdater: packageUpdater(link),
  };
}
