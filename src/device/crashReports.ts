import { compareValues } from "../core/schema.ts";
import type { Json } from "../core/schema.ts";
import type { AppConfig } from "./appConfig.ts";
import type { CrashReportSettings } from "./crashReportSdk.ts";
import type { MobileDevice } from "./mobileDevice.ts";
import { sessionId } from "./sessionId.ts";

/** By name. What the service wouldn't take is left out. */
export type CrashReportTags = { readonly [name: string]: string };

const cut = (text: string, length: number): string =>
  Array.from(text.slice(0, 2 * length))
    .slice(0, length)
    .join("");

/** The tags as the service takes them. */
export function acceptableTags(tags: CrashReportTags): readonly (readonly [name: string, value: string])[] {
  return Object.entries(tags)
    .sort(([a], [b]) => compareValues(a, b))
    .map(([name, value]) => [cut(name, 32), cut(value, 200)] as const)
    .filter(([name, value]) => /^[a-zA-Z0-9_.:-]+$/.test(name) && /^[^\n]+$/.test(value));
}

type Sdk = typeof import("./crashReportSdk.ts");
/** Absent where nothing is reported. */
let service: CrashReportSettings | undefined;
let sdk: Sdk | undefined;
/** What is to be told as soon as the SDK is here. */
const waiting: ((sdk: Sdk) => void)[] = [];
const maxWaiting = 100;

function tell(report: (sdk: Sdk) => void): void {
  if (sdk) report(sdk);
  else if (service && waiting.length < maxWaiting) waiting.push(report);
}

/** Adds to the tags of all further reports. */
export function setCrashReportTags(tags: CrashReportTags): void {
  for (const [name, value] of acceptableTags(tags)) tell(({ setTag }) => setTag(name, value));
}

/** Fetches the SDK, without which the first screen comes sooner. */
export async function loadCrashReports(): Promise<void> {
  if (service && !sdk) start(await import("./crashReportSdk.ts"), service);
}
function start(loaded: Sdk, settings: CrashReportSettings): void {
  if (sdk) return; // it was asked for twice
  sdk = loaded;
  removeEventListener("error", noteError);
  removeEventListener("unhandledrejection", noteRejection);
  sdk.start(settings);
  for (const report of waiting.splice(0)) report(sdk);
}

/** Whoever has something to report doesn't wait for the SDK. If it can't be fetched, the next report tries again. */
function reportSoon(report: (sdk: Sdk) => void): void {
  tell(report);
  loadCrashReports().catch(() => {});
}
const noteError = ({ error, message }: ErrorEvent): void =>
  reportSoon(({ reportUncaught }) => reportUncaught((error as unknown) ?? message));
const noteRejection = ({ reason }: PromiseRejectionEvent): void =>
  reportSoon(({ reportUncaught }) => reportUncaught(reason));

function startTags(device: MobileDevice, config: AppConfig): CrashReportTags {
  const info = device.getDeviceInfo();
  const facts = {
    ventarro_device_manufacturer: info.manufacturer,
    ventarro_device_model: info.model,
    ventarro_device_platform: info.platform,
    ventarro_device_platform_version: info.platformVersion,
  };
  const known = Object.entries(facts).flatMap(([name, value]) =>
    value === undefined ? [] : [[name, value.replaceAll("\n", " ")] as const],
  );
  return { ventarro_version: config.appVersion, ventarro_session_id: sessionId, ...Object.fromEntries(known) };
}

/** Hands uncaught errors and reports to the deployment's service from now on; not during development and tests. */
export function startCrashReporting(device: MobileDevice, config: AppConfig): void {
  const { environment, sentryRelease: release } = config;
  const page = globalThis as { readonly config?: { readonly crashReportsDsn?: string } };
  const dsn = page.config?.crashReportsDsn;
  if (environment === "development" || environment === "test" || !dsn) return;
  console.log(`Starting crash reports: environment ${environment}, release ${release}`);
  service = { dsn, environment, release };
  addEventListener("error", noteError);
  addEventListener("unhandledrejection", noteRejection);
  setCrashReportTags(startTags(device, config));
}

/** Reports a message, with the attachment as "log.txt". Never fails. */
export function captureUserReportedErrorMessage(
  message: string,
  attachment: string | undefined,
  tags: { readonly [name: string]: Json },
): void {
  if (!service) {
    console.error("Crash reports are not set up:", message, JSON.stringify(tags));
    return;
  }
  const texts = Object.entries(tags).map(([name, value]) => [
    name,
    typeof value === "string" ? value : JSON.stringify(value),
  ]);
  reportSoon(({ reportMessage }) => reportMessage(message, attachment, Object.fromEntries(texts)));
}
