import { onTestFinished, vi } from "vitest";
import { AccountId } from "../../core/uuid.ts";
import { newRef } from "../../fennic/ref.ts";
import type { DisplayConfig, SetKdsSettingsRequest } from "../../model/kitchen/displayConfig.ts";
import { find } from "../../ui/testPage.fixture.ts";
import { testSession } from "../testSession.fixture.ts";

/** For tests: what a page needs that saves kitchen settings, and what has come of it. */
export function kitchenSettings(stored: DisplayConfig) {
  const config = newRef(stored);
  const initialized = newRef(true);
  const done: string[] = [];
  const saved: SetKdsSettingsRequest[] = [];
  const answers: ((error?: string) => void)[] = [];
  onTestFinished(() => answers.forEach((answer) => answer()));
  const syncNow = vi.fn<() => Promise<void>>(async () => void done.push("sync"));
  const session = testSession({
    backend: {
      setKdsSettings(request) {
        saved.push(request);
        return new Promise((resolve) =>
          answers.push((error) => resolve(error === undefined ? { ok: true, value: undefined } : { ok: false, error })),
        );
      },
    },
    kdsSettingsStore: {
      displayConfigD: config.dynamic,
      initialized: initialized.dynamic,
      syncNow,
    },
    logAnalytics: (event) => done.push(event),
    networkError: (error) => done.push(error),
    staffInfo: { accountId: AccountId(5) },
  });
  const env = { ...session, exit: () => void done.push("exit") };
  return { env, config, initialized, done, saved, answers, syncNow };
}
/** Presses Save, and waits until the backend has the request. */
export async function save({
  saved,
}: Pick<ReturnType<typeof kitchenSettings>, "saved">): Promise<SetKdsSettingsRequest> {
  const count = saved.length;
  saveButton().click();
  return vi.waitUntil(() => saved[count]);
}
export const saveButton = (): HTMLElement => find("footer .mdc-button--raised");
export const openTab = (position: number): void =>
  document.querySelectorAll<HTMLElement>("[role=tab]")[position]!.click();
