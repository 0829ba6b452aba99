/*
 * Describes which settings of a device can get in the way, how each is checked and mended, and
 * which uses of the terminal it disturbs. The table `configurationIssues` holds this knowledge as
 * names of device operations; nothing here calls the device itself. `relevantConfigurationIssues`
 * compares the table with a person's roles and the terminal's changing uses, and gives the set of
 * issues worth checking. Whether an issue is present at the moment is not part of that answer.
 */
import { enumeration } from "../core/schema.ts";
import type { Schema, TypeOf } from "../core/schema.ts";
import { SortedSet } from "../core/sortedMap.ts";
import { combine, uniqDynBy } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import type { PlainKey } from "../i18n/keys.ts";
import type { StaffInfo } from "../model/staff/staffInfo.ts";
import type { AppConfig } from "./appConfig.ts";
import type { DeviceCheck, DeviceFix } from "./mobileDevice.ts";

/**
 * Each name needs a row in the table below, whose mapped type makes a missing one a compile error.
 * The two orders differ: here `FullAccuracyLocationDenied` stands before
 * `BackgroundLocationPermissionDenied`, in the table after it.
 */
const configurationIssue = enumeration([
  "BackgroundRefreshPermissionDenied",
  "BatteryOptimisationEnabled",
  "BluetoothDevicesPermissionDenied",
  "DisplayPopupWindowDenied",
  "PowerSaveModeEnabled",
  "LocationServiceDisabled",
  "LocationPermissionDenied",
  "FullAccuracyLocationDenied",
  "BackgroundLocationPermissionDenied",
  "ReadCallLogDenied",
  "ShowOnLockScreenDenied",
  "ManageOverlayPermissionDenied",
  "NotificationPermissionDenied",
]);
/** A setting of the device that keeps orders, calls or positions from coming through. */
export type ConfigurationIssue = TypeOf<typeof configurationIssue>;
/**
 * Type and schema share one name, so other modules import both at once.
 */
export const ConfigurationIssue: Schema<ConfigurationIssue> = configurationIssue;

/**
 * The only parts of the configuration that a fix may depend on.
 */
type Build = Pick<AppConfig, "platform" | "securityPolicy">;
/**
 * The uses that an issue can disturb. `relevantConfigurationIssues` has to say for each of them
 * whether it applies, so a new one won't compile until it is added there.
 */
type Purpose = "driving" | "orders" | "callers" | "bluetoothPrinting";

/**
 * Holds names of device operations and a text key rather than functions and texts, so the table
 * needs neither a device nor a language.
 */
interface IssueRow {
  readonly check: DeviceCheck;
  /** None where the device can't be asked to mend it. */
  readonly fix: (build: Build) => DeviceFix | undefined;
  /** Whom it disturbs. */
  readonly disturbs: readonly Purpose[];
  readonly text: PlainKey;
}

/**
 * Makes a `fix` that depends on the platform alone. For example, `on("fixLocationService",
 * "Android")` gives "fixLocationService" for an Android build and `undefined` for "Web" or "IOS".
 */
const on =
  (fix: DeviceFix, ...platforms: readonly AppConfig["platform"][]): IssueRow["fix"] =>
  ({ platform }) =>
    platforms.includes(platform) ? fix : undefined;
/**
 * Keyed by security policy, because the way to mend this one depends on the store. The `undefined`
 * stands for having no fix under "appstore".
 */
const batteryFixes = {
  unrestricted: "fixBatteryOptimisationUnrestricted",
  play: "fixBatteryOptimisationPlay",
  appstore: undefined,
} as const;

