import type { Backend } from "../../backend/backend.ts";
import { startTask } from "../../core/task.ts";
import { newCall } from "../../fennic/call.ts";
import type { Call } from "../../fennic/call.ts";
import type { DisplayConfig } from "../../model/kitchen/displayConfig.ts";
import type { KdsSettingsStore } from "../../stores/kdsSettingsStore.ts";
import type { Session } from "../session.ts";

export interface SaveDisplayConfigEnv extends Pick<Session, "accountId" | "logAnalytics" | "networkError"> {
  readonly backend: Pick<Backend, "setKdsSettings">;
  readonly kdsSettingsStore: Omit<KdsSettingsStore, "mErrorD">;
  /** Back to the page before. */
  readonly exit: () => void;
}

/**
 * Saves what a page changes, and leaves the page. A save replaces the account's whole configuration: the rest goes back as the
 * store holds it, so nothing may be saved before the store is initialized.
 */
export const saveDisplayConfig = (
  { accountId, backend, exit, kdsSettingsStore, logAnalytics, networkError }: SaveDisplayConfigEnv,
  analyticsEvent: string,
  change: (config: DisplayConfig) => DisplayConfig,
): Call =>
  newCall(
    (_, signal) => {
      logAnalytics(analyticsEvent);
      return backend.setKdsSettings(
        { accountId, displayConfig: change(kdsSettingsStore.displayConfigD.read()) },
        signal,
      );
    },
    { tell: networkError, done: exit, follow: () => startTask(kdsSettingsStore.syncNow) },
  );
