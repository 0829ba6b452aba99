import type { Backend } from "../backend/backend.ts";
import type { LiveQueryClient } from "../backend/liveQueryClient.ts";
import { startTask } from "../core/task.ts";
import { hostTimer } from "../core/timer.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { readAppConfig } from "../device/appConfig.ts";
import type { AppConfig } from "../device/appConfig.ts";
import { captureUserReportedErrorMessage } from "../device/crashReports.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { combine, combineAll, dynChanges } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { leftmost, newRootEvent, subscribeEvent } from "../fennic/event.ts";
import { hasDevelopmentFeature, hasPermission } from "../model/staff/permissions.ts";
import type { StaffInfo } from "../model/staff/staffInfo.ts";
import { cmsAlerts, feedAlerts } from "./alertSources.ts";
import { newAlertStore } from "./alertStore.ts";
import type { AlertStore } from "./alertStore.ts";
import { emptyDeliveryStore, emptyExternalCourierJobsStore } from "./deliveryStore.ts";
import type { DeliveryStore } from "./deliveryStore.ts";
import { newExternalCourierJobsStore } from "./externalCourierJobsStore.ts";
import { defaultKdsSettingsStore, newKdsSettingsStore } from "./kdsSettingsStore.ts";
import type { KdsSettingsStore } from "./kdsSettingsStore.ts";
import { newLiveQueryMonitor } from "./liveDataMonitor.ts";
import type { LiveDataError } from "./liveDataMonitor.ts";
import type { LiveSource, LiveStore } from "./liveStore.ts";
import { newLiveDeliveryStore } from "./liveDeliveryStore.ts";
import { newMenuStore } from "./menuStore.ts";
import type { MenuStore } from "./menuStore.ts";
import { emptyOrderStore, newOrderStore } from "./orderStore.ts";
import type { OrderStore } from "./orderStore.ts";
import { newPollingDeliveryStore } from "./pollingDeliveryStore.ts";
import { newPhoneCallsStore } from "./phoneCallsStore.ts";
import type { PhoneCallsStore } from "./phoneCallsStore.ts";
import { emptyPrintJobsStatusStore } from "./printJobsStatusStore.ts";
import type { PrintJobsStatusStore } from "./printJobsStatusStore.ts";
import { newServingLocationsStore } from "./servingLocationsStore.ts";
import type { ServingLocationsStore } from "./servingLocationsStore.ts";
import { newUpgradeStore } from "./upgradeStore.ts";
import type { UpgradeStore } from "./upgradeStore.ts";

export interface StoresEnv {
  readonly backend: Backend;
  /** Renewed every minute. */
  readonly currentTimeD: Dynamic<UTCTime>;
  readonly liveQueryClient: LiveQueryClient;
  readonly device: MobileDevice;
  readonly anyPosEnabled: boolean;
  readonly staffInfo: StaffInfo;
  readonly logAnalytics: (event: string) => void;
  /** Whether the device knows that it has no network. */
  readonly isOffline: Dynamic<boolean>;
}

/** The live data of a login session. */
export interface Stores {
  readonly orderStore: OrderStore;
  readonly deliveryStore: DeliveryStore;
  readonly upgradeStore: UpgradeStore;
  readonly menuStore: MenuStore;
  readonly kdsSettingsStore: KdsSettingsStore;
  readonly servingLocationsStore: ServingLocationsStore;
  readonly printJobsStatusStore: PrintJobsStatusStore;
  readonly phoneCallsStore: PhoneCallsStore;
  readonly alertStore: AlertStore;
  /** The gravest problem of all stores. */
  readonly mErrorD: Dynamic<LiveDataError | undefined>;
  readonly onPause: () => void;
  readonly onResume: () => void;
  /** Brings the stores up to date, one after the other. */
  readonly syncAll: (signal: AbortSignal) => Promise<void>;
}

/** Data that can't be read come before data that don't come, and of equal problems the first one. */
const gravest = (problems: readonly (LiveDataError | undefined)[]): LiveDataError | undefined =>
  problems.find((problem) => problem?.tag === "DownloadedDataIsCorrupted") ??
  problems.find((problem) => problem !== undefined);
const noData: LiveDataError = { tag: "WaitingForDataDownload" };

