import { expect, test } from "vitest";
import { addMilliseconds } from "../../core/utcTime.ts";
import { kitchenTimerLevel } from "./cardTimer.ts";
import { line, noon, orderOf } from "./kitchen.fixture.ts";
import { makeKitchenOrderCard } from "./orderCard.ts";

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
] as const)("%s", (_, fulfillmentMethod, requested, confirmed, level) => {
  const times = { requestedTime: inMinutes(requested), confirmedDeliveryTime: inMinutes(confirmed) };
  expect(kitchenTimerLevel({ fulfillmentMethod, ...times }, noon)).toBe(level);
});

test.each([
  ["Bar", undefined, "TimerNormal"],
  ["Bar", 5, "TimerWarning"],
  ["Phone", undefined, "TimerLate"],
] as const)("a takeaway sold at the counter is late only for a time that was asked for: %s, %s", (tag, due, level) => {
  const items = [line("Cola", 0)];
  const order = orderOf(1, items, {
    fulfillmentMethod: takeaway,
    orderedAt: undefined,
    originV2: { tag },
    requestedFulfillmentTime: inMinutes(due),
    updatedAt: noon, // it has changed since it was promised
  });
  const env = { report() {}, showMessage() {} };
  const card = makeKitchenOrderCard(env, order, undefined, { items, deletedItems: [], additionalItems: [] });
  expect(kitchenTimerLevel(card!, noon)).toBe(level);
});
