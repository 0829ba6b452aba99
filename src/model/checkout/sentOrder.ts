import { optional, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { OrderId, RestaurantId } from "../ids.ts";
import { Invoice } from "../invoices/invoice.ts";
import { OrderInfo } from "../orders/orderInfo.ts";
import { OrderDraft } from "./checkoutRequest.ts";

const sentOrder = record({
  draft: OrderDraft,
  /** Of the order that it changes. */
  invoice: optional(Invoice),
  /** A new order's id comes after it. */
  lastKnownId: OrderId,
  old: optional(OrderInfo),
  restaurantId: RestaurantId,
});
/** An order on its way from the till to the backend. */
export interface SentOrder extends TypeOf<typeof sentOrder> {}
export const SentOrder: Schema<SentOrder> = sentOrder;
