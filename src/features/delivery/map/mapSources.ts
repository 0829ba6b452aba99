import {
  DeliveryAreaProperties,
  DeliveryJobsProperties,
  DriverProperties,
  RestaurantProperties,
  TripLineProperties,
} from "./mapData.ts";
import type { MapSource } from "./mapLayer.ts";

const property = (name: string): ["get", string] => ["get", name];
/** What is dimmed steps back with its name, also where it lies in front. */
const litUp = { "symbol-sort-key": property("opacity") };
/**
 * Names take the first place where they hide no other. One that finds none waits until somebody looks closer: of two on top
 * of each other neither can be read.
 */
const besides = (places: (string | [number, number])[]) => ({
  "text-size": 14,
  "text-optional": true,
  "text-variable-anchor-offset": places,
});
const marker = {
  "icon-opacity": property("opacity"),
  "text-opacity": property("opacity"),
  "text-halo-color": "rgba(255,255,255,100)",
  "text-halo-width": 1,
  "text-halo-blur": 0.5,
};

// What the map shows, from the ground up

export const areaSource: MapSource<DeliveryAreaProperties> = {
  id: "deliveryAreas",
  properties: DeliveryAreaProperties,
  style: { type: "fill", paint: { "fill-color": property("color"), "fill-opacity": 0.1 } },
};

export const jobSource: MapSource<DeliveryJobsProperties> = {
  id: "deliveryJobs",
  properties: DeliveryJobsProperties,
  style: {
    type: "symbol",
    layout: {
      ...litUp,
      "icon-image": "{icon}",
      "icon-anchor": "bottom",
      "icon-allow-overlap": true,
      "text-field": ["case", ["<", property("opacity"), 1], "", property("name")], // else it may take a lit one's place
      ...besides(["bottom", [0, -2.75], "top", [0, 0.45], "left", [1.3, -1.1], "right", [-1.3, -1.1]]),
    },
    paint: marker,
  },
};

export const restaurantSource: MapSource<RestaurantProperties> = {
  id: "restaurants",
  properties: RestaurantProperties,
  style: {
    type: "symbol",
    layout: {
      ...litUp,
      "icon-image": "restaurant",
      "icon-allow-overlap": true,
      "icon-ignore-placement": true,
      "text-field": "{name}",
      "icon-anchor": "bottom",
      ...besides(["top", [0, 0.45]]),
    },
    paint: marker,
  },
};

export const tripSource: MapSource<TripLineProperties> = {
  id: "currentTrip",
  properties: TripLineProperties,
  style: {
    type: "line",
    layout: { "line-cap": "round", "line-join": "round" },
    paint: { "line-color": "#000000", "line-width": 11, "line-blur": 6, "line-opacity": 0.2 },
  },
};

export const driverSource: MapSource<DriverProperties> = {
  id: "drivers",
  properties: DriverProperties,
  style: {
    type: "symbol",
    layout: {
      ...litUp,
      "icon-image": "{icon}",
      "icon-rotate": property("bearing"),
      "icon-allow-overlap": true,
      "icon-anchor": "center",
      "icon-rotation-alignment": "map",
      "icon-pitch-alignment": "viewport",
      "text-field": "{name}",
      ...besides(["top", [0, 1.2], "bottom", [0, -1.2]]),
    },
    paint: marker,
  },
};
