import type { Backend } from "../../backend/backend.ts";
import type { Storage } from "../../core/storage.ts";
import { delay } from "../../core/timer.ts";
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

export async function knownReceipt(
  { backend }: Pick<ReceiptServer, "backend">,
  order: OrderCompoundId,
  signal: AbortSignal,
): Promise<ReceiptInfo | undefined> {
  const answer = await backend.getOrderDetails(order, signal);
  return answer.ok ? answer.value.order.receiptInfo : undefined;
}
/** A call whose answer gets lost has had its effect, and the browser may have repeated it: it is refused, but for our own. */
const isSameReceipt = (known: ReceiptInfo | undefined, own: ReceiptInfo): boolean =>
  known !== undefined &&
  !known.preparedOnly === !own.preparedOnly &&
  known.printerType === own.printerType &&
  Math.abs(known.printedAt - own.printedAt) < 1000;

interface Reservation {
  readonly order: OrderCompoundId;
  readonly receiptInfo: ReceiptInfo;
  /** The order's own reservation, of an earlier run or of earlier staff, is there and may be taken over. */
  readonly retry: boolean;
  /** One whose call has failed: it may be there too. */
  readonly tried: ReceiptInfo | undefined;
}
/** Announces a receipt. Gives the reason why it mustn't be printed, if there is one. */
export async function reserveReceiptOnServer(
  server: Pick<ReceiptServer, "backend">,
  { order, receiptInfo, retry, tried }: Reservation,
  signal: AbortSignal,
): Promise<PlainKey | undefined> {
  const known = tried || retry ? await knownReceipt(server, order, signal) : undefined;
  if (known && !known.preparedOnly) return "receipt.error.alreadyPrinted"; // at another terminal meanwhile
  const isThere = retry || (tried !== undefined && isSameReceipt(known, tried));
  console.log("Setting ReceiptInfo prepared");
  const answer = await server.backend.setOrderReceiptInfo({ ...order, receiptInfo, retry: isThere }, signal);
  if (!answer.ok) return "receipt.error.verifyWithServerFailed";
  const isOurs = answer.value.success || isSameReceipt(await knownReceipt(server, order, signal), receiptInfo);
  return isOurs ? undefined : "receipt.error.alreadyPrinted";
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
    const answer = await server.backend.setOrderReceiptInfo({ ...order, receiptInfo, retry }, signal);
    if (answer.ok) return answer.value.success || isSameReceipt(await knownReceipt(server, order, signal), receiptInfo);
    await delay(server.timer, 5000, signal);
  }
}
