import type { Backend } from "../../backend/backend.ts";
import { delay, withTimeout } from "../../core/timer.ts";
import type { Timer } from "../../core/timer.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import { OrderId } from "../../model/ids.ts";
import type { OrderCompoundId } from "../../model/orders/orderInfo.ts";
import { ReceiptInfo } from "../../model/orders/sideRecords.ts";
import type { Note } from "../../stores/owedWork.ts";

// The backend hears of an order's receipt before it is printed and afterwards, so that no order gets a second one.

export interface ReceiptServer {
  readonly backend: Pick<Backend, "getOrderDetails" | "setOrderReceiptInfo">;
  readonly timer: Timer;
}

/** The printer waits meanwhile, for itself and for all others: an answer that takes longer counts as lost. */
const patience = 15_000;

/** Undefined: nobody can tell now. */
export async function knownReceipt(
  { backend, timer }: ReceiptServer,
  order: OrderCompoundId,
  signal: AbortSignal,
): Promise<{ readonly receipt: ReceiptInfo | undefined } | undefined> {
  const answer = await withTimeout(timer, patience, (running) => backend.getOrderDetails(order, running), signal);
  return answer?.ok ? { receipt: answer.value.order.receiptInfo } : undefined;
}

interface Reservation {
  readonly order: OrderCompoundId;
  readonly receiptInfo: ReceiptInfo;
  readonly retry: boolean;
  /** When this very receipt was announced, also before. */
  readonly tried: readonly UTCTime[];
}
/** Tells the backend of a receipt. False: the order has another one. Undefined: nobody can tell now. */
async function setReceipt(
  server: ReceiptServer,
  { order, receiptInfo, retry }: Omit<Reservation, "tried">,
  signal: AbortSignal,
): Promise<boolean | undefined> {
  console.log(`Setting ReceiptInfo: ${ReceiptInfo.show(receiptInfo)}`);
  const request = { ...order, receiptInfo, retry };
  const call = (running: AbortSignal) => server.backend.setOrderReceiptInfo(request, running);
  const answer = await withTimeout(server.timer, patience, call, signal);
  if (!answer?.ok) return undefined;
  if (answer.value.success) return true;
  // A browser repeats a call whose connection breaks, and the second one is refused.
  const known = await knownReceipt(server, order, signal);
  const { number, preparedOnly, printedAt, printerType } = known?.receipt ?? {};
  const isSame = printedAt === receiptInfo.printedAt || (number !== undefined && number === receiptInfo.number);
  return known && isSame && printerType === receiptInfo.printerType && preparedOnly === receiptInfo.preparedOnly;
}

/** Announces a receipt. Gives the reason why it mustn't be printed, if there is one. */
export async function reserveReceiptOnServer(
  server: ReceiptServer,
  { order, receiptInfo, retry, tried }: Reservation,
  signal: AbortSignal,
): Promise<PlainKey | undefined> {
  for (let left = retry ? 6 : 0; left > 0; left--) {
    const known = await knownReceipt(server, order, signal);
    if (!known) return "receipt.error.verifyWithServerFailed";
    const { receipt } = known;
    if (receipt && !receipt.preparedOnly) return "receipt.error.alreadyPrinted";
    if (!receipt || tried.includes(receipt.printedAt) || receiptInfo.printedAt - receipt.printedAt > 60_000) break;
    await delay(server.timer, 5000, signal); // another terminal may be printing it at this moment
  }
  const reservation = { order, receiptInfo: { ...receiptInfo, preparedOnly: true }, retry };
  const isOurs = await setReceipt(server, reservation, signal);
  if (isOurs === undefined) return "receipt.error.verifyWithServerFailed";
  return isOurs ? undefined : "receipt.error.alreadyPrinted";
}

/** What is left to do: to ask staff whether it is out, to tell the backend again, or to cancel one of two. */
export type ReceiptRest = "Nothing" | "InDoubt" | "Unheard" | "PrintedTwice";
/** Tells the backend of a receipt that is out, if it belongs to an order. */
export async function settleReceipt(
  server: ReceiptServer,
  id: string,
  note: Note<OwedReceipt>,
  signal: AbortSignal,
): Promise<ReceiptRest> {
  const owed = note.read();
  if (!owed || owed.stage === "Open") return "Nothing";
  const order = owed.restaurantId && { orderId: OrderId(Number(id)), restaurantId: owed.restaurantId };
  let isOnlyOne: boolean | undefined = true;
  if (order && owed.stage === "Closing") {
    const known = await knownReceipt(server, order, signal);
    if (!known?.receipt || known.receipt.preparedOnly) return "InDoubt"; // else another terminal has printed it
  } else if (order) isOnlyOne = await setReceipt(server, { ...owed, order }, signal);
  if (isOnlyOne === undefined) return "Unheard";
  await note.write(undefined);
  return isOnlyOne ? "Nothing" : "PrintedTwice";
}
