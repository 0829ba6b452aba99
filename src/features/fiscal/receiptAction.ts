import { traceJsonValue } from "../../core/pageHooks.ts";
import { startInBackground } from "../../core/task.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { generateUUID } from "../../core/uuid.ts";
import { translateText } from "../../i18n/texts.ts";
import { encodeFiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../model/fiscal/fiscalReceipt.ts";
import { receiptByNumber } from "../../model/fiscal/owedReceipt.ts";
import type { OpenReceipt, OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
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
import { failureOf, OnHold, Refusal, UnclearOutcome } from "../../printers/outcome.ts";
import type { Note } from "../../stores/owedWork.ts";
import { announceReceipt } from "./receiptOnServer.ts";
import { confirmReceipt, resumeReceipt, whereToLook } from "./resumeReceipts.ts";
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
interface Issue extends Pick<OwedReceipt, "receiptInfo"> {
  readonly shown?: (() => void) | undefined;
  /** What has gone wrong since. */
  readonly failure?: unknown;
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
  /** The print about which staff have been asked: by trying again they say that nothing has come out. */
  let asked: UTCTime | undefined;
  /** They have seen it. */
  let isConfirmed = false;
  /** They know that another terminal may have printed it: by trying again they say that it hasn't come out there. */
  let isAsked = reprint;
  let isOver = false;
  const already = (): Refusal => new Refusal(device.reserveFailed(translateText("receipt.error.alreadyPrinted")));

  function question(failure: unknown, { receiptInfo: { printedAt } }: OwedReceipt): Refusal {
    const { title, error } = failure === undefined ? { title: "", error: "" } : failureOf(failure);
    return new Refusal({
      title: translateText("receipt.error.perhapsPrinted"),
      message: whereToLook(device.printerType),
      error: [...new Set([title, error])].filter(Boolean).join(": "),
      otherwise: {
        label: translateText("receipt.action.confirmPrinted"),
        testId: "Fiscalization.confirmPrinted",
        choose() {
          isConfirmed = true;
          startInBackground((later) => confirmReceipt(env, id, printedAt, later));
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
    if (begun) await note.write(receiptByNumber(begun, lastNumber, hasStood));
    await openReceipts.inTurn(address, clearOpen(device, link, lastNumber), signal);
    return lastNumber;
  }

  async function print(run: Run<Link>, link: Link, numberBefore: string | undefined) {
    const { address, note, signal, updateStatus } = run;
    let receipt = printable.mkReceipt(device.discounts);
    await device.refuseAhead?.(link, receipt);
    let owed: OwedReceipt = {
      announced: note.read()?.announced ?? [],
      numberBefore,
      receiptInfo: {
        number: undefined,
        preparedOnly: false,
        printedAt: env.now(),
        printerType: device.printerType,
        receiptType: printable.receiptType,
        total: receipt.total,
        url: undefined,
      },
      restaurantId: order?.restaurantId,
      retry: reprint,
      stage: "Announced",
    };
    const write = (changes: Partial<OwedReceipt>): Promise<void> => note.write((owed = { ...owed, ...changes }));
    if (order) {
      updateStatus(translateText("receipt.progress.verifyingWithServer"));
      const { announced, receiptInfo } = owed;
      await write({ announced: [...announced, receiptInfo.printedAt] });
      const stored = await announceReceipt(env, { announced, isAsked, order, receiptInfo }, signal);
      isAsked ||= !stored.ok && stored.error === "receipt.error.printedElsewhere";
      if (!stored.ok) throw new Refusal(device.reserveFailed(translateText(stored.error)));
      receipt = printable.mkReceipt(device.discounts, stored.value);
      const known = stored.value?.receiptInfo?.printedAt ?? receiptInfo.printedAt;
      await write({ announced: [...owed.announced, known], receiptInfo: { ...receiptInfo, total: receipt.total } });
    }
    traceJsonValue("receipt", encodeFiscalReceipt(receipt));
    if (device.cancelOpen) await openReceipts.inTurn(address, (open) => open.write({ numberBefore }), signal);
    updateStatus(translateText("receipt.progress.printing"));
    try {
      const issued = (known?: IssuedReceipt): Promise<void> =>
        write({ receiptInfo: { ...owed.receiptInfo, ...known }, stage: "Issued" });
      const { shown, ...known } = await device.print(link, receipt, {
        closing: () => write({ stage: "Closing" }),
        issued,
      });
      await issued(known);
      await openReceipts.settle(address, () => {}, signal);
      return shown;
    } catch (error) {
      const isRefused = error instanceof Refusal && !(error instanceof UnclearOutcome);
      if (isRefused && owed.stage === "Closing") await write({ stage: "Announced" });
      if (error instanceof OnHold) await write({ numberBefore: undefined });
      throw error;
    }
  }

  /** All that needs the device. Ends once the receipt is out. */
  async function issue(run: Run<Link>): Promise<Issue> {
    const { address, connect, note } = run;
    const begun = note.read();
    if (begun?.stage === "Issued") {
      if (!isConfirmed) throw already();
      if (openDrawer) await connect(openDrawer).catch(log);
      return begun;
    }
    if (begun && begun.receiptInfo.printedAt === asked) await note.write({ ...begun, stage: "Announced" });

    let shown: (() => void) | undefined;
    let failure: unknown;
    try {
      await connect(async (link) => {
        const lastNumber = await look(run, link, false);
        if (note.read()?.stage === "Closing") return;
        try {
          shown = await print(run, link, lastNumber);
        } catch (error) {
          failure = error;
          await look(run, link, true);
        }
        if (note.read()?.stage === "Issued") await openDrawer?.(link).catch(log);
      });
    } catch (error) {
      failure ??= error;
      const isCutShort = note.read()?.stage === "Closing" || openReceipts.find(address);
      if (isCutShort) await connect((link) => look(run, link, false)).catch(log);
    }
    const now = note.read();
    asked = now?.numberBefore === undefined ? now?.receiptInfo.printedAt : undefined;
    if (now?.stage === "Closing") throw question(failure, now);
    if (now?.stage !== "Issued") throw failure;
    return { ...now, failure: now.numberBefore === undefined ? failure : undefined, shown };
  }

  return async (target, signal) => {
    if (isOver) {
      if (device.finish && (await target.connect(device.finish))) return { tag: "ResultNone" };
      throw already();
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
