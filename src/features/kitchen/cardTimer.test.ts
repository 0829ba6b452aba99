import { expect, test } from "vitest";
import { addMilliseconds } from "../../core/utcTime.ts";
import { kitchenTimerLevel } from "./cardTimer.ts";
import { noon } from "./kitchen.fixture.ts";

const inMinutes = (minutes: number | undefined) =>
  minutes === undefined ? undefined : addMilliseconds(noon, minutes * 60_000);
const takeaway = { tag: "Takeaway", pickupCode: undefined } as const;
const atTable = { tag: "DineIn", location: undefined } as const;

test.each([
  ["nothing presses without a time", takeaway, undefined, undefined, "TimerNormal"],
  ["more than ten minutes are left", takeaway, 10.01, 1, "TimerNormal"],
  ["ten minutes are left", takeaway, 10, 60, "TimerWarning"],
  ["the time is up", takeaway, 0, 60, "TimerLate"],
  ["the promised time counts", takeaway, undefined, -1, "TimerLate"],
  ["but not to guests at a table", atTable, undefined, -1, "TimerNormal"],
  ["nor to those at the counter, who want it as they order", takeaway, undefined, -30, "TimerNormal"],
] as const)("%s", (_, fulfillmentMethod, requested, confirmed, level) => {
  const orderedAt = addMilliseconds(noon, -30 * 60_000);
  const times = { orderedAt, requestedTime: inMinutes(requested), confirmedDeliveryTime: inMinutes(confirmed) };
  expect(kitchenTimerLevel({ fulfillmentMethod, ...times }, noon)).toBe(level);
});
