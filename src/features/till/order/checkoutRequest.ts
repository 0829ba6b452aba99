import type { Locale } from "../../../i18n/locale.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import type { VekConfirmationType } from "../../../model/orders/confirmation.ts";
import type { Cart } from "../../cart/cart.ts";
import { checkoutItems, checkoutTrackingData } from "../../cart/checkoutParts.ts";
import { checkoutPromotionalItems } from "../../cart/storedPromotionalItems.ts";
import type { NewOrderFormResult } from "../customer/formResult.ts";

/** The order as staff want it. Whether it replaces one that is there is known only in its turn. */
export type WantedOrder = Omit<PlacePhoneOrderRequest, "existingOrderId">;

interface OrderToPlace {
  readonly restaurantId: RestaurantId;
  readonly cart: Cart;
  readonly form: NewOrderFormResult;
  readonly locale: Locale;
  readonly draft: OrderDraft;
  readonly vekConfirmationType: VekConfirmationType;
}

export function buildPlacePhoneOrderRequest(order: OrderToPlace): WantedOrder {
  const { cart, draft, form, locale, restaurantId, vekConfirmationType } = order;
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
    fulfillmentTime: fulfillmentTime.time,
    origin,
    trackingData: checkoutTrackingData(cart),
    vekConfirmationType,
  };
}
