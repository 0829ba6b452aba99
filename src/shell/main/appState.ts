import { onCleanup } from "../../core/environment.ts";
import type { TrackEvent } from "../../core/timeTrace.ts";
import type { MobileDevice } from "../../device/mobileDevice.ts";
import { translateText } from "../../i18n/texts.ts";

interface PauseResumeEnv {
  readonly device: Pick<MobileDevice, "onPause" | "onResume">;
  readonly trackEvent: TrackEvent;
  readonly onPause: () => void;
  readonly onResume: () => void;
  readonly syncAll: () => void;
}
/** Has the stores rest while the app is in the background, and renew everything afterwards. */
export function handlePauseResume({ device, trackEvent, onPause, onResume, syncAll }: PauseResumeEnv): void {
  const removePause = device.onPause(() => {
    trackEvent("vek:app_pause", []);
    onPause();
  });
  const removeResume = device.onResume(() => {
    trackEvent("vek:app_resume", []);
    onResume();
    syncAll();
  });
  onCleanup(removePause);
  onCleanup(removeResume);
}

/** A phone goes on receiving orders in the background, under a permanent notification, until the scope ends. */
export function stayAwakeInBackground(device: MobileDevice): void {
  device.enableBackgroundStuff({
    id: -1,
    title: translateText("foregroundNotification.title"),
    text: translateText("foregroundNotification.text"),
  });
  onCleanup(device.disableBackgroundStuff);
}
