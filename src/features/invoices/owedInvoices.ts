import { additiveSum, sub } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import { startInBackground } from "../../core/task.ts";
import { onceJustDyn } from "../../fennic/dynamic.ts";
import { translateWith } from "../../i18n/texts.ts";
import { OrderId } from "../../model/ids.ts";
import type { Invoice, InvoiceDocument } from "../../model/invoices/invoice.ts";
import type { CreateInvoiceRequest } from "../../model/invoices/invoiceRequests.ts";
import type { SentInvoice } from "../../model/invoices/sentInvoice.ts";
import { userItems } from "../../model/storedItems.ts";
import { owedWork } from "../../stores/owedWork.ts";
import type { OwedWork } from "../../stores/owedWork.ts";
import type { Session } from "../session.ts";

// The printout of an invoice that was sent from here: once, also when the program is closed in between

/** By the order's number. */
export type OwedInvoices = OwedWork<SentInvoice>;
export const newOwedInvoices = ({ userStorage, now }: Pick<Session, "now" | "userStorage">): OwedInvoices =>
  owedWork(userItems.owedInvoices, userStorage, now);

/** All the texts that staff can change in an invoice. */
function textsOf(invoice: Pick<CreateInvoiceRequest, "buyer" | "issueDate" | "note" | "saleDate" | "serviceType">) {
  const { buyer, issueDate, note, saleDate, serviceType } = invoice;
  const { apartmentNumber, city, name, nip, postCode, street, streetNumber } = buyer;
  return [nip, name, street, streetNumber, apartmentNumber, postCode, city, issueDate, saleDate, serviceType, note]
    .map((text = "") => text.trim())
    .join("\n");
}
function totalOf({ discountItems, items: { items } }: CreateInvoiceRequest): Money {
  const discounts = [...discountItems.items, ...items.flatMap((line) => line.discounts)];
  return sub(additiveSum(items.map(({ total }) => total)), additiveSum(discounts.map(({ value }) => value)));
}
/** An order has one invoice; a corrected one must be told from the one before it. */
const isSent = (kept: Invoice, { isNew, request }: SentInvoice): boolean =>
  isNew
    ? kept.buyer.nip === request.buyer.nip
    : textsOf(kept) === textsOf(request) && kept.items.total.gross === totalOf(request);

/** The order's invoice as the backend keeps it; undefined if that isn't the one that was sent. */
export async function sentInvoice(
  { backend }: Pick<Session, "backend">,
  sent: SentInvoice,
  signal: AbortSignal,
): Promise<Result<InvoiceDocument | undefined, string>> {
  const answer = await backend.getInvoiceCompanyData({ orderId: sent.request.orderId }, signal);
  if (!answer.ok) return answer;
  const { invoiceData: kept } = answer.value;
  return { ok: true, value: kept && isSent(kept, sent) ? kept.document : undefined };
}

interface OwedInvoicesEnv extends Pick<Session, "backend" | "print"> {
  readonly owedInvoices: OwedInvoices;
}
export const invoiceTitle = (id: OrderId): string => translateWith("invoice.forOrder", { id: `${id}` });

/** Prints an order's invoice if that is still owed; without its document the backend is asked for it. */
export function printOwedInvoice(env: OwedInvoicesEnv, orderId: OrderId, known?: InvoiceDocument): void {
  const { owedInvoices, print } = env;
  const id = `${orderId}`;
  const owed = owedInvoices.find(id);
  if (!owed) return;
  startInBackground(async (signal) => {
    const found = known ? { ok: true, value: known } : await sentInvoice(env, owed, signal);
    const invoice = found.ok && found.value;
    if (!invoice) return; // it may still be on its way
    onceJustDyn((printInvoice) => {
      const document = { title: invoiceTitle(orderId), document: invoice.document };
      startInBackground((running) => owedInvoices.settle(id, () => printInvoice(document), running));
    }, print.mPrintInvoiceD(owed.restaurantId));
  });
}

/** Goes on where an earlier run of the program was closed between an invoice and its printout. */
export function printOwedInvoices(session: Pick<Session, "backend" | "now" | "print" | "userStorage">): void {
  const owedInvoices = newOwedInvoices(session);
  for (const { id } of owedInvoices.all()) printOwedInvoice({ ...session, owedInvoices }, OrderId(Number(id)));
}
