import {
  browserApiErrorsIntegration,
  captureMessage,
  dedupeIntegration,
  eventFiltersIntegration,
  getClient,
  globalHandlersIntegration,
  init,
  linkedErrorsIntegration,
  setTag,
  withScope,
} from "@sentry/browser";
import type { ErrorEvent } from "@sentry/browser";
import { compareValues } from "../core/schema.ts";
import type { Json } from "../core/schema.ts";
import type { AppConfig } from "./appConfig.ts";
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

/** Adds to the tags of all further reports. */
export function setCrashReportTags(tags: CrashReportTags): void {
  for (const [name, value] of acceptableTags(tags)) setTag(name, value);
}

/** Addresses can carry login codes and tokens behind "?" and "#". */
export function withoutQueries(event: ErrorEvent): ErrorEvent {
  for (const { stacktrace } of event.exception?.values ?? []) {
    for (const frame of stacktrace?.frames ?? []) {
      if (frame.filename !== undefined) frame.filename = frame.filename.replace(/[?#].*/s, "");
    }
  }
  return event;
}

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
  init({
    dsn,
    environment,
    release,
    // Without the default ones that add the page's address, requests and clicks to each report.
    defaultIntegrations: false,
    integrations: [
      eventFiltersIntegration(),
      browserApiErrorsIntegration(),
      globalHandlersIntegration(),
      linkedErrorsIntegration(),
      dedupeIntegration(),
    ],
    beforeSend: withoutQueries,
  });
  setCrashReportTags(startTags(device, config));
}

/** Reports a message, with the attachment as "log.txt". Never fails. */
export function captureUserReportedErrorMessage(
  message: string,
  attachment: string | undefined,
  tags: { readonly [name: string]: Json },
): void {
  if (getClient() === undefined) {
    console.error("Crash reports are not set up:", message, JSON.stringify(tags));
    return;
  }
  withScope((scope) => {
    for (const [name, value] of Object.entries(tags)) {
      scope.setTag(name, typeof value === "string" ? value : JSON.stringify(value));
    }
    if (attachment) scope.addAttachment({ filename: "log.txt", data: attachment, contentType: "text/plain" });
    captureMessage(message, "error");
  });
}
