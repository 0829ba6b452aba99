import { array, number, record, sum } from "../../../core/schema.ts";
import type { Json, JsonObject, Schema, SumOf, TypeOf } from "../../../core/schema.ts";
import { Coordinates } from "../../../model/places.ts";

const line = array(Coordinates);
const Geometry = sum({
  Point: [Coordinates],
  LineString: [line],
  /** One ring; its last point is the first again. */
  Polygon: [line],
  MultiLineString: [array(line)],
});
type Geometry = SumOf<typeof Geometry>;

/** Something on the map, with what its layer and its clicks need to know. */
export interface Feature<P> {
  readonly geometry: Geometry;
  readonly properties: P;
}
export const featureArray = <P>(properties: Schema<P>): Schema<readonly Feature<P>[]> =>
  array(record({ geometry: Geometry, properties }));

const position = ({ lat, lon }: Coordinates): Json => [lon, lat];
function positions(shape: Geometry): Json {
  switch (shape.tag) {
    case "Point":
      return position(shape.contents);
    case "LineString":
      return shape.contents.map(position);
    case "Polygon":
      return [shape.contents.map(position)];
    case "MultiLineString":
      return shape.contents.map((part) => part.map(position));
  }
}

/** The features as RFC 7946 writes them. */
export const featureCollection = <P>(properties: Schema<P>, features: readonly Feature<P>[]): JsonObject => ({
  type: "FeatureCollection",
  features: features.map((feature) => ({
    type: "Feature",
    geometry: { type: feature.geometry.tag, coordinates: positions(feature.geometry) },
    properties: properties.encode(feature.properties),
  })),
});

const mapBounds = record({ west: number, south: number, east: number, north: number });
/** A box, in degrees. */
export interface MapBounds extends TypeOf<typeof mapBounds> {}
export const MapBounds: Schema<MapBounds> = mapBounds;
