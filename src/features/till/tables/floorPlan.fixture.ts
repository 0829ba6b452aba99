import { UTCTime } from "../../../core/utcTime.ts";
import { RestaurantId, ServingAreaId } from "../../../model/ids.ts";
import type { ServingArea, ServingPoint } from "../../../model/orders/servingArea.ts";

// For tests: rooms with tables.

export const rectangle = (name: string, x: number, y: number, width = 80, height = 80): ServingPoint => ({
  name,
  description: `Table ${name}`,
  position: { x, y },
  shape: { tag: "Rectangle", width, height },
});
export const circle = (name: string, x: number, y: number, diameter: number): ServingPoint => ({
  name,
  description: "",
  position: { x, y },
  shape: { tag: "Circle", diameter },
});
export const area = (
  name: string,
  points: readonly ServingPoint[],
  { id = 21, restaurantId = 2 }: { readonly id?: number; readonly restaurantId?: number } = {},
): ServingArea => ({
  createdAt: UTCTime("2026-05-01T10:00:00.000Z"),
  id: ServingAreaId(id),
  index: undefined,
  name,
  points,
  restaurantId: RestaurantId(restaurantId),
  updatedAt: UTCTime("2026-05-01T10:00:00.000Z"),
});
