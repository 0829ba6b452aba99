/*
 * Builds the part of `MobileDevice` that the phone apps share, by laying phone operations over the
 * idle device. Page events come through `document`, most other work goes to the phone's plugins,
 * and a few actions go to the app's native service without waiting for an answer. The plugins are
 * looked up at each call, so the object can be built before they exist, but using such an
 * operation too early throws. The one piece of state is whether background events are already
 * being logged.
 */
import { readAppConfig } from "./appConfig.ts";
import type { PhonePlugins } from "./hostGlobals.ts";
import { idleDevice } from "./mobileDevice.ts";
import type { LocalNotification, MobileDevice, UpgradeAction } from "./mobileDevice.ts";
import { phoneBluetooth } from "./phoneBluetooth.ts";
import { phonePlugins, tellNative } from "./phonePlugins.ts";
import { soundOperations } from "./sounds.ts";
import type { SoundPlayer } from "./sounds.ts";

/** Runs the handler at each event of the phone bridge until the returned remover is called. */
function onBridgeEvent(name: "backbutton" | "deviceready" | "pause" | "resume", handler: () => void) {
  console.log(`installing handler for ${name}`);
  const listener = (): void => {
    console.log(`event: ${name}`);
    handler();
  };
  // Adding and removing must use this same `listener`; passing `handler` to the removal would
  // leave the wrapper installed.
  document.addEventListener(name, listener);
  return (): void => {
    console.log(`removing handler for ${name}`);
    document.removeEventListener(name, listener);
  };
}

/**
 * An empty address means there is no store page, and so no upgrade action.
 */
export const storePage = (url: string): UpgradeAction | undefined =>
  url === "" ? undefined : { tag: "OpenStorePage", url };

const notificationOptions = ({ id, title, text }: LocalNotification) => ({
  id,
  title,
  text,
  color: "#1B1543",
  smallIcon: "res://icon_notification.png",
  wakeup: false,
  vibrate: false,
  led: { color: "#0000FF", on: 500, off: 500 },
  lockscreen: 1,
});

function logBackgroundMode({ backgroundMode }: PhonePlugins): void {
  const log = (event: string) => (): void => console.log(`[Background] ${event}`);
  backgroundMode.on("enable", log("Enabled"));
  backgroundMode.on("disable", log("Disabled"));
  // The web view optimizations are switched off at each activation, not once at set-up.
  backgroundMode.on("activate", () => {
    log("Activated")();
    backgroundMode.disableWebViewOptimizations();
  });
  backgroundMode.on("deactivate", log("Deactivated"));
  backgroundMode.on("failure", (message) => console.error(`[Background] Failure: ${message}`));
}

/** What both phone apps offer in the same way. */
export function phoneServices(sounds: SoundPlayer): MobileDevice {
  // Belongs to one call of `phoneServices`: a second device object would attach its own set of log
  // listeners.
  let listensToBackgroundMode = false;
  const wakeup = (): void => phonePlugins().backgroundMode.wakeUp();
  const bringToForeground = (): void => tellNative("bringToForeground");
  const wakeUp = (): void => {
    wakeup();
    bringToForeground();
  };

  // Order matters: the idle device comes first, so what follows replaces it, for instance its
  // polling interval of 15 seconds by 120. Whatever isn't named here stays idle; `fetch`, for one,
  // still answers with an error until a host supplies its own.
  return {
    ...idleDevice,
    ...soundOperations({
      start(sound) {
        // Wakes the app and brings it forward before the sound starts; stopping a sound leaves the
        // app where it is.
        wakeUp();
        sounds.start(sound);
      },
      stop: sounds.stop,
    }),
    isMobileDevice: true,
    pollingInterval: 120,
    tcpSocketsAvailable: true,
    printBackend: () => [{ tag: "BluetoothPrinter" }],
    bluetooth: phoneBluetooth,

    onDeviceReady(start) {
      // The remover is dropped, so this listener stays for the life of the page.
      onBridgeEvent("deviceready", () => {
        console.log("The device is ready");
        start();
      });
    },
    onBackButton: (handler) => onBridgeEvent("backbutton", handler),
    onPause: (handler) => onBridgeEvent("pause", handler),
    onResume: (handler) => onBridgeEvent("resume", handler),

    getDeviceName() {
      const { manufacturer, model, serial } = phonePlugins().device;
      return `${manufacturer} ${model} ${serial}`;
    },
    getDeviceInfo() {
      const { manufacturer, model, serial: serialNo, version: platformVersion } = phonePlugins().device;
      // The platform comes from the app configuration, the other fields from the device plugin.
      return { manufacturer, model, serialNo, platformVersion, platform: readAppConfig().platform };
    },

    scheduleNotification: (notification) => phonePlugins().notifications.schedule(notificationOptions(notification)),
    updateNotification: (notification) => phonePlugins().notifications.update(notificationOptions(notification)),
    clearNotification: (id) => phonePlugins().notifications.clear(id),
    onClickNotification: (handler) => phonePlugins().notifications.on("click", handler),

    // The notification's `id` is not used; only title and text reach the plugin.
    enableBackgroundStuff({ title, text }) {
      console.log("Installing background running");
      const { backgroundMode } = phonePlugins();
      backgroundMode.setDefaults({
        title,
        text,
        icon: "icon_notification",
        color: "1B1543",
        resume: true,
        hidden: false,
        bigText: true,
      });
      // Attached before `enable`, so the first "enable" event is logged too. The flag keeps
      // repeated calls from adding listeners that would log each event twice.
      if (!listensToBackgroundMode) logBackgroundMode(phonePlugins());
      listensToBackgroundMode = true;
      backgroundMode.enable();
      tellNative("acquireLocks");
    },
    // Undoes the mode and the locks but keeps the log listeners, which is why the flag stays true.
    disableBackgroundStuff() {
      phonePlugins().backgroundMode.disable();
      tellNative("releaseLocks");
    },
    wakeup,
    bringToForeground,
    moveToBackground: () => phonePlugins().backgroundMode.moveToBackground(),
    wakeUp,

    analyticsSetUserId(id) {
      console.log(`[Analytics] User: ${id}`);
      phonePlugins().analytics.setUserId(id);
    },
    logAnalytics(name, parameters) {
      console.log(`[Analytics] Event: ${name} ${JSON.stringify(parameters)}`);
      phonePlugins().analytics.logEvent(name, parameters);
    },
  };
}
