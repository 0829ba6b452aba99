import { expect, test } from "vitest";
import { TZLabel } from "../../core/localDateTime.ts";
import { UTCTime } from "../../core/utcTime.ts";
import type { DeliveryJobFilter } from "../../model/delivery/deliverySettings.ts";
import { minutesFromNoon, noon, testJob, testTrip } from "./deliveries.fixture.ts";
import { jobCompletion, jobFilterMatches, tripCompletion } from "./displayFilter.ts";

const tz = TZLabel("Europe/Warsaw");
const filters: readonly DeliveryJobFilter[] = [
  { tag: "LastHours", contents: 12 },
  { tag: "Today" },
  { tag: "HideCompleted" },
];
/** Whether it is shown for the last 12 hours, for today, and without what is completed. */
const shown = (completion: Parameters<typeof jobFilterMatches>[2], now = noon): readonly boolean[] =>
  filters.map((filter) => jobFilterMatches({ now, tz }, filter, completion));

test.each([
  ["12 hours ago", minutesFromNoon(-12 * 60), [true, true, false]],
  ["a minute before that", minutesFromNoon(-12 * 60 - 1), [false, true, false]],
  ["still to come, tomorrow", minutesFromNoon(12 * 60), [true, false, false]],
  ["at no time", undefined, [true, true, false]],
])("a completed job due %s", (_, deliveryTime, expected) => {
  const { deliveryJob } = testJob(1, { deliveryTime, status: { tag: "Cancelled" } });
  expect(shown(jobCompletion(deliveryJob))).toEqual(expected);
});

test("today ends at midnight where the restaurant is", () => {
  const { deliveryJob } = testJob(1, {
    deliveryTime: UTCTime("2025-03-04T22:50Z"),
    status: { tag: "Cancelled" },
  });
  expect(shown(jobCompletion(deliveryJob), UTCTime("2025-03-04T23:05Z"))).toEqual([true, false, false]);
});

test("what is open is always shown; a trip ends when it is finished", () => {
  const longAgo = { createdAt: minutesFromNoon(-9999), finishedAt: minutesFromNoon(-9999) };
  expect(shown(tripCompletion(testTrip(1, { ...longAgo, status: "InProgress" })))).toEqual([true, true, true]);
  expect(shown(tripCompletion(testTrip(1, { ...longAgo, status: "Finished" })))).toEqual([false, false, false]);
});
