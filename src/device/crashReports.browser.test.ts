/*
 * Follows a report from the caller to the envelope that Sentry would send, and checks on the way
 * how tags are cut and how addresses in stack traces are shortened. The last test uses the real
 * SDK and the state that crashReports.ts keeps at module level, so its steps build on one another:
 * a refused start, a real one, loading, then the report.
 */
import { getClient } from "@sentry/browser";
import { afterEach, expect, test, vi } from "vitest";
import type { AppConfig } from "./appConfig.ts";
import { withoutQueries } from "./crashReportSdk.ts";
import {
  acceptableTags,
  captureUserReportedErrorMessage,
  loadCrashReports,
  startCrashReporting,
} from "./crashReports.ts";
import { idleDevice } from "./mobileDevice.ts";
import type { MobileDevice } from "./mobileDevice.ts";
import { sessionId } from "./sessionId.ts";

const page = globalThis as { config?: unknown };
const device: MobileDevice = {
  ...idleDevice,
  // The line break becomes a blank in `startTags`; left in, it would make `acceptableTags` drop
  // the whole tag.
  getDeviceInfo: () => ({ ...idleDevice.getDeviceInfo(), model: "X\n5", platform: "Android" }),
};
const config = { environment: "staging", sentryRelease: "abc", appVersion: "2025" } as AppConfig;

afterEach(() => {
  vi.restoreAllMocks();
  delete page.config;
});

test("Tags are cut, and those the service refuses are left out", () => {
  // Cutting comes before checking. The break in `lines` is its 200th character, survives the cut
  // and rules the tag out; in `late` it is the 201st and is cut off, so the tag stays.
  const tags = {
    ["a".repeat(40)]: "long",
    "with blank": "x",
    empty: "",
    lines: `${"x".repeat(199)}\n`,
    late: `${"é".repeat(200)}\n`,
  };
  expect(acceptableTags(tags)).toEqual([
    ["a".repeat(32), "long"],
    ["late", "é".repeat(200)],
  ]);
});

test("Stack traces lose what stands behind the page's address", () => {
  const exception = {
    values: [{ stacktrace: { frames: [{ filename: "https://a.example.com/#Login?authCode=123" }] } }],
  };
  const [value] = withoutQueries({ type: undefined, exception }).exception!.values!;
  expect(value!.stacktrace!.frames![0]!.filename).toBe("https://a.example.com/");
});

test("Nothing is reported during development; afterwards a report carries message, tags and log", async () => {
  vi.spyOn(console, "log").mockReturnValue();
  const told = vi.spyOn(console, "error").mockReturnValue();
  page.config = { crashReportsDsn: `http://${"0".repeat(32)}@${location.host}/1` };
  startCrashReporting(device, { ...config, environment: "development" });
  captureUserReportedErrorMessage("early", undefined, {});
  expect(told).toHaveBeenCalledOnce();

  startCrashReporting(device, config);
  // Starting has only queued the device's tags. Loading hands them to the SDK before the message
  // follows, and from here on `getClient` has a client.
  await loadCrashReports();
  const sent: unknown[] = [];
  getClient()!.on("beforeEnvelope", (envelope: unknown) => void sent.push(envelope));
  captureUserReportedErrorMessage("No paper", "the log", { count: 5, place: "kitchen" });
  expect(sent).toHaveLength(1);
  // An envelope is a pair of headers and items, and each item a pair of header and payload; the
  // event comes before its attachment.
  const [, [[, event], [attachment, log]]] = sent[0] as [object, [[object, object], [object, Uint8Array]]];
  expect(event).toMatchObject({
    message: "No paper",
    level: "error",
    environment: "staging",
    release: "abc",
    tags: {
      count: "5",
      place: "kitchen",
      ventarro_version: "2025",
      ventarro_device_model: "X 5",
      ventarro_device_platform: "Android",
      ventarro_session_id: sessionId,
    },
  });
  expect(event).not.toHaveProperty("request");
  expect(attachment).toMatchObject({ filename: "log.txt", content_type: "text/plain" });
  expect(new TextDecoder().decode(log)).toBe("the log");
  await getClient()!.close();
});
