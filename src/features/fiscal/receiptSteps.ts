import type { UTCTime } from "../../core/utcTime.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import { receiptObstacle } from "../../model/orders/changeObstacles.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { isFiscalized } from "../../model/orders/orderQuestions.ts";
import type { ReceiptInfo } from "../../model/orders/sideRecords.ts";
import { OnHold, Refusal, UnclearOutcome } from "../../printers/outcome.ts";

// What follows for a receipt from what its device, staff and the backend say of it. Nothing here acts:
// receiptOnDevice.ts does at the device, receiptOnServer.ts at the backend.

/** How long a terminal may be printing what it has announced. */
const longestPrint = 180_000;

export const mayBeOut = (owed: OwedReceipt | undefined): boolean =>
  owed?.state.tag === "Closing" || owed?.state.tag === "InDoubt";
export const isIssued = (owed: OwedReceipt | undefined): boolean => owed?.state.tag === "Issued";

/** The device has said the number of its last receipt. Another one than before is ours if the connection has stood since. */
export function afterNumber(owed: OwedReceipt, lastNumber: string | undefined, hasStood: boolean): OwedReceipt {
  const { receiptInfo, state } = owed;
  const numberBefore = "numberBefore" in state ? state.numberBefore : undefined;
  if (numberBefore === undefined || lastNumber === undefined) return owed;
  if (state.tag === "Closing" && lastNumber === numberBefore) return { ...owed, state: { tag: "Announced" } };
  if (state.tag === "Closing" && !hasStood) return { ...owed, state: { tag: "InDoubt" } };
  const isNext = Number(lastNumber) === Number(numberBefore) + 1; // else others have printed since
  const number = isNext ? lastNumber : undefined;
  return { ...owed, receiptInfo: { ...receiptInfo, number }, state: { tag: "Issued", numberBefore } };
}

/** The device has ended the printing with this. */
export function afterFailure(owed: OwedReceipt, error: unknown): OwedReceipt {
  if (!mayBeOut(owed) || !(error instanceof Refusal)) return owed;
  if (error instanceof OnHold) return { ...owed, state: { tag: "InDoubt" } };
  return error instanceof UnclearOutcome ? owed : { ...owed, state: { tag: "Announced" } };
}

/** What staff say of the receipt that was printed then. */
export interface Answer {
  readonly isOut: boolean;
  readonly printedAt: UTCTime;
}
export function afterAnswer(owed: OwedReceipt | undefined, { isOut, printedAt }: Answer): OwedReceipt | undefined {
  if (!owed || !mayBeOut(owed) || owed.receiptInfo.printedAt !== printedAt) return owed;
  return { ...owed, state: isOut ? { tag: "Issued", numberBefore: undefined } : { tag: "Announced" } };
}

interface AnnouncementReply {
  readonly isAccepted: boolean;
  /** Staff have looked for a receipt that somebody announced before, and haven't found it. */
  readonly isAsked: boolean;
  /** The announcement was to replace what the backend has. */
  readonly retry: boolean;
  /** The order as the backend has it now. Absent: nobody can tell. */
  readonly stored: OrderInfo | undefined;
}
/** Whether to print the receipt, to announce it again in place of what the backend has, or why it mustn't be printed. */
export function afterAnnouncing(
  { announced, receiptInfo: { printedAt, printerType } }: OwedReceipt,
  { isAccepted, isAsked, retry, stored }: AnnouncementReply,
): "Print" | "Replace" | PlainKey {
  const isOut = stored !== undefined && isFiscalized(stored);
  // That it is accepted is enough: what the backend shows of it may come later, and with a time of its own.
  if (isAccepted && !(retry && isOut)) return "Print";
  if (!stored) return "receipt.error.verifyWithServerFailed";
  if (isOut) return "receipt.error.alreadyPrinted";
  const known = stored.receiptInfo;
  if (!known) return "Replace"; // it hasn't got there
  // A browser repeats a call whose connection breaks, and the second one is refused. But another terminal may have begun at the
  // same moment, or in the same second where the backend keeps no finer time.
  if (known.printedAt === printedAt) {
    return (known.printerType ?? printerType) === printerType ? "Print" : "receipt.error.printedElsewhere";
  }
  const isOver = isAsked && printedAt - known.printedAt > longestPrint;
  return isOver || announced.includes(known.printedAt) ? "Replace" : "receipt.error.printedElsewhere";
}

/** What is left to do: to tell the backend again, to ask staff whether it is out, to have it printed, or to cancel one of two. */
export type ReceiptRest = "Nothing" | "Unheard" | "InDoubt" | "Missing" | "PrintedTwice";
interface Settling {
  /** The backend has taken the receipt as issued. */
  readonly isTaken: boolean;
  readonly now: UTCTime;
  /** The order as the backend has it now. Absent: nobody can tell, or the receipt belongs to no order. */
  readonly stored: OrderInfo | undefined;
}
/** What is left of a receipt at which nobody is printing, and whether its note is needed no more. */
export function restOf(
  { receiptInfo, restaurantId, state }: OwedReceipt,
  { isTaken, now, stored }: Settling,
): readonly [ReceiptRest, isOver: boolean] {
  const hasOrder = restaurantId !== undefined;
  const known = stored && isFiscalized(stored) ? stored.receiptInfo : undefined;
  switch (state.tag) {
    case "Issued":
      if (isTaken || !hasOrder) return ["Nothing", true];
      if (!known) return ["Unheard", false];
      return [isSame(known, receiptInfo) ? "Nothing" : "PrintedTwice", true];
    case "Closing":
    case "InDoubt":
      return known ? ["Nothing", true] : ["InDoubt", false]; // known: another terminal has printed it
    case "Announced":
      if (known || !hasOrder) return ["Nothing", true];
      if (!stored) return ["Unheard", false];
      if (receiptObstacle(stored)) return ["Nothing", true];
      return ["Missing", now - receiptInfo.printedAt >= longestPrint]; // till then the next try must know what was announced
  }
}
const wholeSecond = (time: UTCTime): number => time - (time % 1000);
const isSame = (a: ReceiptInfo, b: ReceiptInfo): boolean =>
  a.number === b.number && wholeSecond(a.printedAt) === wholeSecond(b.printedAt);
