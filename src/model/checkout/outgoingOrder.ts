import { json } from "../../core/containers.ts";
import { array, bool, isObject, make, optional, record, string, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { UTCTime } from "../../core/utcTime.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { OrderId } from "../ids.ts";
import { OrderInfo } from "../orders/orderInfo.ts";
import { PlacePhoneOrderRequest } from "./checkoutCalls.ts";
import { OrderDraft } from "./checkoutRequest.ts";
import { checkoutResult } from "./checkoutResult.ts";

const returnReason = sum({
  /** It hasn't arrived, or nobody knows. */
  NotSent: [],
  /** Somebody has changed the placed order meanwhile, in the way that the text tells. A locked one can't be changed any more. */
  OrderChanged: { isLocked: bool, text: string as Schema<string> as Schema<PlainKey> },
  OrderRefused: { result: optional(checkoutResult(json)) },
  PinRefused: [],
});
/** Why staff have an order back. */
export type ReturnReason = SumOf<typeof returnReason>;

const outgoingState = sum({
  /** Staff want it sent, and no call is under way. It is checked first, unless staff have read what speaks against it. */
  Accepted: { isChecked: bool },
  /** A call is under way, or was when the program was closed. */
  Sent: [],
  /** Staff have it back. `draft` is what they have made of it since. */
  Returned: { draft: optional(OrderDraft), why: returnReason as Schema<ReturnReason> },
  /** Staff want it no more, but an earlier attempt may still arrive. */
  Dropped: [],
  /** It is there, and this is what the kitchen is to get. */
  Placed: { order: OrderInfo },
  /** With its ticket and its invoice. */
  Done: { order: OrderInfo },
});
export type OutgoingState = SumOf<typeof outgoingState>;

const orderWithDraft = record({
  /** What the till has kept of it. */
  draft: optional(OrderDraft),
  orderInfo: OrderInfo,
});
/** A placed order as it is when staff begin to change it. */
export interface OrderWithDraft extends TypeOf<typeof orderWithDraft> {}
const OrderWithDraft: Schema<OrderWithDraft> = orderWithDraft;

const outgoingOrder = record({
  acceptedAt: UTCTime,
  /** What was sent and got no answer, the last one first: any of them may have arrived. */
  attempts: array(OrderDraft),
  /** The placed order that this one changes, as the kitchen knows it. */
  edited: optional(OrderWithDraft),
  /** What staff call it by. */
  label: string,
  /** A new order's id comes after it. */
  lastKnownId: OrderId,
  /** As staff want it. The waiter's PIN is kept nowhere. */
  request: PlacePhoneOrderRequest,
  state: outgoingState as Schema<OutgoingState>,
});
/** An order that staff have accepted at the till, until it is placed with all that follows, or they reject it. */
export interface OutgoingOrder extends TypeOf<typeof outgoingOrder> {}
/** Earlier versions stored the placed order and its draft side by side. */
export const OutgoingOrder: Schema<OutgoingOrder> = make<OutgoingOrder>({
  ...outgoingOrder,
  read(json, form) {
    if (!isObject(json) || !json["old"]) return outgoingOrder.read(json, form);
    const edited = { draft: json["found"] ?? null, orderInfo: json["old"] };
    return outgoingOrder.read({ ...json, edited }, form);
  },
});

export const isUnderWay = ({ state }: OutgoingOrder): boolean => state.tag === "Accepted" || state.tag === "Sent";
/** Until it is there, nobody knows what the placed order will cost. */
export const isChanging = (id: OrderId, order: OutgoingOrder): boolean =>
  isUnderWay(order) && order.edited?.orderInfo.id === id;
/** Staff count on it, and it isn't there. */
export const isUnplaced = (order: OutgoingOrder): boolean => isUnderWay(order) || order.state.tag === "Returned";
