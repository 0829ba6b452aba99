import { optional, sum } from "../../../core/schema.ts";
import type { Schema, SumOf } from "../../../core/schema.ts";
import { OrderId, RestaurantId, ServingAreaId } from "../../../model/ids.ts";

const servingLocationsMode = sum({
  Preview: { mServingAreaId: optional(ServingAreaId) },
  Select: { restaurantId: RestaurantId },
  Change: { orderId: OrderId, restaurantId: RestaurantId },
});
/** What the floor plan is opened for: to look at the tables, to choose one for a new order, or another for an order. */
export type ServingLocationsMode = SumOf<typeof servingLocationsMode>;
export const ServingLocationsMode: Schema<ServingLocationsMode> = servingLocationsMode;
