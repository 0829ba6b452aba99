import { bool, optional, record, string } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { RestaurantId } from "../ids.ts";
import { ReceiptInfo } from "../orders/sideRecords.ts";

const owedReceipt = record({
  /** Else only the device knows, or somebody who looks at it. */
  isIssued: bool,
  /** Of the receipt that the device had issued before this one. */
  numberBefore: optional(string),
  receiptInfo: ReceiptInfo,
  restaurantId: RestaurantId,
  retry: bool,
});
/** A receipt that has been issued, or may have been, until the backend has it. */
export interface OwedReceipt extends TypeOf<typeof owedReceipt> {}
export const OwedReceipt: Schema<OwedReceipt> = owedReceipt;
