import type { RestaurantId } from "../../../model/ids.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { Position, ServingArea, ServingPoint, ServingPointShape } from "../../../model/orders/servingArea.ts";
import { isSamePlace } from "../../../model/places.ts";
import type { DineInLocation } from "../../../model/places.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";
import type { ServingLocationsMode } from "./servingLocationsMode.ts";

type Areas = readonly ServingArea[];
type Restaurants = StaffInfo["restaurants"];

/** Whoever chooses a table for an order sees those of its restaurant. */
export function shownAreas(mode: ServingLocationsMode, locations: ReadonlyMap<RestaurantId, Areas>): Areas {
  const areas = [...locations.values()].flat();
  return mode.tag === "Preview" ? areas : areas.filter(({ restaurantId }) => restaurantId === mode.restaurantId);
}
export const defaultArea = (mode: ServingLocationsMode, areas: Areas): ServingArea | undefined =>
  (mode.tag === "Preview" ? areas.find(({ id }) => id === mode.mServingAreaId) : undefined) ?? areas[0];

/** Rooms of several restaurants may be called alike: only those have their restaurant's name with them, on a line of its own. */
export function areaLabel({ id, name, restaurantId }: ServingArea, areas: Areas, restaurants: Restaurants): string {
  const isAlone = !areas.some((other) => other.id !== id && other.name === name);
  const owner = isAlone ? undefined : restaurants.find((restaurant) => restaurant.id === restaurantId);
  return owner ? `${name}\n${owner.name}` : name;
}

// Who sits where

export const locationOf = ({ id, name }: ServingArea, point: ServingPoint): DineInLocation => ({
  tag: "ServingLocation",
  areaId: id,
  areaName: name,
  pointName: point.name,
});
export const hasLocation = (areas: Areas, location: DineInLocation): boolean =>
  areas.some((area) => area.points.some((point) => isSamePlace(locationOf(area, point), location)));
export const ordersAt = (location: DineInLocation, orders: readonly OrderInfo[]): readonly OrderInfo[] =>
  orders.filter(
    ({ fulfillmentMethod: method }) =>
      method.tag === "DineIn" && method.location !== undefined && isSamePlace(method.location, location),
  );

// Drawing: a plan unit is a pixel at zoom 1

interface Size {
  readonly width: number;
  readonly height: number;
}
const sizeOf = (shape: ServingPointShape): Size =>
  shape.tag === "Circle" ? { width: shape.diameter, height: shape.diameter } : shape;

/** The corner of the plan that is drawn: nothing stands further up or to the left. */
export const topLeft = ({ points }: ServingArea): Position =>
  points.length === 0
    ? { x: 0, y: 0 }
    : {
        x: Math.min(...points.map(({ position }) => position.x)),
        y: Math.min(...points.map(({ position }) => position.y)),
      };

export function areaExtent(area: ServingArea): Size {
  const { points } = area;
  if (points.length === 0) return { width: 0, height: 0 };
  const { x, y } = topLeft(area);
  return {
    width: Math.max(...points.map(({ position, shape }) => position.x + sizeOf(shape).width)) - x + 1,
    height: Math.max(...points.map(({ position, shape }) => position.y + sizeOf(shape).height)) - y + 1,
  };
}

/** The table's `style`. */
export function placement(corner: Position, { position, shape }: ServingPoint, zoom: number): string {
  const { width, height } = sizeOf(shape);
  const lengths = {
    left: position.x - corner.x,
    top: position.y - corner.y,
    width,
    height,
    "border-radius": shape.tag === "Circle" ? shape.diameter / 2 : 0,
  };
  return Object.entries(lengths)
    .map(([name, units]) => `${name}: ${units * zoom}px;`)
    .join(" ");
}

export const usualZoom = 1;
export const zoomStep = 0.1;
export const clampZoom = (factor: number): number => Math.min(Math.max(0.4, factor), 3);
/** Shows all tables at once, as large as the limits allow; there is no such factor for an area without tables. */
export function fittingZoom(area: ServingArea, box: Size): number | undefined {
  const { width, height } = areaExtent(area);
  return width === 0 || height === 0 ? undefined : clampZoom(Math.min(box.height / height, box.width / width));
}