/** In the order in which people see them. */
export const configurationIssues: { readonly [I in ConfigurationIssue]: IssueRow } = {
  BackgroundRefreshPermissionDenied: {
    check: "isBackgroundRefreshPermissionDenied",
    fix: on("fixBackgroundRefreshPermission", "IOS"),
    disturbs: ["driving", "orders", "callers"],
    text: "deviceSetup.issue.backgroundRefreshPermissionDenied",
  },
  BatteryOptimisationEnabled: {
    check: "isBatteryOptimisationEnabled",
    // The policy matters on Android alone; a "Web" build with "play" still gets `undefined`.
    fix: ({ platform, securityPolicy }) => (platform === "Android" ? batteryFixes[securityPolicy] : undefined),
    disturbs: ["driving", "orders", "callers"],
    text: "deviceSetup.issue.batteryOptimisationEnabled",
  },
  BluetoothDevicesPermissionDenied: {
    check: "isBluetoothDevicesPermissionDenied",
    fix: on("fixBluetoothDevicesPermission", "Android"),
    disturbs: ["bluetoothPrinting"],
    text: "deviceSetup.issue.bluetoothDevicesPermissionDenied",
  },
  DisplayPopupWindowDenied: {
    check: "isDisplayPopupWindowDenied",
    fix: on("fixDisplayPopupWindowPermission", "Android"),
    disturbs: ["orders"],
    text: "deviceSetup.issue.displayPopupWindowDenied",
  },
  PowerSaveModeEnabled: {
    check: "isPowerSaveModeEnabled",
    // Can't be mended by the app on any platform, yet stays in the table so that it is still
    // checked and named.
    fix: () => undefined,
    disturbs: ["driving", "orders", "callers"],
    text: "deviceSetup.issue.powerSaveModeEnabled",
  },
  LocationServiceDisabled: {
    check: "isLocationServiceDisabled",
    fix: on("fixLocationService", "Android"),
    disturbs: ["driving"],
    text: "deviceSetup.issue.locationServiceDisabled",
  },
  LocationPermissionDenied: {
    check: "isLocationPermissionDenied",
    fix: on("fixLocationPermission", "Android", "IOS"),
    disturbs: ["driving"],
    text: "deviceSetup.issue.locationPermissionDenied",
  },
  BackgroundLocationPermissionDenied: {
    check: "isBackgroundLocationPermissionDenied",
    fix: on("fixBackgroundLocationPermission", "Android", "IOS"),
    disturbs: ["driving"],
    text: "deviceSetup.issue.backgroundLocationPermissionDenied",
  },
  FullAccuracyLocationDenied: {
    check: "isFullAccuracyLocationDenied",
    fix: on("fixFullAccuracyLocation", "Android", "IOS"),
    disturbs: ["driving"],
    text: "deviceSetup.issue.fullAccuracyLocationDenied",
  },
  ReadCallLogDenied: {
    check: "isReadCallLogDenied",
    // Needs both conditions: an Android build under "play" has no fix here, though the issue still
    // counts as relevant where callers are identified.
    fix: ({ platform, securityPolicy }) =>
      platform === "Android" && securityPolicy === "unrestricted" ? "fixReadCallLog" : undefined,
    disturbs: ["callers"],
    text: "deviceSetup.issue.readCallLogDenied",
  },
  ManageOverlayPermissionDenied: {
    check: "isManageOverlayPermissionDenied",
    fix: on("fixManageOverlayPermission", "Android"),
    disturbs: ["driving", "orders", "callers"],
    text: "deviceSetup.issue.manageOverlayPermissionDenied",
  },
  NotificationPermissionDenied: {
    check: "isNotificationPermissionDenied",
    fix: on("fixNotificationPermission", "Android", "IOS", "Web"),
    disturbs: ["driving", "orders"],
    text: "deviceSetup.issue.notificationPermissionDenied",
  },
  ShowOnLockScreenDenied: {
    check: "isShowOnLockScreenDenied",
    fix: on("fixShowOnLockScreenPermission", "Android"),
    disturbs: ["orders"],
    text: "deviceSetup.issue.showOnLockScreenDenied",
  },
};
/** In that order too. */
export const allConfigurationIssues = Object.keys(configurationIssues) as readonly ConfigurationIssue[];

/** What this terminal is used for besides its person's own work. */
export interface TerminalUse {
  /** A printer managed by the backend hangs on it. */
  readonly operatesPrinter: Dynamic<boolean>;
  /**
   * Makes the Bluetooth permission relevant, and nothing else in the table.
   */
  readonly printsOverBluetooth: Dynamic<boolean>;
  /**
   * Makes the call log relevant, along with the general issues that also list "callers".
   */
  readonly identifiesCallers: Dynamic<boolean>;
}

/**
 * With equal sizes, one direction is enough, as sets hold no duplicates: {A, B} and {A, C} differ
 * at B, while {A} and {A, B} already differ in size.
 */
export const sameIssues = (a: ReadonlySet<ConfigurationIssue>, b: ReadonlySet<ConfigurationIssue>): boolean =>
  a.size === b.size && [...a].every((issue) => b.has(issue));

/**
 * Gives an empty set when called without issues.
 */
export const issueSet = (issues: Iterable<ConfigurationIssue> = []): SortedSet<ConfigurationIssue> =>
  new SortedSet(ConfigurationIssue, issues);

/** The issues that disturb this person on this terminal. */
export const relevantConfigurationIssues = (
  staff: Pick<StaffInfo, "isDriver" | "isOrderManager">,
  { operatesPrinter, printsOverBluetooth, identifiesCallers }: TerminalUse,
): Dynamic<SortedSet<ConfigurationIssue>> =>
  uniqDynBy(
    sameIssues,
    combine(operatesPrinter, printsOverBluetooth, identifiesCallers, (printer, bluetooth, callers) => {
      // The person's roles are read from the `staff` given at the call and aren't dynamic, so a
      // changed role needs a new call; the terminal's three uses are followed as they change. A
      // printer run for the backend makes order issues relevant even to someone who manages no
      // orders.
      const serves: { readonly [P in Purpose]: boolean } = {
        driving: staff.isDriver,
        orders: staff.isOrderManager || printer,
        callers,
        bluetoothPrinting: bluetooth,
      };
      // One shared purpose is enough. For a driver with no other role on a terminal without
      // further uses, `LocationPermissionDenied` and `PowerSaveModeEnabled` stay, while
      // `ReadCallLogDenied` and `DisplayPopupWindowDenied` drop out. A result with the same issues
      // as the last is held back by `sameIssues`.
      return issueSet(
        allConfigurationIssues.filter((issue) =>
          configurationIssues[issue].disturbs.some((purpose) => serves[purpose]),
        ),
      );
    }),
  );