/** Live deliveries, or changes that are asked for; those don't tell of outside couriers. */
function newDeliveryStore({ backend, currentTimeD, device, staffInfo }: StoresEnv, source: LiveSource): DeliveryStore {
  const { restaurants, startOfDayOffset, timezone } = staffInfo;
  if (!restaurants.some(({ vekDeliveryEnabled }) => vekDeliveryEnabled)) return emptyDeliveryStore;
  const hasCourierMarket = restaurants.some(({ vekCourierMarketEnabled }) => vekCourierMarketEnabled);
  const days = { currentTimeD, startOfDayOffset, timezone };
  if (hasDevelopmentFeature(staffInfo, "LiveQueryDelivery")) {
    return newLiveDeliveryStore({ ...source, ...days, hasCourierMarket });
  }
  return newPollingDeliveryStore({
    ...days,
    backend,
    externalCourierJobsStore: hasCourierMarket
      ? newExternalCourierJobsStore({ ...source, currentTimeD })
      : emptyExternalCourierJobsStore,
    timer: hostTimer,
    interval: device.pollingInterval * 1000,
  });
}

/** Builds what this person may see; all of it ends with the scope. */
export function newStores(
  env: StoresEnv,
  { cmsUrl, alertUrl }: Pick<AppConfig, "alertUrl" | "cmsUrl"> = readAppConfig(),
): Stores {
  const { backend, currentTimeD, liveQueryClient, device, anyPosEnabled, staffInfo, logAnalytics, isOffline } = env;
  const { isOrderManager, restaurants, terminalId } = staffInfo;
  const timer = hostTimer;
  const [pause, resume] = [newRootEvent<void>(), newRootEvent<void>()];
  const alertStore = newAlertStore({
    timer,
    device,
    logAnalytics,
    retryConnectBackend: () => startTask(syncAll),
    primaryBackend: cmsAlerts({ fetch: backend.fetch, url: cmsUrl, terminalId }),
    backendFallback: feedAlerts(backend.fetch, alertUrl),
  });
  // Staff learn at once that there is no network, and not at the next look for notices.
  const networkChanges = dynChanges(isOffline);
  subscribeEvent(
    alertStore.triggerSync,
    leftmost([liveQueryClient.onClosed, resume.event, networkChanges.map(() => {})]),
  );
  subscribeEvent(() => startTask(syncAll), networkChanges); // the old connection may be dead without a word
  const signals = {
    currentTimeD,
    onPause: pause.event,
    onResume: resume.event,
    onConnectionClosed: liveQueryClient.onClosed,
    noInternet: alertStore.noInternet,
  };
  const source: LiveSource = { liveQueryClient, monitorInit: () => newLiveQueryMonitor(signals) };

  const hasKitchen = hasPermission(staffInfo, "Kds_Access");
  const orderStore =
    isOrderManager || hasKitchen ? newOrderStore({ ...source, staffInfo, currentTimeD }) : emptyOrderStore();
  const upgradeStore = newUpgradeStore({ backend, device, timer });
  const menuStore = newMenuStore({ ...source, restaurants, reportError: captureUserReportedErrorMessage });
  const deliveryStore = newDeliveryStore(env, source);
  const kdsSettingsStore = anyPosEnabled && hasKitchen ? newKdsSettingsStore(source) : defaultKdsSettingsStore;
  const servingLocationsStore = newServingLocationsStore({ ...source, backend, restaurants });
  const printJobsStatusStore = emptyPrintJobsStatusStore;
  const phoneCallsStore = newPhoneCallsStore({ backend, device, staffInfo, timer });

  const synced = [orderStore, menuStore, deliveryStore, kdsSettingsStore, printJobsStatusStore, phoneCallsStore];
  async function syncAll(signal: AbortSignal): Promise<void> {
    for (const { syncNow } of synced) await syncNow(signal);
  }

  const reporting: readonly LiveStore[] = [
    orderStore,
    menuStore,
    kdsSettingsStore,
    servingLocationsStore,
    deliveryStore.externalCourierJobsStore,
    printJobsStatusStore,
    deliveryStore,
  ];
  return {
    orderStore,
    deliveryStore,
    upgradeStore,
    menuStore,
    kdsSettingsStore,
    servingLocationsStore,
    printJobsStatusStore,
    phoneCallsStore,
    alertStore,
    // A connection that a lost network has cut looks sound for a while.
    mErrorD: combine(
      combineAll(reporting.map(({ mErrorD }) => mErrorD)),
      isOffline,
      alertStore.noInternet,
      (problems, offline, unreachable) => gravest(problems) ?? (offline && unreachable ? noData : undefined),
    ),
    onPause: pause.fire,
    onResume: resume.fire,
    syncAll,
  };
}
