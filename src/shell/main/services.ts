import { backendClock } from "../../backend/backendClock.ts";
import { isConnectionFailure } from "../../backend/jsonRpc.ts";
import { takeGreatestBy } from "../../core/arrays.ts";
import { onCleanup } from "../../core/environment.ts";
import { debugLog } from "../../core/log.ts";
import { exposeDebugAction } from "../../core/pageHooks.ts";
import { readStorageItemMaybe } from "../../core/storage.ts";
import { startKillable, startTask } from "../../core/task.ts";
import type { Task } from "../../core/task.ts";
import { hostTimer, keepTrying } from "../../core/timer.ts";
import type { TrackEvent } from "../../core/timeTrace.ts";
import type { TerminalUse } from "../../device/configurationIssues.ts";
import { exportLogs } from "../../device/consoleLog.ts";
import { captureUserReportedErrorMessage, setCrashReportTags } from "../../device/crashReports.ts";
import { trackNamedEvent } from "../../device/eventLog.ts";
import type { EventLog } from "../../device/eventLog.ts";
import { newDeviceSetup } from "../../device/deviceSetup.ts";
import { hostGlobals } from "../../device/hostGlobals.ts";
import { deviceIsOffline } from "../../device/networkStatus.ts";
import { openProtectedStorage } from "../../device/protectedStorage.ts";
import { newFiscalServices } from "../../features/fiscal/fiscalServices.ts";
import { loadFiscalizationSettings } from "../../features/fiscal/fiscalSettings.ts";
import { keepUnassignedSelection } from "../../features/delivery/jobs.ts";
import type { PrintService } from "../../features/printing/printService.ts";
import { newPrintService } from "../../features/printing/service/newPrintService.ts";
import { failedPrintJobsDialog } from "../../features/printing/service/failedJobsDialog.ts";
import { initTakeawayIntegration } from "../../features/takeaway/integration.ts";
import type { TakeawayIntegration } from "../../features/takeaway/integrationRecord.ts";
import { addDomListener } from "../../fennic/dom/builder.ts";
import { refreshDynOn } from "../../fennic/dom/dynWidget.ts";
import { constDyn, forEachDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { leftmost, newRootEvent, subscribeEvent } from "../../fennic/event.ts";
import type { RootEvent } from "../../fennic/event.ts";
import { persistentRef } from "../../fennic/persistent.ts";
import { newRef } from "../../fennic/ref.ts";
import type { Ref } from "../../fennic/ref.ts";
import { tickEvery } from "../../fennic/tickEvery.ts";
import { DeviceId } from "../../model/ids.ts";
import type { DeliveryJobId } from "../../model/ids.ts";
import { hasPermission } from "../../model/staff/permissions.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import { userItems } from "../../model/storedItems.ts";
import { initVekCaller } from "../../stores/callerIdentification.ts";
import type { VekCaller } from "../../stores/callerIdentification.ts";
import { deliveryPart } from "../../stores/deliveryStore.ts";
import { runIncomingOrderNotifications } from "../../stores/incomingOrderNotifications.ts";
import { runKdsNotifications } from "../../stores/kitchenNotifications.ts";
import { newStores } from "../../stores/newStores.ts";
import type { Stores } from "../../stores/newStores.ts";
import { snackbarHost } from "../../ui/snackbar.ts";
import type { SnackbarAction, SnackbarMessage } from "../../ui/snackbar.ts";
import { drawerOpenedDefault } from "../drawer/drawer.ts";
import { openEventLog } from "../openEventLog.ts";
import { Route } from "../routes/route.ts";
import { routeUrlCodec } from "../routes/routeAddress.ts";
import { makeRouter } from "../routes/router.ts";
import type { Router } from "../routes/router.ts";
import { initialRoute } from "../routes/routeRules.ts";
import { ignoreLoginLinks } from "../start/loginCode.ts";
import type { MainModeEnv } from "./main.ts";
import { loadScreen } from "../screens/screens.ts";
import { makeGlobalInfo } from "./makeGlobalInfo.ts";
import { noteOrderStages } from "./noteOrderStages.ts";
import { handlePushMessage, uploadLogs } from "./pushMessages.ts";
import { staffCrashTags } from "./staffInfo.ts";

const { now, notBefore, onCorrection } = backendClock;

const openMainEventLog = ({ backend, config, deviceId }: MainModeEnv): EventLog =>
  openEventLog("eventlog", config, async (batch, signal) => {
    const events = batch.map(({ time, uuid, name, attributes }) => {
      return { time, uuid, event: name, attributes: Object.fromEntries(attributes) };
    });
    return (await backend.eventLogRequest({ events, deviceId: DeviceId(deviceId) }, signal)).ok;
  });

function newAnalytics({ staffInfo, device, config }: MainModeEnv): (event: string) => void {
  const { accountId, staffId, restaurants } = staffInfo;
  const { appVersion, platform, securityPolicy } = config;
  const parameters = {
    accountId,
    restaurantIds: restaurants.map(({ id }) => id),
    companyIds: restaurants.flatMap(({ companyId }) => companyId ?? []),
    staffId,
    appVersion,
    platform,
    securityPolicy,
  };
  device.analyticsSetUserId(String(accountId));
  return (event) => device.logAnalytics(event, parameters);
}

function openLiveQuery({ backend }: MainModeEnv, trackEvent: TrackEvent, logAnalytics: (event: string) => void) {
  const client = backend.initLiveQuery(trackEvent);
  onCleanup(client.terminate);
  subscribeEvent(() => logAnalytics("live_query_retry_connection"), client.onClosed);
  subscribeEvent((error) => {
    const message = `live query - client error: ${error}`;
    if (error === "Timeout") debugLog(message);
    else captureUserReportedErrorMessage(message, undefined, {});
  }, client.onClientError);
  return client;
}

/** The strip at the lower edge of the window, for everybody who has something short to say. */
function openSnackbar() {
  const messages = newRootEvent<SnackbarMessage>();
  const closeMessage = snackbarHost(messages.event);
  const showMessage = (message: string, action?: SnackbarAction): void =>
    messages.fire({ message, action, timeout: 5000 });
  const showFailure = (message: string, failed: readonly string[]): void =>
    messages.fire({ message, action: undefined, failed, timeout: 5000 });
  return { showMessage, showFailure, closeMessage };
}

/** Whether the program starts with the operating system, for hosts that can do so. */
function autostartSetting({
  device: { mEnableAutostart: enable },
  userStorage,
}: MainModeEnv): Ref<boolean> | undefined {
  if (!enable) return undefined;
  const setting = persistentRef(userItems.enableAutostart, userStorage);
  forEachDyn((isOn) => startTask((signal) => enable(isOn, signal)), setting.dynamic);
  return setting;
}

/** The way to the takeaway portal, of which the desktop application brings the outer parts. */
const connectPortal = (
  { staffInfo, backend, config, userStorage }: MainModeEnv,
  { orderStore, alertStore }: Stores,
  trackEvent: TrackEvent,
): TakeawayIntegration =>
  initTakeawayIntegration({
    backend,
    config,
    timer: hostTimer,
    trackEvent,
    restaurants: staffInfo.restaurants,
    storage: userStorage,
    protectedStorage: openProtectedStorage(`user_${staffInfo.staffId}`),
    orders: orderStore.allOrders,
    isInternetConnectionAvailableD: alertStore.noInternet.map((isAway) => !isAway),
    webSocketBridge: hostGlobals.webSocketBridge,
    getTConnectRestaurants: async () => hostGlobals.desktopBridge?.getTConnectRestaurants(),
    liveOrdersClient: hostGlobals.TakeawayLiveOrders,
  });

/** What the device must be able to do for this terminal's printers and telephone. */
function terminalUse(print: PrintService, vekCaller: VekCaller | undefined): TerminalUse {
  const own = print.filterPrinters(({ operatedByThisTerminal }) => operatedByThisTerminal);
  const { printBackend } = print.legacyPrintSettings;
  return {
    operatesPrinter: own.map(({ length }) => length > 0),
    printsOverBluetooth: print.hasPrinterManagementFeature
      ? own.map((printers) => printers.some(({ printer }) => printer.info.tag === "BluetoothPrinter"))
      : printBackend.dynamic.map((backend) => backend?.tag === "BluetoothPrinter"),
    identifiesCallers: vekCaller?.enable.dynamic ?? constDyn(false),
  };
}

/** What the reactions below work with. */
interface Running {
  readonly stores: Stores;
  readonly print: PrintService;
  readonly router: Router<Route>;
  readonly trackEvent: TrackEvent;
  readonly enableSounds: Dynamic<boolean>;
  readonly ledAway: RootEvent<void>;
}

/** Renews what push messages name, and everything for a test driver outside. */
function renewOnRequest(env: MainModeEnv, { stores, print, trackEvent }: Running): void {
  const { staffInfo, messageReceived } = env;
  const report = captureUserReportedErrorMessage;
  const actions = {
    Orders: () => startTask(stores.orderStore.syncNow),
    DeliveryJobs: () => startTask(stores.deliveryStore.syncNow),
    PhoneCalls: () => startTask(stores.phoneCallsStore.syncNow),
    Printers: print.performPrinterSync,
    PrintJobs: print.performPrintJobsSync,
    KdsSettings: () => {}, // they come as live data
    PushLogs: () => uploadLogs({ staffInfo, now, exportLogs, report }),
  };
  subscribeEvent((message) => handlePushMessage({ trackEvent, actions }, message), messageReceived);
  exposeDebugAction("syncNow", async () => {
    debugLog("TestAPI::SyncNow starts");
    await stores.syncAll(new AbortController().signal);
    debugLog("TestAPI::SyncNow finished");
  });
}

/** Whether the kitchen's bell rings here. */
const isKitchenTerminal = (staffInfo: StaffInfo): boolean =>
  staffInfo.restaurants.some(({ posEnabled, vekKdsEnabled }) => posEnabled && vekKdsEnabled) &&
  hasPermission(staffInfo, "Kds_Access");

/** Rings for new orders, at the counter and in the kitchen. */
function announceOrders({ staffInfo, device }: MainModeEnv, running: Running): void {
  const { enableSounds, ledAway, router, stores, trackEvent } = running;
  const { orderStore, kdsSettingsStore, menuStore } = stores;
  function leadTo(route: Route): void {
    ledAway.fire();
    router.navigateReplace(route);
  }
  if (staffInfo.isOrderManager) {
    runIncomingOrderNotifications({
      orderStore,
      device,
      trackEvent,
      enableSounds,
      goToIncomingOrders: () => leadTo({ tag: "IncomingOrderList" }),
      goToIncomingOrderDetails: (order) => leadTo({ tag: "IncomingOrderDetails", ...order }),
    });
  }
  if (isKitchenTerminal(staffInfo)) {
    runKdsNotifications({ device, staffInfo, kdsSettingsStore, menuStore, orderStore, enableSounds });
  }
}

/** Has the backend send push messages to this device, though the session may begin before the network is there. */
function subscribePushMessages({ backend, deviceId, fcmToken }: MainModeEnv): void {
  let stop = (): void => {};
  onCleanup(() => stop());
  forEachDyn((token) => {
    stop();
    if (token.tag === "NoToken") return;
    const request = { fcmToken: token.contents, deviceId: DeviceId(deviceId) };
    const subscribe: Task<void> = async (signal) => {
      const answer = await backend.subscribe(request, signal);
      if (!answer.ok && isConnectionFailure(answer.error)) throw new Error(answer.error);
    };
    stop = startKillable((signal) => keepTrying(hostTimer, subscribe, signal));
  }, fcmToken);
}

/** The jobs picked for a trip: what somebody else takes drops out. */
function jobsSelection({ deliveryStore }: Stores): Ref<ReadonlySet<DeliveryJobId>> {
  const selection = newRef<ReadonlySet<DeliveryJobId>>(new Set());
  forEachDyn(
    (jobs) => {
      const kept = keepUnassignedSelection(jobs, selection.read());
      if (kept !== selection.read()) selection.write(kept);
    },
    deliveryPart("deliveryJobInfos", deliveryStore),
  );
  return selection;
}

/**
 * Everything that works behind the screens of a session, in the order in which one needs the other. What it asks of the backend
 * as it starts stands in firstScreen.ts, too, and so waits for the first screen.
 */
export function startServices(env: MainModeEnv) {
  const { staffInfo, backend, device, openMessageBox, owedWork, userStorage } = env;
  const { restaurants } = staffInfo;
  setCrashReportTags(staffCrashTags(staffInfo));
  const eventLog = openMainEventLog(env);
  const trackEvent: TrackEvent = (name, attributes) => trackNamedEvent(eventLog, name, attributes);
  ignoreLoginLinks();
  const router = makeRouter(routeUrlCodec, initialRoute(staffInfo));
  const { showMessage, showFailure, closeMessage } = openSnackbar();
  const logAnalytics = newAnalytics(env);
  const currentTime = refreshDynOn(now, leftmost([tickEvery(hostTimer, 60_000), onCorrection]));
  const liveQueryClient = openLiveQuery(env, trackEvent, logAnalytics);
  const stores = newStores({
    backend,
    currentTimeD: currentTime,
    liveQueryClient,
    device,
    anyPosEnabled: restaurants.some(({ posEnabled }) => posEnabled),
    staffInfo,
    logAnalytics,
    isOffline: deviceIsOffline(),
  });
  forEachDyn((orders) => {
    for (const { updatedAt } of takeGreatestBy((order) => order.updatedAt, 1, orders)) notBefore(updatedAt);
  }, stores.orderStore.allOrders);
  const fiscalizationSettings = loadFiscalizationSettings(userStorage);
  const print = newPrintService({
    ...stores,
    device,
    backend,
    staffInfo,
    userStorage,
    owedWork,
    timer: hostTimer,
    trackEvent,
    fiscalizationSettings,
    showFailure,
    openMessageBox,
  });
  failedPrintJobsDialog(stores.printJobsStatusStore);
  const fiscal = newFiscalServices({
    ...env,
    fiscalizationSettings,
    now,
    print,
    timer: hostTimer,
  });
  const mEnableAutostart = autostartSetting(env);
  const enableSounds = persistentRef(userItems.enableSounds, userStorage);
  // Staff switch them in one window and mean the device.
  addDomListener("storage", window, () => {
    const areOn = readStorageItemMaybe(userItems.enableSounds, userStorage);
    if (areOn !== undefined && areOn !== enableSounds.read()) enableSounds.write(areOn);
  });
  const vekCaller = initVekCaller({ device, storage: userStorage, backend, restaurants });

  forEachDyn((route) => trackEvent("vek:change_route", [["route", Route.show(route)]]), router.currentRoute);
  const ledAway = newRootEvent<void>();
  const running: Running = { stores, print, router, trackEvent, enableSounds: enableSounds.dynamic, ledAway };
  renewOnRequest(env, running);
  announceOrders(env, running);
  const newIncomingOrders = noteOrderStages({ ...stores, now }, trackEvent);

  const drawerOpened = persistentRef({ ...userItems.drawerOpened, initial: drawerOpenedDefault() }, userStorage);
  const openMenu = (): void => drawerOpened.modify((isOpen) => !isOpen);
  const globalInfo = makeGlobalInfo({
    staffInfo,
    stores,
    router,
    newIncomingOrders,
    ledAway,
    openMessageBox,
    userStorage,
    currentTime,
    drawerOpened: drawerOpened.dynamic,
    openMenu,
    loadTill: () => loadScreen({ tag: "NewPhoneOrder" }),
  });
  subscribePushMessages(env);

  return {
    stores,
    liveDataRefused: liveQueryClient.onClientError,
    fiscalizationSettings,
    fiscal,
    deviceSetup: newDeviceSetup({ device, backend, staffInfo, use: terminalUse(print, vekCaller) }),
    eventLog,
    trackEvent,
    router,
    ledAway,
    showMessage,
    closeMessage,
    logAnalytics,
    currentTime,
    print,
    mEnableAutostart,
    enableSounds,
    vekCaller,
    takeaway: connectPortal(env, stores, trackEvent),
    drawerOpened,
    openMenu,
    globalInfo,
    deliveryJobFilter: persistentRef(userItems.filter, userStorage),
    autoTrips: persistentRef(userItems.autoTrips, userStorage),
    deliveryJobsSelection: jobsSelection(stores),
  };
}
export type Services = ReturnType<typeof startServices>;
