import { either } from "../core/containers.ts";
import type { Result } from "../core/result.ts";
import { array, bool, equal, optional, record, sum, string } from "../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../core/schema.ts";
import { scopedTasks } from "../core/task.ts";
import { withTimeout } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import type { MobileDevice } from "../device/mobileDevice.ts";
import { openUrl } from "../device/openUrl.ts";
import { newRootDynamic, uniqDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { tickEvery } from "../fennic/tickEvery.ts";

const alertMessage = sum({ Text: [string], Html: [string] });
type AlertMessage = SumOf<typeof alertMessage>;

const alertEntry = record({
  message: alertMessage,
  mAction: optional(record({ name: string, url: string })),
  mIconCodepoint: optional(string),
  alarm: bool,
});
/** A notice of the platform's operators as its source has it; the icon's code point in hexadecimal digits. */
export interface AlertEntry extends TypeOf<typeof alertEntry> {}
type FetchedAlerts = Result<readonly AlertEntry[], string>;
export type AlertSource = (signal: AbortSignal) => Promise<FetchedAlerts>;
const fetchedAlerts: Schema<FetchedAlerts> = either(string, array<AlertEntry>(alertEntry));

export interface ShownAlert {
  /** A character of the icon font. */
  readonly icon: string;
  readonly message: AlertMessage;
  readonly mAction: { readonly name: string; readonly onClick: () => void } | undefined;
  readonly dismiss: () => void;
}
export type AlertState =
  | { readonly tag: "NoBackendConnection"; readonly retry: () => void }
  | { readonly tag: "ActiveAlerts"; readonly contents: readonly ShownAlert[] };

export interface AlertStore {
  readonly alert: Dynamic<AlertState | undefined>;
  /** No source of notices can be reached. */
  readonly noInternet: Dynamic<boolean>;
  readonly triggerSync: () => void;
}

interface AlertStoreOptions {
  readonly timer: Timer;
  readonly device: Pick<MobileDevice, "playAlert">;
  readonly logAnalytics: (event: string) => void;
  readonly retryConnectBackend: () => void;
  readonly primaryBackend: AlertSource;
  /** Asked when the first one fails. */
  readonly backendFallback: AlertSource;
}

const warning = 0xe002;
function iconOf(codePoint: string | undefined): string {
  const code = codePoint !== undefined && /^[0-9a-f]+$/i.test(codePoint) ? parseInt(codePoint, 16) : warning;
  return String.fromCodePoint(code <= 0x10ffff ? code : warning);
}

/** Milliseconds that a source may take: a connection can hang for minutes, and staff must learn that there is none. */
const patience = 20_000;

/** Follows the operators' notices until the scope ends. */
export function newAlertStore(options: AlertStoreOptions): AlertStore {
  const { timer, device, logAnalytics, retryConnectBackend, primaryBackend, backendFallback } = options;
  const alert = newRootDynamic<AlertState | undefined>(undefined);
  let last: FetchedAlerts = { ok: true, value: [] };

  function dismiss({ message }: AlertEntry): void {
    logAnalytics("alertstore_alert_dismissclick");
    const shown = alert.read();
    if (shown?.tag !== "ActiveAlerts") return;
    const others = shown.contents.filter((other) => !equal(alertMessage, other.message, message));
    alert.set({ tag: "ActiveAlerts", contents: others });
  }
  function shownAlert(entry: AlertEntry): ShownAlert {
    const { message, mAction, mIconCodepoint } = entry;
    const follow = (url: string): void => {
      logAnalytics("alertstore_alert_actionclick");
      openUrl(url);
    };
    return {
      icon: iconOf(mIconCodepoint),
      message,
      mAction: mAction && { name: mAction.name, onClick: () => follow(mAction.url) },
      dismiss: () => dismiss(entry),
    };
  }
  function retry(): void {
    triggerSync();
    retryConnectBackend();
  }
  /** Notices that are still the same don't sound again, and stay dismissed. */
  function take(fetched: FetchedAlerts): void {
    if (equal(fetchedAlerts, fetched, last)) return;
    last = fetched;
    if (!fetched.ok) return alert.set({ tag: "NoBackendConnection", retry });
    const entries = fetched.value;
    alert.set(entries.length > 0 ? { tag: "ActiveAlerts", contents: entries.map(shownAlert) } : undefined);
    if (entries.some(({ alarm }) => alarm)) device.playAlert();
  }

  const start = scopedTasks();
  const ask = async (source: AlertSource, signal: AbortSignal): Promise<FetchedAlerts> =>
    (await withTimeout(timer, patience, source, signal)) ?? { ok: false, error: "Timeout" };
  const triggerSync = (): void =>
    start(async (signal) => {
      const fetched = await ask(primaryBackend, signal);
      take(fetched.ok ? fetched : await ask(backendFallback, signal));
    });
  subscribeEvent(triggerSync, tickEvery(timer, 60_000));
  triggerSync();
  return {
    alert: alert.dynamic,
    noInternet: uniqDyn(alert.dynamic.map((state) => state?.tag === "NoBackendConnection")),
    triggerSync,
  };
}
