import { expect, test } from "vitest";
import { orderPreparationStatus } from "./preparationStatus.ts";

test.each([
  [[], undefined],
  [[undefined, "Displayed", "Added"], undefined],
  [["Displayed", "CookingStarted"], "PreparationInProgress"],
  [["Cooked", "ReadyToBeServed"], "PreparationInProgress"],
  [["ReadyToBeServed", "Added"], "PreparationInProgress"],
  [[undefined, "ReadyToBeServed"], "PreparationDone"],
] as const)("the kitchen's state of %j is %s", (lifecycles, status) => {
  expect(orderPreparationStatus(lifecycles)).toBe(status);
});
