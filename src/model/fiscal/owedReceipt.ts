import { array, bool, optional, record, string, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { RestaurantId } from "../ids.ts";
import { ReceiptInfo } from "../orders/sideRecords.ts";

const receiptState = sum({
  /** It isn't out. */
  Announced: [],
  /** It is being closed at the device, and so perhaps out: whether the device's last number is still this one tells. */
  Closing: { numberBefore: string },
  /** It is perhaps out, and only somebody who looks for it can tell. */
  InDoubt: [],
  /** It is out, and the backend hasn't heard of it. Its own number is the next one after this, if anything. */
  Issued: { numberBefore: optional(string) },
});
/** What is true of a receipt that was begun. Once the backend has it, nothing is noted of it any more. */
export type ReceiptState = SumOf<typeof receiptState>;

const owedReceipt = record({
  /** When the backend was told that it would be printed, for each time: what it has of these is ours. */
  announced: array(UTCTime),
  receiptInfo: ReceiptInfo,
  /** Absent: the receipt belongs to no order. */
  restaurantId: optional(RestaurantId),
  retry: bool,
  state: receiptState as Schema<ReceiptState>,
});
/** A receipt until the backend has it. */
export interface OwedReceipt extends TypeOf<typeof owedReceipt> {}
export const OwedReceipt: Schema<OwedReceipt> = owedReceipt;

const openReceipt = record({ numberBefore: optional(string) });
/** One that was begun at a printer and stands in the way of the next, with the number of the one before. */
export interface OpenReceipt extends TypeOf<typeof openReceipt> {}
export const OpenReceipt: Schema<OpenReceipt> = openReceipt;
