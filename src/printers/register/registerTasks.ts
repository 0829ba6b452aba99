import type { Result } from "../../core/result.ts";
import { hostTimer, withTimeout } from "../../core/timer.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { FiscalConnection } from "../../model/fiscal/fiscalConnection.ts";
import { cashRegister } from "../../model/orders/sideRecords.ts";
import type { ReceiptType } from "../../model/orders/sideRecords.ts";
import { newDriver, nothing } from "../driver.ts";
import type { PaperEnv, ReceiptDevice } from "../driver.ts";
import { cp852Encoding, sendEscPosJob } from "../escPos/escPos.ts";
import type { BytePrinter } from "../escPos/escPos.ts";
import { withBluetoothPrinter, withNetworkEscPosPrinter } from "../escPos/escPosPrinter.ts";
import { Refusal, UnclearOutcome } from "../outcome.ts";
import type { FiscalTaskError } from "../outcome.ts";
import { wkfCancelReceipt, wkfCreateDailyReport, wkfPrintReceipt, wkfStatus } from "./registerClient.ts";
import type { RegisterAccess, RegisterFailure } from "./registerClient.ts";
import { wkfDailyReportRequest, wkfReceiptRequest } from "./registerRequests.ts";
import { escPosBytesOf } from "./registerTypes.ts";
import type { PaperForm } from "./registerTypes.ts";

/** The receipt printer that prints what the register issues. */
interface PaperPrinter {
  readonly form: PaperForm;
  readonly print: (bytes: Uint8Array) => Promise<void>;
}
/** The register, for one task. */
export interface RegisterLink extends RegisterAccess {
  readonly printer: PaperPrinter | undefined;
  readonly updateStatus: (text: string) => void;
}

export interface RegisterEnv extends PaperEnv {
  readonly connection: Extract<FiscalConnection, { readonly tag: "WKF" }>;
}

function paperPrinterOf(
  { connection, device, lookupPrinter }: RegisterEnv,
  signal: AbortSignal,
): PaperPrinter | undefined {
  const { nonFiscalPrinter } = connection;
  const send =
    (bytes: Uint8Array) =>
    (printer: BytePrinter, sending: AbortSignal): Promise<void> =>
      sendEscPosJob(cp852Encoding, bytes, printer, sending);
  const overBluetooth = (address: string): PaperPrinter => ({
    form: "esc58",
    print: (bytes) => withBluetoothPrinter(device.bluetooth, address, send(bytes), signal),
  });
  if (nonFiscalPrinter === undefined) return undefined;
  if (nonFiscalPrinter.tag === "NotManagedBtEscPosPrinterRef") return overBluetooth(nonFiscalPrinter.contents.address);
  const info = lookupPrinter(nonFiscalPrinter.contents).read()?.info;
  switch (info?.tag) {
    case "VoucherNetworkPrinter":
      return {
        form: info.charactersPerLine === 48 ? "esc80" : "esc58",
        print: (bytes) => withNetworkEscPosPrinter(info, send(bytes), signal),
      };
    case "BluetoothPrinter":
      return overBluetooth(info.ident);
    case "SystemPrinter":
    case "FiscalNetworkPrinter":
    case undefined:
      return undefined;
  }
}

const notAuthenticated = (): FiscalTaskError => {
  const message = translateText("receipt.message.wkfPrinterNotAuthenticated");
  return { title: translateText("receipt.error.wkfPrinterNotAuthenticated"), message, error: message };
};

/** While the register is waited for, the terminal prints nothing else: one that hangs must not go on for ever. */
const fetchInTime =
  (device: RegisterEnv["device"], signal: AbortSignal): RegisterAccess["fetch"] =>
  async (request) => {
    const limit = request.method === "FetchGet" ? 15_000 : 120_000;
    const answer = await withTimeout(hostTimer, limit, (running) => device.fetch(request, running), signal);
    return answer ?? { ok: false, error: translateText("print.errors.connectionError") };
  };

export async function runWkfTask<T>(
  env: RegisterEnv,
  updateStatus: (text: string) => void,
  task: (link: RegisterLink) => Promise<T>,
  signal: AbortSignal,
): Promise<Result<T, FiscalTaskError>> {
  const { auth, host, port } = env.connection;
  if (auth === undefined) return { ok: false, error: notAuthenticated() };
  const link = {
    address: { host, port },
    auth,
    fetch: fetchInTime(env.device, signal),
    printer: paperPrinterOf(env, signal),
    updateStatus,
  };
  try {
    return { ok: true, value: await task(link) };
  } catch (error) {
    if (error instanceof Refusal) return { ok: false, error: error.dialog };
    throw error;
  }
}

