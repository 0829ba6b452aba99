import { array, enumeration, optional, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { OrderId, RestaurantId } from "../ids.ts";
import { OrderInfo } from "../orders/orderInfo.ts";
import { OrderDraft } from "./checkoutRequest.ts";

const sentOrder = record({
  /**
   * Of all attempts that nobody has answered, the last one first; when an order is changed, also the one that staff found. None
   * after an answer.
   */
  drafts: array(OrderDraft),
  /** A new order's id comes after it. */
  lastKnownId: OrderId,
  /** The order as the kitchen knows it. */
  old: optional(OrderInfo),
  /** What has become of it, once that is known: of an order that the browser has sent twice there are two. */
  placedId: optional(OrderId),
  restaurantId: RestaurantId,
  /** Perhaps still under way; without an answer, for good; there, with its ticket and its invoice. */
  stage: enumeration(["Sent", "Lost", "Done"]),
});
/** An order on its way from the till to the backend. */
export interface SentOrder extends TypeOf<typeof sentOrder> {}
export const SentOrder: Schema<SentOrder> = sentOrder;
