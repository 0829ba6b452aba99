import { backendClock } from "../../backend/backendClock.ts";
import { onCleanup } from "../../core/environment.ts";
import { runLoggingFailure, scopedTasks, startTask } from "../../core/task.ts";
import type { Task } from "../../core/task.ts";
import { hostTimer, keepTrying, withTimeout } from "../../core/timer.ts";
import { locationTrackingStatus } from "../../device/deviceSetup.ts";
import { afterWork } from "../../device/reloadPage.ts";
import { latenessStatusKind } from "../../features/delivery/deliveryStatus.ts";
import { driverDutyEntry } from "../../features/delivery/drivers/driverDuty.ts";
import { overallLateness } from "../../features/delivery/lateness.ts";
import { isOnTrip } from "../../features/delivery/trips.ts";
import { printOwed } from "../../features/orders/details/owedPrinting.ts";
import { watchDeliveryDraft } from "../../features/delivery/newDelivery/deliveryDraft.ts";
import { resumeInvoices } from "../../features/invoices/owedInvoices.ts";
import { takeawayAttention } from "../../features/takeaway/integrationRecord.ts";
import { dropAbandonedChange } from "../../features/till/drafts/orderDraft.ts";
import { newOutbox } from "../../features/till/outbox/newOutbox.ts";
import { fulfillmentMethodDialog } from "../../features/till/start/fulfillmentMethodDialog.ts";
import { combine } from "../../fennic/dynamic.ts";
import { newRootEvent, subscribeEvent } from "../../fennic/event.ts";
import type { Event } from "../../fennic/event.ts";
import { newRef } from "../../fennic/ref.ts";
import { translateText } from "../../i18n/texts.ts";
import type { VatRate } from "../../model/menu/vocabulary.ts";
import { hasDevelopmentFeature } from "../../model/staff/permissions.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";
import { hasServingLocations } from "../../stores/servingLocationsStore.ts";
import { dismissDialog, isDialogOpen } from "../../ui/dialogStack.ts";
import { layoutRoot } from "../../ui/elements.ts";
import { windowAtLeast } from "../../ui/windowSize.ts";
import { navigationDrawer } from "../drawer/drawer.ts";
import { deviceSetupDialog, deviceSetupDialogState } from "../deviceSetupDialog.ts";
import { canAccessRoute } from "../routes/routeRules.ts";
import { openTill } from "../screens/screenRows.ts";
import { readAuthToken } from "../start/authToken.ts";
import { upgradeDialog } from "../upgradeDialog.ts";
import { handlePauseResume, stayAwakeInBackground } from "./appState.ts";
import { backButtonAction } from "./backButton.ts";
import { connectionSnackbars, networkErrorText } from "./connectionSnackbars.ts";
import { trackDriverLocation } from "./driverLocation.ts";
import { firstScreenFirst } from "./firstScreen.ts";
import { patienceAtEnd, performLogout, reloadWithoutRoute } from "./logout.ts";
import type { Main, MainModeEnv } from "./main.ts";
import { mainLayout } from "./mainLayout.ts";
import { startServices } from "./services.ts";
import type { Services } from "./services.ts";
import { refreshStaffInfo } from "./staffInfo.ts";

function deliveryVatRateOf(staff: StaffInfo): VatRate {
  if (hasDevelopmentFeature(staff, "FreeOfTaxDeliveryJobs")) return "VatE";
  return hasDevelopmentFeature(staff, "TaxRateADeliveryJobs") ? "VatA" : "VatB";
}

/** The action, but only the first time. */
function once(action: () => void): () => void {
  let isDone = false;
  return () => {
    if (!isDone) action();
    isDone = true;
  };
}

/** Ends this device's push messages and sends what the log holds, before the program closes. */
const unsubscribeAndFlush = ({ backend }: MainModeEnv, { eventLog }: Services, signal: AbortSignal) =>
  Promise.all([backend.unsubscribe(undefined, signal), eventLog.flush()]);

const syncAll = ({ stores }: Services): void => startTask(stores.syncAll);