const failure = (text: string): FiscalTaskError => ({ title: "Error", message: text, error: text });

function answered<T>(answer: Result<T, RegisterFailure>): T {
  if (answer.ok) return answer.value;
  const { kind, text } = answer.error;
  const dialog = failure(translateWith("receipt.error.couldNotConnectToWkfAppWithError", { message: text }));
  throw kind === "Refused" ? new Refusal(dialog) : new UnclearOutcome(dialog);
}

function requirePrinter({ printer }: RegisterLink): PaperPrinter {
  if (printer) return printer;
  const message = translateText("receipt.message.wkfMissingPhisicalPrinter");
  throw new Refusal({ title: translateText("receipt.error.settingsError"), message, error: message });
}

export async function wkfStatusTask(link: RegisterLink): Promise<void> {
  const { isCashRegisterOnline } = answered(await wkfStatus(link));
  if (!isCashRegisterOnline) throw new Refusal(failure(translateText("receipt.error.wkfAppNotConfiguredProperly")));
}

/** Brings to paper what the register issues; gives whether there was anything. What fails stays to be printed next time. */
function newPaper() {
  let unprinted: Uint8Array | undefined;
  return async (link: RegisterLink, issued = unprinted): Promise<boolean> => {
    unprinted = issued;
    if (unprinted === undefined) return false;
    await requirePrinter(link).print(unprinted);
    unprinted = undefined;
    return true;
  };
}

const printReport = newPaper();
export async function wkfDailyReportTask(link: RegisterLink): Promise<void> {
  const { form } = requirePrinter(link);
  await printReport(link); // the one before: its sums are in no other
  const { docsStatus, [form]: pieces } = answered(await wkfCreateDailyReport(link, wkfDailyReportRequest(form)));
  if (pieces === undefined) {
    const key = "receipt.error.wkfExpectedResponseFieldEscPdfNotThereDailyReportIssued";
    throw new Refusal(failure(translateText(key)));
  }
  if (!docsStatus.success) {
    const key = "receipt.error.wkfFailedSendReportToGovernentRepository";
    throw new Refusal(failure(translateWith(key, { message: docsStatus.msg })));
  }
  await printReport(link, escPosBytesOf(pieces));
}

export async function wkfCancelTask(link: RegisterLink): Promise<void> {
  answered(await wkfCancelReceipt(link));
}

/** For one receipt. The register also sends them by itself, as e-mails or text messages. */
export function wkfReceiptDevice(receiptType: ReceiptType): ReceiptDevice<RegisterLink> {
  const printPaper = newPaper();
  return {
    printerType: cashRegister,
    discounts: "DistributeReceiptDiscounts",
    async print(link, receipt, { closing, issued }) {
      const form = receiptType.tag === "Paper" ? requirePrinter(link).form : undefined;
      link.updateStatus(translateText("receipt.progress.sendingToWkf"));
      await closing();
      const answer = answered(await wkfPrintReceipt(link, wkfReceiptRequest(receiptType, form, receipt)));
      if (answer.status === "CANCELLED") throw new Refusal(failure(translateText("print.errors.receiptCancelled")));
      const { transactionNumber, receiptUrl } = answer;
      const printed = { number: transactionNumber, url: receiptUrl };
      await issued(printed);
      if (form === undefined) return printed;
      const pieces = answer[form];
      if (pieces === undefined) {
        const key = "receipt.error.wkfExpectedResponseFieldEscPdfNotThereReceiptIssued";
        throw new Refusal(failure(translateWith(key, { transactionNumber })));
      }
      await printPaper(link, escPosBytesOf(pieces));
      return printed;
    },
    finish: (link) => printPaper(link),
    reserveFailed: failure,
  };
}

export const registerDriver = newDriver<RegisterEnv["connection"] & PaperEnv, RegisterLink>({
  run: ({ device, lookupPrinter, ...connection }, updateStatus, task, signal) =>
    runWkfTask({ connection, device, lookupPrinter }, updateStatus, task, signal),
  receiptDevice: wkfReceiptDevice,
  printDocument: nothing,
  openCashDrawer: nothing,
  dailyReport: wkfDailyReportTask,
  testConnection: wkfStatusTask,
  cancelReceipt: wkfCancelTask,
});
