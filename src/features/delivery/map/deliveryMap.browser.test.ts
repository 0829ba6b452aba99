import { expect, test } from "vitest";
import { handClock } from "../../../core/handClock.fixture.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import { DeliveryJobId, RestaurantId, StaffId, TripId } from "../../../model/ids.ts";
import { testRestaurant } from "../../../model/staff/testStaff.fixture.ts";
import { build, find } from "../../../ui/testPage.fixture.ts";
import {
  changed,
  deliveryState,
  inTrip,
  minutesFromNoon,
  noon,
  testDeliveries,
  testDeliveryStore,
  testJob,
  testLocation,
} from "../deliveries.fixture.ts";
import { deliveryMap } from "./deliveryMap.ts";
import type { MapLayer } from "./deliveryMap.ts";
import type { Feature } from "./geoJson.ts";
import type { MapHighlight } from "./mapHighlight.ts";
import type { MapHit, MapSource, MapView } from "./mapLayer.ts";

const restaurants = [testRestaurant({ id: RestaurantId(1), name: "Pod Platanem", coordinates: { lat: 50, lon: 20 } })];

/** The map with a stand-in for its renderer, which notes what it is given. */
function open({ mode = { tag: "All" } as MapHighlight, state = testDeliveries } = {}) {
  const heard: string[] = [];
  const hears =
    (name: string) =>
    (detail: unknown = ""): void =>
      void heard.push(`${name} ${String(detail)}`.trim());
  const [loaded, restored] = [newRootEvent<void>(), newRootEvent<void>()];
  const [click, hover] = [newRootEvent<MapHit | undefined>(), newRootEvent<MapHit | undefined>()];
  const layer = {
    createMap: () => heard.push("createMap"),
    mapLoadedEvent: () => loaded.event,
    mapRestoredEvent: () => restored.event,
    mapClickEvent: () => click.event,
    mapHoverEvent: () => hover.event,
    hitFeature: ({ id }: MapSource<unknown>, hit?: MapHit) => (hit?.layer === id ? hit.properties : undefined),
    addNavigationControl() {},
    provideMapImages() {},
    addGeoJsonSource() {},
    fitMapBounds: (_: unknown, { bounds }: MapView) => heard.push(`fit ${bounds.south} to ${bounds.north}`),
    async setGeoJsonData(_: unknown, { id }: MapSource<unknown>, features: readonly Feature<unknown>[]) {
      heard.push(`${id}: ${features.length}`);
    },
  } as unknown as MapLayer;
  const deliveryStore = testDeliveryStore(state);
  const [mapMode, isDisplayed] = [newRef(mode), newRef(true)];
  const deliveryJobsSelection = newRef<ReadonlySet<DeliveryJobId>>(new Set());
  const currentTime = newRef(noon);
  const clock = handClock();
  build(() =>
    deliveryMap({
      layer,
      style: "",
      accessToken: "",
      restaurants,
      deliveryStore,
      deliveryJobsSelection,
      mapMode: mapMode.dynamic,
      isDisplayed: isDisplayed.dynamic,
      currentTime: currentTime.dynamic,
      timer: clock.timer,
      trackEvent() {},
      openTrip: hears("openTrip"),
      openUnassignedDeliveryJobs: hears("openUnassignedDeliveryJobs"),
      openDashboard: hears("openDashboard"),
      openDrivers: hears("openDrivers"),
    }),
  );
  /** What has happened since the last question. */
  const news = (): readonly string[] => heard.splice(0);
  return {
    loaded,
    restored,
    click,
    hover,
    deliveryStore,
    deliveryJobsSelection,
    mapMode,
    isDisplayed,
    currentTime,
    clock,
    news,
  };
}
const everything = [
  "fit 50 to 50.011",
  "deliveryAreas: 0",
  "deliveryJobs: 8",
  "restaurants: 1",
  "currentTrip: 0",
  "drivers: 1",
];

test("each source gets new data only when what it shows has changed", () => {
  const { clock, loaded, deliveryStore, currentTime, news } = open();
  expect(news()).toEqual(["createMap"]);
  loaded.fire();
  expect(news()).toEqual(everything);

  for (const minutes of [-2, -1, 0]) {
    deliveryStore.syncWith(changed({ driverLocations: [testLocation(StaffId(1), minutesFromNoon(minutes))] }));
  }
  clock.advance(2000);
  expect(news()).toEqual(["drivers: 2"]);
  deliveryStore.syncWith(changed({ deliveryJobInfos: [testJob(1, { note: "Second floor" })] }));
  expect(news()).toEqual([]);
  deliveryStore.syncWith(changed({ deliveryJobInfos: [testJob(40)] }));
  expect(news()).toEqual(["fit 50 to 50.04", "deliveryJobs: 9"]);
  currentTime.write(minutesFromNoon(5));
  expect(news()).toEqual(["drivers: 1"]);
});

