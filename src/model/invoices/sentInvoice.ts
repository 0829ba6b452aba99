import { bool, optional, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { RestaurantId } from "../ids.ts";
import { InvoiceDocument } from "./invoice.ts";
import { CreateInvoiceRequest } from "./invoiceRequests.ts";

const sentInvoice = record({
  /** It is there, and has to be printed. */
  document: optional(InvoiceDocument),
  /** Staff have been told that it failed. It may be there all the same, but they no longer wait for its printout. */
  hasFailed: bool,
  isNew: bool,
  request: CreateInvoiceRequest,
  restaurantId: RestaurantId,
});
/** An invoice that was sent from here, new or corrected, until it is on paper or known not to be there. */
export interface SentInvoice extends TypeOf<typeof sentInvoice> {}
export const SentInvoice: Schema<SentInvoice> = sentInvoice;
