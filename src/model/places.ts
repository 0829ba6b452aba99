import { json } from "../core/containers.ts";
import { enumeration, equal, int, number, optional, record, sum, string } from "../core/schema.ts";
import type { Json, Schema, SumOf, TypeOf } from "../core/schema.ts";
import { ServingAreaId } from "./ids.ts";

export const Country = enumeration(["PL", "GB", "RU", "RO", "CZ", "HR", "SK", "DE", "NL", "ES", "BR", "IT", "SI"]);
export type Country = TypeOf<typeof Country>;

const coordinates = record({ lat: number, lon: number });
export interface Coordinates extends TypeOf<typeof coordinates> {}
export const Coordinates: Schema<Coordinates> = coordinates;

/** What the backend keeps with an address; handed back as it came. */
export const AddressExtra: Schema<Json> = json;
export type AddressExtra = Json;

const deliveryAddress = record({
  apartmentNumber: optional(string),
  city: string,
  coordinates: optional(Coordinates),
  country: Country,
  extra: optional(AddressExtra),
  floor: optional(string),
  formattedAddress: optional(string),
  postCode: optional(string),
  street: string,
  streetNumber: string,
});
export interface DeliveryAddress extends TypeOf<typeof deliveryAddress> {}
export const DeliveryAddress: Schema<DeliveryAddress> = deliveryAddress;

const dineInLocation = sum({
  Table: { number: int },
  ServingLocation: { areaId: ServingAreaId, areaName: string, pointName: string },
});
/** Where a dine-in order is served. */
export type DineInLocation = SumOf<typeof dineInLocation>;
export const DineInLocation: Schema<DineInLocation> = dineInLocation;
/** A room may get another name while guests sit there. */
export const isSamePlace = (a: DineInLocation, b: DineInLocation): boolean =>
  a.tag === "ServingLocation" && b.tag === "ServingLocation"
    ? a.areaId === b.areaId && a.pointName === b.pointName
    : equal(DineInLocation, a, b);

/** Tells the backend which client looks an address up. This program is the two whose names begin with VEK. */
export const GeocodingSource = enumeration([
  "SitesCartCheckout",
  "PRDeliveryMap",
  "PRRestaurantAddress",
  "TessaroRestaurant",
  "VEKNewOrder",
  "VEKNewDelivery",
  "SitesRestaurantDelivery",
  "PortalOrder",
  "Integrations",
]);
export type GeocodingSource = TypeOf<typeof GeocodingSource>;
