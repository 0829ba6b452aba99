import { expect, test } from "vitest";
import { readJsonText } from "../../core/jsonText.ts";
import { moneyFromHundredths as money } from "../../core/money.ts";
import { unsafeDecode } from "../../core/schema.ts";
import type { Any, Json } from "../../core/schema.ts";
import type { FiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import { wkfDailyReportRequest, wkfReceiptRequest } from "./registerRequests.ts";
import {
  answerWith,
  createDailyReportOperation,
  escPosBytesOf,
  printOperation,
  requestWith,
  StatusResponsePayload,
} from "./registerTypes.ts";

const base64 = (json: Json): string => Buffer.from(JSON.stringify(json)).toString("base64");

const receipt: FiscalReceipt = {
  items: [
    {
      productName: (length) => `\n${"Zupa  żurek".slice(0, length)}\u00a0\t.B`,
      vat: "VatB",
      quantity: 0.5,
      price: money(1250),
      total: money(625),
      description: "Strefa \n 2",
      discount: { name: "Promo", value: money(25) },
    },
    {
      productName: () => "Cola.A",
      vat: "VatA",
      quantity: 1,
      price: money(500),
      total: money(500),
      description: undefined,
      discount: { name: "-", value: money(-300) },
    },
  ],
  discounts: [],
  total: money(1400),
  paymentMethod: [
    { id: "Cash", amount: money(400), description: undefined },
    { id: "Other", amount: money(1000), description: "Online" },
  ],
  vatId: "1234563218",
  footerExtra: { orderNumber: "17", info: ["a  b", "c"] },
};
const position = { productPLU: null, returnPack: false, unit: "SZT.", discountValueType: "AMOUNT" };
const payment = { currencyIso: null, exchangeRate: null, paymentNumber: " " };
const written = {
  customerNip: "1234563218",
  disableReceiptEsc58Response: true,
  disableReceiptPdfResponse: true,
  leaveReceiptOpen: false,
  nonFiscalDescription: "17\na  b\nc",
  paymentMethods: [
    { ...payment, description: null, paymentMethod: "MONEY", paymentValue: 400 },
    { ...payment, description: "Online", paymentMethod: "CREDIT", paymentValue: 1000 },
  ],
  transactionEndDatePOS: null,
  transactionEndTimePOS: null,
  transactionNumberPOS: "17",
  transactionPositions: [
    {
      ...position,
      discountType: "DISCOUNT",
      discountValue: 25,
      positionDescription: "Strefa 2",
      priceGross: 1250,
      productName: " Zupa żurek .B",
      quantity: 0.5,
      vatLetter: "B",
    },
    {
      ...position,
      discountType: "SURCHARGE",
      discountValue: 300,
      positionDescription: null,
      priceGross: 500,
      productName: "Cola.A",
      quantity: 1,
      vatLetter: "A",
    },
  ],
  valueGrossCheck: 1400,
};

test("a receipt on paper is asked for in the form of its printer, in an envelope", () => {
  const opPayload = wkfReceiptRequest({ tag: "Paper" }, "esc80", receipt);
  const envelope = requestWith(printOperation.payload);
  const from = { orgNip: "5260001246", vendorDeviceId: "t1", vendorId: "v1" };
  const { opPayload: sent, ...others } = envelope.encode({ ...from, opPayload }) as { readonly opPayload: string };
  expect(others).toEqual(from);
  expect(JSON.parse(Buffer.from(sent, "base64").toString())).toEqual({
    ...written,
    codePage: "cp852",
    disableReceiptEsc80Response: false,
    receiptPrint: false,
    receiptType: "PAPER",
    recipient: null,
  });
});

test.each([
  [{ tag: "Email", emailAddress: "jan@example.com" }, "EMAIL", "jan@example.com"],
  [{ tag: "Sms", phoneNumber: "+48600100200" }, "SMS", "+48600100200"],
] as const)("a receipt by %j is sent by the register", (type, receiptType, recipient) => {
  expect(printOperation.payload.encode(wkfReceiptRequest(type, undefined, receipt))).toEqual({
    ...written,
    codePage: null,
    disableReceiptEsc80Response: true,
    receiptPrint: true,
    receiptType,
    recipient,
  });
});

test("a daily report is asked for", () => {
  expect(createDailyReportOperation.payload.encode(wkfDailyReportRequest("esc58"))).toEqual({
    codePage: "cp852",
    disableReportEsc58Response: false,
    disableReportEsc80Response: true,
    disableReportPdfResponse: true,
    reportPrint: false,
  });
});

const issued = {
  receiptUrl: "https://receipts.example/żurek",
  status: "FINISHED",
  transactionEndDateTime: "2024-03-05T10:15:30",
  transactionNumber: "W12",
  transactionSummary: [{ valueGross: 1400, valueVat: 104, vatLetter: "B" }],
};
const report = { docsStatus: { msg: "OK", success: true } };

test("answers are read, with pieces to print in the order of their numbers", () => {
  const read = <S extends Any>(schema: S, result: Json): S["Type"] =>
    (unsafeDecode(answerWith(schema), { result, more: 1 }) as { readonly result: S["Type"] }).result;
  const esc80 = { 10: btoa("c"), 9: btoa("b\x9d"), 0: btoa("a") };
  const { opPayload } = read(printOperation.result, { opPayload: base64({ ...issued, esc80 }) });
  expect(opPayload).toMatchObject({ transactionNumber: "W12", receiptUrl: issued.receiptUrl, status: "FINISHED" });
  expect([...escPosBytesOf(opPayload.esc80!)]).toEqual([0x61, 0x62, 0x9d, 0x63]);
  expect(opPayload.esc58).toBeUndefined();
  expect(read(createDailyReportOperation.result, report).docsStatus).toEqual(report.docsStatus);
});

test.each<readonly [string, Any, Json]>([
  ["a status without its number", StatusResponsePayload, { isCashRegisterOnline: true }],
  ["a piece without a number", createDailyReportOperation.result, { ...report, esc80: { x: "" } }],
  ["a receipt of another status", printOperation.result, { opPayload: base64({ ...issued, status: "LOST" }) }],
  ["a payload that is no JSON", printOperation.result, { opPayload: btoa("Jan, 1234563218") }],
])("%s can't be read, and the reason quotes nothing", (_, schema, result) => {
  const read = readJsonText(answerWith(schema), JSON.stringify({ result }), true);
  expect(read.ok).toBe(false);
  expect(JSON.stringify(read)).not.toMatch(/1234563218|LOST/);
});

test.each([
  ["not base64", "a"],
  ["not UTF-8", btoa("\xff")],
])("a payload that is %s is raised", (_, opPayload) => {
  expect(() => readJsonText(printOperation.result, JSON.stringify({ opPayload }))).toThrow(/encod/);
});
