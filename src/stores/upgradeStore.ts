import type { Backend } from "../backend/backend.ts";
import { runLoggingFailure, scopedTasks } from "../core/task.ts";
import type { Timer } from "../core/timer.ts";
import type { MobileDevice, UpgradeAction } from "../device/mobileDevice.ts";
import { afterWork, reloadIfReachable } from "../device/reloadPage.ts";
import { newRootDynamic } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { tickEvery } from "../fennic/tickEvery.ts";
import { translateText } from "../i18n/texts.ts";

/** A newer version on its way to this device. */
export interface UpgradeDownload {
  /** Whether people see how it goes; hidden, it goes on. */
  readonly isShown: Ref<boolean>;
  /** Percent. */
  readonly progress: Dynamic<number>;
  readonly error: Dynamic<string | undefined>;
}

export interface UpgradeStore {
  readonly upgradeAvailable: Dynamic<boolean>;
  /** Absent where the host has no way to upgrade. */
  readonly performUpgrade: (() => void) | undefined;
  readonly checkForUpgrade: () => void;
  readonly download: UpgradeDownload;
}

interface UpgradeStoreOptions {
  readonly backend: Pick<Backend, "getUpgradeAvailable">;
  readonly device: Pick<
    MobileDevice,
    "checkForUpgrades" | "clearNotification" | "scheduleNotification" | "upgradeAction" | "upgradeCheckInterval"
  >;
  readonly timer: Timer;
}

const notificationId = 870;

/** Looks for a newer version now and then until the scope ends. */
export function newUpgradeStore({ backend, device, timer }: UpgradeStoreOptions): UpgradeStore {
  const available = newRootDynamic(false);
  const start = scopedTasks();

  /** Undefined when nobody knows. */
  async function isAvailable(signal: AbortSignal): Promise<boolean | undefined> {
    if (device.checkForUpgrades) return device.checkForUpgrades(signal);
    const answer = await backend.getUpgradeAvailable(undefined, signal);
    return answer.ok ? answer.value === "UpgradeAvailable" : undefined;
  }
  async function check(signal: AbortSignal): Promise<void> {
    const found = await isAvailable(signal);
    if (signal.aborted || found === undefined || found === available.read()) return;
    available.set(found);
    if (!found) return;
    device.scheduleNotification({
      id: notificationId,
      title: translateText("upgrade.available.notificationTitle"),
      text: translateText("upgrade.available.message"),
    });
  }
  const checkForUpgrade = (): void => start((signal) => runLoggingFailure(check, signal));
  subscribeEvent(checkForUpgrade, tickEvery(timer, device.upgradeCheckInterval * 60_000));
  checkForUpgrade();

  const [isShown, progress, error] = [newRef(false), newRef(0), newRef<string | undefined>(undefined)];
  function showError(text: string): void {
    error.write(text);
    isShown.write(true);
  }
  let isDownloading = false;
  function download(begin: Extract<UpgradeAction, { tag: "DownloadAndInstall" }>["start"]): void {
    if (isDownloading) return isShown.write(true); // people have hidden it
    isDownloading = true;
    progress.write(0);
    error.write(undefined);
    isShown.write(true);
    begin({
      onProgress: (percent) => progress.write(percent),
      onDownloadSuccess() {
        isDownloading = false;
        isShown.write(false);
      },
      onError(text) {
        isDownloading = false;
        showError(text);
      },
    });
  }
  function perform(action: UpgradeAction): void {
    device.clearNotification(notificationId);
    switch (action.tag) {
      case "ReloadApp":
        return reloadIfReachable(timer, showError);
      case "OpenStorePage":
        return window.location.assign(action.url);
      case "RunShellUpgrade":
        return afterWork(timer, () => action.run());
      case "DownloadAndInstall":
        return download(action.start);
    }
  }
  const { upgradeAction } = device;
  return {
    upgradeAvailable: available.dynamic,
    performUpgrade: upgradeAction && (() => perform(upgradeAction)),
    checkForUpgrade,
    download: { isShown, progress: progress.dynamic, error: error.dynamic },
  };
}
