import { expect, test } from "vitest";
import { unsafeDecode } from "../../../core/schema.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import { OrderId, RestaurantId, ServingAreaId } from "../../../model/ids.ts";
import { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../../model/orders/wholeOrder.fixture.ts";
import { testRestaurant } from "../../../model/staff/testStaff.fixture.ts";
import {
  areaExtent,
  areaLabel,
  clampZoom,
  defaultArea,
  fittingZoom,
  hasLocation,
  locationOf,
  ordersAt,
  placement,
  shownAreas,
  topLeft,
} from "./areas.ts";
import { area, circle, rectangle } from "./floorPlan.fixture.ts";
import type { ServingLocationsMode } from "./servingLocationsMode.ts";

const preview = (id?: number): ServingLocationsMode => ({
  tag: "Preview",
  mServingAreaId: id === undefined ? undefined : ServingAreaId(id),
});
const [bistro, pizzeria] = [RestaurantId(2), RestaurantId(9)];

test.each<[string, ServingLocationsMode, readonly string[], string | undefined]>([
  ["the drawer", preview(), ["Room", "Terrace", "Cellar"], "Room"],
  ["a split", preview(22), ["Room", "Terrace", "Cellar"], "Terrace"],
  ["an area that is no more", preview(77), ["Room", "Terrace", "Cellar"], "Room"],
  ["a new order", { tag: "Select", restaurantId: pizzeria }, ["Cellar"], "Cellar"],
  ["a move", { tag: "Change", orderId: OrderId(5), restaurantId: bistro }, ["Room", "Terrace"], "Room"],
  ["a restaurant without a plan", { tag: "Select", restaurantId: RestaurantId(3) }, [], undefined],
])("areas for %s", (_, mode, names, first) => {
  const locations = new SortedMap(RestaurantId, [
    [pizzeria, [area("Cellar", [], { id: 91, restaurantId: pizzeria })]],
    [bistro, [area("Room", [], { id: 21 }), area("Terrace", [], { id: 22 })]],
  ]);
  const areas = shownAreas(mode, locations);
  expect([areas.map(({ name }) => name), defaultArea(mode, areas)?.name]).toEqual([names, first]);
});

test("a table has the orders that name it, also when its room has another name by now", () => {
  const room = area("Room", [rectangle("1", 0, 0), rectangle("2", 100, 0)], { id: 21 });
  const place = { tag: "ServingLocation", areaId: 21, areaName: "Room", pointName: "1" };
  const methods = {
    11: { tag: "DineIn", location: place },
    12: { tag: "DineIn", location: { ...place, pointName: "2" } },
    13: { tag: "DineIn", location: { ...place, areaName: "Big room" } },
    14: { tag: "DineIn", location: { ...place, areaId: 22 } },
    15: { tag: "DineIn", location: { tag: "Table", number: 1 } },
    16: { tag: "DineIn", location: null },
    17: { tag: "Takeaway", pickupCode: null },
    18: { tag: "DineIn", location: place },
  };
  const orders = Object.entries(methods).map(([id, fulfillmentMethod]) =>
    unsafeDecode(OrderInfo, { ...wholeOrder, id: Number(id), fulfillmentMethod }),
  );
  const location = locationOf(room, room.points[0]!);
  expect(ordersAt(location, orders).map(({ id }) => id)).toEqual([11, 13, 18]);
  expect([[room], [{ ...room, points: room.points.slice(1) }], []].map((all) => hasLocation(all, location))).toEqual([
    true,
    false,
    false,
  ]);
});

const scattered = area("Room", [rectangle("1", 10, 20, 120, 80), circle("2", 210, 5, 50)]);
const empty = area("Room", []);

test.each([
  [0, 2, "left: 0px; top: 30px; width: 240px; height: 160px; border-radius: 0px;"],
  [1, 1, "left: 200px; top: 0px; width: 50px; height: 50px; border-radius: 25px;"],
  [1, 0.5, "left: 100px; top: 0px; width: 25px; height: 25px; border-radius: 12.5px;"],
])("table %i at zoom %f", (index, zoom, style) => {
  expect(placement(topLeft(scattered), scattered.points[index]!, zoom)).toBe(style);
});

test("the plan takes the room between its outermost tables, and fits a box as far as the limits allow", () => {
  expect([areaExtent(scattered), areaExtent(empty)]).toEqual([
    { width: 251, height: 96 },
    { width: 0, height: 0 },
  ]);
  const fitting = (width: number, height: number, shown = scattered) => fittingZoom(shown, { width, height });
  expect([
    fitting(502, 960),
    fitting(2510, 144),
    fitting(10, 10),
    fitting(5000, 5000),
    fitting(500, 500, empty),
  ]).toEqual([2, 1.5, 0.4, 3, undefined]);
  expect([0.35, 1.1, 3.1].map(clampZoom)).toEqual([0.4, 1.1, 3]);
});

test("rooms that are called alike are told apart by their restaurants", () => {
  const restaurants = [
    testRestaurant({ id: bistro, name: "Bistro" }),
    testRestaurant({ id: pizzeria, name: "Pizzeria" }),
  ];
  const rooms = [area("Room", []), area("Room", [], { id: 22, restaurantId: 9 }), area("Terrace", [], { id: 23 })];
  expect(rooms.map((room) => areaLabel(room, rooms, restaurants))).toEqual([
    "Room\nBistro",
    "Room\nPizzeria",
    "Terrace",
  ]);
});
