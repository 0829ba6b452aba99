import { nonEmpty, seconds } from "../../core/containers.ts";
import type { NonEmpty } from "../../core/containers.ts";
import { Money } from "../../core/money.ts";
import { array, int, optional, record, sum, string } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";
import { Currency } from "../../i18n/currency.ts";
import { FatalError, SoftError } from "../menu/conversionErrors.ts";

const validationError = record({ message: string, path: array(string) });
export interface ValidationError extends TypeOf<typeof validationError> {}
export const ValidationError: Schema<ValidationError> = validationError;

export const ValidationErrors = array(ValidationError);
export type ValidationErrors = readonly ValidationError[];

const paymentError = sum({ InvalidBlikCode: [], CardProcessingError: [], OtherError: [string] });
/** `OtherError` holds a message for the user. */
export type PaymentError = SumOf<typeof paymentError>;
export const PaymentError: Schema<PaymentError> = paymentError;

const itemError = sum({
  MenuItemDisabled: [],
  InvalidQuantity: { requestedQuantity: int },
  CustomProductsNotAvailable: [],
  FatalError: [FatalError],
  SoftError: [SoftError],
});
/** Why a line can't be ordered. */
export type ItemError = SumOf<typeof itemError>;
export const ItemError: Schema<ItemError> = itemError;

const orderValue = { actualValue: Money, currency: Currency, limit: Money };
const checkoutError = sum({
  RestaurantDoesNotExist: [],
  AccountDoesNotExist: [],
  InvalidUserInSession: [],
  OrderDoesNotExist: [],
  OrderNotEditable: [],
  RegisteredUserShouldLogIn: [],
  EmailNotProvidedAndNotLoggedIn: [],
  InvalidEmail: [],
  InvalidPhoneNumber: [],
  QrWaiterDisabled: [],
  FulfillmentMethodNotSupported: [],
  PaymentMethodNotSupported: [],
  TipsNotAllowed: [],
  NegativeTip: [],
  InvalidVatId: [],
  LocaleNotEnabled: [],
  NotInDeliveryArea: [],
  CoordinatesNotProvided: [],
  OrderValueTooLow: orderValue,
  OrderValueTooHigh: orderValue,
  DelayedDeliveryNotEnabled: [],
  RequestedDeliveryTimeTooShort: { difference: seconds },
  OutsideOfOrderingHours: [],
  InvalidFulfillmentTime: [],
  DelayedDeliveryOutsideOfOrderingHours: [],
  PromotionValidationErrors: [ValidationErrors],
  InvalidCoupon: [],
  /** `name` is the line's, when the backend gives one. */
  ItemError: { groupIndex: int, itemError: ItemError, name: optional(string) },
  ProductsNotAvailable: [],
  FodAlreadyOrderedToAddress: [],
  ExtraDiscountNotAllowed: [],
  ForbiddenOrigin: [],
  OriginNotProvided: [],
  PaymentError: [PaymentError],
  InvalidPackagingAssignment: [],
  SmsVerificationRequired: [],
});
export type CheckoutError = SumOf<typeof checkoutError>;
export const CheckoutError: Schema<CheckoutError> = checkoutError;

const untold = ["CoordinatesNotProvided", "FulfillmentMethodNotSupported", "NotInDeliveryArea"] as const;
export type ToldError = Exclude<CheckoutError, { readonly tag: (typeof untold)[number] }>;
/** Whether staff have to read of it. They learn otherwise of an address far away, and of a dish that was switched off. */
export const isTold = (error: CheckoutError): error is ToldError =>
  error.tag === "ItemError" ? error.itemError.tag !== "MenuItemDisabled" : !untold.some((tag) => tag === error.tag);

/** The answer to a checkout. The `errors` are those that wouldn't have stopped it. */
export type CheckoutResult<T> =
  | { readonly tag: "CheckoutSuccess"; readonly errors: readonly CheckoutError[]; readonly result: T }
  | {
      readonly tag: "CheckoutFailure";
      readonly errors: readonly CheckoutError[];
      readonly fatalError: NonEmpty<CheckoutError>;
    };
export const checkoutResult = <T>(result: Schema<T>): Schema<CheckoutResult<T>> =>
  sum({
    CheckoutSuccess: { errors: array(CheckoutError), result },
    CheckoutFailure: { errors: array(CheckoutError), fatalError: nonEmpty(CheckoutError) },
  });
