import { expect, test } from "vitest";
import type { DeliveryJob } from "../../../model/delivery/deliveryJob.ts";
import { DeliveryJobId, RestaurantId, TripId } from "../../../model/ids.ts";
import { testRestaurant } from "../../../model/staff/testStaff.fixture.ts";
import { deliveryState, inTrip, minutesFromNoon, testDeliveries, testJob } from "../deliveries.fixture.ts";
import { featureCollection } from "./geoJson.ts";
import {
  deliveryAreas,
  DeliveryJobsProperties,
  driverMarkers,
  jobMarkers,
  mapBoundsOf,
  restaurantMarkers,
  tripLines,
} from "./mapData.ts";
import type { MapHighlight } from "./mapHighlight.ts";

const area = [
  { lat: 50.2, lon: 19.5 },
  { lat: 49.8, lon: 19.5 },
  { lat: 49.8, lon: 20.5 },
];
const restaurants = [
  testRestaurant({
    id: RestaurantId(1),
    name: "Pod Platanem",
    coordinates: { lat: 50, lon: 20 },
    deliveryAreas: [{ area, areaName: undefined }],
  }),
  testRestaurant({ id: RestaurantId(2), name: "Bistro", coordinates: { lat: 50.1, lon: 20 } }),
];

const jobs = (...ids: readonly number[]): MapHighlight => ({ tag: "Jobs", contents: ids.map(DeliveryJobId) });
const trip = (id: number): MapHighlight => ({ tag: "Trip", contents: TripId(id) });
const nothing: ReadonlySet<DeliveryJobId> = new Set();
const withoutPlace = (id: number, fields?: Partial<DeliveryJob>) => {
  const { deliveryJob } = testJob(id, fields);
  return testJob(id, { ...fields, destination: { ...deliveryJob.destination, address: undefined } });
};

test.each<[MapHighlight, string]>([
  [{ tag: "All" }, "1 2 5 6 7 8 9 10"],
  [{ tag: "None" }, ""],
  [{ tag: "UnassignedJobs" }, "1 2"],
  [{ tag: "AssignedJobs" }, "5 6 7 8 9 10"],
  [{ tag: "TripsWithDriver" }, "7 8 9 10"],
  [{ tag: "TripsWithoutDriver" }, "6"],
  [trip(13), "8 9 10"],
  [trip(14), "11"], // over, and drawn on its own page alone
  [jobs(3, 6), "3 6"],
  [jobs(4), ""], // an outside courier's
])("beside a page about %j these jobs are lit up: %s", (mode, lit) => {
  const { markers } = jobMarkers(mode, testDeliveries, nothing);
  const ids = (opacity: number) =>
    markers
      .filter(({ properties }) => properties.opacity === opacity)
      .map(({ properties }) => properties.deliveryJobId);
  expect(ids(1).join(" ")).toBe(lit);
  expect([...ids(1), ...ids(0.3)]).toEqual(expect.arrayContaining([1, 2, 5, 6, 7, 8, 9, 10]));
});

test("a job's picture tells how it stands, and whether it has been picked", () => {
  const { markers } = jobMarkers(jobs(3), testDeliveries, new Set([DeliveryJobId(2)]));
  expect(markers.map(({ properties: { icon, name, tripId } }) => [icon.slice(9), name, tripId])).toEqual([
    ["unassigned", "P1", undefined],
    ["unassigned-filled", "", undefined],
    ["cancelled", "P3", undefined],
    ["unassigned", "P5", 99], // its trip isn't here
    ["awaiting", "P6", 11],
    ["awaiting", "P7", 12],
    ["delivered", "P8", 13],
    ["notDelivered", "P9", 13],
    ["inDelivery", "P10", 13],
  ]);
});

test("jobs without a place are counted while the page is about them", () => {
  const state = { ...testDeliveries, ...deliveryState({ deliveryJobInfos: [withoutPlace(1), withoutPlace(2)] }) };
  expect(jobMarkers({ tag: "All" }, state, new Set([DeliveryJobId(2)]))).toEqual({
    markers: [],
    unlocated: ["delivery-unassigned", "delivery-unassigned-filled"],
  });
  expect(jobMarkers(jobs(2), state, nothing).unlocated).toEqual(["delivery-unassigned"]);
});

test.each([
  [{ tag: "All" }, [1, 1]],
  [trip(13), [1, 0.3]],
  [jobs(1), [1, 0.3]],
  [jobs(77), [0.3, 0.3]],
] as const)("beside a page about %j the restaurants are drawn with %j", (mode, opacities) => {
  const markers = restaurantMarkers(restaurants, mode, testDeliveries.deliveryJobInfos);
  expect(markers.map(({ properties }) => properties.opacity)).toEqual(opacities);
});

