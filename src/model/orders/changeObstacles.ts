import type { PlainKey } from "../../i18n/keys.ts";
import type { TripStatus } from "../delivery/deliveryJob.ts";
import { mayEditInvoices } from "../staff/permissions.ts";
import type { StaffInfo } from "../staff/staffInfo.ts";
import { orderLines } from "./orderInfo.ts";
import type { OrderInfo } from "./orderInfo.ts";
import { isInvalidated, isRejected } from "./orderQuestions.ts";

// What keeps an order from being changed in the till, or from getting a receipt. Whoever offers or does either asks here.

const cancelled: PlainKey = "views.incomingOrderDetails.alreadyCancelled";
const notEditable: PlainKey = "views.newOrder.errors.orderNotEditable";

/** Only what the till has taken, and what nobody has a receipt for, can be changed in it. */
const isOpenInTill = (order: OrderInfo): boolean => order.hasOrderDraft && !order.receiptInfo && !isRejected(order);

/** Given the trips that carry the order's delivery jobs: none of them may have begun. */
export function editObstacle(
  order: OrderInfo,
  staff: StaffInfo,
  trips: readonly (TripStatus | undefined)[],
): PlainKey | undefined {
  if (isInvalidated(order)) return cancelled;
  const mayTouchInvoice = !order.invoiceInfo || mayEditInvoices(staff);
  const isStillHere = trips.every((status) => status === undefined || status === "New");
  return isOpenInTill(order) && mayTouchInvoice && isStillHere ? undefined : notEditable;
}

/** Into several receipts goes what guests at a table have ordered together. */
export function splitObstacle(order: OrderInfo): PlainKey | undefined {
  if (isInvalidated(order)) return cancelled;
  const { fulfillmentMethod, invoiceInfo, originV2: origin } = order;
  const [line, ...others] = orderLines(order);
  const isOfTable = fulfillmentMethod.tag === "DineIn" && (origin.tag === "Bar" || origin.tag === "QrWaiter");
  const hasParts = line !== undefined && (others.length > 0 || line.quantity > 1);
  return isOpenInTill(order) && !invoiceInfo && isOfTable && hasParts ? undefined : notEditable;
}

/** Why an order can get no receipt any more. */
export function receiptObstacle(order: OrderInfo): PlainKey | undefined {
  if (isInvalidated(order)) return cancelled;
  return order.invoiceInfo && "receipt.error.hasInvoice";
}
