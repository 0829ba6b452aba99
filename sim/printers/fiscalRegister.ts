/*
 * Plays a virtual cash register that terminals reach over HTTP with JSON bodies. A request is
 * looked up by method and path, its payload is read and its sender checked, and then the fiscal
 * works change the register's memory and paper before the answer is built from them. Requests that
 * can't be obeyed are thrown as refusals and become HTTP statuses in one place. Faults set on the
 * device are struck along the way, and each strike may use one up, so where it happens matters.
 */
import { readJsonText, renderForeignError, writeJsonText } from "../../src/core/jsonText.ts";
import { additiveNegate, additiveSum, scaleMoney, noMoney } from "../../src/core/money.ts";
import type { Schema } from "../../src/core/schema.ts";
import { VatId } from "../../src/model/ids.ts";
import {
  answerWith,
  cancelReceiptOperation,
  createDailyReportOperation,
  printOperation,
  PrintReceiptResponsePayload,
  requestWith,
  StatusResponsePayload,
} from "../../src/printers/register/registerTypes.ts";
import type { Operation, PrintReceiptRequestPayload } from "../../src/printers/register/registerTypes.ts";
import type { World } from "../world.ts";
import { vatLetters } from "./fiscalMemory.ts";
import type { PaperReceipt, VatSums } from "./fiscalMemory.ts";
import { dailyReportRows, piecesToPrint, receiptRows } from "./fiscalRows.ts";
import { FiscalWorks, receiptSum, vatSums } from "./fiscalWorks.ts";
import { HttpDevice } from "./httpDevice.ts";
import type { HttpAnswer, HttpRequest } from "./httpDevice.ts";

/** Who may use the register; terminals learn it from the backend. */
export const registerAccount = { orgNip: VatId("5260001246"), vendorId: "simulated-vendor" };

/**
 * Thrown from anywhere within a call; `answer` turns it into a response with this status and the
 * message as its body.
 */
class HttpRefusal extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

interface Register {
  readonly world: World;
  readonly works: FiscalWorks;
  readonly device: HttpDevice;
}

/**
 * Translates the terminal's payload into the form that all fiscal devices print. Nothing is
 * checked here; `print` does that with the result.
 */
const receiptOf = (payload: PrintReceiptRequestPayload): PaperReceipt => ({
  lines: payload.transactionPositions.map((position) => {
    const { discountType, discountValue = noMoney, quantity, priceGross } = position;
    // A discount's value is what it takes off, so a surcharge of 200 becomes -200 and raises the
    // line. `total` below stays without it: 2 pieces at 500 give 1000.
    const value = discountType === "SURCHARGE" ? additiveNegate(discountValue) : discountValue;
    return {
      name: position.productName,
      vat: position.vatLetter,
      quantity,
      price: priceGross,
      total: scaleMoney(quantity, priceGross),
      description: position.positionDescription,
      discount: discountType && { name: "", value },
    };
  }),
  discounts: [],
  payments: payload.paymentMethods.map((payment) => ({ name: payment.paymentMethod, amount: payment.paymentValue })),
  total: payload.valueGrossCheck,
  vatId: payload.customerNip,
  footer: payload.nonFiscalDescription.split("\n"),
});

/** What a terminal posted, if it may. */
function payloadOf<P>({ works }: Register, { payload }: Pick<Operation<P, unknown>, "payload">, sent: HttpRequest): P {
  // The operation's own schema decides what is valid; a body that doesn't fit gets 400, with one
  // line for each error.
  const request = readJsonText(requestWith(payload), sent.body);
  if (!request.ok) throw new HttpRefusal(400, request.error.map(renderForeignError).join("\n"));
  const { opPayload, orgNip, vendorId, vendorDeviceId } = request.value;
  // Noted before the account is checked, so a request from an unknown vendor still shows among the
  // frames, while an unreadable one doesn't.
  works.note("received", `POST ${sent.path} ${writeJsonText(payload, opPayload)}`);
  // Any device id will do, as long as it isn't empty.
  if (orgNip !== registerAccount.orgNip || vendorId !== registerAccount.vendorId || vendorDeviceId === "") {
    throw new HttpRefusal(401, "Unknown vendor or organisation");
  }
  return opPayload;
}

