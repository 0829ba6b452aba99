import { expect, test } from "vitest";
import { moneyFromNumber } from "../../../core/money.ts";
import type { DeliveryStatus, TripStatus } from "../../../model/delivery/deliveryJob.ts";
import { jobPageRules } from "./jobPageRules.ts";

const dispatcher = { isDispatcher: true, isDriver: false };
const driver = { isDispatcher: false, isDriver: true };
type Case = readonly [DeliveryStatus["tag"], TripStatus | undefined, typeof driver, string];

test.each<Case>([
  ["Awaiting", undefined, dispatcher, "canAssign canCancel canChangeNote canChangePayment isOpen"],
  ["Awaiting", undefined, driver, "canChangeNote canChangePayment isOpen"],
  ["Awaiting", "New", dispatcher, "canAssign canChangeNote canChangePayment isOpen"],
  ["InDelivery", "InProgress", dispatcher, "canChangeNote canChangePayment canComplete isOpen isStatusShown"],
  [
    "InDelivery",
    "InProgress",
    driver,
    "canChangeNote canChangePayment canComplete isCompletedNext isOpen isStatusShown",
  ],
  ["NotDelivered", "InProgress", dispatcher, "canChangeNote canChangePayment canComplete isStatusShown"],
  ["NotDelivered", "Finished", dispatcher, "canRepeat isStatusShown"],
  ["Delivered", "Finished", dispatcher, "isStatusShown"],
  ["Cancelled", undefined, dispatcher, "canChangeNote canChangePayment canRepeat isStatusShown"],
  ["Cancelled", "Cancelled", driver, "isStatusShown"],
])("%s, trip %s, seen by %o", (tag, tripStatus, staff, expected) => {
  const job = { paymentDue: moneyFromNumber(50), status: { tag } as DeliveryStatus };
  const rules = Object.entries(jobPageRules(job, tripStatus, staff));
  expect(rules.flatMap(([rule, holds]) => (holds ? rule : [])).join(" ")).toBe(expected);
});
