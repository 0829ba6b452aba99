import { expect, test } from "vitest";
import type { Day } from "../../core/day.ts";
import { unsafeDecode } from "../../core/schema.ts";
import { addMilliseconds, UTCTime } from "../../core/utcTime.ts";
import type { OwedReceipt, ReceiptState } from "../../model/fiscal/owedReceipt.ts";
import { RestaurantId } from "../../model/ids.ts";
import { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { ReceiptInfo } from "../../model/orders/sideRecords.ts";
import { wholeOrder } from "../../model/orders/wholeOrder.fixture.ts";
import { deviceFailure, OnHold, Refusal, UnclearOutcome } from "../../printers/outcome.ts";
import { afterAnnouncing, afterAnswer, afterFailure, afterNumber, restOf } from "./receiptSteps.ts";

/** A receipt of the order, printed so many seconds after the one in question. */
function receiptAt(seconds: number, changes: Partial<ReceiptInfo> = {}): ReceiptInfo {
  const none = { number: undefined, receiptType: undefined, total: undefined, url: undefined };
  const printedAt = addMilliseconds(UTCTime("2025-03-10T12:00Z"), seconds * 1000);
  return { ...none, preparedOnly: false, printedAt, printerType: "POSNET", ...changes };
}
const receiptInfo = receiptAt(0);
const owed = (state: ReceiptState): OwedReceipt => {
  return { announced: [], receiptInfo, restaurantId: RestaurantId(3), retry: false, state };
};
// Before this receipt the device had issued number 41.
const announced: ReceiptState = { tag: "Announced" };
const closing: ReceiptState = { tag: "Closing", numberBefore: "41" };
const inDoubt: ReceiptState = { tag: "InDoubt" };
const issued: ReceiptState = { tag: "Issued", numberBefore: "41" };
const issuedUnseen: ReceiptState = { tag: "Issued", numberBefore: undefined };

test.each<readonly [string, ReceiptState, last: string | undefined, hasStood: boolean, ReceiptState, number: string]>([
  ["hasn't come out as long as it is only announced", announced, "42", true, announced, "unknown"],
  ["didn't come out", closing, "41", false, announced, "unknown"],
  ["came out, and only the reply got lost", closing, "42", true, issued, "42"],
  ["came out, and others did after it", closing, "44", true, issued, "unknown"],
  ["or somebody else's did, as the connection broke", closing, "42", false, inDoubt, "unknown"],
  ["is open to question while the device doesn't tell", closing, undefined, true, closing, "unknown"],
  ["stays so where it never tells", inDoubt, "42", true, inDoubt, "unknown"],
  ["has come out; its number got lost", issued, "42", false, issued, "42"],
])("the device's last number says that a receipt %s", (_, before, last, hasStood, ...after) => {
  const now = afterNumber(owed(before), last, hasStood);
  expect([now.state, now.receiptInfo.number ?? "unknown"]).toEqual(after);
});

const dialog = deviceFailure("2805");
test.each<readonly [string, Error, ofClosing: ReceiptState]>([
  ["refuses", new Refusal(dialog), announced],
  ["can't be understood", new UnclearOutcome(dialog), closing],
  ["waits for paper, and then goes on by itself", new OnHold(dialog), inDoubt],
  ["falls silent", new Error("Connection error"), closing],
])("a device that %s: what is true of a receipt that was being closed; one that is out stays so", (_, error, after) => {
  expect([closing, issued].map((state) => afterFailure(owed(state), error).state)).toEqual([after, issued]);
});

test("staff answer for the print that they were asked about, and for no other", () => {
  const answered = (state: ReceiptState, isOut: boolean, { printedAt } = receiptInfo): ReceiptState | undefined =>
    afterAnswer(owed(state), { isOut, printedAt })?.state;
  expect([answered(inDoubt, true), answered(closing, true)]).toEqual([issuedUnseen, issuedUnseen]);
  expect([answered(inDoubt, false), answered(issued, false)]).toEqual([announced, issued]);
  expect(answered(inDoubt, true, receiptAt(1))).toEqual(inDoubt);
});

// The order as the backend has it.
const whole = { ...unsafeDecode(OrderInfo, wholeOrder), invalidation: undefined, invoiceInfo: undefined };
const withNone: OrderInfo = { ...whole, receiptInfo: undefined };
const invoiced: OrderInfo = { ...withNone, invoiceInfo: { issueDate: "2025-03-10" as Day, number: "FV 1" } };
const withReceipt = (...receipt: Parameters<typeof receiptAt>): OrderInfo => {
  return { ...whole, receiptInfo: receiptAt(...receipt) };
};
const preparedOnly = { preparedOnly: true };

const [elsewhere, already] = ["receipt.error.printedElsewhere", "receipt.error.alreadyPrinted"] as const;
const announcedBefore = { ...owed(announced), announced: [-10, 0].map((at) => receiptAt(at).printedAt) };
test.each<readonly [string, OrderInfo | undefined, atFirst: string, onceStaffHaveLooked: string]>([
  ["can't be asked", undefined, "receipt.error.verifyWithServerFailed", "receipt.error.verifyWithServerFailed"],
  ["has none", withNone, "Replace", "Replace"],
  ["has it all the same", withReceipt(0, preparedOnly), "Print", "Print"],
  ["has it without its printer", withReceipt(0, { ...preparedOnly, printerType: undefined }), "Print", "Print"],
  ["has our last try", withReceipt(-10, preparedOnly), "Replace", "Replace"],
  [
    "has another printer's of the same moment",
    withReceipt(0, { ...preparedOnly, printerType: "ElZab" }),
    elsewhere,
    elsewhere,
  ],
  ["has another terminal's, which may be printing", withReceipt(-100, preparedOnly), elsewhere, elsewhere],
  ["has another terminal's, which can't be any more", withReceipt(-200, preparedOnly), elsewhere, "Replace"],
  ["has one that is out", withReceipt(-200), already, already],
])("the backend doesn't take the announcement, and %s", (_, stored, ...steps) => {
  const step = (isAsked: boolean): string =>
    afterAnnouncing(announcedBefore, { isAccepted: false, isAsked, retry: false, stored });
  expect([step(false), step(true)]).toEqual(steps);
});

test("a receipt that the backend takes is printed, whatever it shows, unless it would replace one that is out", () => {
  const step = (retry: boolean, stored: OrderInfo | undefined): string =>
    afterAnnouncing(owed(announced), { isAccepted: true, isAsked: false, retry, stored });
  const shown = [undefined, withNone, withReceipt(7)];
  expect(shown.map((stored) => step(false, stored))).toEqual(["Print", "Print", "Print"]);
  expect(shown.map((stored) => step(true, stored))).toEqual(["Print", "Print", already]);
});

test.each<readonly [string, OrderInfo | undefined, ofAnnounced: string, ofDoubt: string, ofIssued: string]>([
  ["can't be asked", undefined, "Unheard", "InDoubt", "Unheard"],
  ["has none", withNone, "Missing", "InDoubt", "Unheard"],
  ["has heard of it", withReceipt(0, preparedOnly), "Missing", "InDoubt", "Unheard"],
  ["has it, in whole seconds", withReceipt(0.9), "over", "over", "over"],
  ["has another one", withReceipt(0, { number: "7" }), "over", "over", "PrintedTwice, over"],
  ["has an invoice", invoiced, "over", "InDoubt", "Unheard"],
])("the backend %s: what is left of a receipt that was announced, is in doubt, or is out", (_, stored, ...left) => {
  const rest = (state: ReceiptState): string => {
    const now = receiptAt(10).printedAt;
    const [what, isOver] = restOf(owed(state), { isTaken: false, now, stored });
    return [...(what === "Nothing" ? [] : [what]), ...(isOver ? ["over"] : [])].join(", ");
  };
  expect([announced, inDoubt, issued].map(rest)).toEqual(left);
});

test("of a receipt that belongs to no order only a doubt is left", () => {
  const sold = (state: ReceiptState): OwedReceipt => ({ ...owed(state), restaurantId: undefined });
  const rest = (state: ReceiptState) =>
    restOf(sold(state), { isTaken: false, now: receiptInfo.printedAt, stored: undefined });
  expect([announced, closing, issued].map(rest)).toEqual([
    ["Nothing", true],
    ["InDoubt", false],
    ["Nothing", true],
  ]);
});
