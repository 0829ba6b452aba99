import type { Backend } from "../../backend/backend.ts";
import type { Result } from "../../core/result.ts";
import { withTimeout } from "../../core/timer.ts";
import type { Timer } from "../../core/timer.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import { OrderId } from "../../model/ids.ts";
import { receiptObstacle } from "../../model/orders/changeObstacles.ts";
import type { OrderCompoundId, OrderInfo } from "../../model/orders/orderInfo.ts";
import { ReceiptInfo } from "../../model/orders/sideRecords.ts";
import type { Note } from "../../stores/owedWork.ts";

// The backend hears of an order's receipt before it is printed and afterwards, so that no order gets a second one.

export interface ReceiptServer {
  readonly backend: Pick<Backend, "getOrderDetails" | "setOrderReceiptInfo">;
  readonly now: () => UTCTime;
  readonly timer: Timer;
}

/** The printer waits meanwhile, for itself and for all others: an answer that takes longer counts as lost. */
const patience = 15_000;
/** How long a terminal may be printing what it has announced. */
export const longestPrint = 180_000;

/** The order as the backend has it now. Undefined: nobody can tell. */
async function storedOrder(
  { backend, timer }: ReceiptServer,
  order: OrderCompoundId,
  signal: AbortSignal,
  ms = patience,
): Promise<OrderInfo | undefined> {
  const answer = await withTimeout(timer, ms, (running) => backend.getOrderDetails(order, running), signal);
  return answer?.ok ? answer.value.order : undefined;
}

interface Told {
  readonly order: OrderCompoundId;
  readonly receiptInfo: ReceiptInfo;
  readonly retry: boolean;
}
/** False: the order has a receipt already. Undefined: no answer. */
async function tell(
  { backend, timer }: ReceiptServer,
  { order, ...told }: Told,
  signal: AbortSignal,
): Promise<boolean | undefined> {
  console.log(`Setting ReceiptInfo: ${ReceiptInfo.show(told.receiptInfo)}`);
  const call = (running: AbortSignal) => backend.setOrderReceiptInfo({ ...order, ...told }, running);
  const answer = await withTimeout(timer, patience, call, signal);
  return answer?.ok ? answer.value.success : undefined;
}
const wholeSecond = (time: UTCTime): number => time - (time % 1000);

interface Announcement extends Omit<Told, "retry"> {
  /** Earlier ones of this receipt: they may be replaced. */
  readonly announced: readonly UTCTime[];
  /** Staff have looked for a receipt that somebody announced before, and haven't found it. */
  readonly isAsked: boolean;
}
/**
 * Announces a receipt. Gives the order as it is by then, if the backend tells, or the reason why the receipt mustn't be printed.
 * That the backend takes the announcement is enough: what it shows of it may come later, and with a time of its own.
 */
export async function announceReceipt(
  server: ReceiptServer,
  { announced, isAsked, order, receiptInfo }: Announcement,
  signal: AbortSignal,
): Promise<Result<OrderInfo | undefined, PlainKey>> {
  const { printedAt, printerType } = receiptInfo;
  for (const retry of [false, true]) {
    const isAccepted = await tell(
      server,
      { order, receiptInfo: { ...receiptInfo, preparedOnly: true }, retry },
      signal,
    );
    const stored = await storedOrder(server, order, signal, isAccepted ? 3000 : patience);
    const known = stored?.receiptInfo;
    if (isAccepted && (!retry || !known || known.preparedOnly)) return { ok: true, value: stored };
    if (!stored) return { ok: false, error: "receipt.error.verifyWithServerFailed" };
    if (!known) continue; // it hasn't got there
    if (!known.preparedOnly) return { ok: false, error: "receipt.error.alreadyPrinted" };
    // A browser repeats a call whose connection breaks, and the second one is refused. In whole seconds another terminal's may
    // look like ours.
    const isOurs = known.printedAt === printedAt && (known.printerType ?? printerType) === printerType;
    if (isOurs) return { ok: true, value: stored };
    const isOver = isAsked && printedAt - known.printedAt > longestPrint;
    if (!isOver && !announced.includes(known.printedAt)) return { ok: false, error: "receipt.error.printedElsewhere" };
  }
  return { ok: false, error: "receipt.error.verifyWithServerFailed" };
}

/** What is left to do: to ask staff whether it is out, to print it, to tell the backend again, or to cancel one of two. */
type ReceiptRest = "Nothing" | "InDoubt" | "Missing" | "Unheard" | "PrintedTwice";
/** Tells the backend of a receipt that is out, if it belongs to an order. */
export async function settleReceipt(
  server: ReceiptServer,
  id: string,
  note: Note<OwedReceipt>,
  signal: AbortSignal,
): Promise<ReceiptRest> {
  const owed = note.read();
  if (!owed) return "Nothing";
  const { receiptInfo, restaurantId, retry, stage } = owed;
  const order = restaurantId && { orderId: OrderId(Number(id)), restaurantId };
  let isOnlyOne = true;
  if (order && stage === "Issued" && !(await tell(server, { order, receiptInfo, retry }, signal))) {
    const known = (await storedOrder(server, order, signal))?.receiptInfo;
    if (!known || known.preparedOnly) return "Unheard";
    isOnlyOne =
      known.number === receiptInfo.number && wholeSecond(known.printedAt) === wholeSecond(receiptInfo.printedAt);
  } else if (stage !== "Issued") {
    const stored = order && (await storedOrder(server, order, signal));
    if (order && !stored && stage === "Announced") return "Unheard";
    const isMissing = !stored?.receiptInfo || stored.receiptInfo.preparedOnly; // else another terminal has printed it
    if (isMissing && stage === "Closing") return "InDoubt";
    if (isMissing) {
      // Until then the next try must know what it has announced itself.
      if (server.now() - receiptInfo.printedAt >= longestPrint) await note.write(undefined);
      const isWanted = order && !(stored && receiptObstacle(stored));
      return isWanted ? "Missing" : "Nothing";
    }
  }
  await note.write(undefined);
  return isOnlyOne ? "Nothing" : "PrintedTwice";
}
