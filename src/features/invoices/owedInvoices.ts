import { additiveSum, sub } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import { equal } from "../../core/schema.ts";
import { runLoggingFailure, startInBackground } from "../../core/task.ts";
import { delay } from "../../core/timer.ts";
import { translateWith } from "../../i18n/texts.ts";
import type { OrderId } from "../../model/ids.ts";
import { InvoicePaymentInfo } from "../../model/invoices/invoice.ts";
import type { Invoice } from "../../model/invoices/invoice.ts";
import type { CreateInvoiceRequest } from "../../model/invoices/invoiceRequests.ts";
import type { SentInvoice } from "../../model/invoices/sentInvoice.ts";
import type { Note } from "../../stores/owedWork.ts";
import type { Session } from "../session.ts";

// An invoice that is sent from here is made once and printed once, also when answers get lost or the program is closed.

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
function isSent(kept: Invoice, { isNew, request }: SentInvoice): boolean {
  if (isNew) return kept.buyer.nip === request.buyer.nip;
  const { dueDate = kept.dueDate, payment = kept.payment } = request;
  const isPaidAlike = dueDate === kept.dueDate && equal(InvoicePaymentInfo, payment, kept.payment);
  return isPaidAlike && textsOf(kept) === textsOf(request) && kept.items.total.gross === totalOf(request);
}

export const invoiceTitle = (id: OrderId): string => translateWith("invoice.forOrder", { id: `${id}` });

type InvoicesEnv = Pick<Session, "backend" | "owedWork" | "print" | "timer">;
/**
 * Whether an invoice that was sent from here is there, by the backend's own record. If so, it is printed where invoices are
 * printed. Nothing is owed any more, unless the backend can't be asked.
 */
export async function settleInvoice(
  { backend, print }: InvoicesEnv,
  attempt: Note<SentInvoice>,
  signal: AbortSignal,
): Promise<Result<boolean, string>> {
  const sent = attempt.read();
  if (!sent) return { ok: true, value: false };
  const { orderId } = sent.request;
  let { document } = sent;
  if (!document) {
    const kept = await backend.getInvoiceCompanyData({ orderId }, signal);
    if (!kept.ok) return kept;
    const { invoiceData } = kept.value;
    if (!invoiceData || !isSent(invoiceData, sent)) {
      await attempt.write(undefined);
      return { ok: true, value: false };
    }
    ({ document } = invoiceData);
    await attempt.write({ ...sent, document });
  }
  const invoice = { title: invoiceTitle(orderId), ...document };
  const printout = (running: AbortSignal) => print.printInvoice(sent.restaurantId, invoice, running, attempt.parts);
  await runLoggingFailure(printout, signal); // staff are told
  await attempt.write(undefined);
  return { ok: true, value: true };
}

/** Settles one that nobody waits for. What staff think has failed is theirs to print, unless they have seen it since. */
export function resumeInvoice(env: InvoicesEnv, id: string, isSeen: boolean): void {
  async function settle(attempt: Note<SentInvoice>, signal: AbortSignal): Promise<boolean> {
    const sent = attempt.read();
    if (sent?.hasFailed) await attempt.write(isSeen ? { ...sent, hasFailed: false } : undefined);
    return (await settleInvoice(env, attempt, signal)).ok;
  }
  startInBackground(async (signal) => {
    while (!(await env.owedWork.invoices.inTurn(id, settle, signal))) await delay(env.timer, 5000, signal);
  });
}

/** Goes on where the program was closed before an answer had come. */
export const resumeInvoices = (env: InvoicesEnv): void =>
  env.owedWork.invoices.forEachLeft(({ id }) => resumeInvoice(env, id, false));
