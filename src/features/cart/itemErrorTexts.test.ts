/*
 * Checks the texts for refused cart lines and failed payments against their exact English wording,
 * so a changed translation fails here as well as a changed case.
 */
import { expect, test } from "vitest";
import type { ItemError } from "../../model/checkout/checkoutResult.ts";
import { itemErrorText, paymentErrorText } from "./itemErrorTexts.ts";

test.each<readonly [ItemError, string | undefined]>([
  [{ tag: "MenuItemDisabled" }, undefined],
  [{ tag: "CustomProductsNotAvailable" }, "Custom product is unavailable"],
  [{ tag: "InvalidQuantity", requestedQuantity: 0 }, "Invalid item quantity: 0"],
  [{ tag: "FatalError", contents: { tag: "TooManyParts" } }, "Too many parts: Pizza"],
])("%j: %s", (itemError, text) => {
  // The same dish name goes into every row, though only the fatal error's text shows it.
  expect(itemErrorText({ name: "Pizza", itemError })).toBe(text);
});

test("a payment's own message stays as it is", () => {
  expect(paymentErrorText({ tag: "OtherError", contents: "Declined" })).toBe("Declined");
  expect(paymentErrorText({ tag: "InvalidBlikCode" })).toBe("Invalid Blik code");
});
