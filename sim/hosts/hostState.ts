import type { Json, JsonObject } from "../../src/core/schema.ts";
import type { BluetoothSerialPlugin } from "../../src/device/hostGlobals.ts";
import type { DeviceCheck, DeviceFix } from "../../src/device/mobileDevice.ts";
import type { RestaurantId } from "../../src/model/ids.ts";

// What the simulator and the hosts' stand-ins in the page tell each other.

export const hosts = ["desktop", "browser", "android", "ios"] as const;
export type Host = (typeof hosts)[number];
/** How the program's configuration names each host, and the store whose rules hold there. */
export const hostConfigurations: {
  readonly [H in Host]: { readonly platform: string; readonly securityPolicy: string };
} = {
  desktop: { platform: "Windows", securityPolicy: "unrestricted" },
  browser: { platform: "Web", securityPolicy: "unrestricted" },
  android: { platform: "Android", securityPolicy: "unrestricted" },
  ios: { platform: "IOS", securityPolicy: "appstore" },
};

export const callFaults = ["slow", "fails", "never answers"] as const;
type CallFault = (typeof callFaults)[number];

/** How all simulated hosts are set up. The control page and the hosts themselves change it. */
export interface HostState {
  /** What is wrong with the phones' settings. */
  readonly problems: readonly DeviceCheck[];
  readonly pushRegistration: "works" | "is refused" | "never answers";
  readonly bluetooth: { readonly [C in keyof BluetoothSerialPlugin]?: CallFault };
  /** The phone's service that identifies callers. */
  readonly isVekCallerOn: boolean;
  readonly startsWithSystem: boolean;
  /** The desktop shell has loaded a newer version. */
  readonly isUpgradeReady: boolean;
  /** What becomes of a new version of the phone app. */
  readonly packageUpdate: "works" | "download fails" | "installation fails";
  readonly systemPrinters: readonly SystemPrinter[];
  /** With what the system's printers refuse. */
  readonly systemPrinterRefusal: string | undefined;
  /** As the portal's terminal app gives them. */
  readonly tconnectRestaurants: { readonly names: string | undefined } | "fails";
  /** Those of the takeaway portal that no restaurant has accepted yet. */
  readonly liveOrders: readonly { readonly id: number; readonly restaurantId: RestaurantId }[];
  readonly isPortalReachable: boolean;
}
interface SystemPrinter {
  readonly displayName: string;
  readonly name: string;
}
export const allSystemPrinters: readonly SystemPrinter[] = [
  { displayName: "Office", name: "HP_LaserJet_M110" },
  { displayName: "Counter USB", name: "POS-80" },
  { displayName: "PDF", name: "PDF" },
];

export const initialHostState: HostState = {
  problems: [],
  pushRegistration: "works",
  bluetooth: {},
  isVekCallerOn: false,
  startsWithSystem: false,
  isUpgradeReady: false,
  packageUpdate: "works",
  systemPrinters: allSystemPrinters.slice(0, 2),
  systemPrinterRefusal: undefined,
  tconnectRestaurants: { names: "Bistro:aaa|Bar:bbb" },
  liveOrders: [],
  isPortalReachable: true,
};

export const solvedBy: { readonly [F in DeviceFix]: DeviceCheck } = {
  fixBackgroundRefreshPermission: "isBackgroundRefreshPermissionDenied",
  fixBatteryOptimisationUnrestricted: "isBatteryOptimisationEnabled",
  fixBatteryOptimisationPlay: "isBatteryOptimisationEnabled",
  fixBluetoothDevicesPermission: "isBluetoothDevicesPermissionDenied",
  fixDisplayPopupWindowPermission: "isDisplayPopupWindowDenied",
  fixReadCallLog: "isReadCallLogDenied",
  fixShowOnLockScreenPermission: "isShowOnLockScreenDenied",
  fixLocationService: "isLocationServiceDisabled",
  fixLocationPermission: "isLocationPermissionDenied",
  fixBackgroundLocationPermission: "isBackgroundLocationPermissionDenied",
  fixFullAccuracyLocation: "isFullAccuracyLocationDenied",
  fixManageOverlayPermission: "isManageOverlayPermissionDenied",
  fixNotificationPermission: "isNotificationPermissionDenied",
};

export const phoneButtons = ["backbutton", "pause", "resume"] as const;
type PhoneButton = (typeof phoneButtons)[number];

/** A push message as the service hands it to each host, which words it in its own way. */
export interface SimulatedPush {
  readonly id: Json;
  readonly data: JsonObject;
  readonly notification: JsonObject | null;
}

export type ToPage =
  | { readonly tag: "State"; readonly state: HostState }
  | { readonly tag: "Button"; readonly button: PhoneButton }
  | { readonly tag: "Push"; readonly push: SimulatedPush }
  | { readonly tag: "NewPushToken"; readonly token: string }
  | { readonly tag: "ClickNotification" };

export type FromPage =
  | { readonly tag: "Change"; readonly change: Partial<HostState> }
  /** Something that only somebody in front of the device would notice. */
  | { readonly tag: "Report"; readonly kind: string; readonly text: string };

/** What the program has accepted, as the portal's client hears of it. */
export interface ConfirmedLiveOrder {
  readonly restaurantId: RestaurantId;
  readonly orderId: number;
  readonly duration: number;
}

// The desktop shell's WebSockets. The page numbers its own sockets and servers upwards, the shell incoming ones downwards.
type Numbered = { readonly socket: number };
export type WebSocketOrder =
  | { readonly tag: "Listen"; readonly server: number; readonly host: string; readonly port: number }
  | { readonly tag: "Unlisten"; readonly server: number }
  | (Numbered & { readonly tag: "Connect"; readonly url: string; readonly handshakeTimeout: number | null })
  | (Numbered & { readonly tag: "Send"; readonly text: string; readonly isBinary: boolean })
  | (Numbered & { readonly tag: "Close"; readonly code: number; readonly reason: string })
  | (Numbered & { readonly tag: "Terminate" });
export type WebSocketEvent =
  | (Numbered & { readonly tag: "Connection"; readonly server: number })
  | (Numbered & { readonly tag: "Open" })
  | (Numbered & { readonly tag: "Message"; readonly text: string; readonly isBinary: boolean })
  | (Numbered & { readonly tag: "Error"; readonly message: string })
  | (Numbered & { readonly tag: "Close"; readonly code: number; readonly reason: string });
