import { expect, test } from "vitest";
import { UTCTime } from "../../core/utcTime.ts";
import { receiptByNumber } from "./owedReceipt.ts";
import type { OwedReceipt } from "./owedReceipt.ts";

const none = { number: undefined, printerType: undefined, receiptType: undefined, total: undefined, url: undefined };
const receiptInfo = { ...none, preparedOnly: false, printedAt: UTCTime("2025-03-10T12:00Z") };
const owed = (stage: OwedReceipt["stage"], numberBefore?: string): OwedReceipt => {
  return { announced: [], numberBefore, receiptInfo, restaurantId: undefined, retry: false, stage };
};

// Before this receipt the device had issued number 41. An outcome: the stage, and the receipt's number if it is known.
test.each<readonly [string, OwedReceipt, last: string | undefined, hasStood: boolean, outcome: string]>([
  ["hasn't come out as long as it is only announced", owed("Announced", "41"), "42", true, "Announced"],
  ["didn't come out", owed("Closing", "41"), "41", false, "Announced"],
  ["came out, and only the reply got lost", owed("Closing", "41"), "42", true, "Issued 42"],
  ["came out, and others did after it", owed("Closing", "41"), "44", true, "Issued"],
  ["or somebody else's did, as the connection broke", owed("Closing", "41"), "42", false, "Closing, ask staff"],
  ["is open to question while the device doesn't tell", owed("Closing", "41"), undefined, true, "Closing"],
  ["stays so where it never tells", owed("Closing"), undefined, true, "Closing, ask staff"],
  ["has come out; its number got lost", owed("Issued", "41"), "42", false, "Issued 42"],
])("a receipt %s", (_, begun, last, hasStood, outcome) => {
  const now = receiptByNumber(begun, last, hasStood);
  const isForStaff = now.stage === "Closing" && now.numberBefore === undefined;
  const { number } = now.receiptInfo;
  expect(`${now.stage}${isForStaff ? ", ask staff" : ""}${number === undefined ? "" : ` ${number}`}`).toBe(outcome);
});