test("drivers are where they were in the last ten minutes, as far as they are on duty", () => {
  const shown = (mode: MapHighlight, minutes = 0) =>
    driverMarkers(mode, testDeliveries, minutesFromNoon(minutes)).map(({ properties }) => properties);
  expect(shown(trip(13))).toEqual([
    {
      driverId: 2,
      name: "Jan Maria Kowalski",
      opacity: 1,
      icon: "driver-onTrip",
      tripId: 13,
      bearing: 270,
    },
  ]);
  expect([trip(12), jobs(1), jobs(10), { tag: "None" } as const].map((mode) => shown(mode)[0]?.opacity)).toEqual([
    0.3, 0.3, 1, 1,
  ]);
  expect(shown({ tag: "All" }, 1)).toEqual([]);
  expect(shown({ tag: "All" }, -1).map(({ icon }) => icon)).toEqual(["driver-awaiting", "driver-onTrip"]);
});

test("a trip's line begins at its restaurants and is cut where a place isn't known", () => {
  const tripRef = inTrip(11);
  const { deliveryJobInfos } = deliveryState({
    deliveryJobInfos: [
      testJob(1, { tripRef, index: 5 }),
      testJob(2, { tripRef, index: 1, restaurantId: RestaurantId(2) }),
      testJob(3, { tripRef, index: 2 }),
      withoutPlace(4, { tripRef, index: 3 }),
      testJob(5, { tripRef, index: 4 }),
      testJob(6, { tripRef, index: 0, status: { tag: "Cancelled" } }),
    ],
  });
  const lines = tripLines(restaurants, [TripId(11), undefined, TripId(11)], deliveryJobInfos);
  const lats = lines.map(({ geometry }) =>
    geometry.tag === "MultiLineString" ? geometry.contents.map((line) => line.map(({ lat }) => lat)) : undefined,
  );
  expect(lats).toEqual([
    [
      [50.1, 50, 50.002, 50.003],
      [50.005, 50.001],
    ],
  ]);
});

const wholeArea = { west: 19.5, south: 49.8, east: 20.5, north: 50.2 };
test.each([
  [{ tag: "All" }, wholeArea],
  [{ tag: "None" }, wholeArea],
  [{ tag: "UnassignedJobs" }, { west: 19.9, south: 50, east: 20, north: 50.002 }],
  [{ tag: "AssignedJobs" }, { west: 19.9, south: 50, east: 20, north: 50.01 }],
  [trip(14), { west: 19.9, south: 50, east: 20, north: 50.011 }],
  [jobs(3), { west: 19.9, south: 50, east: 20, north: 50.003 }],
  [trip(77), wholeArea],
] as const)("beside a page about %j the map shows %j", (mode, bounds) => {
  expect(mapBoundsOf(restaurants, mode, testDeliveries.deliveryJobInfos)).toEqual(bounds);
});

test("without areas the map shows the restaurants, and without those the country", () => {
  const without = restaurants.map((one) => ({ ...one, deliveryAreas: [] }));
  expect(mapBoundsOf(without, { tag: "All" }, new Map())).toEqual({ west: 20, south: 50, east: 20, north: 50.1 });
  expect(mapBoundsOf([], { tag: "All" }, new Map())).toEqual({ west: 19, south: 49, east: 23, north: 53 });
});

test("areas are closed rings, each in its colour", () => {
  const many = { ...restaurants[0]!, deliveryAreas: Array.from({ length: 5 }, () => ({ area: [], areaName: "A" })) };
  const areas = deliveryAreas([many, restaurants[0]!]);
  expect(areas.at(-1)).toEqual({
    geometry: { tag: "Polygon", contents: [...area, area[0]] },
    properties: { name: "", color: "hsl(400, 100%, 70%)" },
  });
});

test("features are written as GeoJSON, longitude first", () => {
  const at = { lat: 52.1, lon: 21 };
  const properties = { deliveryJobId: DeliveryJobId(1), icon: "delivery-awaiting", name: "P1", opacity: 1 } as const;
  const written = featureCollection(
    DeliveryJobsProperties,
    (
      [
        { tag: "Point", contents: at },
        { tag: "LineString", contents: [at] },
        { tag: "Polygon", contents: [at] },
        { tag: "MultiLineString", contents: [[at], []] },
      ] as const
    ).map((geometry) => ({ geometry, properties: { ...properties, tripId: undefined } })),
  );
  expect(written).toEqual({
    type: "FeatureCollection",
    features: [
      { type: "Point", coordinates: [21, 52.1] },
      { type: "LineString", coordinates: [[21, 52.1]] },
      { type: "Polygon", coordinates: [[[21, 52.1]]] },
      { type: "MultiLineString", coordinates: [[[21, 52.1]], []] },
    ].map((geometry) => ({ type: "Feature", geometry, properties: { ...properties, tripId: null } })),
  });
});
