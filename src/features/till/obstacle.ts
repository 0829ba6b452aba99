import type { PlainKey } from "../../i18n/keys.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { Session } from "../session.ts";

/** What a colleague has done with an order since it was loaded, so that it can't be edited or split any more. */
export function obstacleTo(
  action: "edit" | "split",
  { orderStore }: Pick<Session, "orderStore">,
  { id, invoiceInfo, receiptInfo }: OrderInfo,
): PlainKey | undefined {
  const live = orderStore.order?.(id).read();
  if (live?.invalidation) return "views.incomingOrderDetails.alreadyCancelled";
  const hasReceipt = live?.receiptInfo && !receiptInfo;
  const hasInvoice = live?.invoiceInfo && !invoiceInfo;
  return hasReceipt || (hasInvoice && action === "split") ? "views.newOrder.errors.orderNotEditable" : undefined;
}
