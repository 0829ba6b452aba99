import { bool, enumeration, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { RestaurantId } from "../ids.ts";
import { ReceiptInfo } from "../orders/sideRecords.ts";

const owedReceipt = record({
  /** Of the receipt that the device had issued before this one. Absent: only somebody who looks at it can tell. */
  numberBefore: optional(string),
  receiptInfo: ReceiptInfo,
  /** Absent: the receipt belongs to no order. */
  restaurantId: optional(RestaurantId),
  retry: bool,
  /** Open at the device, about to be closed and so perhaps out, or out. */
  stage: enumeration(["Open", "Closing", "Issued"]),
});
/** A receipt from its first line on until the backend has it. */
export interface OwedReceipt extends TypeOf<typeof owedReceipt> {}
export const OwedReceipt: Schema<OwedReceipt> = owedReceipt;

/**
 * What the number of the device's last receipt says of this one. Another number may be that of somebody else's receipt, unless
 * the device was only silent for a moment.
 */
export function receiptByNumber(owed: OwedReceipt, lastNumber: string | undefined, wasSilent: boolean): OwedReceipt {
  const { numberBefore, receiptInfo, stage } = owed;
  if (stage === "Open" || numberBefore === undefined || lastNumber === undefined) return owed;
  if (stage === "Closing" && lastNumber === numberBefore) return { ...owed, stage: "Open" };
  if (stage === "Closing" && !wasSilent) return { ...owed, numberBefore: undefined };
  const isNext = Number(lastNumber) === Number(numberBefore) + 1; // else others have printed since
  return { ...owed, stage: "Issued", receiptInfo: { ...receiptInfo, number: isNext ? lastNumber : undefined } };
}
