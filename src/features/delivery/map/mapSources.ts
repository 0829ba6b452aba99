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
      "text-field": "{name}",
      "text-anchor": "bottom",
      "text-size": 14,
      "text-allow-overlap": true,
      "text-ignore-placement": true,
      "text-offset": [0, -2.5],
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
      "text-anchor": "top",
      "text-size": 14,
      "text-allow-overlap": true,
      "text-ignore-placement": true,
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
      "text-anchor": "top",
      "text-size": 14,
      "text-allow-overlap": true,
    },
    paint: { ...marker, "text-translate": [0, 16] },
  },
};
