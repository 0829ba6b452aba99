import { record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { RestaurantId } from "../ids.ts";

const callerRestaurant = record({ id: RestaurantId, name: string });
/** Whose phone a terminal is. */
export interface CallerRestaurant extends TypeOf<typeof callerRestaurant> {}
export const CallerRestaurant: Schema<CallerRestaurant> = callerRestaurant;
