import { bool, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { RestaurantId } from "../ids.ts";
import { CreateInvoiceRequest } from "./invoiceRequests.ts";

const sentInvoice = record({
  /** Staff have been told that it failed. It may be there all the same, but they no longer wait for its printout. */
  hasFailed: bool,
  isNew: bool,
  request: CreateInvoiceRequest,
  restaurantId: RestaurantId,
});
/** An invoice that was sent from here, new or corrected, until it is known to be there. */
export interface SentInvoice extends TypeOf<typeof sentInvoice> {}
export const SentInvoice: Schema<SentInvoice> = sentInvoice;