function followConnection(services: Services): void {
  const { stores, showMessage, closeMessage } = services;
  const { alertStore, mErrorD } = stores;
  connectionSnackbars({
    hasError: mErrorD.map((error) => error !== undefined),
    checkConnection: alertStore.triggerSync,
    noInternet: alertStore.noInternet,
    showMessage,
    closeMessage,
    syncAll: () => syncAll(services),
  });
}

/** Drivers let the restaurant know where they are, while they are on duty. */
function followDriver(env: MainModeEnv, { stores, deviceSetup }: Services): void {
  const { staffInfo, device, authToken, backendUrl } = env;
  const { state } = stores.deliveryStore;
  const { staffId, isDriver, restaurants } = staffInfo;
  if (!device.backgroundLocation || !isDriver || !restaurants.some((one) => one.vekDeliveryEnabled)) return;
  trackDriverLocation(device.backgroundLocation, {
    authToken,
    backendUrl,
    isTracked: combine(
      state,
      locationTrackingStatus(deviceSetup),
      ({ drivers }, isUsable) => isUsable && (drivers.get(staffId)?.onDuty ?? false),
    ),
    isOnTrip: state.map(({ trips }) => isOnTrip(staffId, trips)),
  });
}

/** The button of phones that goes back. The event is for pages that act on it themselves. */
function openBackButton({ staffInfo, device }: MainModeEnv, { router, drawerOpened }: Services): Event<void> {
  const clicked = newRootEvent<void>();
  // What lies on top goes first, on every screen.
  onCleanup(device.onBackButton(() => (isDialogOpen() ? dismissDialog() : clicked.fire())));
  subscribeEvent(() => backButtonAction({ staffInfo, device, router, drawerOpened }), clicked.event);
  return clicked.event;
}

/** Ends what runs on outside of this page, then the program, where it can close itself. */
function appExit(env: MainModeEnv, services: Services): (() => void) | undefined {
  const { closeApp } = env.device;
  if (!closeApp) return undefined;
  return () =>
    afterWork(hostTimer, async (signal) => {
      await withTimeout(hostTimer, patienceAtEnd, (inTime) => unsubscribeAndFlush(env, services, inTime), signal);
      closeApp();
    });
}

/** Asks how the order is to reach the guest, then opens the till. */
function newOrderAction({ staffInfo }: MainModeEnv, { logAnalytics, router }: Services): (() => void) | undefined {
  if (!staffInfo.restaurants.some(({ posEnabled }) => posEnabled)) return undefined;
  return fulfillmentMethodDialog((fulfillmentMethod) => {
    logAnalytics(`initineworder_${fulfillmentMethod.toLowerCase()}`);
    router.navigateForward({ tag: "NewOrder", fulfillmentMethod, mRestaurantId: undefined });
  }, translateText("views.newOrder.menuTitle2"));
}

type Apart<Before, One> = One & { readonly [Name in keyof Before & keyof One]: never };
/** Joins records. A name that two of them have doesn't compile: one would hide the other without a word. */
const joined = <A, B, C, D>(a: A, b: Apart<A, B>, c: Apart<A & B, C>, d: Apart<A & B & C, D>): A & B & C & D => ({
  ...a,
  ...b,
  ...c,
  ...d,
});

function gatherMain(env: MainModeEnv, services: Services, backButtonClicked: Event<void>): Omit<Main, "outbox"> {
  const { staffInfo, backend, device, userStorage, globalStorage } = env;
  const { stores, showMessage, vekCaller } = services;
  return {
    tz: staffInfo.timezone,
    isMobileDevice: device.isMobileDevice,
    now: backendClock.now,
    timer: hostTimer,
    externalCourierJobsStore: stores.deliveryStore.externalCourierJobsStore,
    isTablet: windowAtLeast(768),
    backButtonClicked,
    networkError: (error) => showMessage(networkErrorText(error)),
    isDashboardAvailable: canAccessRoute(staffInfo, { tag: "Dashboard" }),
    addNewOrder: newOrderAction(env, services),
    hasServingLocations: hasServingLocations(stores.servingLocationsStore),
    fiscalizationEnabled: staffInfo.restaurants.some((one) => one.fiscalizationEnabled),
    deliveryVatRate: deliveryVatRateOf(staffInfo),
    async getAutoCrossSellingWeights(restaurantId, signal) {
      const answer = await backend.getAcsWeights({ restaurantId }, signal);
      return (answer.ok && answer.value) || new Map();
    },
    hasDeliveryDraft: watchDeliveryDraft(userStorage),
    notifyStaleDelivery: once(() => showMessage(translateText("views.delivery.jobsLimitExceeded"))),
    logout: () =>
      performLogout({ backend, device, globalStorage, timer: hostTimer, vekCaller, reloadPage: reloadWithoutRoute }),
    isMapDisplayed: newRef(false),
    settingsAttentionRequired: takeawayAttention(services.takeaway),
    onAppExit: appExit(env, services),
    ...joined(env, staffInfo, stores, services), // at the end, so that a name from above doesn't compile either
  };
}

