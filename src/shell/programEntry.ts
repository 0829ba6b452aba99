import { readAppConfig } from "../device/appConfig.ts";
import { startCrashReporting } from "../device/crashReports.ts";
import { selectMobileDevice } from "../device/selectDevice.ts";
import { sessionId } from "../device/sessionId.ts";
import { renderInBody } from "../fennic/dom/mount.ts";
import "../ui/styles.css";
import { appStart } from "./appStart.ts";
import "./shell.css";

/** Starts the program once the device is ready. A page configuration that can't be read ends it here. */
export function programEntry(): void {
  const config = readAppConfig();
  selectMobileDevice(config, (device) => {
    startCrashReporting(device, config);
    renderInBody(() => appStart(sessionId, device, config));
  });
}
