/*
 * Checks at which moments a weekly schedule is open and how its times are written. Each row sets a
 * few days of an otherwise closed week and asks about a Monday, so Sunday's intervals matter only
 * where they reach past midnight.
 */
import { expect, test } from "vitest";
import { Day } from "../../core/day.ts";
import { availabilityAt, availabilityText, timeOfDayText, WeeklyAvailability as schema } from "./weeklyAvailability.ts";
import type { AvailabilityInterval, WeeklyAvailability } from "./weeklyAvailability.ts";

const hour = 3600;
const closed: WeeklyAvailability = {
  monday: [],
  tuesday: [],
  wednesday: [],
  thursday: [],
  friday: [],
  saturday: [],
  sunday: [],
};
const night = [{ from: 22 * hour, to: 26 * hour }];
/**
 * 12:00 is second 43,200, between the two bounds, yet no second is both at or after 50,000 and
 * before 40,000. The day still isn't empty, hence AvailableAtOtherTimes.
 */
const backwards = [{ from: 50_000, to: 40_000 }];
const allDay = [{ from: 0, to: 24 * hour }];

// 4 March 2024 was a Monday.
test.each<readonly [string, Partial<WeeklyAvailability>, string, string]>([
  ["Sunday's night", { sunday: night }, "00:30", "AvailableNow"],
  ["after Sunday's night", { sunday: night }, "02:00", "UnavailableToday"],
  ["a day's own night", { monday: night }, "23:00", "AvailableNow"],
  ["the first moment", { monday: [{ from: 10 * hour, to: 11 * hour }] }, "10:00", "AvailableNow"],
  ["the last moment", { monday: [{ from: 10 * hour, to: 11 * hour }] }, "11:00", "AvailableAtOtherTimes"],
  ["midnight after a whole day", { sunday: allDay }, "00:00", "UnavailableToday"],
  ["the end of a whole day", { monday: allDay }, "23:59", "AvailableNow"],
  ["an interval without time in it", { monday: backwards }, "12:00", "AvailableAtOtherTimes"],
])("%s", (_, days, time, tag) => {
  const [hours, minutes] = time.split(":").map(Number) as [number, number];
  // The extra 999 ms must be dropped: 02:00 becomes second 7,200, which is 93,600 counted from
  // Sunday's midnight, exactly where the night ends.
  const at = { date: Day("2024-03-04"), time: (hours * hour + minutes * 60) * 1000 + 999 };
  const status = availabilityAt({ ...closed, ...days }, at);
  expect(status).toEqual(tag === "AvailableAtOtherTimes" ? { tag, contents: days.monday } : { tag });
});

test("the hour after the end of a day is its 24th", () => {
  // Only hour 24 is kept; 90,000 is hour 25 and wraps to 01:00, 172,800 is hour 48 and wraps to
  // 00:00.
  expect([86_400, 87_000, 90_000, 172_800].map(timeOfDayText)).toEqual(["24:00", "24:10", "01:00", "00:00"]);
  const day: readonly AvailabilityInterval[] = [{ from: 36_030, to: 50_400 }, ...night];
  expect(availabilityText(day)).toBe("10:00-14:00, 22:00-02:00");
  expect(availabilityText([])).toBe("");
  // Unlike the text for a day, `show` doesn't wrap the hours, so 26:00 stays.
  expect(schema.show({ ...closed, sunday: night })).toContain("sunday: [{ from: 22:00, to: 26:00 }]");
});
