import { sub } from "../../core/money.ts";
import { formatMoney } from "../../i18n/currency.ts";
import type { Currency } from "../../i18n/currency.ts";
import type { PlainKey } from "../../i18n/keys.ts";
import { translateText, translateWith } from "../../i18n/texts.ts";
import { isTold } from "../../model/checkout/checkoutResult.ts";
import type { CheckoutError, CheckoutResult, ToldError } from "../../model/checkout/checkoutResult.ts";
import { itemErrorText, paymentErrorText } from "../cart/itemErrorTexts.ts";
import { diagnosticsFor, mergeDiagnostics, orderKey, simpleDiagnostic } from "./diagnostics.ts";
import type { DiagnosticSeverity, Diagnostics } from "./diagnostics.ts";

type FilledError = Extract<
  CheckoutError,
  { readonly tag: "OrderValueTooLow" | "OrderValueTooHigh" | "ItemError" | "PaymentError" }
>;
type PlainError = Exclude<ToldError, FilledError>;
type Row = { readonly key: PlainKey; readonly isUnexpected?: boolean };
const unexpectedly = (key: PlainKey): Row => ({ key, isUnexpected: true });

const texts: { readonly [Tag in PlainError["tag"]]: Row } = {
  RestaurantDoesNotExist: unexpectedly("views.newOrder.errors.restaurantDoesNotExist"),
  AccountDoesNotExist: unexpectedly("views.newOrder.errors.accountDoesNotExist"),
  OrderDoesNotExist: unexpectedly("views.newOrder.errors.orderDoesNotExist"),
  OrderNotEditable: unexpectedly("views.newOrder.errors.orderNotEditable"),
  InvalidUserInSession: unexpectedly("views.newOrder.errors.invalidUser"),
  RegisteredUserShouldLogIn: unexpectedly("views.newOrder.errors.invalidUser"),
  EmailNotProvidedAndNotLoggedIn: unexpectedly("views.newOrder.errors.invalidUser"),
  InvalidEmail: { key: "views.newOrder.errors.invalidEmail" },
  InvalidPhoneNumber: { key: "views.newOrder.errors.invalidPhoneNumber" },
  QrWaiterDisabled: { key: "views.newOrder.errors.qrWaiterDisabled" },
  PaymentMethodNotSupported: { key: "views.newOrder.errors.paymentMethodNotSupported" },
  InvalidVatId: { key: "views.newOrder.errors.invalidVatId" },
  TipsNotAllowed: { key: "views.newOrder.errors.tipsNotAllowed" },
  NegativeTip: { key: "views.newOrder.errors.negativeTip" },
  LocaleNotEnabled: unexpectedly("views.newOrder.errors.localeNotEnabled"),
  DelayedDeliveryNotEnabled: unexpectedly("views.newOrder.errors.delayedDeliveryNotEnabled"),
  InvalidFulfillmentTime: unexpectedly("views.newOrder.errors.invalidFulfillmentTime"),
  RequestedDeliveryTimeTooShort: unexpectedly("views.newOrder.errors.requestedDeliveryTimeTooShort"),
  OutsideOfOrderingHours: { key: "views.newOrder.errors.outsideOfOrderingHours" },
  DelayedDeliveryOutsideOfOrderingHours: { key: "views.newOrder.errors.delayedDeliveryOutsideOfOrderingHours" },
  PromotionValidationErrors: unexpectedly("views.newOrder.errors.promotionValidationError"),
  InvalidCoupon: { key: "views.newOrder.errors.invalidCoupon" },
  ProductsNotAvailable: { key: "views.newOrder.errors.productsNotAvailable" },
  FodAlreadyOrderedToAddress: { key: "views.newOrder.errors.fodAlreadyOrderedToAddress" },
  ExtraDiscountNotAllowed: unexpectedly("views.newOrder.errors.promotionValidationError"),
  ForbiddenOrigin: unexpectedly("views.newOrder.errors.forbiddenOrigin"),
  OriginNotProvided: unexpectedly("views.newOrder.errors.originNotProvided"),
  InvalidPackagingAssignment: unexpectedly("views.newOrder.errors.invalidPackagingAssignment"),
  SmsVerificationRequired: unexpectedly("views.newOrder.errors.smsVerificationRequired"),
};

const unexpected = (text: string): string =>
  translateText("views.newOrder.errors.unexpected") + text.charAt(0).toLowerCase() + text.slice(1);

function filledText(currency: Currency, error: FilledError): string | undefined {
  switch (error.tag) {
    case "OrderValueTooLow": {
      const limit = formatMoney(currency, error.limit);
      const difference = formatMoney(currency, sub(error.limit, error.actualValue));
      return translateWith("views.newOrder.errors.orderValueTooLow", { limit, difference });
    }
    case "OrderValueTooHigh":
      return translateWith("views.newOrder.errors.orderValueTooHigh", { limit: formatMoney(currency, error.limit) });
    case "ItemError":
      return itemErrorText(error);
    case "PaymentError":
      return unexpected(paymentErrorText(error.contents));
  }
}
const isPlain = (error: ToldError): error is PlainError => error.tag in texts;

/** Why the backend objects to an order; nothing where staff learn it otherwise. */
export function checkoutErrorMessage(currency: Currency, error: CheckoutError): string | undefined {
  if (!isTold(error)) return undefined;
  if (!isPlain(error)) return filledText(currency, error);
  const row = texts[error.tag];
  return row.isUnexpected ? unexpected(translateText(row.key)) : translateText(row.key);
}

function checkoutErrorText(
  currency: Currency,
  severity: DiagnosticSeverity,
  error: CheckoutError,
): Diagnostics | undefined {
  const message = checkoutErrorMessage(currency, error);
  return message === undefined ? undefined : diagnosticsFor(orderKey, [simpleDiagnostic(severity, message)]);
}

/** What a validation of the order has found; what it says twice counts once. */
export function validationDiagnostics(currency: Currency, result: CheckoutResult<unknown>): Diagnostics {
  const ofAll = (severity: DiagnosticSeverity, errors: readonly CheckoutError[]): readonly Diagnostics[] =>
    errors.flatMap((error) => checkoutErrorText(currency, severity, error) ?? []);
  const found = mergeDiagnostics([
    ...(result.tag === "CheckoutFailure" ? ofAll("Error", result.fatalError) : []),
    ...ofAll("Warning", result.errors),
  ]);
  return mergeDiagnostics(
    [...found].map(([key, list]) => {
      const isFirst = ({ message }: { readonly message: string }, i: number): boolean =>
        list.findIndex((other) => other.message === message) === i;
      return new Map([[key, list.filter(isFirst)]]);
    }),
  );
}
