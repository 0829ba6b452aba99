import { makeBackend, makeUnauthBackend } from "../backend/backend.ts";
import type { Backend, BackendHost } from "../backend/backend.ts";
import { backendClock } from "../backend/backendClock.ts";
import { getDeviceId } from "../backend/deviceId.ts";
import { debugLog } from "../core/log.ts";
import { localStorageBackend } from "../core/storage.ts";
import { startTask } from "../core/task.ts";
import type { TrackEvent } from "../core/timeTrace.ts";
import { hostTimer, keepTrying, withTimeout } from "../core/timer.ts";
import { nowUTCTime } from "../core/utcTime.ts";
import type { AppConfig } from "../device/appConfig.ts";
import { trackNamedEvent } from "../device/eventLog.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { afterWork } from "../device/reloadPage.ts";
import { openSharedTexts } from "../device/sharedTexts.ts";
import { otherWindowClosed } from "../device/windowLocks.ts";
import { newSlot } from "../fennic/dom/slot.ts";
import { newRootEvent } from "../fennic/event.ts";
import { currentLocale, currentLocaleCode, localeCode, setGlobalLocale } from "../i18n/locale.ts";
import { fetchTexts } from "../i18n/texts.ts";
import { openOwedWork } from "../stores/owedWork.ts";
import { messageBox } from "../ui/messageBox.ts";
import { runPageUntilResult } from "../ui/pageFlow.ts";
import { reloadWithoutRoute } from "./main/logout.ts";
import { mainMode } from "./main/mainMode.ts";
import { openEventLog } from "./openEventLog.ts";
import { registerPushMessages } from "./pushRegistration.ts";
import { guardDummyLinks } from "./routes/dummyLinks.ts";
import { onLoginElsewhere } from "./start/authToken.ts";
import { openSocket } from "./start/earlySocket.ts";
import { loadStaffInfoPage } from "./start/loadStaffInfoPage.ts";
import { loginPage } from "./start/loginPage.ts";
import { startupFlow } from "./start/startupFlow.ts";

const host: BackendHost = {
  fetch: backendClock.watching((address, init) => fetch(address, init)),
  openSocket,
  timer: hostTimer,
  now: nowUTCTime,
  random: Math.random,
};

/** Its events stay on this device: nobody has logged in yet whose token could send them. */
function startLogBeforeLogin(config: AppConfig): TrackEvent {
  const log = openEventLog("eventlog_unauth", config, () => Promise.resolve(false));
  return (name, attributes) => trackNamedEvent(log, name, attributes);
}

/** Builds what lives as long as the page. Then people log in and work, one session after another, until it is reloaded. */
export function appStart(sessionId: string, device: MobileDevice, config: AppConfig): void {
  const { appVersion, securityPolicy, currentBackendUrl: url, overrideLocale, embedMapApiKey } = config;
  if (overrideLocale !== undefined) {
    debugLog(`Config overrides locale to ${overrideLocale}`);
    setGlobalLocale(overrideLocale);
  }
  document.documentElement.lang = localeCode(currentLocale()); // screen readers choose their voice by it
  guardDummyLinks();
  // All windows of a device have one login. A session that outlived it would still ring, and keep the others from printing.
  onLoginElsewhere(() => afterWork(hostTimer, reloadWithoutRoute));
  const { messageReceived, token: fcmToken } = registerPushMessages(device);
  const locale = currentLocale();
  const unauthBackend = makeUnauthBackend({ locale, appVersion, url, host });
  const backendFor = (authToken: string): Backend =>
    makeBackend({ locale, appVersion, securityPolicy, url, authToken, sessionId, host });
  const globalStorage = localStorageBackend();
  const deviceId = getDeviceId(globalStorage, Math.random);
  const trackEvent = startLogBeforeLogin(config);
  trackEvent("vek:app_start", [["appVersion", appVersion]]);
  const deviceInfo = device.getDeviceInfo();

  const slot = newSlot();
  const sessionEnded = newRootEvent<void>();
  const openMessageBox = messageBox(sessionEnded.event);
  const env = { storage: globalStorage, trackEvent };
  const pages = {
    login: (signal: AbortSignal) =>
      runPageUntilResult(slot, loginPage({ ...config, backend: unauthBackend, device }), signal),
    loadStaffInfo: (authToken: string, signal: AbortSignal) =>
      runPageUntilResult(slot, loadStaffInfoPage(backendFor(authToken), deviceInfo), signal),
  };
  const windowClosed = otherWindowClosed(hostTimer);
  startTask(async (signal) => {
    for (;;) {
      // A page in English is better than none: after five seconds the texts may come when they can.
      const texts = keepTrying(hostTimer, () => fetchTexts(currentLocaleCode()), signal);
      await withTimeout(hostTimer, 5000, () => texts, signal);
      const session = await startupFlow(env, pages, signal);
      const mainModeEnv = {
        ...session,
        owedWork: await openOwedWork(openSharedTexts(`${session.staffInfo.staffId}`), backendClock.now, windowClosed),
        backend: backendFor(session.authToken),
        device,
        globalStorage,
        messageReceived,
        fcmToken,
        openMessageBox,
        embedMapApiKey,
        config,
        deviceId,
        backendUrl: url,
        sessionId,
      };
      await runPageUntilResult(slot, () => mainMode(mainModeEnv), signal);
      slot.replace(() => {}); // ends the old session whole before the next one starts
      sessionEnded.fire();
    }
  });
}
