/*
 * Schemas for the payloads of live queries. Each payload is a record built from model schemas that
 * live elsewhere, and follows one pattern: a private record, an interface taken from it, and an
 * exported schema under the interface's own name, so that one import serves as both type and
 * decoder. A change to a record changes type and decoder together.
 */
import { json } from "../core/containers.ts";
import { array, optional, record } from "../core/schema.ts";
import type { Schema, TypeOf } from "../core/schema.ts";
import { intMap } from "../core/sortedMap.ts";
import { DeliveryJobInfo, DriverInfo, DriverLocation, Trip } from "./delivery/deliveryJob.ts";
import { ExternalCourierJob } from "./delivery/externalCourier.ts";
import { RestaurantId } from "./ids.ts";
import { DisplayConfig } from "./kitchen/displayConfig.ts";
import { OrderInfo } from "./orders/orderInfo.ts";
import { ServingArea } from "./orders/servingArea.ts";

// What the backend sends to those who follow a live query: what has changed, never all there is.

const ordersUpdate = record({ orders: array(OrderInfo) });
export interface OrdersUpdate extends TypeOf<typeof ordersUpdate> {}
export const OrdersUpdate: Schema<OrdersUpdate> = ordersUpdate;

/** The menus are left unread, so that one bad menu doesn't take the others with it. */
const menusUpdate = record({ menus: intMap(RestaurantId, json) });
export interface MenusUpdate extends TypeOf<typeof menusUpdate> {}
export const MenusUpdate: Schema<MenusUpdate> = menusUpdate;

/**
 * The config may be absent, so a receiver has to handle an update whose `kdsSettings` is
 * undefined.
 */
const kdsSettingsUpdate = record({ kdsSettings: optional(DisplayConfig) });
export interface KdsSettingsUpdate extends TypeOf<typeof kdsSettingsUpdate> {}
export const KdsSettingsUpdate: Schema<KdsSettingsUpdate> = kdsSettingsUpdate;

/**
 * Each restaurant id leads to a whole list of areas, not to a single one.
 */
const servingLocationsUpdate = record({ servingLocations: intMap(RestaurantId, array(ServingArea)) });
export interface ServingLocationsUpdate extends TypeOf<typeof servingLocationsUpdate> {}
export const ServingLocationsUpdate: Schema<ServingLocationsUpdate> = servingLocationsUpdate;

/**
 * None of the four lists is optional: one with nothing to tell is an empty array, not a missing
 * field.
 */
const deliveriesUpdate = record({
  deliveryJobs: array(DeliveryJobInfo),
  drivers: array(DriverInfo),
  externalCourierJobs: array(ExternalCourierJob),
  trips: array(Trip),
});
export interface DeliveriesUpdate extends TypeOf<typeof deliveriesUpdate> {}
export const DeliveriesUpdate: Schema<DeliveriesUpdate> = deliveriesUpdate;

const driverLocationsUpdate = record({ driverLocations: array(DriverLocation) });
export interface DriverLocationsUpdate extends TypeOf<typeof driverLocationsUpdate> {}
export const DriverLocationsUpdate: Schema<DriverLocationsUpdate> = driverLocationsUpdate;

/**
 * Holds the same kind of entries as `externalCourierJobs` in `DeliveriesUpdate`, but under the
 * field `jobs`, so neither schema can read the other's payload.
 */
const externalCourierJobsUpdate = record({ jobs: array(ExternalCourierJob) });
export interface ExternalCourierJobsUpdate extends TypeOf<typeof externalCourierJobsUpdate> {}
export const ExternalCourierJobsUpdate: Schema<ExternalCourierJobsUpdate> = externalCourierJobsUpdate;
