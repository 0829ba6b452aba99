import { add, noMoney } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { buyerVatId } from "../../../model/invoices/vatIdRules.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import {
  isAccepted,
  isArchived,
  isAwaitingConfirmation,
  isFiscalized,
  isInvalidated,
  isPreorder,
  staffRestaurantOfOrder,
} from "../../../model/orders/orderQuestions.ts";
import type { PaymentMethod } from "../../../model/orders/payment.ts";
import { mayAccessInvoices, mayEditInvoices } from "../../../model/staff/permissions.ts";
import type { StaffInfo } from "../../../model/staff/staffInfo.ts";

// What an order allows

/** An order of the till has its VAT id in the till; a printed receipt keeps it. */
export const canChangeVatId = ({ hasOrderDraft, receiptInfo }: OrderInfo): boolean => !receiptInfo && !hasOrderDraft;

/** Not once it is paid, or settled by transfer. */
export const canChangePaymentMethod = (method: PaymentMethod): boolean =>
  method === "Offline" || method === "Cash" || method === "Card" || method === "CashAndCard";

/** The amounts stay when the total changes, as it may until there is a receipt. */
function paysAnotherSum(order: OrderInfo): boolean {
  const { cardAmount = noMoney, cashAmount = noMoney } = order.splitPaymentInfo ?? {};
  return order.paymentMethod === "CashAndCard" && !isFiscalized(order) && add(cardAmount, cashAmount) !== order.total;
}
/** How it is paid must be settled first. Of a rejected or cancelled order there is nothing to settle. */
export const isPaymentOpen = (order: OrderInfo, agreedTotal: Money | undefined): boolean =>
  isAccepted(order) &&
  !isInvalidated(order) &&
  (order.paymentMethod === "Offline" || (order.total !== agreedTotal && paysAnotherSum(order)));

const threeDays = 3 * 86_400_000;
/** By the restaurant itself, which has accepted it. */
export function canInvalidateOrder(order: OrderInfo, now: UTCTime): boolean {
  const { canBeInvalidatedFromVentarro, orderedAt, state } = order;
  if (!canBeInvalidatedFromVentarro || state !== "Completed" || isInvalidated(order)) return false;
  return orderedAt !== undefined && now - orderedAt < threeDays;
}

/** There is something to be paid, and nothing to show for it yet. */
const canBeBilled = (order: OrderInfo): boolean =>
  isAccepted(order) && !isInvalidated(order) && order.total > 0 && !order.invoiceInfo;

export const canPrintReceipt = (order: OrderInfo): boolean => canBeBilled(order) && !isFiscalized(order);

function hasInvoices(order: OrderInfo, staff: StaffInfo): boolean {
  const { posEnabled = false, vekInvoicingEnabled = false } = staffRestaurantOfOrder(order, staff) ?? {};
  return posEnabled && vekInvoicingEnabled;
}
/** After a receipt only for a buyer whose VAT id is on it. */
export const canIssueInvoice = (order: OrderInfo, staff: StaffInfo): boolean =>
  canBeBilled(order) &&
  (!order.receiptInfo || buyerVatId(order.vatId) !== undefined) &&
  mayAccessInvoices(staff) &&
  hasInvoices(order, staff);
export const canEditInvoice = (order: OrderInfo, staff: StaffInfo): boolean =>
  order.invoiceInfo !== undefined && mayEditInvoices(staff) && hasInvoices(order, staff);

/** Once it has its answer, but not before its day. */
export const canArchiveOrder = (order: OrderInfo, staff: StaffInfo, now: UTCTime): boolean =>
  !isAwaitingConfirmation(order) && !isArchived(order) && !isPreorder(staff, now, order);

/** What somebody else has done with an order since staff began with it here, so that they must look at it again. */
export function overtakenBy(begun: OrderInfo, now: OrderInfo): PlainKey | undefined {
  if (isInvalidated(now) && !isInvalidated(begun)) return "views.incomingOrderDetails.alreadyCancelled";
  if (isArchived(now) && !isArchived(begun)) return "views.incomingOrderDetails.archivedMessage";
  return undefined;
}
