import { UTCTime } from "../../../core/utcTime.ts";
import { UUID } from "../../../core/uuid.ts";
import type { CartState } from "../../../model/checkout/cartState.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { CheckoutRequest, OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { withDraftItem } from "../../../model/checkout/draftItems.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { OrderId } from "../../../model/ids.ts";
import { testOrder } from "../../../stores/scriptedLiveData.fixture.ts";

export const { restaurantId } = testOrder(1);
export const noon = UTCTime("2025-03-10T12:00Z");

/** A cart with a line for each dish, by the number that it has in the cart. */
export const cartOf = (dishes: ReadonlyMap<UUID, string>): CartState => ({
  couponCode: undefined,
  extraDiscount: undefined,
  items: [...dishes].map(([trackingId, name]) => ({
    checkoutTrackingItem: { list: undefined, trackingId },
    key: { tag: "CustomProduct", contents: { name, price: 100 as never, vatRate: undefined } },
    note: undefined,
    quantity: 1,
  })),
  promotionalItems: [],
  restaurantId,
});
/** The draft of a cart whose lines have these numbers. */
export const draftOf = (...lines: readonly number[]): OrderDraft => {
  const numbered = lines.map((line) => [UUID(`00000000-0000-4000-8000-00000000000${line}`), `${line}`] as const);
  return withDraftItem(null, "cartState", cartOf(new Map(numbered)));
};

export function requestOf(draft: OrderDraft, changes: Partial<CheckoutRequest> = {}): PlacePhoneOrderRequest {
  const none = { couponCodes: [], extraDiscount: undefined, items: [], promotionalItems: [], tip: undefined };
  const unsaid = { email: undefined, phone: undefined, subscribeEmail: undefined, subscribeKorvaneEmail: undefined };
  const unset = { subscribeKorvanePhone: undefined, subscribePhone: undefined, subscribed: undefined };
  return {
    checkoutRequest: {
      ...none,
      customer: { ...unsaid, ...unset, fullName: "", subscribedKorvane: undefined },
      draft,
      fieldTestExperiments: undefined,
      fulfillmentMethod: { tag: "Takeaway" },
      isIosReviewMode: undefined,
      locale: "PL",
      origin: undefined,
      packagingContainers: undefined,
      paymentMethod: "Cash",
      requestedFulfillmentTime: undefined,
      restaurantId,
      userNote: undefined,
      vatId: undefined,
      waiterPin: undefined,
      ...changes,
    },
    existingOrderId: undefined,
    fulfillmentTime: noon,
    origin: undefined,
    trackingData: undefined,
    vekConfirmationType: undefined,
  };
}

/** An order that staff have just accepted. */
export const outgoing = (draft: OrderDraft, changes: Partial<OutgoingOrder> = {}): OutgoingOrder => ({
  acceptedAt: noon,
  attempts: [],
  edited: undefined,
  label: "Table 5",
  lastKnownId: OrderId(1),
  request: requestOf(draft),
  state: { tag: "Accepted", isChecked: true },
  ...changes,
});
