import { expect, test } from "vitest";
import { decodeJsonValue } from "../../core/jsonText.ts";
import { int, unsafeDecode } from "../../core/schema.ts";
import type { Any, Json } from "../../core/schema.ts";
import { examineSchema } from "../examineSchema.fixture.ts";
import { menuIds as ids } from "../menu/wholeMenu.fixture.ts";
import { CartState } from "./cartState.ts";
import { GetAddressInfoResponse, PlacePhoneOrderRequest, SplitDineInOrderRequest } from "./checkoutCalls.ts";
import { CheckoutFulfillmentMethod } from "./checkoutRequest.ts";
import { CheckoutError, checkoutResult } from "./checkoutResult.ts";
import { readDraftItem, withDraftItem } from "./draftItems.ts";
import { FulfillmentTimeId } from "./orderDraft.ts";
import { ExtraDiscountPrize } from "./promotionalItem.ts";
import { ItemList } from "./tracking.ts";

const trackingId = "dddddddd-0000-4000-8000-000000000001";
const pizza = {
  tag: "MenuProduct",
  contents: {
    customParameters: { [ids.size]: ids.large },
    modifiers: {},
    parts: [{ customParameters: {}, modifiers: { [ids.toppings]: [ids.olives] }, productId: ids.margherita }],
  },
};
const checkoutRequest = {
  couponCodes: ["SPRING"],
  customer: {
    email: "jan@example.com",
    fullName: "Jan",
    phone: "+48600100200",
    subscribeEmail: false,
    subscribePhone: false,
    subscribeKorvaneEmail: false,
    subscribeKorvanePhone: false,
    subscribed: false,
    subscribedKorvane: true,
  },
  draft: { userName: '"Jan"' },
  extraDiscount: { name: "Regular", prize: { tag: "PercentageDiscount", contents: 10 } },
  fieldTestExperiments: { "menu colour": "red" },
  fulfillmentMethod: {
    tag: "Delivery",
    customDeliveryPrice: 7.5,
    deliveryAddress: {
      apartmentNumber: "3",
      city: "Kraków",
      coordinates: { lat: 50.06, lon: 19.94 },
      country: "PL",
      extra: { any: "thing" },
      floor: "1",
      formattedAddress: "Długa 5/3",
      postCode: "31-146",
      street: "Długa",
      streetNumber: "5",
    },
  },
  isIosReviewMode: false,
  items: [{ note: "hot", productKey: pizza, quantity: 2, trackingId }],
  locale: "en-GB",
  origin: { tag: "Phone" },
  packagingContainers: [[ids.box, [{ tag: "ProductId", contents: [ids.margherita] }]]],
  paymentMethod: "Card",
  promotionalItems: [
    {
      active: true,
      assignment: { productGroupIndex: 0, productSequenceNum: 1 },
      input: { tag: "FreeProductInput", selection: "Cola" },
      promotionId: 7,
      promotionalItemId: 1,
      source: [{ productGroupIndex: 0, productSequenceNum: 2 }],
      value: -6.5,
    },
  ],
  requestedFulfillmentTime: "2024-03-05T18:30:00.000Z",
  restaurantId: 42,
  tip: { tag: "Tip", contents: 5 },
  userNote: "Second door",
  vatId: "1234563218",
  waiterPin: 1234,
};
const placeRequest = {
  checkoutRequest,
  existingOrderId: 5,
  fulfillmentTime: "2024-03-05T18:30:00.000Z",
  origin: { tag: "Phone" },
  trackingData: { items: [{ list: { tag: "CrossSelling", kind: "Manual", place: "Creator" }, trackingId }] },
  vekConfirmationType: "Caller",
};

test("a whole checkout request is read and written, and each of its faults is named", () => {
  const fields = {
    "": "existingOrderId origin trackingData trackingData.items.list trackingData.items.list.kind vekConfirmationType",
    "checkoutRequest.":
      "extraDiscount fieldTestExperiments isIosReviewMode items.note items.trackingId origin packagingContainers " +
      "promotionalItems.assignment promotionalItems.value requestedFulfillmentTime tip userNote vatId waiterPin",
    "checkoutRequest.customer.":
      "email phone subscribeEmail subscribePhone subscribeKorvaneEmail subscribeKorvanePhone subscribed subscribedKorvane",
    "checkoutRequest.fulfillmentMethod.": "customDeliveryPrice",
    "checkoutRequest.fulfillmentMethod.deliveryAddress.": "apartmentNumber coordinates floor formattedAddress postCode",
  };
  const optionals = Object.entries(fields).flatMap(([place, labels]) =>
    labels.split(" ").map((label) => place + label),
  );
  expect(examineSchema(PlacePhoneOrderRequest, placeRequest)).toEqual({
    written: placeRequest,
    optionals: optionals.sort(),
    unnoticed: ["checkoutRequest.draft", "checkoutRequest.fulfillmentMethod.deliveryAddress.extra"],
  });
  expect(PlacePhoneOrderRequest.show(unsafeDecode(PlacePhoneOrderRequest, placeRequest))).toContain("waiterPin: ***");
});

