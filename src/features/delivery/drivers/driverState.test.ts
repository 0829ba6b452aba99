import { expect, test } from "vitest";
import { deliveryState, inTrip, testDriver, testJob, testTrip } from "../deliveries.fixture.ts";
import { driversOverview } from "../trips.ts";
import { driverState, driverStateKind, driverStateLabel } from "./driverState.ts";

const ola = testDriver(1).staffId;
const waiting = testTrip(11, { driverId: ola });
const driven = testTrip(12, { driverId: ola, status: "InProgress" });
const brought = { tag: "NotDelivered", failureReason: undefined } as const;
const open = testJob(1, { tripRef: inTrip(12), status: { tag: "InDelivery" } });
const over = testJob(2, { tripRef: inTrip(12), status: brought });
const offDuty = { drivers: [testDriver(ola, { onDuty: false })], trips: [driven] };

test.each([
  ["OffDuty", "Off duty", "StatusMuted", offDuty],
  ["Idle", "Available", "StatusNeutral", { trips: [testTrip(13, { driverId: ola, status: "Finished" })] }],
  ["Waiting", "Waiting", "StatusWaiting", { trips: [waiting] }],
  ["OnTrip", "On trip", "StatusProgress", { trips: [waiting, driven], deliveryJobInfos: [open, over] }],
  ["Returning", "Returning", "StatusSuccess", { trips: [waiting, driven], deliveryJobInfos: [over] }],
])("a driver who is %s", (state, label, kind, deliveries) => {
  const held = deliveryState({ drivers: [testDriver(ola)], ...deliveries });
  const driver = driversOverview(held).get(ola)!;
  expect([driverState(driver), driverStateLabel(driver), driverStateKind(driver)]).toEqual([state, label, kind]);
});
