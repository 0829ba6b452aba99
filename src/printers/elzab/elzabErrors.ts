import type { PlainKey } from "../../i18n/keys.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { FiscalTaskError } from "../outcome.ts";

/** A message alone is a "Printer error"; without `error` the printer's answer is shown. */
type Meaning = PlainKey | readonly [title: PlainKey, message: PlainKey, error?: PlainKey];

const [printerError, wrongReceipt] = ["print.errors.generic", "print.errors.incorrectReceipt"] as const;
const meanings: { readonly [code: number]: Meaning } = {
  102: "print.messages.fullProductDatabase",
  110: "print.messages.tooLongLineForWideFont",
  116: "print.messages.sellingBlockedDueToTimeout",
  225: "print.messages.lowMainBattery",
  226: "print.messages.missingRecordInFiscalMemory",
  227: "print.messages.fiscalMemoryAlreadyInitialized",
  231: "print.messages.cashRegisterInFiscalMode",
  232: "print.messages.tooManyChanges",
  234: "print.messages.tooManyCardClosures",
  400: "print.messages.missingCashierData",
  401: "print.messages.cashierHasOpenShift",
  402: "print.messages.cashierHasClosedShift",
  403: "print.messages.shiftEndReportRequired",
  404: "print.messages.cashierLoggedOut",
  405: "print.messages.passwordAlreadyExists",
  407: "print.messages.notAuthorized",
  408: "print.messages.zeroExchangeRate",
  409: "print.messages.shaVerificationFailure",
  411: [printerError, "print.messages.dayReportRequired", "print.errors.dayReportRequired"],
  412: "print.messages.missingTaxRates",
  413: "print.messages.duplicatedTaxRates",
  414: [printerError, "print.messages.dayNotClosed", "print.errors.dayNotClosed"],
  415: [printerError, "print.messages.missingDayNumber", "print.errors.missingDayNumber"],
  416: [printerError, "print.messages.outstandingDayReport", "print.errors.outstandingDayReport"],
  417: "print.messages.missingClientScreen",
  418: "print.messages.editImpossible",
  421: [printerError, "print.messages.emptyItemName", "print.errors.emptyName"],
  422: ["print.errors.incorrectName", "print.messages.incorrectProductName"],
  423: ["print.errors.missingTaxRate", "print.messages.missingProductTaxRate"],
  435: [wrongReceipt, "print.messages.discountTooBig", printerError],
  436: [wrongReceipt, "print.messages.discountForbidden", printerError],
  437: [wrongReceipt, "print.messages.zeroDiscount", printerError],
  438: [wrongReceipt, "print.messages.parameterOutOfRange"],
  443: [wrongReceipt, "print.messages.invalidOrZeroPrice", printerError],
  445: [wrongReceipt, "print.messages.invalidQuantity"],
  446: [wrongReceipt, "print.messages.tooHighItemValue"],
  447: [wrongReceipt, "print.messages.tooHighReceiptValue", printerError],
  448: ["print.errors.otherReceiptOpen", "print.messages.otherReceiptOpen", printerError],
  449: ["print.errors.receiptNotOpen", "print.messages.receiptNotOpen", printerError],
  450: ["print.errors.receiptCancelled", "print.messages.receiptCancelled", printerError],
  464: ["print.errors.inconsistentItemPrice", "print.messages.inconsistentItemPrice", printerError],
  465: ["print.errors.inconsistentTotalPrice", "print.messages.inconsistentTotalPrice", printerError],
  466: "print.messages.lastReceiptDataNotFound",
  469: [printerError, "print.messages.localMenuMode", "print.errors.localMenuMode"],
  476: "print.messages.tooManyExtraLines",
  484: [
    "print.errors.deviceError",
    "print.errors.permissionDeniedToOpenReceipt",
    "print.errors.permissionDeniedToOpenReceipt",
  ],
  485: [printerError, "print.messages.monthlyReportRequired", "print.errors.monthlyReportRequired"],
  507: "print.messages.monthNotFinished",
  600: "print.messages.cacheFull",
  605: "print.messages.noSDCard",
  606: "print.messages.readOnlySDCard",
  609: "print.messages.foreignSDCard",
  610: "print.messages.damagedSDCard",
  611: "print.messages.sDCardAlmostFull",
  613: "print.messages.sDCardVerificationInProgress",
  709: ["print.errors.deviceError", "print.messages.checkQueue", "print.errors.deviceIsPrinting"],
  710: "print.messages.noPaper",
  711: "print.messages.printingOnHoldDueToNoPaper",
  713: "print.messages.printingOnHoldByUser",
  65293: "print.messages.insufficientResources",
};

// Everything else that has a meaning: a receipt that is built wrongly, and faults for the printer's service.
const isReceiptFault = (code: number): boolean => (code >= 1 && code <= 18) || code === 114;
const serviceCodes: readonly number[] = [
  200, 201, 202, 203, 204, 212, 213, 214, 215, 216, 217, 218, 219, 220, 221, 222, 223, 224, 228, 233, 236, 237, 238,
  239, 249, 250, 251, 301, 604, 4003, 4017, 4023, 4030, 4031, 4032, 4035, 11502, 11513, 61440,
];

const dialog = (title: PlainKey, message: PlainKey, error: string): FiscalTaskError => ({
  title: translateText(title),
  message: translateText(message),
  error,
});
const withDetails = (details: string): string => translateWith("print.errors.printingFailed", { details });

/** The text, and its characters' codes: what can't be seen may be what is wrong. */
export const dump = (text: string): string =>
  `${text}[${Array.from(text, (character) => `0x${character.codePointAt(0)!.toString(16)}`).join(" ")}]`;

const checkQueue = (error: string): FiscalTaskError =>
  dialog("print.errors.deviceError", "print.messages.checkQueue", error);
export const elzabPrintingFailed = (details: string): FiscalTaskError => checkQueue(withDetails(details));
export const elzabInvalidResponse = (response: string): FiscalTaskError =>
  checkQueue(translateWith("print.errors.invalidResponse2", { response }));

/** What the printer's answer to a command means. The code is NaN when there is none. */
export function elzabErrorOfCode(command: string, answer: string, code: number): FiscalTaskError {
  const details = `Command: ${dump(command)}, response: ${dump(answer)}`;
  const meaning = meanings[code];
  if (typeof meaning === "string") return dialog(printerError, meaning, translateText(printerError));
  if (meaning !== undefined) {
    const [title, message, error] = meaning;
    return dialog(title, message, error === undefined ? withDetails(details) : translateText(error));
  }
  if (isReceiptFault(code)) return dialog(wrongReceipt, "print.messages.reportErrorKorvane", withDetails(details));
  if (!serviceCodes.includes(code)) return elzabPrintingFailed(details);
  const callService = translateWith("print.errors.callService", { details });
  return dialog(printerError, "print.messages.serviceRequired", callService);
}
