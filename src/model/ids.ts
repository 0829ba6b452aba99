import { Day } from "../core/day.ts";
import { integerId, newtype, string } from "../core/schema.ts";
import type { Schema, TypeOf } from "../core/schema.ts";
import { UUID } from "../core/uuid.ts";
import type { FieldTextCodec } from "../form/textCodec.ts";

/** The same schema for a value that logs must not show. */
export const secret = <T>(schema: Schema<T>): Schema<T> => ({
  ...schema,
  show: (value) => (value === undefined ? schema.show(value) : "***"),
});

export const RestaurantId = integerId("RestaurantId");
export type RestaurantId = TypeOf<typeof RestaurantId>;

export const ServingAreaId = integerId("ServingAreaId");
export type ServingAreaId = TypeOf<typeof ServingAreaId>;

export const PromotionId = integerId("PromotionId");
export type PromotionId = TypeOf<typeof PromotionId>;

export const OrderId = integerId("OrderId");
export type OrderId = TypeOf<typeof OrderId>;

/** A staff account of a restaurant; drivers are staff members too. */
export const StaffId = integerId("StaffId");
export type StaffId = TypeOf<typeof StaffId>;

/** An administrator of the platform's operator. */
export const AdminUserId = integerId("AdminUserId");
export type AdminUserId = TypeOf<typeof AdminUserId>;

export const IntegrationId = integerId("IntegrationId");
export type IntegrationId = TypeOf<typeof IntegrationId>;

export const TerminalId = integerId("TerminalId");
export type TerminalId = TypeOf<typeof TerminalId>;

/** The account of an ordering customer. */
export const UserId = integerId("UserId");
export type UserId = TypeOf<typeof UserId>;

export const CompanyId = integerId("CompanyId");
export type CompanyId = TypeOf<typeof CompanyId>;

export const DeliveryJobId = integerId("DeliveryJobId");
export type DeliveryJobId = TypeOf<typeof DeliveryJobId>;

export const TripId = integerId("TripId");
export type TripId = TypeOf<typeof TripId>;

/** An entry of a driver's account. */
export const TransactionId = integerId("TransactionId");
export type TransactionId = TypeOf<typeof TransactionId>;

export const PrinterId = integerId("PrinterId");
export type PrinterId = TypeOf<typeof PrinterId>;

export const DeviceId = newtype("DeviceId", string);
DeviceId.show = string.show;
export type DeviceId = TypeOf<typeof DeviceId>;

/** The buyer's VAT identifier as entered. */
export const VatId = newtype("VatId", string);
export type VatId = TypeOf<typeof VatId>;

export const fieldTextCodecVatId: FieldTextCodec<VatId> = {
  toString: (vatId) => vatId,
  parse: (entered) => ({ ok: true, value: VatId(entered) }),
};

export const OrderUUID = newtype("OrderUUID", UUID);
export type OrderUUID = TypeOf<typeof OrderUUID>;

/** Names an outside source of orders. */
export const ExternalSourceName = newtype("ExternalSourceName", string);
export type ExternalSourceName = TypeOf<typeof ExternalSourceName>;

/** A calendar day in the restaurant's time zone. */
export const RestaurantLocalDay = newtype("RestaurantLocalDay", Day);
export type RestaurantLocalDay = TypeOf<typeof RestaurantLocalDay>;
