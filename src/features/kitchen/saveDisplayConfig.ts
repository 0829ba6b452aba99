import type { Backend } from "../../backend/backend.ts";
import { startTask } from "../../core/task.ts";
import { sendInTurn } from "../../device/windowLocks.ts";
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
 * store holds it, so nothing may be saved before the store is initialized, and what other terminals have just saved is waited
 * for.
 */
export const saveDisplayConfig = (
  { accountId, backend, exit, kdsSettingsStore, logAnalytics, networkError }: SaveDisplayConfigEnv,
  analyticsEvent: string,
  /** Gives the change as the page has it now: news from other terminals may reset the page. */
  edited: () => (config: DisplayConfig) => DisplayConfig,
): Call =>
  newCall(
    async (_, signal) => {
      logAnalytics(analyticsEvent);
      const change = edited();
      const save = async (running: AbortSignal) => {
        await kdsSettingsStore.syncNow(running);
        const displayConfig = change(kdsSettingsStore.displayConfigD.read());
        return backend.setKdsSettings({ accountId, displayConfig }, running);
      };
      return sendInTurn(kdsSettingsStore, save, signal); // another page's may still be under way
    },
    { tell: networkError, done: exit, follow: () => startTask(kdsSettingsStore.syncNow) },
  );
