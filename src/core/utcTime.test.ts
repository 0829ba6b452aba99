import { expect, test } from "vitest";
import { decodeJsonValue } from "./jsonText.ts";
import { earliestUTCTime, latestUTCTime, showUTCTime, UTCTime } from "./utcTime.ts";

test.each([
  ["2024-03-05T10:15Z", "2024-03-05T10:15:00.000Z"],
  ["2024-03-05T10:15:30.5", "2024-03-05T10:15:30.500Z"],
  ["2024-03-05T10:15:30.05", "2024-03-05T10:15:30.050Z"],
  ["2024-03-05T10:15:30.123456Z", "2024-03-05T10:15:30.123Z"],
  ["2024-03-05T10:15:30.12.9Z", "2024-03-05T10:15:30.120Z"],
  ["2024-03-05T10:15:30.+0000", "2024-03-05T10:15:30.000Z"],
  ["2021-02-30T00:00", "2021-03-02T00:00:00.000Z"],
  ["0050-01-01T00:00", "0050-01-01T00:00:00.000Z"],
])("%s reads as %s", (text, written) => {
  expect(showUTCTime(UTCTime(text))).toBe(written);
  expect(UTCTime(written)).toBe(UTCTime(text));
});

test.each([
  "2024-03-05T10:15:30+01:00",
  "2024-03-05 10:15:30Z",
  "24-03-05T10:15:30Z",
  "2024-13-05T10:15",
  "2024-03-05T24:00",
  "2024-03-05T10:60",
  "2024-03-05T10:15:60",
])("%s is no instant", (text) => {
  expect(decodeJsonValue(UTCTime, text)).toEqual({ ok: false, error: `Invalid ISO8601 datetime: "${text}"` });
});

test("instants before 1970 and the ends of the range are written", () => {
  expect(showUTCTime(-1 as UTCTime)).toBe("1969-12-31T23:59:59.999Z");
  expect(showUTCTime(earliestUTCTime)).toBe("-271820-01-01T00:00:00.000Z");
  expect(showUTCTime(latestUTCTime)).toBe("275759-12-31T23:59:59.999Z");
});
