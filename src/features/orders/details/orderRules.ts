import type { UTCTime } from "../../../core/utcTime.ts";
import type { TripStatus } from "../../../model/delivery/deliveryJob.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isInvalidated } from "../../../model/orders/orderQuestions.ts";
import type { PaymentMethod } from "../../../model/orders/payment.ts";
import { mayEditInvoices } from "../../../model/staff/permissions.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";

// What an order allows

/** An order of the till has its VAT id in the till; a printed receipt keeps it. */
export const canChangeVatId = ({ hasOrderDraft, receiptInfo }: OrderInfo): boolean => !receiptInfo && !hasOrderDraft;

/** Not once it is paid, or settled by transfer. */
export const canChangePaymentMethod = (method: PaymentMethod): boolean =>
  method === "Offline" || method === "Cash" || method === "Card" || method === "CashAndCard";

/** In the till, given the trips that carry the order's delivery jobs: none of them may have begun. */
export function canEditOrder(order: OrderInfo, staff: StaffInfo, trips: readonly (TripStatus | undefined)[]): boolean {
  if (!order.hasOrderDraft || order.receiptInfo) return false;
  if (order.invoiceInfo && !mayEditInvoices(staff)) return false;
  return trips.every((status) => status === undefined || status === "New");
}

const threeDays = 3 * 86_400_000;
/** By the restaurant itself, which has accepted it. */
export function canInvalidateOrder(order: OrderInfo, now: UTCTime): boolean {
  const { canBeInvalidatedFromVentarro, orderedAt, state } = order;
  if (!canBeInvalidatedFromVentarro || state !== "Completed" || isInvalidated(order)) return false;
  return orderedAt !== undefined && now - orderedAt < threeDays;
}
