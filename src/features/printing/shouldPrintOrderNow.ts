import { Day } from "../../core/day.ts";
import { businessDate } from "../../core/localDateTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { StaffInfo } from "../../model/staff/staffInfo.ts";

/** Whether an order is printed as soon as it is accepted: a pre-order for a later business day isn't. */
export function shouldPrintOrderNow(
  now: UTCTime,
  { timezone, startOfDayOffset }: Pick<StaffInfo, "timezone" | "startOfDayOffset">,
  { confirmation, requestedFulfillmentTime }: Pick<OrderInfo, "confirmation" | "requestedFulfillmentTime">,
): boolean {
  if (confirmation?.status.tag !== "Accepted") return false;
  const businessDay = (time: UTCTime): Day => businessDate(timezone, startOfDayOffset, time);
  // One that seems overdue is printed too: then the clock is wrong.
  const due = businessDay(confirmation.status.deliveryTime);
  return requestedFulfillmentTime === undefined || Day.compare(due, businessDay(now)) <= 0;
}
