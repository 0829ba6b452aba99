import type { Backend } from "../../backend/backend.ts";
import { removeStorageItem } from "../../core/storage.ts";
import type { Storage } from "../../core/storage.ts";
import { startTask } from "../../core/task.ts";
import type { MobileDevice } from "../../device/mobileDevice.ts";
import type { VekCaller } from "../../stores/callerIdentification.ts";
import { removeAuthToken } from "../start/authToken.ts";

export interface LogoutEnv {
  readonly backend: Pick<Backend, "logout">;
  readonly device: Pick<MobileDevice, "backgroundLocation">;
  readonly globalStorage: Storage;
  readonly vekCaller: Pick<VekCaller, "enable"> | undefined;
  readonly reloadPage: () => void;
}

/** Ends the login on this device, whether or not the backend hears of it. */
export function performLogout({ backend, device, globalStorage, vekCaller, reloadPage }: LogoutEnv): void {
  startTask(async (signal) => {
    await backend.logout(undefined, signal); // a failure is a value like any other
    device.backgroundLocation?.stop();
    vekCaller?.enable.write(false);
    removeAuthToken(globalStorage);
    removeStorageItem(globalStorage, "staffInfo");
    reloadPage();
  });
}
