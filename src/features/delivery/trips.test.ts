import { expect, test } from "vitest";
import { StaffId } from "../../model/ids.ts";
import { minutesFromNoon, noon, testDeliveries, testLocation, testTrip } from "./deliveries.fixture.ts";
import {
  compareTrips,
  compareTripsWithJobs,
  driversOnDuty,
  driversOverview,
  isLocationFresh,
  isOnTrip,
  tripsWithJobs,
} from "./trips.ts";

test("lists begin with the trips that have no driver, then go by status and number", () => {
  const driverId = StaffId(1);
  const trips = [
    testTrip(31, { driverId }),
    testTrip(9, { status: "InProgress" }),
    testTrip(32, { driverId: StaffId(2), status: "Cancelled" }),
    testTrip(30, { driverId }),
    testTrip(12),
  ];
  expect([...trips].sort(compareTrips).map(({ id }) => id)).toEqual([12, 9, 30, 31, 32]);
});

test("a trip has its driver and jobs as far as they are known", () => {
  const trips = [...tripsWithJobs(testDeliveries)].sort(compareTripsWithJobs);
  expect(
    trips.map(({ trip, driver, jobs }) => [trip.id, driver?.name, jobs.map(({ deliveryJob }) => deliveryJob.id)]),
  ).toEqual([
    [11, undefined, [6]],
    [12, "Ola Nowak", [7]],
    [13, "Jan Maria Kowalski", [10, 8, 9]],
    [14, "Jan Maria Kowalski", [11]],
    [15, "Ola Nowak", []],
  ]);
  const unknown = { ...testDeliveries, drivers: new Map() };
  expect(tripsWithJobs(unknown).map(({ driver }) => driver)).toEqual(Array(5).fill(undefined));
});

test("what drivers have to do, and how far they are", () => {
  const progress = { totalJobs: 3, finishedJobs: 2, trip: { id: 13 } };
  expect([1, 2].map((id) => isOnTrip(StaffId(id), testDeliveries.trips))).toEqual([false, true]);
  const overview = driversOverview(testDeliveries);
  expect([...overview.keys()]).toEqual([1, 2, 3]);
  expect(overview.get(StaffId(2))).toMatchObject({
    awaitingTrips: [progress],
    location: { time: minutesFromNoon(-9) },
  });
  expect(driversOnDuty(testDeliveries).map(({ driverInfo }) => driverInfo.name)).toEqual([
    "Ola Nowak",
    "Jan Maria Kowalski",
  ]);
});

test("a position counts for ten minutes", () => {
  const fresh = [-10, -9.99, 3].map((minutes) =>
    isLocationFresh(testLocation(1, minutesFromNoon(minutes)).location, noon),
  );
  expect([...fresh, isLocationFresh(undefined, noon)]).toEqual([false, true, true, false]);
});
