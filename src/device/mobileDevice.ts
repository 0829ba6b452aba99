import { json } from "../core/containers.ts";
import { showErrors } from "../core/jsonText.ts";
import type { Result } from "../core/result.ts";
import { decode, optional, record, string } from "../core/schema.ts";
import type { Json, JsonObject, Schema, TypeOf } from "../core/schema.ts";
import { reportUncaught } from "../core/uncaught.ts";
import type { BluetoothDeviceInfo, DesktopPrinterInfo, PrintBackend } from "../model/printing/hostPrinters.ts";
import type { PrinterType } from "../model/printing/printer.ts";
import type { DeviceInfo } from "../model/staff/sessionRequests.ts";

const pushMessage = record({ messageId: optional(string), notification: json, payload: json });
export interface PushMessage extends TypeOf<typeof pushMessage> {}
export const PushMessage: Schema<PushMessage> = pushMessage;

/** Hands on a message that came through `source`; one that can't be read is reported, and the next ones still arrive. */
export function deliverPushMessage(message: Json, source: string, handler: (message: PushMessage) => void): void {
  const result = decode(PushMessage, message);
  if (result.ok) return handler(result.value);
  const told = `${showErrors(result.error)}\nmessage:${JSON.stringify(message)}`;
  reportUncaught(new Error(`Error decoding push message from ${source}: ${told}`));
}

export interface LocalNotification {
  readonly id: number;
  readonly title: string;
  readonly text: string;
}

export interface FetchRequest {
  readonly method: "FetchGet" | "FetchPost";
  readonly url: string;
  readonly ssl: boolean;
  /** A POST without one sends "{}". */
  readonly body?: string | undefined;
}
export interface FetchResponse {
  readonly status: number;
  readonly text: string;
}

export interface Download {
  readonly onProgress: (percent: number) => void;
  readonly onDownloadSuccess: () => void;
  readonly onError: (error: string) => void;
}
/** How an available upgrade is applied. */
export type UpgradeAction =
  | { readonly tag: "ReloadApp" }
  | { readonly tag: "OpenStorePage"; readonly url: string }
  | { readonly tag: "RunShellUpgrade"; readonly run: () => void }
  /** Starts the download and, after it, the installation. */
  | { readonly tag: "DownloadAndInstall"; readonly start: (download: Download) => void };

/** A Bluetooth serial port; a failure carries the host's text. */
export interface BluetoothSerial {
  /** The user may be asked. */
  readonly enable: (signal: AbortSignal) => Promise<void>;
  readonly list: (signal: AbortSignal) => Promise<readonly BluetoothDeviceInfo[]>;
  /** Each address once. */
  readonly discoverUnpaired: (signal: AbortSignal) => Promise<readonly BluetoothDeviceInfo[]>;
  readonly connect: (address: string, signal: AbortSignal) => Promise<void>;
  readonly disconnect: (signal: AbortSignal) => Promise<void>;
  readonly isConnected: (signal: AbortSignal) => Promise<boolean>;
  readonly write: (bytes: Uint8Array, signal: AbortSignal) => Promise<void>;
  readonly enableImmediately: (signal: AbortSignal) => Promise<void>;
  readonly disableImmediately: (signal: AbortSignal) => Promise<void>;
}

/** Uploads the position also while the app is in the background. */
export interface BackgroundLocation {
  readonly initialize: (options: JsonObject) => void;
  readonly setStopOnStill: (stop: boolean) => void;
  readonly start: () => void;
  readonly stop: () => void;
}

interface VekCallerConfiguration {
  readonly restaurantId: number;
  readonly reportUrl: string;
  readonly authToken: string;
  readonly localeName: string;
  readonly appVersion: string;
  readonly securityPolicy: string;
  readonly notificationTitle: string;
  readonly notificationText: string;
}

