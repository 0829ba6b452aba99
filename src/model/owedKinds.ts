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

const owedOrderChange = record({ order: OrderInfo, mPreviousOrder: optional(OrderInfo) });
/** An order that an integration has confirmed or changed; after a change with its version before. */
interface OwedOrderChange extends TypeOf<typeof owedOrderChange> {}
const OwedOrderChange: Schema<OwedOrderChange> = owedOrderChange;

/** What must happen exactly once. A row is what a device keeps of it: enough to tell what has come of it, and to go on. */
export const owedKinds = {
  cancellations: OwedCancellation,
  /** By the order's id, as the receipts below. */
  invoices: SentInvoice,
  /** By the printer's address. */
  openReceipts: OpenReceipt,
  orderChanges: OwedOrderChange,
  /** From the accept at the till to the ticket. */
  orders: OutgoingOrder,
  receipts: OwedReceipt,
  /** The answers that were sent of an order, should it take several tries. */
  tickets: array(Confirmation),
};
