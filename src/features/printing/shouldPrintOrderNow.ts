import { Day } from "../../core/day.ts";
import { businessDate } from "../../core/localDateTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";

type OfStaff = Pick<StaffInfo, "timezone" | "startOfDayOffset">;
type OfOrder = Pick<OrderInfo, "confirmation" | "requestedFulfillmentTime">;

/** Whether an accepted order's ticket is due: that of a pre-order for a later business day comes out once that has begun. */
export function shouldPrintOrderNow(
  now: UTCTime,
  { timezone, startOfDayOffset }: OfStaff,
  { confirmation, requestedFulfillmentTime }: OfOrder,
): boolean {
  if (confirmation?.status.tag !== "Accepted") return false;
  const businessDay = (time: UTCTime): Day => businessDate(timezone, startOfDayOffset, time);
  // One that seems overdue is printed too: then the clock is wrong.
  const due = businessDay(confirmation.status.deliveryTime);
  return requestedFulfillmentTime === undefined || Day.compare(due, businessDay(now)) <= 0;
}

/** Whether an accepted order is due within the hour. */
export const isDueSoon = (now: UTCTime, { confirmation }: Pick<OrderInfo, "confirmation">): boolean =>
  confirmation?.status.tag === "Accepted" && confirmation.status.deliveryTime - now < 3_600_000;

/** When an accepted order is due whose ticket waits for a later day. */
export function dueOnLaterDay(staff: OfStaff, order: OfOrder): UTCTime | undefined {
  const { confirmation } = order;
  if (confirmation?.status.tag !== "Accepted") return undefined;
  return shouldPrintOrderNow(confirmation.confirmedAt, staff, order) ? undefined : confirmation.status.deliveryTime;
}
