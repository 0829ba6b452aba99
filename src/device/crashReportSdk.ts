import {
  browserApiErrorsIntegration,
  captureException,
  captureMessage,
  dedupeIntegration,
  eventFiltersIntegration,
  globalHandlersIntegration,
  init,
  linkedErrorsIntegration,
  setTag,
  withScope,
} from "@sentry/browser";
import type { ErrorEvent } from "@sentry/browser";

/** What tells one run of the program from others at the service. */
export interface CrashReportSettings {
  readonly dsn: string;
  readonly environment: string;
  readonly release: string;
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

/** From now on the service also hears of uncaught errors. */
export const start = (settings: CrashReportSettings): void =>
  void init({
    ...settings,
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

export { setTag };

export const reportUncaught = (error: unknown): void =>
  void captureException(error, { mechanism: { type: "onerror", handled: false } });

export function reportMessage(
  message: string,
  attachment: string | undefined,
  tags: { readonly [name: string]: string },
): void {
  withScope((scope) => {
    scope.setTags(tags);
    if (attachment) scope.addAttachment({ filename: "log.txt", data: attachment, contentType: "text/plain" });
    captureMessage(message, "error");
  });
}