const answerBody = <R>(schema: Schema<R>, result: R): string => writeJsonText(answerWith(schema), { result });

/** The answer about the receipt that came out last. */
function receiptAnswer({ world, works }: Register, more: Partial<PrintReceiptResponsePayload>): string {
  // Call this after the receipt is issued or cancelled: link and number are read from what the
  // register holds now. With no paper yet, the link leads to the page without an anchor.
  const last = world.paper.fiscalRegister.at(-1);
  // `more` is spread last, so that a caller can replace defaults such as `status`.
  const opPayload: PrintReceiptResponsePayload = {
    esc58: undefined,
    esc80: undefined,
    imagePdf: undefined,
    receiptUrl: `/simulator/paper${last ? `#fiscalRegister-${last.number}-${last.time}` : ""}`,
    status: "FINISHED",
    transactionEndDateTime: new Date(world.now()).toISOString(),
    transactionNumber: String(works.lastNumber),
    transactionSummary: [],
    ...more,
  };
  // The note leaves out the pieces to print, which would swamp the frames; the terminal still gets
  // them.
  const readable = { ...opPayload, esc58: undefined, esc80: undefined };
  works.note("sent", writeJsonText(PrintReceiptResponsePayload, readable));
  return answerBody(printOperation.result, { code: 0, error: undefined, message: undefined, opPayload });
}

const percentages = { A: 23, B: 8, C: 5, D: 0, E: 0, F: 0, G: 0 };
const summaryOf = (sums: VatSums): PrintReceiptResponsePayload["transactionSummary"] =>
  vatLetters.flatMap((vatLetter) => {
    const [valueGross, percentage] = [sums[vatLetter], percentages[vatLetter]];
    if (valueGross === undefined) return [];
    // The sums include the tax, so its share is 23/123 for letter A: a gross 1230 holds 230.
    // Letters without a sum are left out.
    return [{ vatLetter, valueGross, valueVat: scaleMoney(percentage / (100 + percentage), valueGross) }];
  });

/**
 * Every check comes before `openReceipt`, so a refused request leaves no receipt open and nothing
 * on paper.
 */
function print(register: Register, request: HttpRequest): string {
  const { works, device } = register;
  const payload = payloadOf(register, printOperation, request);
  const receipt = receiptOf(payload);
  if (receipt.lines.some(({ name }) => name.length > 100)) throw new HttpRefusal(400, "A product name is too long");
  // At least something must remain: on a position of 1000, a discount of 999 passes and one of
  // 1000 doesn't.
  if (receipt.lines.some(({ total, discount }) => discount !== undefined && discount.value >= total)) {
    throw new HttpRefusal(400, "A discount leaves nothing of its position");
  }
  const paid = additiveSum(receipt.payments.map(({ amount }) => amount));
  // All three must agree to the hundredth: what the positions come to, what was paid and the total
  // that the terminal claims.
  if (receiptSum(receipt) !== receipt.total || paid !== receipt.total) {
    throw new HttpRefusal(400, "The sums of positions, payments and receipt differ");
  }
  works.openReceipt();
  works.change(() => receipt);
  // Struck only once the receipt is open, so there is something to cancel. The terminal gets
  // status 200 and learns of it from `CANCELLED` alone.
  if (device.strike("cancelled")) {
    works.cancelReceipt();
    return receiptAnswer(register, { status: "CANCELLED" });
  }
  // The rows need what `issueReceipt` returns, so the receipt is issued first.
  const rows = receiptRows(receipt, works.issueReceipt(payload.recipient));
  // Struck once for both widths, so a single strike leaves out both.
  const isLeftOut = device.strike("withoutPieces");
  return receiptAnswer(register, {
    esc58: payload.disableReceiptEsc58Response || isLeftOut ? undefined : piecesToPrint(32, rows),
    esc80: payload.disableReceiptEsc80Response || isLeftOut ? undefined : piecesToPrint(48, rows),
    transactionSummary: summaryOf(vatSums(receipt)),
  });
}

