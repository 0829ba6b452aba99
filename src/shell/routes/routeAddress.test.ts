/*
 * Checks toURL and fromURL against each other over the samples in everyRoute, and fromURL alone on
 * odd or faulty addresses. The last test pins the text that Route.show gives, where an absent
 * value reads Nothing.
 */
import { expect, test } from "vitest";
import { Day } from "../../core/day.ts";
import { OrderId, RestaurantId } from "../../model/ids.ts";
import { everyRoute } from "./everyRoute.fixture.ts";
import { Route, routes } from "./route.ts";
import { fromURL, toURL } from "./routeAddress.ts";

test("every screen has its address and is read back from it", () => {
  // A screen added to routes without a sample fails here.
  expect(new Set(Object.values(everyRoute).map(({ tag }) => tag))).toEqual(new Set(Object.keys(routes)));
  for (const [address, route] of Object.entries(everyRoute)) {
    expect(fromURL(toURL(route))).toEqual(route);
    // The key may order its JSON labels differently from toURL, so it is read on its own as well.
    expect(fromURL(address)).toEqual(route);
  }
  const withoutJson = Object.keys(everyRoute).filter((address) => !address.includes("%7B")); // whose labels have no order
  expect(withoutJson.map((address) => toURL(everyRoute[address]!))).toEqual(withoutJson);
});

test("addresses that people type or other programs make", () => {
  const orderId = OrderId(1);
  const restaurantId = RestaurantId(2);
  const split: Route = { tag: "SplitOrder", orderId, restaurantId, returnToServingLocations: true };
  // One bad piece drops the whole query: Kitchen still reads, as it needs no parameter, while
  // KitchenEditDishes loses its restaurantId. Of a repeated name the last counts, so "%2B2", which
  // is "+2", wins over 4 and gives 2. The path toString finds nothing because the fields are kept
  // in a Map.
  const cases: { readonly [address: string]: Route | undefined } = {
    "": undefined,
    help: undefined,
    toString: undefined,
    "Help?x=1": { tag: "Help" },
    "Kitchen?a=b=c": { tag: "Kitchen" },
    "KitchenEditDishes?restaurantId=4&x=a=b": undefined,
    "KitchenEditDishes?restaurantId=4&x=%E0": undefined,
    "KitchenEditDishes?restaurantId=4&restaurantId=%2B2&": { tag: "KitchenEditDishes", restaurantId },
    "IncomingOrderDetails?orderId=5": undefined,
    "IncomingOrderDetails?orderId=5.0&restaurantId=7": undefined,
    "IncomingOrderDetails?orderId=3000000000&restaurantId=7": undefined,
    "SplitOrder?orderId=1&restaurantId=2&returnToServingLocations=TRUE": split,
    "AssignDeliveryJobsToTrip?deliveryJobs=&goBack=false": undefined,
    "AssignDeliveryJobsToTrip?deliveryJobs=3,x&goBack=false": undefined,
    "SalesReport?day=2024-13-05": undefined,
    "Sandbox?_=Unknown": undefined,
  };
  // The address goes along so that a failure tells which case it was.
  for (const [address, route] of Object.entries(cases)) expect([address, fromURL(address)]).toEqual([address, route]);
});

test("routes are logged in a readable form", () => {
  const order = everyRoute["IncomingOrderDetails?orderId=5&restaurantId=7"]!;
  expect(Route.show(order)).toBe("(IncomingOrderDetails { orderId: 5, restaurantId: 7 })");
  expect(Route.show({ tag: "Help" })).toBe("Help");
  expect(Route.show({ tag: "Sandbox", contents: undefined })).toBe("(Sandbox Nothing)");
  expect(Route.show({ tag: "SalesReport", day: Day("2024-03-05"), restaurantId: undefined })).toBe(
    "(SalesReport { day: (Just (Date (Year 2024) March (Day 5))), restaurantId: Nothing })",
  );
});
