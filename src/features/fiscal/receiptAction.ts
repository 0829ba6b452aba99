import { traceJsonValue } from "../../core/pageHooks.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { inWindowTurn } from "../../device/windowLocks.ts";
import { translateText } from "../../i18n/texts.ts";
import { encodeFiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import type { FiscalReceipt, ReceiptDiscountMode } from "../../model/fiscal/fiscalReceipt.ts";
import type { OwedReceipt } from "../../model/fiscal/owedReceipt.ts";
import type { OrderCompoundId } from "../../model/orders/orderInfo.ts";
import type { ReceiptInfo, ReceiptType } from "../../model/orders/sideRecords.ts";
import type { IssuedReceipt, ReceiptDevice } from "./deviceTask.ts";
import { elzabReceiptDevice } from "./elzab/elzabTasks.ts";
import type { FiscalDevice, FiscalTask, FiscalTasks } from "./fiscalTask.ts";
import { novitusReceiptDevice } from "./novitus/novitusTasks.ts";
import { failureOf, Refusal, UnclearOutcome } from "./outcome.ts";
import type { FiscalTaskResult } from "./outcome.ts";
import { posnetReceiptDevice } from "./posnet/posnetTasks.ts";
import { receiptTurn, reserveReceiptOnServer, storeReceiptInfoOnServer } from "./receiptOnServer.ts";
import type { OwedReceipts, ReceiptServer } from "./receiptOnServer.ts";
import { wkfReceiptDevice } from "./register/registerTasks.ts";
import { dummyReceiptDevice } from "./testPrinter.ts";

export interface PrintableReceipt {
  /** Absent: the receipt belongs to no order, and the backend needn't know of it. */
  readonly mOrderId: OrderCompoundId | undefined;
  readonly mkReceipt: (mode: ReceiptDiscountMode) => FiscalReceipt;
  readonly receiptType: ReceiptType;
  /** The order had a receipt before that may not have been printed. */
  readonly reprint: boolean;
  readonly openCashDrawer: boolean;
  /** Gets what the backend has stored. */
  readonly updateReceiptInfo: (info: ReceiptInfo) => void;
  /** The receipt has been issued: gets its number. */
  readonly onSuccess: (receiptNumber: string | undefined) => void;
}
export interface ReceiptEnv extends ReceiptServer {
  readonly now: () => UTCTime;
  readonly owedReceipts: OwedReceipts;
}

/** What is known of a receipt from the moment on from which it may have come out. */
type Attempt = Pick<OwedReceipt, "isIssued" | "numberBefore" | "receiptInfo">;

/** The present attempt; that of an order is kept over restarts, until the backend has the receipt. */
function attemptOf({ owedReceipts }: ReceiptEnv, { mOrderId, reprint: retry }: PrintableReceipt) {
  let held: Attempt | undefined = mOrderId && owedReceipts.find(`${mOrderId.orderId}`);
  return {
    read: (): Attempt | undefined => held,
    write(attempt: Attempt | undefined): void {
      held = attempt;
      if (!mOrderId) return;
      const { restaurantId, orderId } = mOrderId;
      if (attempt) owedReceipts.note(`${orderId}`, { ...attempt, restaurantId, retry });
      else owedReceipts.forget(`${orderId}`);
    },
  };
}

type Verdict = "Issued" | "NotIssued" | "Unknown";
/** What the number of the device's last receipt says of an attempt. Without one, nothing was to come out yet. */
function verdictOn(attempt: Attempt | undefined, lastNumber: string | undefined): Verdict {
  if (!attempt) return "NotIssued";
  if (attempt.numberBefore === undefined || lastNumber === undefined) return "Unknown";
  if (lastNumber !== attempt.numberBefore) return "Issued";
  return attempt.isIssued ? "Unknown" : "NotIssued";
}

/**
 * Issues one receipt, in as many runs as it takes: never a second one, and never one that the backend doesn't hear of. Where
 * neither the terminal nor the device can tell whether it has come out, staff decide.
 */
class Sale<Link> {
  readonly #env: ReceiptEnv;
  readonly #printable: PrintableReceipt;
  readonly #device: ReceiptDevice<Link>;
  readonly #attempt: ReturnType<typeof attemptOf>;
  #isReserved = false;
  #reservations: readonly ReceiptInfo[] = [];
  /** Set while the device may have our receipt open. Once it has issued another one, what is open is somebody else's. */
  #begun: Pick<Attempt, "numberBefore"> | undefined;
  /** Staff know that the receipt may have come out: by trying again they say that it hasn't. */
  #isAsked = false;
  #isDrawerDue: boolean;
  #isStored = false;

  constructor(env: ReceiptEnv, printable: PrintableReceipt, device: ReceiptDevice<Link>) {
    this.#env = env;
    this.#printable = printable;
    this.#device = device;
    this.#attempt = attemptOf(env, printable);
    this.#isDrawerDue = printable.openCashDrawer;
  }

  async run(target: FiscalDevice<Link>, signal: AbortSignal): Promise<FiscalTaskResult> {
    if (this.#isStored || this.#attempt.read()?.isIssued) return this.#finish(target, signal);
    const { failure, shown } = await target.connect((link) => this.#print(link, target, signal));
    const verdict = failure && (await this.#lookAgain(target));
    if (failure && !this.#attempt.read()?.isIssued) throw this.#reasonOf(failure.error, verdict);
    await this.#store(target, signal);
    if (failure && verdict !== "Issued") throw failure.error; // the receipt lacks its number, or its paper
    return shown ? { tag: "ResultContent", content: shown } : { tag: "ResultNone" };
  }

  /** All that needs the connection. What fails while it prints is given back: that may not be the last word. */
  async #print(
    link: Link,
    target: FiscalDevice<Link>,
    signal: AbortSignal,
  ): Promise<{ readonly shown?: (() => void) | undefined; readonly failure?: { readonly error: unknown } }> {
    const device = this.#device;
    const numberBefore = await this.#lastNumber(link);
    if (!this.#isAsked && verdictOn(this.#attempt.read(), numberBefore) !== "NotIssued") throw this.#question();
    await this.#cancelBegun(link, numberBefore);

    const receipt = this.#printable.mkReceipt(device.discounts);
    traceJsonValue("receipt", encodeFiscalReceipt(receipt));
    await device.refuseAhead?.(link, receipt);
    const receiptInfo: ReceiptInfo = {
      number: undefined,
      preparedOnly: false,
      printedAt: this.#env.now(),
      printerType: device.printerType,
      receiptType: this.#printable.receiptType,
      total: receipt.total,
      url: undefined,
    };
    await this.#reserve(receiptInfo, target, signal);

    const note = (isIssued: boolean, known?: IssuedReceipt): void =>
      this.#attempt.write({ isIssued, numberBefore, receiptInfo: { ...receiptInfo, ...known } });
    this.#attempt.write(undefined);
    this.#isAsked = false;
    this.#begun = device.cancelOpen && { numberBefore };
    target.updateStatus(translateText("receipt.progress.printing"));
    try {
      const progress = {
        closing: () => note(false),
        cancelled: () => this.#forgetBegun(),
        issued: (known?: IssuedReceipt) => note(true, known),
      };
      const { shown, ...issued } = await device.print(link, receipt, progress);
      note(true, issued);
      await this.#openDrawer(link);
      return { shown };
    } catch (error) {
      return { failure: { error } };
    }
  }

  /** The number of the device's last receipt, where it tells. */
  async #lastNumber(link: Link): Promise<string | undefined> {
    try {
      return await this.#device.lastNumber?.(link);
    } catch (error) {
      if (error instanceof Refusal) return undefined;
      throw error;
    }
  }

  async #reserve(receiptInfo: ReceiptInfo, { updateStatus }: FiscalDevice<Link>, signal: AbortSignal): Promise<void> {
    const { mOrderId: order, reprint } = this.#printable;
    if (!order) return;
    updateStatus(translateText("receipt.progress.verifyingWithServer"));
    const reservation = { ...receiptInfo, preparedOnly: true };
    const [retry, tried] = [reprint || this.#isReserved, this.#reservations];
    this.#reservations = [...tried, reservation];
    const request = { order, receiptInfo: reservation, retry, tried };
    const problem = await reserveReceiptOnServer(this.#env, request, signal);
    if (problem) throw new Refusal(this.#device.reserveFailed(translateText(problem)));
    this.#isReserved = true;
  }

  /** A drawer that fails takes nothing back. */
  async #openDrawer(link: Link): Promise<void> {
    if (!this.#isDrawerDue) return;
    this.#isDrawerDue = false;
    try {
      await this.#device.openDrawer?.(link);
    } catch (error) {
      console.error("The cash drawer failed", error);
    }
  }

  /** What an earlier run has left open would stand in the way of whatever is printed next. */
  async #cancelBegun(link: Link, lastNumber: string | undefined): Promise<void> {
    if (!this.#begun) return;
    if (this.#begun.numberBefore === lastNumber) await this.#device.cancelOpen?.(link); // else it isn't ours
    this.#forgetBegun();
  }
  /** It won't come out any more. */
  #forgetBegun(): void {
    this.#begun = undefined;
    this.#attempt.write(undefined);
  }

  /** After a failure, has the device say over a new connection what has become of the receipt. Undefined: there is none. */
  async #lookAgain(target: FiscalDevice<Link>): Promise<Verdict | undefined> {
    const attempt = this.#attempt.read();
    const canTell = attempt ? this.#device.lastNumber : this.#begun;
    if (!canTell) return verdictOn(attempt, undefined);
    try {
      return await target.connect(async (link) => {
        const number = await this.#lastNumber(link);
        const verdict = verdictOn(attempt, number);
        if (verdict === "NotIssued") await this.#cancelBegun(link, number);
        if (attempt && verdict === "Issued") {
          const isOwn = Number(number) === Number(attempt.numberBefore) + 1; // else other terminals have printed since
          const receiptInfo = { ...attempt.receiptInfo, number: isOwn ? number : undefined };
          this.#attempt.write({ ...attempt, isIssued: true, receiptInfo });
        }
        if (this.#attempt.read()?.isIssued) await this.#openDrawer(link);
        return verdict;
      });
    } catch (error) {
      console.error(error);
      return undefined;
    }
  }

  /** What staff hear when the receipt isn't known to have come out: the failure, or a question where it may have. */
  #reasonOf(failure: unknown, verdict: Verdict | undefined): unknown {
    const isRefused = failure instanceof Refusal && !(failure instanceof UnclearOutcome);
    if (isRefused) this.#attempt.write(undefined);
    const isSure = verdict === "NotIssued" || !this.#attempt.read();
    return isSure ? failure : this.#question(failure, verdict !== undefined);
  }

  /** What staff decide. After an answer of the device, or without hope of one, that is the last word. */
  #question(failure?: unknown, isLastWord = true): Refusal {
    this.#isAsked = isLastWord;
    const { title, error } = failure === undefined ? { title: "", error: "" } : failureOf(failure);
    return new Refusal({
      title: translateText("receipt.error.perhapsPrinted"),
      message: translateText("receipt.message.lookAtPrinter"),
      error: [...new Set([title, error])].filter(Boolean).join(": "),
      otherwise: {
        label: translateText("receipt.action.confirmPrinted"),
        testId: "Fiscalization.confirmPrinted",
        choose: () => {
          const attempt = this.#attempt.read();
          if (attempt) this.#attempt.write({ ...attempt, isIssued: true });
        },
      },
    });
  }

  async #store({ updateStatus }: FiscalDevice<Link>, signal: AbortSignal): Promise<void> {
    const { mOrderId, reprint: retry, updateReceiptInfo, onSuccess } = this.#printable;
    const { receiptInfo, ...attempt } = this.#attempt.read()!;
    if (mOrderId) {
      const { orderId, restaurantId } = mOrderId;
      const owed = { ...attempt, receiptInfo, restaurantId, retry };
      const store = async (running: AbortSignal): Promise<void> => {
        const isOnlyOne = await storeReceiptInfoOnServer(this.#env, { orderId, owed }, updateStatus, running);
        this.#isStored = true;
        if (!isOnlyOne) throw new Refusal(this.#device.storeFailed(translateText("receipt.error.printedTwice")));
      };
      await this.#env.owedReceipts.settle(`${orderId}`, store, signal);
    }
    this.#isStored = true;
    this.#attempt.write(undefined);
    if (mOrderId) updateReceiptInfo(receiptInfo);
    onSuccess(receiptInfo.number);
  }

  /** Tries again after the receipt has been issued: does what is left of it. */
  async #finish(target: FiscalDevice<Link>, signal: AbortSignal): Promise<FiscalTaskResult> {
    const wasStored = this.#isStored;
    const { finish, openDrawer, reserveFailed } = this.#device;
    if (this.#isDrawerDue && openDrawer) {
      await target.connect((link) => this.#openDrawer(link)).catch((error: unknown) => console.error(error));
    }
    if (!wasStored) await this.#store(target, signal);
    const didMore = finish !== undefined && (await target.connect(finish));
    if (wasStored && !didMore) throw new Refusal(reserveFailed(translateText("receipt.error.alreadyPrinted")));
    return { tag: "ResultNone" };
  }
}

export function receiptTasks(env: ReceiptEnv, printable: PrintableReceipt): FiscalTasks {
  const orderId = printable.mOrderId?.orderId;
  function task<Link>(device: ReceiptDevice<Link>): FiscalTask<Link> {
    const sale = new Sale(env, printable, device);
    return (target, signal) =>
      orderId === undefined
        ? sale.run(target, signal)
        : inWindowTurn(receiptTurn(`${orderId}`), (running) => sale.run(target, running), signal);
  }
  return {
    posnet: task(posnetReceiptDevice),
    novitus: task(novitusReceiptDevice),
    elzab: task(elzabReceiptDevice),
    wkf: task(wkfReceiptDevice(printable.receiptType)),
    dummy: task(dummyReceiptDevice),
  };
}
