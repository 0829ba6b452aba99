import type { Day } from "../../core/day.ts";
import type { Money } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import { equal } from "../../core/schema.ts";
import { withTimeout } from "../../core/timer.ts";
import { newCall } from "../../fennic/call.ts";
import type { Call } from "../../fennic/call.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { CompanyData, InvoiceServiceType } from "../../model/invoices/invoice.ts";
import { CreateInvoiceRequest } from "../../model/invoices/invoiceRequests.ts";
import type { SentInvoice } from "../../model/invoices/sentInvoice.ts";
import { buyerVatId } from "../../model/invoices/vatIdRules.ts";
import type { OrderCompoundId, OrderInfo } from "../../model/orders/orderInfo.ts";
import { isInvalidated } from "../../model/orders/orderQuestions.ts";
import { latestOrder, liveOrder, storedOrder } from "../../stores/orderById.ts";
import type { Note } from "../../stores/owedWork.ts";
import type { Session } from "../session.ts";
import { isFilled } from "./buyerDetails.ts";
import type { InvoiceEditMode } from "./invoiceEditMode.ts";
import { invoiceOfOrder } from "./orderInvoice.ts";
import { invoiceTitle, resumeInvoice, settleInvoice } from "./owedInvoices.ts";

type OfSession =
  | "backend"
  | "deliveryVatRate"
  | "logAnalytics"
  | "networkError"
  | "now"
  | "orderStore"
  | "owedWork"
  | "print"
  | "showMessage"
  | "timer";
export interface SubmitInvoiceEnv extends Pick<Session, OfSession>, OrderCompoundId {
  readonly mode: InvoiceEditMode;
  readonly exit: () => void;
}

/** What staff have entered. */
export interface InvoiceEntry {
  readonly buyer: CompanyData;
  readonly invoiceServiceType: InvoiceServiceType;
  readonly issueDate: Day;
  readonly saleDate: Day;
  /** Only that of an order paid by bank transfer is sent. */
  readonly dueDate: Day;
  readonly note: string;
}

interface Failure {
  readonly message: string;
  /** The backend has something against the invoice; else it is trouble with the connection. */
  readonly isRefusal?: boolean;
}
type Outcome = Result<true, Failure>;
const issued: Outcome = { ok: true, value: true };
const failure = (message: string, isRefusal = false): Outcome => ({ ok: false, error: { message, isRefusal } });
const issueFailed = (message: string, isRefusal?: boolean): Outcome =>
  failure(translateWith("invoice.error.issueFailedWithMessage", { message }), isRefusal);

export const isPaidByTransfer = ({ paymentMethod }: OrderInfo): boolean => paymentMethod === "BankTransfer";

/** Absent for an order that can't have an invoice. */
function invoiceRequest(
  { deliveryVatRate }: SubmitInvoiceEnv,
  order: OrderInfo,
  { dueDate, invoiceServiceType: serviceType, note, ...entry }: InvoiceEntry,
): CreateInvoiceRequest | undefined {
  const ofOrder = invoiceOfOrder(deliveryVatRate, order, serviceType);
  return (
    ofOrder && {
      ...entry,
      ...ofOrder,
      serviceType,
      dueDate: isPaidByTransfer(order) ? dueDate : undefined,
      note: isFilled(note) ? note : undefined,
    }
  );
}

