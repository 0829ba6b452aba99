import { readJsonText, writeJsonText } from "../../core/jsonText.ts";
import { Money, moneyFromHundredths, moneyToHundredths } from "../../core/money.ts";
import {
  array,
  bool,
  DecodeError,
  enumeration,
  int,
  make,
  number,
  optional,
  record,
  string,
} from "../../core/schema.ts";
import type { Schema, TypeOf } from "../../core/schema.ts";
import { intMap } from "../../core/sortedMap.ts";
import { Currency } from "../../i18n/currency.ts";

// What the virtual cash register and the terminal say to each other.

/** An amount in whole hundredths. */
const hundredths: Schema<Money> = make<Money>({
  ...Money,
  encode: moneyToHundredths,
  read: (json, form) => moneyFromHundredths(int.read(json, form)),
});

const encodeBase64 = (bytes: Uint8Array): string =>
  btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
const decodeBase64 = (text: string): Uint8Array => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));

/** A value inside an envelope: its JSON in base64. Bytes that are no text at all are raised, not a reading error. */
const inBase64 = <T>(schema: Schema<T>): Schema<T> =>
  make<T>({
    ...schema,
    encode: (value) => encodeBase64(new TextEncoder().encode(writeJsonText(schema, value))),
    read(json, form) {
      const text = new TextDecoder("utf-8", { fatal: true }).decode(decodeBase64(string.read(json, form)));
      const payload = readJsonText(schema, text, true); // it has the buyer's data
      if (payload.ok) return payload.value;
      throw new DecodeError("Unreadable payload", ...payload.error);
    },
  });

export const VatLetter = enumeration(["A", "B", "C", "D", "E", "F", "G"]);

/** What a receipt printer shall print, in numbered pieces: base64 of its bytes. */
const EscPosPieces = intMap(int, string);
export const escPosBytesOf = (pieces: TypeOf<typeof EscPosPieces>): Uint8Array =>
  Uint8Array.from([...pieces.values()].flatMap((piece) => [...decodeBase64(piece)]));

/** The width of the receipt printer's paper, as the register names it. */
export type PaperForm = "esc58" | "esc80";

// Receipts

const transactionPosition = record({
  discountType: optional(enumeration(["DISCOUNT", "NONE", "SURCHARGE"])),
  discountValue: optional(hundredths),
  discountValueType: optional(enumeration(["AMOUNT", "PERCENT"])),
  positionDescription: optional(string),
  priceGross: hundredths,
  productName: string,
  productPLU: optional(string),
  quantity: number,
  returnPack: bool,
  unit: string,
  vatLetter: VatLetter,
});
export const PaymentMethodType = enumeration([
  "MONEY",
  "CREDIT_CARD",
  "VOUCHER",
  "FOREIGN_CURRENCY",
  "BON",
  "BANK_TRANSFER",
  "MOBILE",
  "PAY_CHECK",
  "CREDIT",
]);
const paymentMethod = record({
  currencyIso: optional(Currency),
  description: optional(string),
  exchangeRate: optional(string),
  paymentMethod: PaymentMethodType,
  paymentNumber: optional(string),
  paymentValue: hundredths,
});
const printReceiptRequestPayload = record({
  codePage: optional(string),
  customerNip: optional(string),
  disableReceiptEsc58Response: bool,
  disableReceiptEsc80Response: bool,
  disableReceiptPdfResponse: bool,
  leaveReceiptOpen: bool,
  nonFiscalDescription: string,
  paymentMethods: array(paymentMethod),
  receiptPrint: bool,
  receiptType: enumeration(["PAPER", "EMAIL", "SMS"]),
  recipient: optional(string),
  transactionEndDatePOS: optional(string),
  transactionEndTimePOS: optional(string),
  transactionNumberPOS: optional(string),
  transactionPositions: array(transactionPosition),
  valueGrossCheck: hundredths,
});
export interface PrintReceiptRequestPayload extends TypeOf<typeof printReceiptRequestPayload> {}
const PrintReceiptRequestPayload: Schema<PrintReceiptRequestPayload> = printReceiptRequestPayload;

const printReceiptResponsePayload = record({
  esc58: optional(EscPosPieces),
  esc80: optional(EscPosPieces),
  imagePdf: optional(string),
  receiptUrl: string,
  status: enumeration(["FINISHED", "CANCELLED"]),
  transactionEndDateTime: string,
  transactionNumber: string,
  transactionSummary: array(record({ valueGross: hundredths, valueVat: hundredths, vatLetter: VatLetter })),
});
export interface PrintReceiptResponsePayload extends TypeOf<typeof printReceiptResponsePayload> {}
export const PrintReceiptResponsePayload: Schema<PrintReceiptResponsePayload> = printReceiptResponsePayload;
const response = record({
  code: optional(int),
  error: optional(string),
  message: optional(string),
  opPayload: inBase64(PrintReceiptResponsePayload),
});

// Daily reports

const createDailyReportRequestPayload = record({
  codePage: optional(string),
  disableReportEsc58Response: bool,
  disableReportEsc80Response: bool,
  disableReportPdfResponse: bool,
  reportPrint: bool,
});
export interface CreateDailyReportRequestPayload extends TypeOf<typeof createDailyReportRequestPayload> {}
const CreateDailyReportRequestPayload: Schema<CreateDailyReportRequestPayload> = createDailyReportRequestPayload;

const createDailyReportResponsePayload = record({
  amountOfAvailableReports: optional(int),
  appMemoryFull: optional(bool),
  appUpdateInfo: optional(record({ isUpdate: bool, msg: string })),
  /** Whether the tax repository has the report. */
  docsStatus: record({ msg: string, success: bool }),
  esc58: optional(EscPosPieces),
  esc80: optional(EscPosPieces),
  pdfBase: optional(string),
});
export interface CreateDailyReportResponsePayload extends TypeOf<typeof createDailyReportResponsePayload> {}
const CreateDailyReportResponsePayload: Schema<CreateDailyReportResponsePayload> = createDailyReportResponsePayload;

// Calls

const statusResponsePayload = record({ isCashRegisterOnline: bool, uniqueNumber: string });
export interface StatusResponsePayload extends TypeOf<typeof statusResponsePayload> {}
export const StatusResponsePayload: Schema<StatusResponsePayload> = statusResponsePayload;

/** What is posted to an address of its own, and what comes back. */
export interface Operation<P, R> {
  readonly name: string;
  readonly payload: Schema<P>;
  readonly result: Schema<R>;
}
const operation = <P, R>(name: string, payload: Schema<P>, result: Schema<R>): Operation<P, R> => ({
  name,
  payload,
  result,
});
export const printOperation = operation("print", PrintReceiptRequestPayload, response);
export const createDailyReportOperation = operation(
  "createDailyReport",
  CreateDailyReportRequestPayload,
  CreateDailyReportResponsePayload,
);
export const cancelReceiptOperation = operation("cancelReceipt", record({ receiptPrint: bool }), response);

/** What is posted: the payload, and who sends it. */
export const requestWith = <P>(payload: Schema<P>) =>
  record({ opPayload: inBase64(payload), orgNip: string, vendorDeviceId: string, vendorId: string });
/** Every answer. */
export const answerWith = <R>(result: Schema<R>) => record({ result });
