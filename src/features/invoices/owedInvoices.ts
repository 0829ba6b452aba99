import { additiveSum, sub } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import { startInBackground } from "../../core/task.ts";
import { onceJustDyn } from "../../fennic/dynamic.ts";
import { translateWith } from "../../i18n/texts.ts";
import type { OrderId } from "../../model/ids.ts";
import type { Invoice, InvoiceDocument } from "../../model/invoices/invoice.ts";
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
const isSent = (kept: Invoice, { isNew, request }: SentInvoice): boolean =>
  isNew
    ? kept.buyer.nip === request.buyer.nip
    : textsOf(kept) === textsOf(request) && kept.items.total.gross === totalOf(request);

export const invoiceTitle = (id: OrderId): string => translateWith("invoice.forOrder", { id: `${id}` });

type InvoicesEnv = Pick<Session, "backend" | "owedWork" | "print">;
/**
 * What has come of an invoice that was sent from here, by the answer to the call or else by the backend's own record. Once it is
 * there, its printout is started, where invoices are printed, and nothing is owed any more.
 */
export async function settleInvoice(
  { backend, print }: InvoicesEnv,
  attempt: Note<SentInvoice>,
  signal: AbortSignal,
  answer?: InvoiceDocument,
): Promise<Result<"None" | "Sent" | "Other", string>> {
  const sent = attempt.read();
  if (!sent) return { ok: true, value: "None" };
  const { orderId } = sent.request;
  let document = answer;
  if (!document) {
    const kept = await backend.getInvoiceCompanyData({ orderId }, signal);
    if (!kept.ok) return kept;
    const { invoiceData } = kept.value;
    if (!invoiceData || !isSent(invoiceData, sent)) return { ok: true, value: invoiceData ? "Other" : "None" };
    ({ document } = invoiceData);
  }
  await attempt.write(undefined);
  print.mPrintInvoiceD(sent.restaurantId).read()?.({ title: invoiceTitle(orderId), ...document });
  return { ok: true, value: "Sent" };
}

export const resumeInvoice = (env: InvoicesEnv, id: string): void =>
  startInBackground((signal) =>
    env.owedWork.invoices.inTurn(id, (attempt, inTurn) => settleInvoice(env, attempt, inTurn), signal),
  );

/** Goes on where the program was closed before an answer had come. */
export function resumeInvoices(env: InvoicesEnv): void {
  for (const { id, work } of env.owedWork.invoices.all()) {
    if (work.hasFailed) continue;
    onceJustDyn(() => resumeInvoice(env, id), env.print.mPrintInvoiceD(work.restaurantId));
  }
}
