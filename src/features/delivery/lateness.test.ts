import { expect, test } from "vitest";
import type { DeliveryStatus } from "../../model/delivery/deliveryJob.ts";
import { deliveryState, inTrip, minutesFromNoon, noon, testDeliveries, testJob } from "./deliveries.fixture.ts";
import { jobLateness, latenessLevel, overallLateness } from "./lateness.ts";
import type { LatenessLevel } from "./lateness.ts";

test.each<readonly [DeliveryStatus["tag"], number, LatenessLevel]>([
  ["Awaiting", 30.01, "OnTime"],
  ["Awaiting", 30, "Warning"],
  ["Awaiting", 15, "Alert"],
  ["InDelivery", 15.5, "OnTime"],
  ["InDelivery", 15, "Warning"],
  ["InDelivery", -4.9, "Warning"],
  ["InDelivery", -5, "Alert"],
  ["Delivered", -5, "Alert"],
  ["NotDelivered", 600, "Alert"],
  ["Cancelled", -600, "OnTime"],
])("%s with %d minutes left is %s", (tag, minutes, level) => {
  expect(latenessLevel({ tag } as DeliveryStatus, minutes)).toBe(level);
});

test("a job without a time is never late", () => {
  const failed = { tag: "NotDelivered", failureReason: undefined } as const;
  expect(jobLateness(noon, testJob(1, { deliveryTime: undefined, status: failed }))).toBe("OnTime");
});

test("the worst of what is still to be brought counts, whoever brings it", () => {
  const levels = (...minutes: readonly number[]): LatenessLevel =>
    overallLateness(
      noon,
      deliveryState({
        deliveryJobInfos: minutes.map((time, i) =>
          testJob(i, { deliveryTime: minutesFromNoon(time), tripRef: i === 0 ? inTrip(11) : undefined }),
        ),
      }),
    );
  expect([levels(), levels(60, 20), levels(10, 60, 20), overallLateness(noon, testDeliveries)]).toEqual([
    "OnTime",
    "Warning",
    "Alert",
    "Alert",
  ]);
});
