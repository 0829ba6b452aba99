import { array, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { RestaurantId, ServingAreaId } from "../ids.ts";

const position = record({ x: int, y: int });
/** In plan units, from the plan's top left corner. */
export interface Position extends TypeOf<typeof position> {}
export const Position: Schema<Position> = position;

const servingPointShape = sum({ Rectangle: { height: int, width: int }, Circle: { diameter: int } });
export type ServingPointShape = SumOf<typeof servingPointShape>;
export const ServingPointShape: Schema<ServingPointShape> = servingPointShape;

const servingPoint = record({ description: string, name: string, position: Position, shape: ServingPointShape });
/** A table. */
export interface ServingPoint extends TypeOf<typeof servingPoint> {}
export const ServingPoint: Schema<ServingPoint> = servingPoint;

const servingArea = record({
  createdAt: UTCTime,
  id: ServingAreaId,
  index: optional(int),
  name: string,
  points: array(ServingPoint),
  restaurantId: RestaurantId,
  updatedAt: UTCTime,
});
/** A room or terrace with its tables. */
export interface ServingArea extends TypeOf<typeof servingArea> {}
export const ServingArea: Schema<ServingArea> = servingArea;

const generateServingAreasFirstTimeRequest = record({ restaurantId: RestaurantId });
export interface GenerateServingAreasFirstTimeRequest extends TypeOf<typeof generateServingAreasFirstTimeRequest> {}
export const GenerateServingAreasFirstTimeRequest: Schema<GenerateServingAreasFirstTimeRequest> =
  generateServingAreasFirstTimeRequest;
