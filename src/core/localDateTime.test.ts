import { expect, test } from "vitest";
import { Day } from "./day.ts";
import { decodeJsonValue } from "./jsonText.ts";
import {
  businessDate,
  formatDateTimeDMYHM,
  localDateTimeToUtc,
  showLocalDateTime,
  TZLabel,
  utcTimeZone,
  utcToLocalDateTime,
} from "./localDateTime.ts";
import { earliestUTCTime, latestUTCTime, UTCTime } from "./utcTime.ts";

const warsaw = TZLabel("Europe/Warsaw");

test.each([
  ["Europe/Warsaw", "2024-03-05T09:00:00.250Z", "2024-03-05 10:00:00.250"],
  ["Europe/Warsaw", "2024-03-31T00:59:59.999Z", "2024-03-31 01:59:59.999"], // the hour before summer time
  ["Europe/Warsaw", "2024-03-31T01:00:00.000Z", "2024-03-31 03:00:00.000"],
  ["Europe/Warsaw", "2024-10-27T01:30:00.000Z", "2024-10-27 02:30:00.000"], // the hour after it
  ["Europe/Warsaw", "2024-07-01T22:00:00.000Z", "2024-07-02 00:00:00.000"],
  ["Asia/Kathmandu", "1960-01-01T00:00:00.000Z", "1960-01-01 05:30:00.000"],
  ["America/New_York", "2024-01-01T04:59:59.001Z", "2023-12-31 23:59:59.001"],
  ["UTC", "2024-03-05T09:00:00.000Z", "2024-03-05 09:00:00.000"],
])("clocks in %s show %s as %s, and back", (name, instant, reading) => {
  const zone = TZLabel(name);
  const local = utcToLocalDateTime(UTCTime(instant), zone);
  expect(showLocalDateTime(local)).toBe(reading);
  expect(localDateTimeToUtc(zone, local)).toBe(UTCTime(instant));
});

test("placeholder times have a reading in every zone", () => {
  for (const zone of ["Asia/Tokyo", "America/New_York", "UTC"].map(TZLabel)) {
    expect(utcToLocalDateTime(earliestUTCTime, zone).date).toBe("-271820-01-01");
    expect(utcToLocalDateTime(latestUTCTime, zone).date).toBe("275759-12-31");
    expect(businessDate(zone, 4, earliestUTCTime)).toBe("-271820-01-01");
  }
});

test("the hours before a restaurant's start of the day belong to the day before", () => {
  expect(businessDate(warsaw, 4, UTCTime("2024-03-05T02:30:00.000Z"))).toBe("2024-03-04");
  expect(businessDate(warsaw, 4, UTCTime("2024-03-05T03:00:00.000Z"))).toBe("2024-03-05");
});

test("only zones that the platform knows are read", () => {
  expect(decodeJsonValue(TZLabel, "Europe/Warsaw")).toEqual({ ok: true, value: "Europe/Warsaw" });
  expect(decodeJsonValue(TZLabel, "Europe/Atlantis")).toEqual({
    ok: false,
    error: 'Invalid time zone: "Europe/Atlantis"',
  });
});

test("dates and times for people", () => {
  const reading = utcToLocalDateTime(UTCTime("2025-03-05T14:05:59Z"), utcTimeZone);
  expect(formatDateTimeDMYHM(reading)).toBe("05.03.2025 14:05");
  expect(formatDateTimeDMYHM({ date: Day("0850-03-05"), time: 0 })).toBe("05.03.850 00:00");
});
