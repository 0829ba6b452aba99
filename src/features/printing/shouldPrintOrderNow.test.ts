import { expect, test } from "vitest";
import { TZLabel } from "../../core/localDateTime.ts";
import { UTCTime } from "../../core/utcTime.ts";
import type { ConfirmationStatus } from "../../model/orders/confirmation.ts";
import { shouldPrintOrderNow } from "./shouldPrintOrderNow.ts";

const accepted = (time: string): ConfirmationStatus => ({ tag: "Accepted", deliveryTime: UTCTime(time) });
// In Warsaw it is an hour later, and the business day begins at four.
test.each([
  ["an order for now, whenever it comes", "2024-03-05T12:00Z", accepted("2024-03-07T12:00Z"), false, true],
  ["a pre-order for the same night", "2024-03-05T01:00Z", accepted("2024-03-05T02:00Z"), true, true],
  ["a pre-order for the next morning", "2024-03-05T22:00Z", accepted("2024-03-06T04:00Z"), true, false],
  [
    "a pre-order for today, by a clock three days ahead",
    "2024-03-08T12:00Z",
    accepted("2024-03-05T18:00Z"),
    true,
    true,
  ],
  ["a rejected order", "2024-03-05T12:00Z", { tag: "Rejected" } as const, false, false],
])("%s", (_, now, status, isPreorder, expected) => {
  const order = {
    requestedFulfillmentTime: isPreorder ? UTCTime("2024-03-06T12:00Z") : undefined,
    confirmation: { confirmedAt: UTCTime(now), message: undefined, source: { tag: "Unknown" } as const, status },
  };
  const staff = { timezone: TZLabel("Europe/Warsaw"), startOfDayOffset: 4 };
  expect(shouldPrintOrderNow(UTCTime(now), staff, order)).toBe(expected);
});