/** Problems of the device's set-up; each is asked for by the operation of its name. */
export const deviceChecks = [
  "isBackgroundRefreshPermissionDenied",
  "isBatteryOptimisationEnabled",
  "isBluetoothDevicesPermissionDenied",
  "isDisplayPopupWindowDenied",
  "isPowerSaveModeEnabled",
  "isReadCallLogDenied",
  "isShowOnLockScreenDenied",
  "isLocationServiceDisabled",
  "isLocationPermissionDenied",
  "isBackgroundLocationPermissionDenied",
  "isFullAccuracyLocationDenied",
  "isManageOverlayPermissionDenied",
  "isNotificationPermissionDenied",
] as const;
export type DeviceCheck = (typeof deviceChecks)[number];

/** Each asks for the permission or opens the host's settings; the next check shows the result. */
export const deviceFixes = [
  "fixBackgroundRefreshPermission",
  "fixBatteryOptimisationUnrestricted",
  "fixBatteryOptimisationPlay",
  "fixBluetoothDevicesPermission",
  "fixDisplayPopupWindowPermission",
  "fixReadCallLog",
  "fixShowOnLockScreenPermission",
  "fixLocationService",
  "fixLocationPermission",
  "fixBackgroundLocationPermission",
  "fixFullAccuracyLocation",
  "fixManageOverlayPermission",
  "fixNotificationPermission",
] as const;
export type DeviceFix = (typeof deviceFixes)[number];

/** One operation for each name. */
export const byName = <N extends string, T>(names: readonly N[], make: (name: N) => T) =>
  Object.fromEntries(names.map((name) => [name, make(name)])) as { readonly [K in N]: T };

type Checks = { readonly [C in DeviceCheck]: (signal: AbortSignal) => Promise<boolean> };
type Fixes = { readonly [F in DeviceFix]: () => void };

/** Everything that depends on where the page runs. Nobody else asks for the host. */
export interface MobileDevice extends Checks, Fixes {
  /** These three give the remover of the handler. */
  readonly onBackButton: (handler: () => void) => () => void;
  readonly onPause: (handler: () => void) => () => void;
  readonly onResume: (handler: () => void) => () => void;
  readonly onDeviceReady: (start: () => void) => void;
  /** Whether the app starts with the operating system. */
  readonly mEnableAutostart: ((on: boolean, signal: AbortSignal) => Promise<void>) | undefined;
  readonly closeApp: (() => void) | undefined;
  readonly getDeviceName: () => string;
  readonly getDeviceInfo: () => DeviceInfo;

  readonly scheduleNotification: (notification: LocalNotification) => void;
  readonly updateNotification: (notification: LocalNotification) => void;
  readonly clearNotification: (id: number) => void;
  readonly onClickNotification: (handler: (notification: { readonly id: number }) => void) => void;
  /** Keeps the app running in the background, under a permanent notification of that title and text. */
  readonly enableBackgroundStuff: (notification: LocalNotification) => void;
  readonly disableBackgroundStuff: () => void;
  readonly wakeup: () => void;
  readonly bringToForeground: () => void;
  readonly moveToBackground: () => void;
  /** Wakes the app and brings it to the foreground. */
  readonly wakeUp: () => void;

  readonly onConfigurationChanged: (handler: () => void) => void;
  /** The phone's own service that identifies callers. */
  readonly isVekCallerEnabled: (signal: AbortSignal) => Promise<boolean>;
  readonly enableVekCaller: (on: boolean) => void;
  readonly configureVekCaller: (configuration: VekCallerConfiguration) => void;

  readonly registerPushToken: (signal: AbortSignal) => Promise<string | undefined>;
  readonly onPushNotification: (handler: (message: PushMessage) => void) => void;
  readonly onTokenRefresh: (handler: (token: string) => void) => void;
  readonly analyticsSetUserId: (id: string) => void;
  readonly logAnalytics: (name: string, parameters: JsonObject) => void;

