import { expect, test } from "vitest";
import { moneyFromNumber } from "../../core/money.ts";
import { isTold } from "../../model/checkout/checkoutResult.ts";
import type { CheckoutError, CheckoutResult } from "../../model/checkout/checkoutResult.ts";
import { checkoutErrorMessage, validationDiagnostics } from "./checkoutErrors.ts";
import { diagnosticsForKey, errorsOnly, hasNoRelevantDiagnostic, orderKey } from "./diagnostics.ts";

const values = { actualValue: moneyFromNumber(25.5), currency: "GBP", limit: moneyFromNumber(30) } as const;

test.each<readonly [CheckoutError, string | undefined]>([
  [{ tag: "InvalidCoupon" }, "Invalid coupon code"],
  [{ tag: "OrderNotEditable" }, "Unxepected error: cannot edit order"],
  [{ tag: "OrderValueTooLow", ...values }, "Minimal value: 30,00 zł (add 4,50 zł)"],
  [{ tag: "OrderValueTooHigh", ...values }, "Maximal value: 30,00 zł"],
  [{ tag: "PaymentError", contents: { tag: "OtherError", contents: "Declined" } }, "Unxepected error: declined"],
  [
    {
      tag: "ItemError",
      groupIndex: 0,
      name: "Cola",
      itemError: { tag: "SoftError", contents: { tag: "ProductNotAvailable" } } as never,
    },
    "Product unavailable: Cola",
  ],
  [{ tag: "ItemError", groupIndex: 0, name: "Cola", itemError: { tag: "MenuItemDisabled" } }, undefined],
  [{ tag: "CoordinatesNotProvided" }, undefined],
  [{ tag: "FulfillmentMethodNotSupported" }, undefined],
  [{ tag: "NotInDeliveryArea" }, undefined],
])("%o", (error, message) => {
  expect(checkoutErrorMessage("PLN", error)).toBe(message);
  expect(isTold(error)).toBe(message !== undefined);
});

test("what stops the order comes first, and nothing comes twice", () => {
  const failure: CheckoutResult<unknown> = {
    tag: "CheckoutFailure",
    errors: [{ tag: "InvalidVatId" }, { tag: "InvalidCoupon" }, { tag: "InvalidVatId" }],
    fatalError: [{ tag: "InvalidCoupon" }],
  };
  const found = validationDiagnostics("PLN", failure);
  expect(diagnosticsForKey(orderKey, found).map(({ severity, message }) => `${severity}: ${message}`)).toEqual([
    "Error: Invalid coupon code",
    "Warning: Invalid VAT ID",
  ]);
  expect(hasNoRelevantDiagnostic(errorsOnly(found))).toBe(false);

  const success: CheckoutResult<unknown> = { tag: "CheckoutSuccess", errors: [{ tag: "InvalidVatId" }], result: 1 };
  expect(hasNoRelevantDiagnostic(errorsOnly(validationDiagnostics("PLN", success)))).toBe(true);
  expect(hasNoRelevantDiagnostic(validationDiagnostics("PLN", success))).toBe(false);
});
