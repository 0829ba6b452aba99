/*
 * Chooses between the normal start and the device test page, by the configuration. The
 * configuration comes first, then the device, then crash reporting, and a page is rendered last.
 */
import { startTask } from "../core/task.ts";
import { readAppConfig } from "../device/appConfig.ts";
import { startCrashReporting } from "../device/crashReports.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { selectMobileDevice } from "../device/selectDevice.ts";
import { sessionId } from "../device/sessionId.ts";
import { renderInBody } from "../fennic/dom/mount.ts";
import { currentLocaleCode } from "../i18n/locale.ts";
import { loadTexts } from "../i18n/texts.ts";
import { appStart } from "./appStart.ts";

async function openDeviceTest(device: MobileDevice): Promise<void> {
  // The page's code is fetched only when this runs, and the texts are loaded before it renders.
  const [{ deviceTestPage }] = await Promise.all([import("./deviceTestPage.ts"), loadTexts(currentLocaleCode())]);
  renderInBody(() => deviceTestPage(device));
}

/** Starts the program once the device is ready. A page configuration that can't be read ends it here. */
export function programEntry(): void {
  const config = readAppConfig();
  selectMobileDevice(config, (device) => {
    // Comes before either page, so it is already started when they render.
    startCrashReporting(device, config);
    if (config.deviceTest) startTask(() => openDeviceTest(device));
    else renderInBody(() => appStart(sessionId, device, config));
  });
}
