import { expect, test } from "vitest";
import { utcTimeZone } from "../../core/localDateTime.ts";
import type { DeliveryJobFilter } from "../../model/delivery/deliverySettings.ts";
import { noon, testDeliveries } from "./deliveries.fixture.ts";
import { deliverySummary } from "./deliverySummary.ts";

const summary = (filter: DeliveryJobFilter) =>
  deliverySummary({ now: noon, timezone: utcTimeZone, filter }, testDeliveries);

test("each job counts once, where somebody can do something about it", () => {
  expect(summary({ tag: "Today" })).toMatchObject({
    deliveryJobs: {
      unassigned: { all: 2, withWarning: 1, withAlert: 0 },
      awaiting: { all: 3, withWarning: 0, withAlert: 1 }, // of a trip that isn't here, too
      inDelivery: { all: 1, withWarning: 1, withAlert: 0 },
      failed: 1,
    },
    trips: { unassigned: 1, awaiting: 1, inProgress: 1 },
    drivers: { onDuty: [{ driverInfo: { staffId: 1 } }, { driverInfo: { staffId: 2 } }] },
  });
  expect(summary({ tag: "HideCompleted" }).deliveryJobs.failed).toBe(0);
});
