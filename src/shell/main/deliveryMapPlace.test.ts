import { expect, test } from "vitest";
import { MapHighlight } from "../../features/delivery/map/mapHighlight.ts";
import { everyRoute } from "../routes/everyRoute.fixture.ts";
import type { Route } from "../routes/route.ts";
import { mapHighlightOf } from "./deliveryMapPlace.ts";

test("the map lights up what the page beside it is about, and else everything", () => {
  const routes: { readonly [address: string]: Route } = {
    ...everyRoute,
    "Trips?mode=AssignedTrips": { tag: "Trips", mode: "AssignedTrips" },
  };
  const shown = Object.entries(routes).map(([address, route]) => [address, MapHighlight.show(mapHighlightOf(route))]);
  expect(Object.fromEntries(shown.filter(([, highlight]) => highlight !== "All"))).toEqual({
    "DeliveryJobs?mode=UnassignedJobs": "UnassignedJobs",
    "DeliveryJobs?mode=AssignedJobs": "AssignedJobs",
    "AssignDeliveryJobsToTrip?deliveryJobs=3%2C4&goBack=true": "(Jobs [3,4])",
    "DeliveryJobDetails?id=3": "(Jobs [3])",
    "TripDetails?id=9": "(Trip 9)",
    "TripDetails?id=9&via=DeliveryFinished": "(Trip 9)",
    "Trips?mode=UnassignedTrips": "TripsWithoutDriver",
    "Trips?mode=AssignedTrips": "TripsWithDriver",
    Drivers: "None",
  });
});