test("the view follows the page, but leaves alone what somebody looks at", () => {
  const { loaded, mapMode, news } = open({ mode: { tag: "AssignedJobs" } });
  loaded.fire();
  news();
  mapMode.write({ tag: "AssignedJobs" });
  expect(news()).toEqual([]);
  mapMode.write({ tag: "Jobs", contents: [DeliveryJobId(10)] });
  expect(news()).toEqual(["fit 50 to 50.01", "deliveryJobs: 8"]);
});

test("a hidden map waits, and then takes only what is new", () => {
  const { clock, loaded, isDisplayed, mapMode, deliveryStore, news } = open();
  loaded.fire();
  news();
  isDisplayed.write(false);
  deliveryStore.syncWith(changed({ driverLocations: [testLocation(StaffId(1), noon)] }));
  clock.advance(2000);
  mapMode.write({ tag: "None" });
  mapMode.write({ tag: "All" });
  expect(news()).toEqual([]);
  isDisplayed.write(true);
  expect(news()).toEqual(["drivers: 2"]);
});

test("after the device has taken its memory the map is made anew", () => {
  const { loaded, restored, news } = open();
  loaded.fire();
  news();
  restored.fire();
  expect(news()).toEqual(["createMap"]);
  loaded.fire();
  expect(news()).toEqual(everything);
});

test("clicks lead to what was hit", () => {
  const { loaded, click, deliveryJobsSelection, news } = open();
  loaded.fire();
  news();
  const hit = (layer: string, properties = {}) => {
    click.fire({ layer, properties });
    return news();
  };
  expect(hit("deliveryJobs", { deliveryJobId: 6, tripId: 11 })).toEqual(["openTrip 11"]);
  expect(hit("deliveryJobs", { deliveryJobId: 1 })).toEqual(["openUnassignedDeliveryJobs", "deliveryJobs: 8"]);
  expect([...deliveryJobsSelection.read()]).toEqual([1]);
  hit("deliveryJobs", { deliveryJobId: 1 });
  expect(deliveryJobsSelection.read().size).toBe(0);
  expect(hit("drivers", { tripId: 13 })).toEqual(["openTrip 13"]);
  expect(hit("drivers")).toEqual(["openDrivers"]);
  expect(hit("restaurants")).toEqual(["openDashboard"]);
  click.fire(undefined);
  expect(news()).toEqual(["openDashboard"]);
});

test("a trip's line is drawn on its page, and while the pointer rests on one of its jobs", () => {
  const { loaded, hover, mapMode, news } = open();
  loaded.fire();
  news();
  const job = { layer: "deliveryJobs", properties: { tripId: TripId(13) } };
  hover.fire(job);
  hover.fire(job);
  hover.fire(undefined);
  expect(news()).toEqual(["currentTrip: 1", "currentTrip: 0"]);
  mapMode.write({ tag: "Trip", contents: TripId(12) });
  expect(news()).toContain("currentTrip: 1");
  hover.fire(job);
  expect(news()).toEqual(["currentTrip: 2"]);
});

test("jobs without a place are counted by how they stand", () => {
  const nowhere = { destination: { ...testJob(1).deliveryJob.destination, address: undefined } };
  const jobs = [testJob(1, nowhere), testJob(2, nowhere), testJob(10, { ...nowhere, tripRef: inTrip(13) })];
  const { deliveryStore } = open({
    state: { ...testDeliveries, ...deliveryState({ deliveryJobInfos: jobs }), trips: testDeliveries.trips },
  });
  const counts = [...find(".delivery-map__unlocated").children].map((one) => [
    one.getAttribute("title"),
    one.lastChild!.textContent,
    one.className,
  ]);
  expect(counts).toEqual([
    ["No location data, Unassigned", "2", "status--text-only status--neutral"],
    ["No location data, In delivery", "1", "status--text-only status--progress"],
  ]);
  deliveryStore.deliveries.write(testDeliveries);
  expect(document.querySelector(".delivery-map__unlocated")).toBeNull();
});
