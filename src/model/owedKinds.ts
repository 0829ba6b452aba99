import { array, optional, record, string } from "../core/schema.ts";
import type { Schema, TypeOf } from "../core/schema.ts";
import { OutgoingOrder } from "./checkout/outgoingOrder.ts";
import { OpenReceipt, OwedReceipt } from "./fiscal/owedReceipt.ts";
import { SentInvoice } from "./invoices/sentInvoice.ts";
import { Confirmation } from "./orders/confirmation.ts";
import { OrderInfo } from "./orders/orderInfo.ts";

const owedCancellation = record({ old: OrderInfo, reason: string });
/** An order as it was before staff began to cancel it, and the reason that they gave. */
export interface OwedCancellation extends TypeOf<typeof owedCancellation> {}
const OwedCancellation: Schema<OwedCancellation> = owedCancellation;

const orderChange = record({ order: OrderInfo, mPreviousOrder: optional(OrderInfo) });
/** An order that is printed; after a change with its version before. */
export interface OrderChange extends TypeOf<typeof orderChange> {}
const OrderChange: Schema<OrderChange> = orderChange;

/** What must happen exactly once. A row is what a device keeps of it: enough to tell what has come of it, and to go on. */
export const owedKinds = {
  cancellations: OwedCancellation,
  /** By the order's id, as the receipts below. */
  invoices: SentInvoice,
  /** By the printer's address. */
  openReceipts: OpenReceipt,
  /** What an integration has confirmed or changed. */
  orderChanges: OrderChange,
  /** From the accept at the till to the ticket. */
  orders: OutgoingOrder,
  receipts: OwedReceipt,
  /** The answers that were sent of an order, should it take several tries. */
  tickets: array(Confirmation),
};
/** Days after which nobody wants it any more. What was sold must be in the books also after holidays. */
export const daysWanted = (kind: keyof typeof owedKinds): number => (kind === "orders" || kind === "receipts" ? 30 : 1);
