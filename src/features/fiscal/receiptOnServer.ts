import type { Backend } from "../../backend/backend.ts";
import type { Result } from "../../core/result.ts";
import { withTimeout } from "../../core/timer.ts";
import type { Timer } from "../../core/timer.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import { OrderId } from "../../model/ids.ts";
import type { OrderCompoundId, OrderInfo } from "../../model/orders/orderInfo.ts";
import { ReceiptInfo } from "../../model/orders/sideRecords.ts";
import { storedOrder } from "../../stores/orderById.ts";
import type { Note } from "../../stores/owedWork.ts";
import { afterAnnouncing, restOf } from "./receiptSteps.ts";
import type { ReceiptRest } from "./receiptSteps.ts";

// The backend hears of an order's receipt before it is printed and afterwards, so that no order gets a second one.

export interface ReceiptServer {
  readonly backend: Pick<Backend, "getOrderDetails" | "setOrderReceiptInfo">;
  readonly now: () => UTCTime;
  readonly timer: Timer;
}

/** The printer waits meanwhile, for itself and for all others: an answer that takes longer counts as lost. */
const patience = 15_000;

/** The order as the backend has it now. Undefined: nobody can tell in time. */
async function orderInTime(
  server: ReceiptServer,
  order: OrderCompoundId,
  signal: AbortSignal,
  ms = patience,
): Promise<OrderInfo | undefined> {
  const stored = await withTimeout(server.timer, ms, (running) => storedOrder(server, order, running), signal);
  return stored?.ok ? stored.value : undefined;
}

/** Whether the backend takes it. If not, the order may have a receipt already, or the answer is lost. */
async function tell(
  { backend, timer }: ReceiptServer,
  order: OrderCompoundId,
  { receiptInfo, retry }: Pick<OwedReceipt, "receiptInfo" | "retry">,
  signal: AbortSignal,
): Promise<boolean> {
  console.log(`Setting ReceiptInfo: ${ReceiptInfo.show(receiptInfo)}`);
  const call = (running: AbortSignal) => backend.setOrderReceiptInfo({ ...order, receiptInfo, retry }, running);
  const answer = await withTimeout(timer, patience, call, signal);
  return answer?.ok === true && answer.value.success;
}

/** Announces a receipt. Gives the order as it is by then, if the backend tells, or the reason why the receipt mustn't be printed. */
export async function announceReceipt(
  server: ReceiptServer,
  order: OrderCompoundId,
  owed: OwedReceipt,
  isAsked: boolean,
  signal: AbortSignal,
): Promise<Result<OrderInfo | undefined, PlainKey>> {
  const receiptInfo = { ...owed.receiptInfo, preparedOnly: true };
  for (const retry of [false, true]) {
    const isAccepted = await tell(server, order, { receiptInfo, retry }, signal);
    const stored = await orderInTime(server, order, signal, isAccepted ? 3000 : patience);
    const step = afterAnnouncing(owed, { isAccepted, isAsked, retry, stored });
    if (step === "Print") return { ok: true, value: stored };
    if (step !== "Replace") return { ok: false, error: step };
  }
  return { ok: false, error: "receipt.error.verifyWithServerFailed" };
}

/** Tells the backend of a receipt that is out, if it belongs to an order. Gives what is left to do. */
export async function settleReceipt(
  server: ReceiptServer,
  id: string,
  note: Note<OwedReceipt>,
  signal: AbortSignal,
): Promise<ReceiptRest> {
  const owed = note.read();
  if (!owed) return "Nothing";
  const { restaurantId, state } = owed;
  const order = restaurantId && { orderId: OrderId(Number(id)), restaurantId };
  const isTaken = order !== undefined && state.tag === "Issued" && (await tell(server, order, owed, signal));
  const stored = order && !isTaken ? await orderInTime(server, order, signal) : undefined;
  const [rest, isOver] = restOf(owed, { isTaken, now: server.now(), stored });
  if (isOver) await note.write(undefined);
  return rest;
}
