import { array, bool, enumeration, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { RestaurantId } from "../ids.ts";
import { ReceiptInfo } from "../orders/sideRecords.ts";

const owedReceipt = record({
  /** When the backend was told that it would be printed, for each time: what it has of these is ours. */
  announced: array(UTCTime),
  /** Of the receipt that the device had issued before this one. Absent: only somebody who looks at it can tell. */
  numberBefore: optional(string),
  receiptInfo: ReceiptInfo,
  /** Absent: the receipt belongs to no order. */
  restaurantId: optional(RestaurantId),
  retry: bool,
  /** Announced only, about to be closed at the device and so perhaps out, or out. */
  stage: enumeration(["Announced", "Closing", "Issued"]),
});
/** A receipt until the backend has it. */
export interface OwedReceipt extends TypeOf<typeof owedReceipt> {}
export const OwedReceipt: Schema<OwedReceipt> = owedReceipt;

const openReceipt = record({ numberBefore: optional(string) });
/** One that was begun at a printer and stands in the way of the next, with the number of the one before. */
export interface OpenReceipt extends TypeOf<typeof openReceipt> {}
export const OpenReceipt: Schema<OpenReceipt> = openReceipt;

/**
 * What the number of the device's last receipt says of this one. Another number may be that of somebody else's receipt, unless
 * the connection has stood since.
 */
export function receiptByNumber(owed: OwedReceipt, lastNumber: string | undefined, hasStood: boolean): OwedReceipt {
  const { numberBefore, receiptInfo, stage } = owed;
  if (stage === "Announced" || numberBefore === undefined || lastNumber === undefined) return owed;
  if (stage === "Closing" && lastNumber === numberBefore) return { ...owed, stage: "Announced" };
  if (stage === "Closing" && !hasStood) return { ...owed, numberBefore: undefined };
  const isNext = Number(lastNumber) === Number(numberBefore) + 1; // else others have printed since
  return { ...owed, stage: "Issued", receiptInfo: { ...receiptInfo, number: isNext ? lastNumber : undefined } };
}
