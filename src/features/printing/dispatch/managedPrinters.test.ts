import { expect, test } from "vitest";
import { afterFailure } from "./managedPrinters.ts";

const off = { canWait: true, isOff: true, isTold: false, isUrgent: false };
test.each([
  ["is off, as at night", {}, "tried again"],
  ["is still off when the ticket is urgent", { isUrgent: true }, "told, tried again"],
  ["is off after staff were told", { isTold: true, isUrgent: true }, "tried again"],
  ["is off for the last time after that", { canWait: false, isTold: true, isUrgent: true }, ""],
  ["is off when staff accept", { canWait: false }, "told"],
  ["has broken off in the middle", { isOff: false }, "told"],
])("a printer that %s", (_, changes, then) => {
  const { isNews, isTriedAgain } = afterFailure({ ...off, ...changes });
  expect([isNews && "told", isTriedAgain && "tried again"].filter(Boolean).join(", ")).toBe(then);
});
