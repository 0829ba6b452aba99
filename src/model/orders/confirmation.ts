/*
 * Describes the two decisions that can be recorded about an order: its confirmation, which accepts
 * or rejects it, and its later invalidation. Both are records of a time, an optional message and a
 * tagged source telling who decided. The schemas are built while the module loads, so each part
 * must stand above the record or sum that uses it. Types are derived from the schemas and exported
 * under the same names, so a field is changed in one place only.
 */
import { bool, enumeration, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { AdminUserId, IntegrationId, StaffId, TerminalId } from "../ids.ts";
import { ExternalOrderOrigin } from "./origin.ts";

/**
 * Only acceptance carries a delivery time, so code has to check the tag before reading it.
 */
const confirmationStatus = sum({ Accepted: { deliveryTime: UTCTime }, Rejected: [] });
/**
 * A sum is a union, which an interface cannot extend; hence a type alias here and interfaces for
 * the records.
 */
export type ConfirmationStatus = SumOf<typeof confirmationStatus>;
export const ConfirmationStatus: Schema<ConfirmationStatus> = confirmationStatus;

/** Why the backend decided by itself. */
export const SystemConfirmationStatus = enumeration([
  "PaymentDeclined",
  "PaymentTimeout",
  "PaymentAfterRestaurantClosed",
  "ConfirmationTimeout",
  "Invalidated",
]);
export type SystemConfirmationStatus = TypeOf<typeof SystemConfirmationStatus>;

export const VekConfirmationType = enumeration(["Caller", "Other"]);
export type VekConfirmationType = TypeOf<typeof VekConfirmationType>;

/**
 * Staff are identified by a required id, while the name is optional and cannot be relied on for
 * display. Sources with an empty list carry nothing beyond their tag.
 */
const confirmationSource = sum({
  AutoCancel: [],
  PR: { staffId: StaffId, staffName: optional(string) },
  VEK: {
    vekConfirmationType: optional(VekConfirmationType),
    staffId: StaffId,
    staffName: optional(string),
    terminalId: optional(TerminalId),
  },
  Email: [],
  CallCenter: { adminUserId: AdminUserId },
  Printer: [],
  Tessaro: [],
  System: { status: SystemConfirmationStatus },
  APIIntegration: { integration: IntegrationId },
  PosBistro: [],
  AutoCallCenter: [],
  Portal: [],
  Unknown: [],
});
/** Who or what accepted or rejected an order. This program is `VEK`. */
export type ConfirmationSource = SumOf<typeof confirmationSource>;
export const ConfirmationSource: Schema<ConfirmationSource> = confirmationSource;

const confirmation = record({
  confirmedAt: UTCTime,
  message: optional(string),
  source: ConfirmationSource,
  status: ConfirmationStatus,
});
/** The decision on an order. */
export interface Confirmation extends TypeOf<typeof confirmation> {}
export const Confirmation: Schema<Confirmation> = confirmation;

/** How far the confirmation has been passed on to the outside platform that the order came from. */
export const ExternalConfirmationStatus = enumeration(["NotSent", "Sent", "Delivered"]);
export type ExternalConfirmationStatus = TypeOf<typeof ExternalConfirmationStatus>;

const externalIntegrationInvalidation = record({ externalOrderOrigin: ExternalOrderOrigin, integratorName: string });
export interface ExternalIntegrationInvalidation extends TypeOf<typeof externalIntegrationInvalidation> {}
export const ExternalIntegrationInvalidation: Schema<ExternalIntegrationInvalidation> = externalIntegrationInvalidation;

/**
 * Square brackets give a variant one unnamed value, where braces in the sums above give it named
 * fields.
 */
const invalidationSource = sum({
  RestaurantStaff: [StaffId],
  KorvaneAdmin: [AdminUserId],
  CancelledByExternalIntegration: [ExternalIntegrationInvalidation],
  CancelledByAPIIntegration: [IntegrationId],
});
export type InvalidationSource = SumOf<typeof invalidationSource>;
export const InvalidationSource: Schema<InvalidationSource> = invalidationSource;

/**
 * `refunded` has three states: absent says nothing about a refund, which is different from false.
 */
const invalidation = record({
  invalidatedAt: UTCTime,
  message: optional(string),
  originator: InvalidationSource,
  refunded: optional(bool),
});
/** The cancellation of an order after it was placed. */
export interface Invalidation extends TypeOf<typeof invalidation> {}
export const Invalidation: Schema<Invalidation> = invalidation;