/** The sum that staff know of: they have taken it, or been told that it has changed. */
interface Seen {
  total: Money | undefined;
}
async function sendInvoice(
  env: SubmitInvoiceEnv & { readonly seen: Seen },
  entry: InvoiceEntry,
  attempt: Note<SentInvoice>,
  signal: AbortSignal,
): Promise<Outcome> {
  const { backend, mode, orderStore, restaurantId, seen, timer } = env;
  const tried = attempt.read()?.request;
  const before = await settleInvoice(env, attempt, signal);
  if (!before.ok) return issueFailed(before.error);
  // A colleague may have been faster, and the live data may not know yet.
  const live = liveOrder(env, env.orderId).read();
  const stored = live
    ? ({ ok: true, value: await latestOrder(env, live, signal) } as const)
    : await storedOrder(env, env, signal);
  if (!stored.ok) return issueFailed(stored.error);
  const { value: order } = stored;
  const request = invoiceRequest(env, order, entry);
  if (before.value && request && equal(CreateInvoiceRequest, tried!, request)) return issued;
  const isNew = !order.invoiceInfo;
  if (isNew && isInvalidated(order)) {
    return failure(translateText("views.incomingOrderDetails.alreadyCancelled"), true);
  }
  if (isNew && order.receiptInfo && buyerVatId(order.vatId) !== entry.buyer.nip) {
    return failure(translateText("invoice.error.receiptWithoutVatId"), true);
  }
  seen.total ??= order.total;
  if (isNew && order.total !== seen.total) {
    // Amounts in cash and by card are of the old total: the order's page asks for them anew.
    if (order.paymentMethod !== "CashAndCard") seen.total = order.total;
    return failure(translateText("views.incomingOrderDetails.paymentChanged"), true);
  }
  if (!isNew && mode === "CreateInvoice") return failure(translateText("invoice.message.invoiceCannotBeReissued"));
  if (!request) return failure(translateText("invoice.error.issueFailed"));

  const sent = { document: undefined, hasFailed: false, isNew, request, restaurantId };
  await attempt.write(sent);
  const answer = await backend[isNew ? "createInvoice" : "editInvoice"](request, signal);
  await withTimeout(timer, 2000, orderStore.syncNow, signal); // the page leads back to the order
  const reply = answer.ok ? answer.value : answer;
  if (reply.ok) {
    await attempt.write({ ...sent, ...reply.value }); // nobody waits for the paper
    return issued;
  }
  // An answer gets lost, and a browser that repeats a call is told of the invoice that it has just made.
  const after = await settleInvoice(env, attempt, signal);
  if (after.ok && after.value) return issued;
  if (!after.ok) await attempt.write({ ...sent, hasFailed: true });
  const { error } = reply;
  if (typeof error === "string") return issueFailed(error);
  return issueFailed(error.map(({ message }) => message).join("; "), true);
}

/** Issues or corrects the order's invoice, prints it where invoices are printed, and leaves the page. */
export function submitInvoice(env: SubmitInvoiceEnv): Call<InvoiceEntry> {
  const { exit, logAnalytics, mode, networkError, orderId, owedWork, showMessage } = env;
  const seen: Seen = { total: liveOrder(env, orderId).read()?.total };
  const tell = ({ message, isRefusal }: Failure): void => (isRefusal ? showMessage : networkError)(message);
  const call = newCall<InvoiceEntry, true, Failure>(
    (entry, signal) =>
      owedWork.invoices.inTurn(
        `${orderId}`,
        (attempt, inTurn) => sendInvoice({ ...env, seen }, entry, attempt, inTurn),
        signal,
      ),
    {
      effect: ({ buyer }) =>
        owedWork.invoices.find(`${orderId}`)?.isNew
          ? liveOrder(env, orderId).map((order) =>
              order?.invoiceInfo && buyerVatId(order.vatId) === buyer.nip ? true : undefined,
            )
          : constDyn(undefined),
      follow: () => resumeInvoice(env, `${orderId}`, true),
      done() {
        exit();
        const isNew = mode === "CreateInvoice";
        showMessage(
          translateText(isNew ? "invoice.message.issued" : "views.delivery.newOrder.notification.savedChanges"),
        );
      },
      failed: tell,
      tell: (error) => tell({ ...error, message: `${invoiceTitle(orderId)}: ${error.message}` }),
    },
  );
  return {
    isRunning: call.isRunning,
    run(entry) {
      logAnalytics("editinvoice_submit");
      call.run(entry);
    },
  };
}