function createDailyReport(register: Register, request: HttpRequest): string {
  const { world, works, device } = register;
  const payload = payloadOf(register, createDailyReportOperation, request);
  // Read before the report is printed, because these sums count from the last report and the
  // printing starts them anew.
  const { receipts, sums } = world.fiscal.fiscalRegister.sold;
  const rows = dailyReportRows(receipts, sums);
  works.printDailyReport();
  const isLeftOut = device.strike("withoutPieces");
  // Only the answer tells of this fault: the report has already been printed by then.
  const isRefused = device.strike("reportRefused");
  const docsStatus = { success: !isRefused, msg: isRefused ? "The repository doesn't answer" : "OK" };
  works.note("sent", JSON.stringify(docsStatus));
  return answerBody(createDailyReportOperation.result, {
    amountOfAvailableReports: 1800,
    appMemoryFull: false,
    appUpdateInfo: undefined,
    docsStatus,
    esc58: payload.disableReportEsc58Response || isLeftOut ? undefined : piecesToPrint(32, rows),
    esc80: payload.disableReportEsc80Response || isLeftOut ? undefined : piecesToPrint(48, rows),
    pdfBase: undefined,
  });
}

function cancelReceipt(register: Register, request: HttpRequest): string {
  // Called for its checks alone; the payload itself isn't used.
  payloadOf(register, cancelReceiptOperation, request);
  register.works.cancelReceipt();
  return receiptAnswer(register, { status: "CANCELLED" });
}

/**
 * Reads no payload and so asks for no account. Even an offline register answers, with
 * `isCashRegisterOnline` false.
 */
const status = ({ device }: Register): string =>
  answerBody(StatusResponsePayload, {
    isCashRegisterOnline: !device.strike("offline"),
    uniqueNumber: "WKF2401000001",
  });

const calls = new Map([
  ["GET /", status],
  ["POST /print", print],
  ["POST /createDailyReport", createDailyReport],
  ["POST /cancelReceipt", cancelReceipt],
]);

function answer(register: Register, request: HttpRequest): HttpAnswer {
  const { works, device } = register;
  works.beginConversation();
  // Comes before the lookup, so the request fails with nothing read or printed.
  const failure = device.strike("status");
  if (failure !== undefined) return { status: failure, body: "The register is out of order" };
  const call = calls.get(`${request.method} ${request.path}`);
  if (call === undefined) return { status: 404, body: "" };
  try {
    const body = call(register, request);
    // The path is compared first, so other requests don't use up the fault. The call has done its
    // work by now: a receipt is out although the terminal gets only half of the JSON.
    const isGarbled = request.path === `/${device.faults.garbled}` && device.strike("garbled") !== undefined;
    return { status: 200, body: isGarbled ? body.slice(0, body.length >> 1) : body };
  } catch (error) {
    if (error instanceof HttpRefusal) return { status: error.status, body: error.message };
    // Anything else is an error of the simulator itself and isn't passed off as a refusal.
    throw error;
  }
}

/** A virtual cash register whose receipts appear in `world.paper`. Fails when the port is in use. */
export async function startFiscalRegister(world: World, port = 0): Promise<HttpDevice> {
  const works = new FiscalWorks(world, "fiscalRegister");
  // The callback names `device` before it is assigned, which works because requests arrive only
  // after `open`.
  const device: HttpDevice = new HttpDevice(port, (request) => answer({ world, works, device }, request));
  await device.open();
  // Registered only once it listens; when `open` fails, the world doesn't get the device.
  world.hardware.devices.set("fiscalRegister", device);
  return device;
}
