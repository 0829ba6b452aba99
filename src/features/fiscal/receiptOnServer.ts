import type { Backend } from "../../backend/backend.ts";
import type { Storage } from "../../core/storage.ts";
import type { Result } from "../../core/result.ts";
import type { Task } from "../../core/task.ts";
import { delay, withTimeout } from "../../core/timer.ts";
import type { Timer } from "../../core/timer.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import type { OrderCompoundId } from "../../model/orders/orderInfo.ts";
import { ReceiptInfo } from "../../model/orders/sideRecords.ts";
import { userItems } from "../../model/storedItems.ts";
import { owedWork } from "../../stores/owedWork.ts";
import type { OwedWork } from "../../stores/owedWork.ts";

// The backend hears of an order's receipt before it is printed and afterwards, so that no order gets a second one.

/** By the order's id. */
export type OwedReceipts = OwedWork<OwedReceipt>;
export const newOwedReceipts = (store: Storage, now: () => UTCTime): OwedReceipts =>
  owedWork(userItems.owedReceipts, store, now);

/** Names the turn in which one window of the terminal issues an order's receipt, or makes up for what is left of that. */
export const receiptTurn = (orderId: string): string => `receipt:${orderId}`;

export interface ReceiptServer {
  readonly backend: Pick<Backend, "getOrderDetails" | "setOrderReceiptInfo">;
  readonly timer: Timer;
}

/** The printer waits meanwhile, for itself and for all others: an answer that takes too long counts as lost. */
const inTime = async <T>(
  { timer }: ReceiptServer,
  call: Task<Result<T, string>>,
  signal: AbortSignal,
): Promise<Result<T, string>> =>
  (await withTimeout(timer, 15_000, call, signal)) ?? { ok: false, error: "No answer in time" };

const setReceipt = (
  server: ReceiptServer,
  request: Parameters<ReceiptServer["backend"]["setOrderReceiptInfo"]>[0],
  signal: AbortSignal,
) => inTime(server, (running) => server.backend.setOrderReceiptInfo(request, running), signal);

export async function knownReceipt(
  server: ReceiptServer,
  order: OrderCompoundId,
  signal: AbortSignal,
): Promise<Result<ReceiptInfo | undefined, string>> {
  const answer = await inTime(server, (running) => server.backend.getOrderDetails(order, running), signal);
  return answer.ok ? { ok: true, value: answer.value.order.receiptInfo } : answer;
}
/** The backend may keep whole seconds only. */
const isSameTime = (known: UTCTime, own: UTCTime): boolean =>
  known === own || (known % 1000 === 0 && Math.abs(known - own) < 1000);
/** A call whose answer gets lost has had its effect, and the browser may have repeated it: it is refused, but for our own. */
const isSameReceipt = (known: ReceiptInfo | undefined, own: ReceiptInfo): boolean =>
  known !== undefined &&
  !known.preparedOnly === !own.preparedOnly &&
  known.printerType === own.printerType &&
  isSameTime(known.printedAt, own.printedAt);

interface Reservation {
  readonly order: OrderCompoundId;
  readonly receiptInfo: ReceiptInfo;
  /** The order's own reservation, of an earlier run or of earlier staff, is there and may be taken over. */
  readonly retry: boolean;
  /** Those whose calls have failed: one of them may be there too. */
  readonly tried: readonly ReceiptInfo[];
}
/** Announces a receipt. Gives the reason why it mustn't be printed, if there is one. */
export async function reserveReceiptOnServer(
  server: ReceiptServer,
  { order, receiptInfo, retry, tried }: Reservation,
  signal: AbortSignal,
): Promise<PlainKey | undefined> {
  let isThere = retry;
  if (retry || tried.length > 0) {
    const known = await knownReceipt(server, order, signal);
    if (!known.ok) return "receipt.error.verifyWithServerFailed"; // a retry would replace whatever is there
    if (known.value && !known.value.preparedOnly) return "receipt.error.alreadyPrinted"; // at another terminal meanwhile
    isThere ||= tried.some((own) => isSameReceipt(known.value, own));
  }
  console.log("Setting ReceiptInfo prepared");
  const answer = await setReceipt(server, { ...order, receiptInfo, retry: isThere }, signal);
  if (answer.ok && answer.value.success) return undefined;
  const known = answer.ok ? await knownReceipt(server, order, signal) : answer;
  if (!known.ok) return "receipt.error.verifyWithServerFailed";
  return isSameReceipt(known.value, receiptInfo) ? undefined : "receipt.error.alreadyPrinted";
}

/** Tells the backend of an issued receipt, as often as it takes. False: the order has another one. */
export async function storeReceiptInfoOnServer(
  server: ReceiptServer,
  { orderId, owed }: { readonly orderId: OrderCompoundId["orderId"]; readonly owed: OwedReceipt },
  updateStatus: (text: string) => void,
  signal: AbortSignal,
): Promise<boolean> {
  const { receiptInfo, restaurantId, retry } = owed;
  const order = { restaurantId, orderId };
  for (;;) {
    updateStatus(translateText("receipt.progress.storeNumber"));
    console.log(`Setting ReceiptInfo: ${ReceiptInfo.show(receiptInfo)}`);
    const answer = await setReceipt(server, { ...order, receiptInfo, retry }, signal);
    if (answer.ok && answer.value.success) return true;
    const known = answer.ok ? await knownReceipt(server, order, signal) : answer;
    if (known.ok) return isSameReceipt(known.value, receiptInfo);
    await delay(server.timer, 5000, signal);
  }
}
