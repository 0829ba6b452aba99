import { Day } from "../../core/day.ts";
import { Money } from "../../core/money.ts";
import { bool, enumeration, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { ExternalSourceName, RestaurantLocalDay, StaffId } from "../ids.ts";

const receiptType = sum({ Paper: [], Email: { emailAddress: string }, Sms: { phoneNumber: string } });
/** How a fiscal receipt went to the customer. */
export type ReceiptType = SumOf<typeof receiptType>;
export const ReceiptType: Schema<ReceiptType> = receiptType;

const receiptInfo = record({
  number: optional(string),
  preparedOnly: optional(bool),
  printedAt: UTCTime,
  printerType: optional(string),
  receiptType: optional(ReceiptType),
  total: optional(int),
  url: optional(string),
});
/** The fiscal receipt of an order; `preparedOnly` while it is being printed. `total` is in hundredths. */
export interface ReceiptInfo extends TypeOf<typeof receiptInfo> {}
export const ReceiptInfo: Schema<ReceiptInfo> = receiptInfo;
/** The `printerType` of the virtual cash register. */
export const cashRegister = "Wirtualne Kasy Fiskalne";

/** The backend's processing state. */
export const OrderState = enumeration([
  "Placed",
  "WaitingForPayment",
  "WaitingForConfirmation",
  "Completed",
  "Cancelled",
]);
export type OrderState = TypeOf<typeof OrderState>;

export const OrderLifecycle = enumeration(["Current", "Archived"]);
export type OrderLifecycle = TypeOf<typeof OrderLifecycle>;

export const allBadges = ["Dollar", "Percent", "Hash", "Bang"] as const;
/** The mark that a restaurant gives to a customer. */
export const Badge = enumeration(allBadges);
export type Badge = TypeOf<typeof Badge>;

const orderCustomer = record({
  email: optional(string),
  name: optional(string),
  originalPhone: optional(string),
  phone: optional(string),
});
export interface OrderCustomer extends TypeOf<typeof orderCustomer> {}
export const OrderCustomer: Schema<OrderCustomer> = orderCustomer;

const correctedTotal = record({ reason: string, total: Money });
export interface CorrectedTotal extends TypeOf<typeof correctedTotal> {}
export const CorrectedTotal: Schema<CorrectedTotal> = correctedTotal;

const externalId = record({ displayId: optional(string), externalId: string, source: ExternalSourceName });
/** An order's identity on an outside platform. */
export interface ExternalId extends TypeOf<typeof externalId> {}
export const ExternalId: Schema<ExternalId> = externalId;

const invoiceInfo = record({ issueDate: Day, number: string });
export interface InvoiceInfo extends TypeOf<typeof invoiceInfo> {}
export const InvoiceInfo: Schema<InvoiceInfo> = invoiceInfo;

const couponInfo = record({ code: string, expiresOn: optional(RestaurantLocalDay), promotionName: string });
export interface CouponInfo extends TypeOf<typeof couponInfo> {}
export const CouponInfo: Schema<CouponInfo> = couponInfo;

const archivization = sum({ Archivization: { staffId: StaffId, staffName: string } });
/** Who archived an order. */
export type Archivization = SumOf<typeof archivization>;
export const Archivization: Schema<Archivization> = archivization;