const item = { note: null, productKey: pizza, quantity: 1, trackingId: null };
test.each<readonly [Any, Json]>([
  [CheckoutFulfillmentMethod, { tag: "Takeaway" }],
  [CheckoutFulfillmentMethod, { tag: "DineIn", location: { tag: "Table", number: 7 } }],
  [ExtraDiscountPrize, { tag: "PriceDiscount", contents: 12.5 }],
  [ItemList, { tag: "CrossSelling", kind: null, place: "Creator" }],
  [ItemList, { tag: "LastOrder" }],
  [FulfillmentTimeId, { tag: "ASAP", minutes: 60 }],
  [FulfillmentTimeId, { tag: "SpecificTime", contents: "2024-03-05T18:30:00.000Z" }],
  [CheckoutError, { tag: "OrderValueTooLow", actualValue: 20, currency: "PLN", limit: 30 }],
  [CheckoutError, { tag: "RequestedDeliveryTimeTooShort", difference: 90.5 }],
  [CheckoutError, { tag: "PromotionValidationErrors", contents: [{ message: "no", path: ["a", "b"] }] }],
  [CheckoutError, { tag: "PaymentError", contents: { tag: "OtherError", contents: "Declined" } }],
  [
    CheckoutError,
    { tag: "ItemError", groupIndex: 2, itemError: { tag: "InvalidQuantity", requestedQuantity: 0 }, name: null },
  ],
  [
    CheckoutError,
    {
      tag: "ItemError",
      groupIndex: 2,
      itemError: { tag: "FatalError", contents: { tag: "TooManyParts" } },
      name: "Pizza",
    },
  ],
  [checkoutResult(int), { tag: "CheckoutSuccess", errors: [{ tag: "InvalidVatId" }], result: 5 }],
  [checkoutResult(int), { tag: "CheckoutFailure", errors: [], fatalError: [{ tag: "InvalidCoupon" }] }],
  [
    SplitDineInOrderRequest,
    {
      destination: [{ draft: {}, items: [item] }],
      orderId: 5,
      restaurantId: 42,
      source: { draft: null, items: [] },
      userNote: null,
    },
  ],
  [
    GetAddressInfoResponse,
    {
      coordinates: null,
      deliveryInfo: {
        averageTime: 40,
        deliveryCost: 7,
        distance: 1250.5,
        freeDeliveryThreshold: null,
        minOrderValue: 30,
        zoneName: "A",
      },
      distance: null,
    },
  ],
  [
    CartState,
    {
      couponCode: null,
      extraDiscount: null,
      items: [{ checkoutTrackingItem: null, key: pizza, note: null, quantity: 1 }],
      promotionalItems: [
        {
          assignment: { tag: "AssignmentToProduct", contents: { product: pizza, productSeq: 1 } },
          input: { tag: "NoInput" },
          promotionId: 7,
          selection: { tag: "UserEnabled", contents: 4 },
          source: { tag: "SourceProductItems", contents: [{ product: pizza, productSeq: 2 }] },
        },
      ],
      restaurantId: 42,
    },
  ],
])("%# is written as it was read", (schema, json) => {
  expect(schema.encode(unsafeDecode(schema, json))).toEqual(json);
});

test("a failed checkout names at least one reason", () => {
  const failure = { tag: "CheckoutFailure", errors: [], fatalError: [] };
  expect(decodeJsonValue(checkoutResult(int), failure)).toEqual({
    ok: false,
    error: "at .fatalError: NonEmptyArray should not be empty",
  });
});

test("a draft's entries are JSON texts; an unreadable one counts as missing", () => {
  const draft = withDraftItem({ userNote: '"hot"', city: "5", own: "x" }, "table", 7);
  expect(draft).toEqual({ userNote: '"hot"', city: "5", own: "x", table: "7" });
  expect([readDraftItem(draft, "userNote"), readDraftItem(draft, "table")]).toEqual(["hot", 7]);
  expect([readDraftItem(draft, "city"), readDraftItem(draft, "origin"), readDraftItem(null, "city")]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
