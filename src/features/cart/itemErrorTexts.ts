/*
 * Turns the error of a refused cart line or a failed payment into text for the user, choosing by
 * the error's tag between a translation and a message that the error brings along.
 */
import { translateText, translateWith } from "../../i18n/texts.ts";
import type { ItemError, PaymentError } from "../../model/checkout/checkoutResult.ts";
import { fatalErrorText, softErrorText } from "../../model/menu/conversionErrorTexts.ts";

/** Why the backend refuses a line; nothing for a dish that was switched off. */
export function itemErrorText(error: {
  readonly name: string | undefined;
  readonly itemError: ItemError;
}): string | undefined {
  const { name, itemError } = error;
  switch (itemError.tag) {
    case "MenuItemDisabled":
      return undefined;
    case "CustomProductsNotAvailable":
      return translateText("views.newOrder.errors.customProductsNotAvailable");
    case "InvalidQuantity":
      // The count fills the placeholder i as a string, so zero gives "Invalid item quantity: 0".
      return translateWith("views.newOrder.errors.invalidQuantity", { i: String(itemError.requestedQuantity) });
    case "FatalError":
      return fatalErrorText(name, itemError.contents);
    case "SoftError":
      return softErrorText(name, itemError.contents);
  }
}

/**
 * The result type has no undefined, so under strict null checks a new tag without a case here
 * fails to compile. The wider result type of itemErrorText doesn't give that guarantee.
 */
export function paymentErrorText(error: PaymentError): string {
  switch (error.tag) {
    case "InvalidBlikCode":
      return translateText("views.newOrder.errors.invalidBlikCode");
    case "CardProcessingError":
      return translateText("views.newOrder.errors.cardProcessingError");
    case "OtherError":
      // This message comes with the error and is shown untranslated.
      return error.contents;
  }
}
