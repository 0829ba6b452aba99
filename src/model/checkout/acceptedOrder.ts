import { array, optional, record } from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { OrderId } from "../ids.ts";
import { OrderInfo } from "../orders/orderInfo.ts";
import { PlacePhoneOrderRequest } from "./checkoutCalls.ts";
import { OrderDraft } from "./checkoutRequest.ts";

const acceptedOrder = record({
  acceptedAt: UTCTime,
  /** That of a placed order as staff found it. */
  drafts: array(OrderDraft),
  /** A new order's id comes after it. */
  lastKnownId: OrderId,
  /** The placed order that this one changes, as staff found it. */
  old: optional(OrderInfo),
  request: PlacePhoneOrderRequest,
});
/** An order that staff have accepted, with all that is needed to place it. */
export interface AcceptedOrder extends TypeOf<typeof acceptedOrder> {}
export const AcceptedOrder: Schema<AcceptedOrder> = acceptedOrder;