  readonly playAlert: () => void;
  readonly playIncomingOrder: () => void;
  readonly playKdsNewOrder: () => void;
  readonly stopNoise: () => void;
  readonly stopIncomingOrder: () => void;

  readonly printBackend: () => readonly PrintBackend[];
  readonly bluetooth: BluetoothSerial;
  readonly listPrinters: () => readonly DesktopPrinterInfo[];
  /** Prints without a dialog; no name means the system's default printer. */
  readonly printSilent: (job: SilentPrintJob, signal: AbortSignal) => Promise<void>;
  readonly supportedPrinters: readonly PrinterType[];
  readonly tcpSocketsAvailable: boolean;
  /** An HTTP request outside the page's restrictions; fails with the host's text. */
  readonly fetch: (request: FetchRequest, signal: AbortSignal) => Promise<Result<FetchResponse, string>>;

  /** Seconds between two polls of the backend. */
  readonly pollingInterval: number;
  readonly backgroundLocation: BackgroundLocation | undefined;
  readonly isMobileDevice: boolean;
  /** Minutes. */
  readonly upgradeCheckInterval: number;
  /** The host's own check; without one the backend is asked. */
  readonly checkForUpgrades: ((signal: AbortSignal) => Promise<boolean>) | undefined;
  readonly upgradeAction: UpgradeAction | undefined;
}
interface SilentPrintJob {
  readonly printerName: string | undefined;
  readonly html: string;
  readonly copies: number;
}

const nothing = (): void => {};
const installNothing = () => nothing;
const no = (): Promise<boolean> => Promise.resolve(false);
const done = (): Promise<void> => Promise.resolve();

const idleBluetooth: BluetoothSerial = {
  enable: done,
  list: () => Promise.resolve([]),
  discoverUnpaired: () => Promise.resolve([]),
  connect: done,
  disconnect: done,
  isConnected: no,
  write: done,
  enableImmediately: done,
  disableImmediately: done,
};

/** A device that can do nothing: each host takes it over and replaces what it can. */
export const idleDevice: MobileDevice = {
  ...byName(deviceChecks, () => no),
  ...byName(deviceFixes, () => nothing),
  onBackButton: installNothing,
  onPause: installNothing,
  onResume: installNothing,
  onDeviceReady: (start) => start(),
  mEnableAutostart: undefined,
  closeApp: undefined,
  getDeviceName: () => "",
  getDeviceInfo: () => ({
    manufacturer: undefined,
    model: undefined,
    platform: undefined,
    platformVersion: undefined,
    serialNo: undefined,
  }),
  scheduleNotification: nothing,
  updateNotification: nothing,
  clearNotification: nothing,
  onClickNotification: nothing,
  enableBackgroundStuff: nothing,
  disableBackgroundStuff: nothing,
  wakeup: nothing,
  bringToForeground: nothing,
  moveToBackground: nothing,
  wakeUp: nothing,
  onConfigurationChanged: nothing,
  isVekCallerEnabled: no,
  enableVekCaller: nothing,
  configureVekCaller: nothing,
  registerPushToken: () => Promise.resolve(undefined),
  onPushNotification: nothing,
  onTokenRefresh: nothing,
  analyticsSetUserId: nothing,
  logAnalytics: nothing,
  playAlert: nothing,
  playIncomingOrder: nothing,
  playKdsNewOrder: nothing,
  stopNoise: nothing,
  stopIncomingOrder: nothing,
  printBackend: () => [],
  bluetooth: idleBluetooth,
  listPrinters: () => [],
  printSilent: done,
  supportedPrinters: [],
  tcpSocketsAvailable: false,
  fetch: () => Promise.resolve({ ok: false, error: "Not implemented yet" }),
  pollingInterval: 15,
  backgroundLocation: undefined,
  isMobileDevice: false,
  upgradeCheckInterval: 240,
  checkForUpgrades: undefined,
  upgradeAction: undefined,
};
