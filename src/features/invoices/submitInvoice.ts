import type { Day } from "../../core/day.ts";
import type { Result } from "../../core/result.ts";
import { inWindowTurn } from "../../device/windowLocks.ts";
import { newCall } from "../../fennic/call.ts";
import type { Call } from "../../fennic/call.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { ValidationErrors } from "../../model/checkout/checkoutResult.ts";
import type {
  CompanyData,
  CreateInvoiceSuccess,
  InvoiceDocument,
  InvoiceServiceType,
} from "../../model/invoices/invoice.ts";
import type { CreateInvoiceRequest } from "../../model/invoices/invoiceRequests.ts";
import type { OrderCompoundId, OrderInfo } from "../../model/orders/orderInfo.ts";
import type { Session } from "../session.ts";
import { isFilled } from "./buyerDetails.ts";
import type { InvoiceEditMode } from "./invoiceEditMode.ts";
import { invoiceDiscountItemsFromOrder, invoiceItemsFromOrder, invoicePaymentFromOrder } from "./orderInvoice.ts";
import { invoiceTitle, newOwedInvoices, printOwedInvoice, sentInvoice } from "./owedInvoices.ts";
import type { OwedInvoices } from "./owedInvoices.ts";

type OfSession =
  | "backend"
  | "deliveryVatRate"
  | "logAnalytics"
  | "networkError"
  | "now"
  | "orderStore"
  | "print"
  | "showMessage"
  | "userStorage";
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
  /** There may be an invoice all the same. */
  readonly isUnclear?: boolean;
}
type Outcome = Result<Partial<CreateInvoiceSuccess>, Failure>;
const failure = (message: string, more: Partial<Failure> = {}): Outcome => ({ ok: false, error: { message, ...more } });
const issued = (document: InvoiceDocument): Outcome => ({ ok: true, value: { document } });
const issueFailed = (message: string): string => translateWith("invoice.error.issueFailedWithMessage", { message });

function outcomeOf(answer: Result<Result<CreateInvoiceSuccess, ValidationErrors>, string>): Outcome {
  if (!answer.ok) return failure(issueFailed(answer.error));
  if (answer.value.ok) return answer.value;
  return failure(issueFailed(answer.value.error.map(({ message }) => message).join("; ")), { isRefusal: true });
}

export const liveOrder = ({ orderId, orderStore }: SubmitInvoiceEnv): Dynamic<OrderInfo | undefined> =>
  orderStore.order?.(orderId) ?? constDyn(undefined);

/** The order as it is now; the backend is asked for one that is too old for live data. */
async function currentOrder(env: SubmitInvoiceEnv, signal: AbortSignal): Promise<Result<OrderInfo, string>> {
  const live = liveOrder(env).read();
  if (live) return { ok: true, value: live };
  const { backend, orderId, restaurantId } = env;
  const answer = await backend.getOrderDetails({ orderId, restaurantId }, signal);
  return answer.ok ? { ok: true, value: answer.value.order } : answer;
}

export const isPaidByTransfer = ({ paymentMethod }: OrderInfo): boolean => paymentMethod === "BankTransfer";

/** Absent for an order that can't have an invoice. */
function invoiceRequest(
  { deliveryVatRate }: SubmitInvoiceEnv,
  order: OrderInfo,
  { dueDate, invoiceServiceType: serviceType, note, ...entry }: InvoiceEntry,
): CreateInvoiceRequest | undefined {
  const items = invoiceItemsFromOrder(deliveryVatRate, order, serviceType);
  return (
    items && {
      ...entry,
      orderId: order.id,
      items,
      serviceType,
      discountItems: invoiceDiscountItemsFromOrder(order),
      dueDate: isPaidByTransfer(order) ? dueDate : undefined,
      note: isFilled(note) ? note : undefined,
      paymentMethod: "Other",
      payment: invoicePaymentFromOrder(order),
    }
  );
}

const notFromHere = { ok: true, value: undefined } as const;
interface SendingEnv extends SubmitInvoiceEnv {
  readonly owedInvoices: OwedInvoices;
  /** The last try here seemed to fail, and may have made an invoice. */
  readonly isRetry: boolean;
}
async function sendInvoice(env: SendingEnv, entry: InvoiceEntry, signal: AbortSignal): Promise<Outcome> {
  const { backend, isRetry, mode, orderId, orderStore, owedInvoices, print, restaurantId } = env;
  const owedId = `${orderId}`;
  const order = await currentOrder(env, signal);
  if (!order.ok) return failure(issueFailed(order.error));
  const isNew = order.value.invoiceInfo === undefined;
  const request = invoiceRequest(env, order.value, entry);
  if (!isNew && mode === "CreateInvoice") {
    const wasTried = isRetry || owedInvoices.find(owedId) !== undefined;
    const own =
      request && wasTried ? await sentInvoice(env, { isNew: true, request, restaurantId }, signal) : notFromHere;
    if (!own.ok) return failure(issueFailed(own.error), { isUnclear: true });
    return own.value ? issued(own.value) : failure(translateText("invoice.message.invoiceCannotBeReissued"));
  }
  if (!request) return failure(translateText("invoice.error.issueFailed"));

  const sent = { isNew, request, restaurantId };
  if (print.mPrintInvoiceD(restaurantId).read()) owedInvoices.note(owedId, sent);
  const outcome = outcomeOf(await backend[isNew ? "createInvoice" : "editInvoice"](request, signal));
  await orderStore.syncNow(signal); // the next try must know of this invoice
  if (outcome.ok) return outcome;
  // An answer gets lost, and a browser that repeats a call is told of the invoice that it has just made.
  const own = await sentInvoice(env, sent, signal);
  if (own.ok && own.value) return issued(own.value);
  const isRefused = outcome.error.isRefusal === true && own.ok;
  if (isRefused) owedInvoices.forget(owedId);
  return { ok: false, error: { ...outcome.error, isUnclear: isNew && !isRefused } };
}

/** Issues or corrects the order's invoice, prints it where invoices are printed, and leaves the page. */
export function submitInvoice(env: SubmitInvoiceEnv): Call<InvoiceEntry> {
  const { exit, logAnalytics, networkError, orderId, showMessage } = env;
  const owedInvoices = newOwedInvoices(env);
  const tell = ({ message, isRefusal }: Failure): void => (isRefusal ? showMessage : networkError)(message);
  let isUnclear = false;
  const call = newCall<InvoiceEntry, Partial<CreateInvoiceSuccess>, Failure>(
    async (entry, signal) => {
      const sending = { ...env, owedInvoices, isRetry: isUnclear };
      const send = (inTurn: AbortSignal): Promise<Outcome> => sendInvoice(sending, entry, inTurn);
      const outcome = await inWindowTurn(`invoice:${orderId}`, send, signal);
      isUnclear = !outcome.ok && outcome.error.isUnclear === true;
      return outcome;
    },
    {
      effect: ({ buyer }) =>
        isUnclear
          ? liveOrder(env).map((order) => (order?.invoiceInfo && order.vatId === buyer.nip ? {} : undefined))
          : constDyn(undefined),
      follow: ({ document }) => printOwedInvoice({ ...env, owedInvoices }, orderId, document),
      done: exit,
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
