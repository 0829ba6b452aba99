import type { Locale } from "../../../i18n/locale.ts";
import type { PlacePhoneOrderRequest, ValidatePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { OrderId, RestaurantId } from "../../../model/ids.ts";
import type { VekConfirmationType } from "../../../model/orders/confirmation.ts";
import type { Cart } from "../../cart/cart.ts";
import { checkoutItems, checkoutTrackingData } from "../../cart/checkoutParts.ts";
import { checkoutPromotionalItems } from "../../cart/storedPromotionalItems.ts";
import type { NewOrderFormResult } from "../customer/formResult.ts";

interface OrderToPlace {
  readonly restaurantId: RestaurantId;
  /** The order that this one replaces. */
  readonly existingOrderId: OrderId | undefined;
  readonly cart: Cart;
  readonly form: NewOrderFormResult;
  readonly locale: Locale;
  readonly draft: OrderDraft;
  readonly vekConfirmationType: VekConfirmationType;
}

export function buildPlacePhoneOrderRequest(order: OrderToPlace): PlacePhoneOrderRequest {
  const { cart, draft, existingOrderId, form, locale, restaurantId, vekConfirmationType } = order;
  const { customer, fulfillmentMethod, fulfillmentTime, origin, paymentMethod, userNote, vatId } = form;
  const { couponCode, extraDiscount } = cart;
  return {
    checkoutRequest: {
      couponCodes: couponCode === undefined ? [] : [couponCode],
      customer,
      draft,
      extraDiscount,
      fieldTestExperiments: new Map(),
      fulfillmentMethod,
      isIosReviewMode: false,
      items: checkoutItems(cart),
      locale,
      origin,
      packagingContainers: cart.packagingContainers,
      paymentMethod,
      promotionalItems: checkoutPromotionalItems(cart),
      requestedFulfillmentTime: fulfillmentTime.isASAP ? undefined : fulfillmentTime.time,
      restaurantId,
      tip: undefined,
      userNote,
      vatId,
      waiterPin: undefined,
    },
    existingOrderId,
    fulfillmentTime: fulfillmentTime.time,
    origin,
    trackingData: checkoutTrackingData(cart),
    vekConfirmationType,
  };
}

export const validationOf = ({
  checkoutRequest,
  fulfillmentTime,
  origin,
}: PlacePhoneOrderRequest): ValidatePhoneOrderRequest => ({ checkoutRequest, fulfillmentTime, origin });

/** The same order, taken by whoever has that PIN. */
export const withWaiterPin = (
  waiterPin: number | undefined,
  request: PlacePhoneOrderRequest,
): PlacePhoneOrderRequest => ({
  ...request,
  checkoutRequest: { ...request.checkoutRequest, waiterPin },
});
