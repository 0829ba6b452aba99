import { expect, test } from "vitest";
import type { DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import { testJob } from "./deliveries.fixture.ts";
import { jobNavigationUrl, tripNavigationUrl } from "./directions.ts";

const query = (address: string): string => address.split("/maps/dir/?")[1]!;
const way = (jobs: readonly DeliveryJobInfo[], isMobileDevice = false): string =>
  query(tripNavigationUrl(isMobileDevice, { jobs }));
const { address } = testJob(1).deliveryJob.destination;
const nameless = { ...testJob(2).deliveryJob.destination, address: undefined };

test("the way leads through the next ten stops that can be found and are still to be done", () => {
  const stops = Array.from({ length: 14 }, (_, i) => testJob(i + 1));
  stops[1] = testJob(2, { destination: nameless });
  stops[3] = testJob(4, { status: { tag: "Cancelled" } });
  const places = new URLSearchParams(way(stops));
  expect([places.get("api"), places.get("dir_action")]).toEqual(["1", null]);
  expect(places.get("waypoints")!.split("|")).toEqual(
    [1, 3, 5, 6, 7, 8, 9, 10, 11].map((id) => `${50 + id / 1000},19.9`),
  );
  expect(places.get("destination")).toBe("50.012,19.9");
});

test("one stop has no others on the way; a phone starts to guide at once", () => {
  expect(way([testJob(1)], true)).toBe("api=1&waypoints=&destination=50.001%2C19.9&dir_action=navigate");
  expect(way([testJob(1, { destination: nameless })], true)).toBe("");
  const place = { ...address!, coordinates: undefined, street: "Św. Jana", streetNumber: "5*" };
  expect(query(jobNavigationUrl(false, place))).toBe("api=1&destination=%C5%9Aw.+Jana+5%2a%2CKrak%C3%B3w");
});