function openDrawer(main: Main): void {
  const { router, config, fiscal } = main;
  navigationDrawer({
    ...main,
    currentRoute: router.currentRoute,
    parentRoute: router.parentRoute,
    navigationItemSelected: router.navigateLateral,
    homeScreen: () => router.navigateForward({ tag: main.isDashboardAvailable ? "Dashboard" : "IncomingOrderList" }),
    mapDisplayed: main.isMapDisplayed.dynamic,
    displaySandbox: config.environment === "development" || config.environment === "beta",
    dashboardStatus: combine(main.currentTime, main.deliveryStore.state, (now, state) =>
      latenessStatusKind(overallLateness(now, state)),
    ),
    driverDutyEntry: () => driverDutyEntry({ ...main, isMenuOpen: main.drawerOpened.dynamic }),
    fiscalPrinterConfigured: fiscal.fiscalPrinterConfigured,
    mOpenCashDrawer: fiscal.mOpenCashDrawerD,
  });
}

/** Says that the program must start anew, because what this person may do has changed, or their login has ended. */
function staffChanges(env: MainModeEnv, { liveDataRefused }: Services): Event<void> {
  const { backend, globalStorage, staffInfo, device, authToken } = env;
  const changed = newRootEvent<void>();
  const refresh = {
    backend,
    globalStorage,
    staffInfo,
    deviceInfo: device.getDeviceInfo(),
    isLoggedIn: () => readAuthToken(globalStorage) === authToken,
    restart: () => afterWork(hostTimer, async () => changed.fire()), // what a printer gets needs the menu of this session
  };
  const ask: Task<void> = (signal) => refreshStaffInfo(refresh, signal);
  const startScoped = scopedTasks();
  startScoped((signal) => keepTrying(hostTimer, ask, signal));
  subscribeEvent(() => startScoped((signal) => runLoggingFailure(ask, signal)), liveDataRefused);
  return changed.event;
}

/** The program as somebody who is logged in uses it. The event says that it must start anew. */
export function mainMode(given: MainModeEnv): Event<void> {
  const { staffInfo, device } = given;
  const { backend, firstScreenStands } = firstScreenFirst(given.backend, hostTimer);
  const env = { ...given, backend };
  const services = startServices(env);
  const { stores, trackEvent } = services;
  if (staffInfo.isOrderManager) stayAwakeInBackground(device);
  handlePauseResume({
    device,
    trackEvent,
    onPause: stores.onPause,
    onResume: stores.onResume,
    syncAll: () => syncAll(services),
  });
  followConnection(services);

  const backButtonClicked = openBackButton(env, services);
  deviceSetupDialog(deviceSetupDialogState(services.deviceSetup));
  upgradeDialog(stores.upgradeStore.download);
  const others = gatherMain(env, services, backButtonClicked);
  const { closeMessage } = services;
  const main = { ...others, outbox: newOutbox({ ...others, closeMessage, openTill: openTill(others) }) };
  dropAbandonedChange(main);
  printOwed(main);
  resumeInvoices(main);
  layoutRoot(() => {
    openDrawer(main);
    mainLayout(main, firstScreenStands);
  });
  followDriver(env, services);
  return staffChanges(env, services);
}
