import type { Day } from "../../core/day.ts";
import type { Money } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import { equal } from "../../core/schema.ts";
import { withTimeout } from "../../core/timer.ts";
import { newCall } from "../../fennic/call.ts";
import type { Call } from "../../fennic/call.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import type { PlainKey } from "../../i18n/keys.ts";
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

type Outcome = Result<true, string>;
const issued: Outcome = { ok: true, value: true };
const failure = (error: string): Outcome => ({ ok: false, error });
const issueFailed = (message: string): Outcome =>
  failure(translateWith("invoice.error.issueFailedWithMessage", { message }));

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

/** Why the order, as it is now, gets no invoice or not this one. `total` is the sum that staff know of. */
export function invoiceObstacle(
  order: OrderInfo,
  { buyer, mode, total }: Pick<InvoiceEntry, "buyer"> & { readonly mode: InvoiceEditMode; readonly total: Money },
): PlainKey | undefined {
  if (order.invoiceInfo) return mode === "CreateInvoice" ? "invoice.message.invoiceCannotBeReissued" : undefined;
  if (isInvalidated(order)) return "views.incomingOrderDetails.alreadyCancelled";
  if (order.receiptInfo && buyerVatId(order.vatId) !== buyer.nip) return "invoice.error.receiptWithoutVatId";
  return order.total === total ? undefined : "views.incomingOrderDetails.paymentChanged";
}

/** A colleague may have been faster, and the live data may not know yet. Where the look tells nothing, it is their very order. */
async function orderNow(
  env: SubmitInvoiceEnv,
  live: Dynamic<OrderInfo | undefined>,
  signal: AbortSignal,
): Promise<Result<OrderInfo, string>> {
  const known = live.read();
  if (!known) return storedOrder(env, env, signal);
  return { ok: true, value: await latestOrder(env, () => live.read() ?? known, signal) };
}

/** Sends it, and looks what has come of it if it has been noted. */
async function send(
  env: SubmitInvoiceEnv,
  sent: SentInvoice,
  attempt: Note<SentInvoice>,
  signal: AbortSignal,
): Promise<Outcome> {
  const answer = await env.backend[sent.isNew ? "createInvoice" : "editInvoice"](sent.request, signal);
  await withTimeout(env.timer, 2000, env.orderStore.syncNow, signal); // the page leads back to the order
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
  return issueFailed(typeof error === "string" ? error : error.map(({ message }) => message).join("; "));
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
  const { mode, restaurantId, seen } = env;
  const tried = attempt.read()?.request;
  const before = await settleInvoice(env, attempt, signal);
  if (!before.ok) return issueFailed(before.error);
  const live = liveOrder(env, env.orderId);
  const now = await orderNow(env, live, signal);
  if (!now.ok) return issueFailed(now.error);
  const { value: order } = now;
  const request = invoiceRequest(env, order, entry);
  if (before.value && request && equal(CreateInvoiceRequest, tried!, request)) return issued;
  seen.total ??= order.total;
  const obstacle = invoiceObstacle(order, { ...entry, mode, total: seen.total });
  // Amounts in cash and by card are of the old total: the order's page asks for them anew.
  const isToldHere = obstacle === "views.incomingOrderDetails.paymentChanged" && order.paymentMethod !== "CashAndCard";
  if (isToldHere) seen.total = order.total;
  if (obstacle) return failure(translateText(obstacle));
  if (!request) return failure(translateText("invoice.error.issueFailed"));
  const isNew = !order.invoiceInfo;
  const sent = { document: undefined, hasFailed: false, isNew, request, restaurantId };
  // An invoice that is found later counts as this one only if a look has shown none before: else it may be a colleague's.
  if (!isNew || order !== live.read()) await attempt.write(sent);
  return send(env, sent, attempt, signal);
}

/** Issues or corrects the order's invoice, prints it where invoices are printed, and leaves the page. */
export function submitInvoice(env: SubmitInvoiceEnv): Call<InvoiceEntry> {
  const { exit, logAnalytics, mode, orderId, owedWork, showMessage } = env;
  const seen: Seen = { total: liveOrder(env, orderId).read()?.total };
  const call = newCall<InvoiceEntry, true, string>(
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
      failed: showMessage,
      tell: (error) => showMessage(`${invoiceTitle(orderId)}: ${error}`),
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
