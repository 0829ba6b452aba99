import { bool, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { RestaurantId } from "../ids.ts";
import { CreateInvoiceRequest } from "./invoiceRequests.ts";

const sentInvoice = record({ isNew: bool, request: CreateInvoiceRequest, restaurantId: RestaurantId });
/** An invoice that was sent from here, new or corrected, until it is on paper. */
export interface SentInvoice extends TypeOf<typeof sentInvoice> {}
export const SentInvoice: Schema<SentInvoice> = sentInvoice;
