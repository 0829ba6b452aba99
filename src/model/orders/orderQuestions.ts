import { Day } from "../../core/day.ts";
import { businessDate } from "../../core/localDateTime.ts";
import { noMoney, sub } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { hasDevelopmentFeature } from "../staff/permissions.ts";
import type { RestaurantInfo, StaffInfo } from "../staff/staffInfo.ts";
import type { ItemRole } from "./item.ts";
import type { OrderInfo, OrderInfoFulfillment } from "./orderInfo.ts";
import type { OrderOrigin } from "./origin.ts";
import type { SplitPaymentInfo } from "./payment.ts";

export const isInvalidated = (order: OrderInfo): boolean => order.invalidation !== undefined;

/** Accepted or rejected. */
export const isConfirmed = (order: OrderInfo): boolean => order.confirmation !== undefined;
export const isAccepted = (order: OrderInfo): boolean => order.confirmation?.status.tag === "Accepted";
export const isRejected = (order: OrderInfo): boolean => order.confirmation?.status.tag === "Rejected";
/** Neither accepted nor rejected yet. */
export const isAwaitingConfirmation = (order: OrderInfo): boolean => !isConfirmed(order) && !isInvalidated(order);

/** Accepted, and not put away yet. */
export const isCurrent = ({ state, lifecycle }: OrderInfo): boolean => state === "Completed" && lifecycle === "Current";
export const isArchived = (order: OrderInfo): boolean => order.lifecycle === "Archived";

/** Who takes the food from the counter waits there: it is wanted at once, unless they ask for a time. */
export const isAwaitedAtCounter = (method: OrderInfoFulfillment["tag"], { tag }: OrderOrigin): boolean =>
  method === "Takeaway" && (tag === "Bar" || tag === "QrWaiter");

/** Due on a later business day than the one that the time belongs to; only some restaurants take such orders. */
export function isPreorder(staff: StaffInfo, now: UTCTime, { requestedFulfillmentTime: due }: OrderInfo): boolean {
  if (due === undefined || due <= now || !hasDevelopmentFeature(staff, "Preorder")) return false;
  const dayOf = (time: UTCTime): Day => businessDate(staff.timezone, staff.startOfDayOffset, time);
  return Day.compare(dayOf(due), dayOf(now)) > 0;
}

/** Its receipt has come out. One that was only announced may never do so. */
export const isFiscalized = ({ receiptInfo }: OrderInfo): boolean =>
  receiptInfo !== undefined && receiptInfo.preparedOnly !== true;

/** Such lines are indented below their main line. */
export const isSubItemRole = (role: ItemRole): boolean => role === "Side" || role === "Freebie";

function deliveryPriceOf(fulfillment: OrderInfoFulfillment): Money | undefined {
  switch (fulfillment.tag) {
    case "Delivery":
      return fulfillment.deliveryCost;
    case "CourierPickup":
      return fulfillment.deliveryFee;
    case "Takeaway":
    case "DineIn":
      return undefined;
  }
}
/** What bringing the order costs, unless it is free. */
export function orderDeliveryPrice({ fulfillmentMethod }: Pick<OrderInfo, "fulfillmentMethod">): Money | undefined {
  const price = deliveryPriceOf(fulfillmentMethod);
  return price !== undefined && price > noMoney ? price : undefined;
}

/** A tip isn't sold: neither a receipt nor an invoice has it in its amounts. */
export const soldTotal = ({ tip, total }: OrderInfo): Money => sub(total, tip?.contents ?? noMoney);
/**
 * How what was sold was paid in cash and by card. What customers pay beyond it, a tip or more than is due, comes out of the
 * cash, and out of the card's amount where the cash doesn't cover it.
 */
export function splitPaymentOfSale(order: OrderInfo): Omit<SplitPaymentInfo, "tag"> | undefined {
  if (!order.splitPaymentInfo) return undefined;
  const least = (a: Money, b: Money): Money => (a < b ? a : b);
  const sold = soldTotal(order);
  const cardAmount = least(order.splitPaymentInfo.cardAmount, sold);
  return { cardAmount, cashAmount: least(order.splitPaymentInfo.cashAmount, sub(sold, cardAmount)) };
}

export const staffRestaurantOfOrder = (order: OrderInfo, staff: StaffInfo): RestaurantInfo | undefined =>
  staff.restaurants.find(({ id }) => id === order.restaurantId);
