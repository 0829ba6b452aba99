import { startInBackground } from "../../core/task.ts";
import { generateUUID } from "../../core/uuid.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../model/fiscal/fiscalReceipt.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import type { OrderCompoundId, OrderInfo } from "../../model/orders/orderInfo.ts";
import type { ReceiptInfo, ReceiptType } from "../../model/orders/sideRecords.ts";
import type { Driver, FiscalTask, FiscalTasks, ReceiptDevice } from "../../printers/driver.ts";
import { failureOf, Refusal } from "../../printers/outcome.ts";
import { attempt, log, look } from "./receiptOnDevice.ts";
import type { Run } from "./receiptOnDevice.ts";
import { announceReceipt } from "./receiptOnServer.ts";
import { afterAnswer, isIssued } from "./receiptSteps.ts";
import type { Answer } from "./receiptSteps.ts";
import { resumeReceipt, whereToLook } from "./resumeReceipts.ts";
import type { OwedReceiptsEnv } from "./resumeReceipts.ts";

export interface PrintableReceipt {
  /** Absent: the receipt belongs to no order, and the backend needn't know of it. */
  readonly mOrderId: OrderCompoundId | undefined;
  /** For each run anew, of the order as the backend has it by then. Raises a `Refusal` where there can be none any more. */
  readonly mkReceipt: (mode: ReceiptDiscountMode, stored?: OrderInfo) => FiscalReceipt;
  readonly receiptType: ReceiptType;
  /** The order had a receipt before that may not have been printed. */
  readonly reprint: boolean;
  readonly openCashDrawer: boolean;
  /** Gets what the backend is told. */
  readonly updateReceiptInfo: (info: ReceiptInfo) => void;
  /** The receipt has been issued: gets its number. */
  readonly onSuccess: (receiptNumber: string | undefined) => void;
}

/** Asks staff whether the receipt is out. */
function question(printerType: string, failure: unknown, choose: () => void): Refusal {
  const { title, error } = failure === undefined ? { title: "", error: "" } : failureOf(failure);
  const label = translateText("receipt.action.confirmPrinted");
  return new Refusal({
    title: translateText("receipt.error.perhapsPrinted"),
    message: whereToLook(printerType),
    error: [...new Set([title, error])].filter(Boolean).join(": "),
    otherwise: { label, testId: "Fiscalization.confirmPrinted", choose },
  });
}

/**
 * Issues one receipt, in as many runs as it takes: never a second one, and never one that the backend doesn't hear of. Where
 * neither the terminal nor the device can tell whether it has come out, staff decide.
 */
function sale<Link>(env: OwedReceiptsEnv, printable: PrintableReceipt, device: ReceiptDevice<Link>): FiscalTask<Link> {
  const { mkReceipt, mOrderId: order, receiptType, reprint } = printable;
  const id = `${order?.orderId ?? generateUUID()}`;
  const openDrawer = printable.openCashDrawer ? device.openDrawer : undefined; // one that fails takes nothing back
  const { openReceipts, receipts } = env.owedWork;
  const refusal = (key: PlainKey): Refusal => new Refusal(device.reserveFailed(translateText(key)));
  /** What staff say to the last question by trying again, or by what they have chosen. */
  let answer: Answer | undefined;
  /** They know that another terminal has announced a receipt: by trying again they say that it hasn't come out there. */
  let isAsked = reprint;
  let isOver = false;

  /** Notes the receipt and tells the backend that it will be printed. Gives it as the order is by then. */
  async function announce({ note, signal, updateStatus }: Run<Link>, link: Link): Promise<FiscalReceipt> {
    const receipt = mkReceipt(device.discounts);
    await device.refuseAhead?.(link, receipt);
    const info = { printedAt: env.now(), printerType: device.printerType, receiptType, total: receipt.total };
    const owed: OwedReceipt = {
      announced: [...(note.read()?.announced ?? []), info.printedAt], // the backend may still have one before it
      receiptInfo: { ...info, number: undefined, preparedOnly: false, url: undefined },
      restaurantId: order?.restaurantId,
      retry: reprint,
      state: { tag: "Announced" },
    };
    await note.write(owed);
    if (!order) return receipt;
    updateStatus(translateText("receipt.progress.verifyingWithServer"));
    const stored = await announceReceipt(env, order, owed, isAsked, signal);
    if (!stored.ok) {
      isAsked ||= stored.error === "receipt.error.printedElsewhere";
      throw refusal(stored.error);
    }
    const current = mkReceipt(device.discounts, stored.value);
    const announced = [...owed.announced, (stored.value?.receiptInfo ?? info).printedAt];
    await note.write({ ...owed, announced, receiptInfo: { ...owed.receiptInfo, total: current.total } });
    return current;
  }

  return async (target, signal) => {
    if (isOver) {
      if (device.finish && (await target.connect(device.finish))) return { tag: "ResultNone" };
      throw refusal("receipt.error.alreadyPrinted");
    }
    const { failure, owed, shown } = await receipts.inTurn(
      id,
      async (note, running) => {
        if (isIssued(note.read())) throw refusal("receipt.error.alreadyPrinted"); // in another window
        if (answer) await note.write(afterAnswer(note.read(), answer));
        const run = { ...target, device, note, openReceipts, signal: running };
        if (!isIssued(note.read())) return attempt(run, announce, openDrawer);
        if (openDrawer) await target.connect(openDrawer).catch(log); // staff have found it
        return { failure: undefined, owed: note.read(), shown: undefined };
      },
      signal,
    );
    if (!owed || owed.state.tag === "Announced") throw failure; // it isn't out
    const { receiptInfo, state } = owed;
    if (state.tag !== "Issued") {
      const { printedAt } = receiptInfo;
      answer = state.tag === "InDoubt" ? { isOut: false, printedAt } : undefined; // else the device may tell next time
      throw question(device.printerType, failure, () => void (answer = { isOut: true, printedAt }));
    }
    isOver = true;
    startInBackground((later) => resumeReceipt(env, id, later)); // the printer is free for others
    if (order) printable.updateReceiptInfo(receiptInfo);
    printable.onSuccess(receiptInfo.number);
    // Where the device tells numbers, all that can be missing is the receipt's own.
    if (failure !== undefined && state.numberBefore === undefined) throw failure;
    return shown ? { tag: "ResultContent", content: shown } : { tag: "ResultNone" };
  };
}

/** What the runs on a device have come to stays known from one to the next. */
export function receiptTasks(env: OwedReceiptsEnv, printable: PrintableReceipt): FiscalTasks {
  const sales = new Map<Driver<never>, FiscalTask>();
  return (driver) => {
    const task = sales.get(driver) ?? sale(env, printable, driver.receiptDevice(printable.receiptType));
    sales.set(driver, task);
    return task;
  };
}

/** Frees the device for everybody where the program was closed in the middle of a receipt. */
export const clearingTasks =
  ({ openReceipts }: OwedReceiptsEnv["owedWork"]): FiscalTasks =>
  (driver) =>
  async (target, signal) => {
    const run = { ...target, device: driver.receiptDevice({ tag: "Paper" }), openReceipts, signal };
    await target.connect((link) => look(run, link, false)).catch(log);
    return { tag: "ResultNone" };
  };
