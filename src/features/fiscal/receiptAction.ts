import { traceJsonValue } from "../../core/pageHooks.ts";
import { startInBackground } from "../../core/task.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { generateUUID } from "../../core/uuid.ts";
import { translateText } from "../../i18n/texts.ts";
import { encodeFiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../model/fiscal/fiscalReceipt.ts";
import { receiptByNumber } from "../../model/fiscal/owedReceipt.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import type { OrderCompoundId } from "../../model/orders/orderInfo.ts";
import type { ReceiptInfo, ReceiptType } from "../../model/orders/sideRecords.ts";
import type {
  Driver,
  FiscalDevice,
  FiscalTask,
  FiscalTasks,
  IssuedReceipt,
  ReceiptDevice,
} from "../../printers/driver.ts";
import { failureOf, OnHold, Refusal, Silence, UnclearOutcome } from "../../printers/outcome.ts";
import type { Note } from "../../stores/owedWork.ts";
import { reserveReceiptOnServer } from "./receiptOnServer.ts";
import { confirmReceipt, resumeReceipt, storeReceipt } from "./resumeReceipts.ts";
import type { OwedReceiptsEnv } from "./resumeReceipts.ts";

export interface PrintableReceipt {
  /** Absent: the receipt belongs to no order, and the backend needn't know of it. */
  readonly mOrderId: OrderCompoundId | undefined;
  /** For each run anew. Raises a `Refusal` where there can be none any more. */
  readonly mkReceipt: (mode: ReceiptDiscountMode) => FiscalReceipt;
  readonly receiptType: ReceiptType;
  /** The order had a receipt before that may not have been printed. */
  readonly reprint: boolean;
  readonly openCashDrawer: boolean;
  /** Gets what the backend is told. */
  readonly updateReceiptInfo: (info: ReceiptInfo) => void;
  /** The receipt has been issued: gets its number. */
  readonly onSuccess: (receiptNumber: string | undefined) => void;
}
export interface ReceiptEnv extends OwedReceiptsEnv {
  readonly now: () => UTCTime;
}

/** One run, in the receipt's turn. */
interface Run<Link> extends FiscalDevice<Link> {
  readonly note: Note<OwedReceipt>;
  readonly signal: AbortSignal;
}
const log = (error: unknown): void => console.error(error);

/**
 * Issues one receipt, in as many runs as it takes: never a second one, and never one that the backend doesn't hear of. Where
 * neither the terminal nor the device can tell whether it has come out, staff decide.
 */
function sale<Link>(env: ReceiptEnv, printable: PrintableReceipt, device: ReceiptDevice<Link>): FiscalTask<Link> {
  const { mOrderId: order, reprint } = printable;
  const id = `${order?.orderId ?? generateUUID()}`;
  const openDrawer = printable.openCashDrawer ? device.openDrawer : undefined; // one that fails takes nothing back
  /** When the backend was told that the receipt would be printed. */
  const tried: UTCTime[] = [];
  /** Only staff can tell whether it has come out: by trying again they say that it hasn't. */
  let isAsked = false;
  let isOver = false;

  function question(failure: unknown): Refusal {
    const { title, error } = failure === undefined ? { title: "", error: "" } : failureOf(failure);
    return new Refusal({
      title: translateText("receipt.error.perhapsPrinted"),
      message: translateText("receipt.message.lookAtPrinter"),
      error: [...new Set([title, error])].filter(Boolean).join(": "),
      otherwise: {
        label: translateText("receipt.action.confirmPrinted"),
        testId: "Fiscalization.confirmPrinted",
        choose: () => startInBackground((later) => confirmReceipt(env, id, later)),
      },
    });
  }

  /** Has the device say what has become of the receipt, and clears what a broken dialogue has left open. */
  async function look({ note }: Run<Link>, link: Link, failure: unknown): Promise<string | undefined> {
    const lastNumber = await device.lastNumber?.(link).catch((error: unknown) => {
      if (!(error instanceof Refusal)) throw error;
      return undefined; // it doesn't tell
    });
    const wasSilent = failure instanceof Refusal || failure instanceof Silence;
    const begun = note.read();
    if (begun) await note.write(receiptByNumber(begun, lastNumber, wasSilent));
    /** Unless another one has been issued since: then it isn't ours that is open. */
    const isLeftOpen = ({ numberBefore = lastNumber, receiptInfo, stage }: OwedReceipt): boolean =>
      stage === "Open" &&
      numberBefore === (lastNumber ?? numberBefore) &&
      receiptInfo.printerType === device.printerType;
    if (env.owedWork.receipts.all().some(({ work }) => isLeftOpen(work))) await device.cancelOpen?.(link);
    if (note.read()?.stage === "Open") await note.write(undefined);
    return lastNumber;
  }

  async function print({ note, signal, updateStatus }: Run<Link>, link: Link, numberBefore: string | undefined) {
    const receipt = printable.mkReceipt(device.discounts);
    traceJsonValue("receipt", encodeFiscalReceipt(receipt));
    await device.refuseAhead?.(link, receipt);
    const receiptInfo: ReceiptInfo = {
      number: undefined,
      preparedOnly: false,
      printedAt: env.now(),
      printerType: device.printerType,
      receiptType: printable.receiptType,
      total: receipt.total,
      url: undefined,
    };
    if (order) {
      updateStatus(translateText("receipt.progress.verifyingWithServer"));
      const retry = reprint || tried.length > 0;
      tried.push(receiptInfo.printedAt);
      const problem = await reserveReceiptOnServer(env, { order, receiptInfo, retry, tried }, signal);
      if (problem) throw new Refusal(device.reserveFailed(translateText(problem)));
    }
    const owed = { numberBefore, restaurantId: order?.restaurantId, retry: reprint };
    const write = (stage: OwedReceipt["stage"], known?: IssuedReceipt): Promise<void> =>
      note.write({ ...owed, receiptInfo: { ...receiptInfo, ...known }, stage });
    await write("Open");
    updateStatus(translateText("receipt.progress.printing"));
    try {
      const progress = { closing: () => write("Closing"), issued: (known?: IssuedReceipt) => write("Issued", known) };
      const { shown, ...issued } = await device.print(link, receipt, progress);
      await write("Issued", issued);
      return shown;
    } catch (error) {
      const isRefused = error instanceof Refusal && !(error instanceof UnclearOutcome);
      if (isRefused && note.read()?.stage !== "Issued") await note.write(undefined);
      if (error instanceof OnHold) await note.write({ ...note.read()!, numberBefore: undefined });
      throw error;
    }
  }

  /** All that needs the device. Once the receipt is out it gives what there is to see, and what has gone wrong since. */
  async function issue(run: Run<Link>) {
    const { connect, note } = run;
    let shown: (() => void) | undefined;
    let failure: unknown;
    const visit = (): Promise<void> =>
      connect(async (link) => {
        const lastNumber = await look(run, link, failure);
        if (failure === undefined && !note.read()) shown = await print(run, link, lastNumber);
        if (note.read()?.stage === "Issued") await openDrawer?.(link).catch(log);
      });

    const begun = note.read();
    if (begun) tried.push(begun.receiptInfo.printedAt);
    if (begun?.stage === "Issued") {
      if (openDrawer) await connect(openDrawer).catch(log); // staff have seen it, or the backend hasn't heard of it
    } else {
      if (begun && isAsked) await note.write({ ...begun, stage: "Open" });
      try {
        await visit();
      } catch (error) {
        failure = error;
        if (note.read()) await visit().catch(log);
      }
    }
    const now = note.read();
    isAsked = now?.stage === "Closing" && now.numberBefore === undefined;
    if (now?.stage === "Closing") throw question(failure);
    if (now?.stage !== "Issued") throw failure;
    return { failure: now.numberBefore === undefined ? failure : undefined, receiptInfo: now.receiptInfo, shown };
  }

  return async (target, signal) => {
    if (isOver) {
      if (device.finish && (await target.connect(device.finish))) return { tag: "ResultNone" };
      throw new Refusal(device.reserveFailed(translateText("receipt.error.alreadyPrinted")));
    }
    const inTurn = (note: Note<OwedReceipt>, running: AbortSignal) => issue({ ...target, note, signal: running });
    const { failure, receiptInfo, shown } = await env.owedWork.receipts.inTurn(id, inTurn, signal);
    isOver = true;
    target.updateStatus(translateText("receipt.progress.storeNumber"));
    const rest = await storeReceipt(env, id, 3, signal);
    if (rest === "PrintedTwice") throw new Refusal(device.storeFailed(translateText("receipt.error.printedTwice")));
    if (rest === "Unheard") startInBackground((later) => resumeReceipt(env, id, later));
    if (order) printable.updateReceiptInfo(receiptInfo);
    printable.onSuccess(receiptInfo.number);
    if (failure !== undefined) throw failure;
    return shown ? { tag: "ResultContent", content: shown } : { tag: "ResultNone" };
  };
}

/** What the runs on a device have come to stays known from one to the next. */
export function receiptTasks(env: ReceiptEnv, printable: PrintableReceipt): FiscalTasks {
  const sales = new Map<Driver<never>, FiscalTask>();
  return (driver) => {
    const task = sales.get(driver) ?? sale(env, printable, driver.receiptDevice(printable.receiptType));
    sales.set(driver, task);
    return task;
  };
}
