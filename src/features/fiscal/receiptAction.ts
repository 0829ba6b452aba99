import { traceJsonValue } from "../../core/pageHooks.ts";
import { startInBackground } from "../../core/task.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { generateUUID } from "../../core/uuid.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText } from "../../i18n/texts.ts";
import { encodeFiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../model/fiscal/fiscalReceipt.ts";
import type { OpenReceipt, OwedReceipt, ReceiptState } from "../../model/fiscal/owedReceipt.ts";
import type { OrderCompoundId, OrderInfo } from "../../model/orders/orderInfo.ts";
import type { ReceiptInfo, ReceiptType } from "../../model/orders/sideRecords.ts";
import type {
  Driver,
  FiscalDevice,
  FiscalTask,
  FiscalTasks,
  IssuedReceipt,
  ReceiptDevice,
} from "../../printers/driver.ts";
import { failureOf, Refusal } from "../../printers/outcome.ts";
import type { Note } from "../../stores/owedWork.ts";
import { announceReceipt } from "./receiptOnServer.ts";
import { afterAnswer, afterFailure, afterNumber, mayBeOut } from "./receiptSteps.ts";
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
/** One run, in the receipt's turn. */
interface Run<Link> extends FiscalDevice<Link> {
  readonly note: Note<OwedReceipt>;
  readonly signal: AbortSignal;
}
/** What has come of printing; the receipt's state tells the rest. */
interface Attempt {
  readonly failure?: unknown;
  readonly shown?: (() => void) | undefined;
}
const log = (error: unknown): void => console.error(error);

/** Undefined: the device doesn't tell. */
const lastNumberOf = async <Link>(device: ReceiptDevice<Link>, link: Link): Promise<string | undefined> =>
  device.lastNumber?.(link).catch((error: unknown) => {
    if (!(error instanceof Refusal)) throw error;
    return undefined;
  });
/** Clears what a broken dialogue has left open at the device. */
const clearOpen =
  <Link>(device: ReceiptDevice<Link>, link: Link, lastNumber: string | undefined) =>
  async (open: Note<OpenReceipt>): Promise<void> => {
    const left = open.read();
    if (!left) return;
    const { numberBefore = lastNumber } = left;
    const isAnotherOut = lastNumber !== undefined && lastNumber !== numberBefore; // what is open now isn't ours
    if (!isAnotherOut) await device.cancelOpen?.(link);
    await open.write(undefined);
  };

/**
 * Issues one receipt, in as many runs as it takes: never a second one, and never one that the backend doesn't hear of. Where
 * neither the terminal nor the device can tell whether it has come out, staff decide.
 */
function sale<Link>(env: OwedReceiptsEnv, printable: PrintableReceipt, device: ReceiptDevice<Link>): FiscalTask<Link> {
  const { mOrderId: order, reprint } = printable;
  const id = `${order?.orderId ?? generateUUID()}`;
  const openDrawer = printable.openCashDrawer ? device.openDrawer : undefined; // one that fails takes nothing back
  const { openReceipts, receipts } = env.owedWork;
  /** What staff say to the last question by trying again, or by what they have chosen. */
  let answer: Answer | undefined;
  /** They know that another terminal has announced a receipt: by trying again they say that it hasn't come out there. */
  let isAsked = reprint;
  let isOver = false;
  const refusal = (key: PlainKey): Refusal => new Refusal(device.reserveFailed(translateText(key)));

  /** Asks staff whether the receipt is out. */
  function question(failure: unknown, { receiptInfo: { printedAt }, state }: OwedReceipt): Refusal {
    answer = state.tag === "InDoubt" ? { isOut: false, printedAt } : undefined; // else the device may tell next time
    const { title, error } = failure === undefined ? { title: "", error: "" } : failureOf(failure);
    return new Refusal({
      title: translateText("receipt.error.perhapsPrinted"),
      message: whereToLook(device.printerType),
      error: [...new Set([title, error])].filter(Boolean).join(": "),
      otherwise: {
        label: translateText("receipt.action.confirmPrinted"),
        testId: "Fiscalization.confirmPrinted",
        choose() {
          answer = { isOut: true, printedAt };
        },
      },
    });
  }

  /** Has the device say what has become of the receipt, and clears what a broken dialogue has left open there. */
  async function look(
    { address, note, signal }: Run<Link>,
    link: Link,
    hasStood: boolean,
  ): Promise<string | undefined> {
    const lastNumber = await lastNumberOf(device, link);
    const begun = note.read();
    if (begun) await note.write(afterNumber(begun, lastNumber, hasStood));
    await openReceipts.inTurn(address, clearOpen(device, link, lastNumber), signal);
    return lastNumber;
  }

  /** What is noted of a new print; the backend may still have one before it. */
  const newNote = ({ total }: FiscalReceipt, printedAt: UTCTime, before: OwedReceipt | undefined): OwedReceipt => ({
    announced: [...(before?.announced ?? []), printedAt],
    receiptInfo: {
      number: undefined,
      preparedOnly: false,
      printedAt,
      printerType: device.printerType,
      receiptType: printable.receiptType,
      total,
      url: undefined,
    },
    restaurantId: order?.restaurantId,
    retry: reprint,
    state: { tag: "Announced" },
  });

  async function print(run: Run<Link>, link: Link, numberBefore: string | undefined) {
    const { address, note, signal, updateStatus } = run;
    let receipt = printable.mkReceipt(device.discounts);
    await device.refuseAhead?.(link, receipt);
    let owed = newNote(receipt, env.now(), note.read());
    const write = (changes: Partial<OwedReceipt>): Promise<void> => note.write((owed = { ...owed, ...changes }));
    await note.write(owed);
    if (order) {
      updateStatus(translateText("receipt.progress.verifyingWithServer"));
      const stored = await announceReceipt(env, order, owed, isAsked, signal);
      if (!stored.ok) {
        isAsked ||= stored.error === "receipt.error.printedElsewhere";
        throw refusal(stored.error);
      }
      receipt = printable.mkReceipt(device.discounts, stored.value);
      const { printedAt } = stored.value?.receiptInfo ?? owed.receiptInfo;
      const receiptInfo = { ...owed.receiptInfo, total: receipt.total };
      await write({ announced: [...owed.announced, printedAt], receiptInfo });
    }
    traceJsonValue("receipt", encodeFiscalReceipt(receipt));
    if (device.cancelOpen) await openReceipts.inTurn(address, (open) => open.write({ numberBefore }), signal);
    updateStatus(translateText("receipt.progress.printing"));
    const closing: ReceiptState = numberBefore === undefined ? { tag: "InDoubt" } : { tag: "Closing", numberBefore };
    const issued = (known?: IssuedReceipt): Promise<void> =>
      write({ receiptInfo: { ...owed.receiptInfo, ...known }, state: { tag: "Issued", numberBefore } });
    try {
      const progress = { closing: () => write({ state: closing }), issued };
      const { shown, ...known } = await device.print(link, receipt, progress);
      await issued(known);
      await openReceipts.inTurn(address, (note) => note.write(undefined), signal);
      return shown;
    } catch (error) {
      const failed = afterFailure(owed, error);
      if (failed !== owed) await write(failed);
      throw error;
    }
  }

  /** Prints the receipt, unless it may be out, and looks what has become of it; over a second connection should one break. */
  async function attempt(run: Run<Link>): Promise<Attempt> {
    const { address, connect, note } = run;
    let shown: (() => void) | undefined;
    let failure: unknown;
    try {
      await connect(async (link) => {
        const lastNumber = await look(run, link, false);
        if (mayBeOut(note.read())) return;
        try {
          shown = await print(run, link, lastNumber);
        } catch (error) {
          failure = error;
          await look(run, link, true);
        }
        if (note.read()?.state.tag === "Issued") await openDrawer?.(link).catch(log);
      });
    } catch (error) {
      failure ??= error;
      const isCutShort = mayBeOut(note.read()) || openReceipts.find(address);
      if (isCutShort) await connect((link) => look(run, link, false)).catch(log);
    }
    return { failure, shown };
  }

  /** All that needs the device. Ends once the receipt is out. */
  async function issue(run: Run<Link>): Promise<Attempt & Pick<OwedReceipt, "receiptInfo">> {
    const { connect, note } = run;
    if (note.read()?.state.tag === "Issued") throw refusal("receipt.error.alreadyPrinted"); // in another window
    if (answer) await note.write(afterAnswer(note.read(), answer));
    answer = undefined;
    const begun = note.read();
    if (begun?.state.tag === "Issued") {
      if (openDrawer) await connect(openDrawer).catch(log);
      return begun;
    }
    const { failure, shown } = await attempt(run);
    const now = note.read();
    if (now && mayBeOut(now)) throw question(failure, now);
    if (now?.state.tag !== "Issued") throw failure;
    // Where the device tells numbers, all that can be missing is the receipt's own.
    return { ...now, failure: now.state.numberBefore === undefined ? failure : undefined, shown };
  }

  return async (target, signal) => {
    if (isOver) {
      if (device.finish && (await target.connect(device.finish))) return { tag: "ResultNone" };
      throw refusal("receipt.error.alreadyPrinted");
    }
    const inTurn = (note: Note<OwedReceipt>, running: AbortSignal) => issue({ ...target, note, signal: running });
    const { failure, receiptInfo, shown } = await receipts.inTurn(id, inTurn, signal);
    isOver = true;
    startInBackground((later) => resumeReceipt(env, id, later)); // the printer is free for others
    if (order) printable.updateReceiptInfo(receiptInfo);
    printable.onSuccess(receiptInfo.number);
    if (failure !== undefined) throw failure;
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
  async ({ address, connect }, signal) => {
    const device = driver.receiptDevice({ tag: "Paper" });
    const clear = async (link: never): Promise<void> =>
      openReceipts.inTurn(address, clearOpen(device, link, await lastNumberOf(device, link)), signal);
    await connect(clear).catch(log);
    return { tag: "ResultNone" };
  };
