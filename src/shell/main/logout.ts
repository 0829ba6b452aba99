import type { Backend } from "../../backend/backend.ts";
import { removeStorageItem } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import { withTimeout } from "../../core/timer.ts";
import type { Timer } from "../../core/timer.ts";
import type { MobileDevice } from "../../device/mobileDevice.ts";
import { afterWork } from "../../device/reloadPage.ts";
import { deviceItems } from "../../model/storedItems.ts";
import type { VekCaller } from "../../stores/callerIdentification.ts";
import { removeAuthToken } from "../start/authToken.ts";

interface LogoutEnv {
  readonly backend: Pick<Backend, "logout">;
  readonly device: Pick<MobileDevice, "backgroundLocation">;
  readonly globalStorage: Storage;
  readonly timer: Timer;
  readonly vekCaller: Pick<VekCaller, "enable"> | undefined;
  readonly reloadPage: () => void;
}

/** Milliseconds that people wait at most for a backend that doesn't answer, before they are out all the same. */
export const patienceAtEnd = 5000;

/** Ends the login on this device, whether or not the backend hears of it. */
export function performLogout(env: LogoutEnv): void {
  const { backend, device, globalStorage, timer, vekCaller, reloadPage } = env;
  afterWork(timer, async (signal) => {
    // A failure is a value like any other.
    await withTimeout(timer, patienceAtEnd, (inTime) => backend.logout(undefined, inTime), signal);
    device.backgroundLocation?.stop();
    vekCaller?.enable.write(false);
    removeAuthToken(globalStorage);
    removeStorageItem(deviceItems.staffInfo, globalStorage);
    reloadPage();
  });
}

/** Starts the page anew without its address: the next person begins with a first screen of their own. */
export function reloadWithoutRoute(): void {
  window.history.replaceState(null, "", window.location.href.split("#", 1)[0]);
  window.location.reload();
}
