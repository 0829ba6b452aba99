import { expect, test } from "vitest";
import { decodeJsonValue } from "../../core/jsonText.ts";
import type { Any, Json } from "../../core/schema.ts";
import { examineSchema } from "../examineSchema.fixture.ts";
import { DineInLocation } from "../places.ts";
import { ConfirmationSource, InvalidationSource } from "./confirmation.ts";
import { ItemAttributes } from "./itemAttributes.ts";
import { ConfirmOrderResult, OrderInfo, OrderInfoFulfillment } from "./orderInfo.ts";
import { ArchiveOrderRequest, InvalidateOrderRequest, SetBadgeResponse } from "./orderRequests.ts";
import { OrderOrigin } from "./origin.ts";
import { PaymentMethod, SplitPaymentInfo, Tip } from "./payment.ts";
import { OrderFulfillmentMethod, RestaurantPhoneCall } from "./phoneCall.ts";
import { ServingArea } from "./servingArea.ts";
import { Archivization, CouponInfo } from "./sideRecords.ts";
import { wholeOrder } from "./wholeOrder.fixture.ts";

test("a whole order is read and written, and each of its faults is named", () => {
  const ofLine = ["description.vatRate", "itemInfoId", "itemLifecycle", "note"];
  const ofOrder = `
    archivization confirmation correctedTotal crmContent customerCompletedOrders deletedItems externalConfirmationStatus
    externalId externalSourceName invalidation invoiceInfo orderedAt previousReview receiptInfo requestedFulfillmentTime
    shortId splitPaymentInfo tip userBadge userId userNote vatId waiterName
    confirmation.message confirmation.source.staffName confirmation.source.terminalId
    confirmation.source.vekConfirmationType
    crmContent.actionUrl
    customer.email customer.name customer.originalPhone customer.phone
    externalId.displayId
    fulfillmentMethod.deliveryAddress.apartmentNumber fulfillmentMethod.deliveryAddress.coordinates
    fulfillmentMethod.deliveryAddress.floor fulfillmentMethod.deliveryAddress.formattedAddress
    fulfillmentMethod.deliveryAddress.postCode fulfillmentMethod.deliveryZoneName
    fulfillmentMethod.distanceFromRestaurant
    generatedCoupons.expiresOn
    invalidation.message invalidation.refunded
    items.description.productParts.category items.description.productParts.vatRate
    receiptInfo.number receiptInfo.preparedOnly receiptInfo.printerType receiptInfo.receiptType receiptInfo.total
    receiptInfo.url`;
  const ofLines = ["items", "deletedItems"].flatMap((lines) => ofLine.map((field) => `${lines}.${field}`));
  expect(examineSchema(OrderInfo, wholeOrder)).toEqual({
    written: wholeOrder,
    optionals: [...ofOrder.trim().split(/\s+/), ...ofLines].sort(),
    unnoticed: ["fulfillmentMethod.deliveryAddress.extra"],
  });
});

const entity = { id: "3d0f6a1e-0a55-4b6e-8f6e-6f1f6b1f0c11", name: "Soup" };

test.each<readonly [Any, Json, unknown]>([
  [OrderOrigin, { tag: "Phone" }, { tag: "Phone" }],
  [OrderOrigin, { tag: "Custom", contents: "Fair" }, { tag: "Custom", contents: "Fair" }],
  [PaymentMethod, "Card", "Card"],
  [Tip, { tag: "Tip", contents: 12.5 }, { tag: "Tip", contents: 1250 }],
  [ConfirmationSource, { tag: "PR", staffId: 3, staffName: "Ann" }, { tag: "PR", staffId: 3, staffName: "Ann" }],
  [ConfirmationSource, { tag: "System", status: "PaymentTimeout" }, { tag: "System", status: "PaymentTimeout" }],
  [ConfirmationSource, { tag: "Unknown" }, { tag: "Unknown" }],
  [InvalidationSource, { tag: "RestaurantStaff", contents: 7 }, { tag: "RestaurantStaff", contents: 7 }],
  [DineInLocation, { tag: "Table", number: 7 }, { tag: "Table", number: 7 }],
  [OrderInfoFulfillment, { tag: "DineIn", location: null }, { tag: "DineIn", location: undefined }],
  [ConfirmOrderResult, { tag: "Confirmed", status: false }, { tag: "Confirmed", status: false }],
  [SetBadgeResponse, null, undefined],
  [SetBadgeResponse, "Bang", "Bang"],
  [
    CouponInfo,
    { code: "A", expiresOn: null, promotionName: "B" },
    { code: "A", expiresOn: undefined, promotionName: "B" },
  ],
  [
    ArchiveOrderRequest,
    { orderId: 1, restaurantId: 2, staffPIN: null },
    { orderId: 1, restaurantId: 2, staffPIN: undefined },
  ],
  [
    OrderFulfillmentMethod,
    { tag: "CourierPickup", deliveryFee: 5, pickupCode: "K1" },
    { tag: "CourierPickup", deliveryFee: 500, pickupCode: "K1" },
  ],
  [
    ItemAttributes,
    { tag: "LegacyAttributes", payload: { any: ["thing"] }, text: null },
    { tag: "LegacyAttributes", payload: { any: ["thing"] }, text: undefined },
  ],
  [
    ItemAttributes,
    {
      tag: "ExternalProductAttributes",
      category: entity,
      externalModifiers: [{ modifierItemId: null, name: "Dill", quantity: 1, value: 0.5, vatRate: null }],
      productId: entity.id,
      vatRate: "VatB",
    },
    {
      tag: "ExternalProductAttributes",
      category: entity,
      externalModifiers: [{ modifierItemId: undefined, name: "Dill", quantity: 1, value: 50, vatRate: undefined }],
      productId: entity.id,
      vatRate: "VatB",
    },
  ],
])("%# reads and is written as it stands", (schema, json, value) => {
  expect(decodeJsonValue(schema, json)).toEqual({ ok: true, value });
  expect(schema.encode(value)).toEqual(json);
});

test.each<readonly [Any, Json, string]>([
  [OrderOrigin, "Phone", "Expected Object"],
  [PaymentMethod, { tag: "Card" }, "Expected String"],
  [SplitPaymentInfo, { cardAmount: 1, cashAmount: 2 }, "Expected String"],
  [Tip, { tag: "Tip", amount: 2 }, "Expected Number"],
  [Archivization, { staffId: 3, staffName: "Ann" }, "Expected String"],
  [ConfirmationSource, { tag: "Robot" }, 'Invalid sum type tag: "Robot"'],
  [OrderInfo, { ...wholeOrder, items: [{}] }, "at .items: at [0]: Expected Array"],
  [OrderInfo, { ...wholeOrder, deletedItems: [[]] }, "at .deletedItems: at [0]: Expected Object"],
  [OrderInfo, { ...wholeOrder, state: "Archived" }, 'at .state: Invalid enum tag value: "Archived"'],
])("%# is refused", (schema, json, error) => {
  expect(decodeJsonValue(schema, json)).toEqual({ ok: false, error });
});

test("a phone call with the caller's last order", () => {
  const parameter = {
    choice: { id: { tag: "CustomParameterChoice", contents: entity.id }, name: "Large" },
    parameter: { id: { tag: "CustomParameter", contents: entity.id }, name: "Size" },
  };
  const extra = { modifierItem: entity, quantity: 1, value: 2, variant: [parameter] };
  const modifier = {
    addedItems: [extra],
    includedItems: [extra],
    modifier: entity,
    removedItems: [extra],
    value: 4,
    vatRate: { tag: "IncludedInProduct" },
  };
  const attributes = {
    tag: "ProductAttributes",
    modifiers: [modifier],
    parameters: [parameter],
    productParts: [
      {
        category: entity,
        modifiers: [modifier],
        parameters: [parameter],
        product: entity,
        value: 12,
        variant: [parameter],
        vatRate: "VatB",
      },
    ],
    vatRate: "VatA",
  };
  const call = {
    isActive: true,
    lastOrder: {
      fulfillmentMethod: {
        tag: "DineIn",
        location: { tag: "ServingLocation", areaId: 3, areaName: "Garden", pointName: "G4" },
      },
      items: [{ attributes, name: "Soup", note: "hot", quantity: 1 }],
    },
    phoneNumber: "+48600100200",
    recentlyOrderedItems: ["Soup"],
    restaurantId: 42,
    userBadge: "Dollar",
    userFullname: "Jan",
    userOrdersCount: 3,
  };
  expect(examineSchema(RestaurantPhoneCall, call)).toEqual({
    written: call,
    optionals: [
      "lastOrder",
      "lastOrder.fulfillmentMethod.location",
      "lastOrder.items.attributes.productParts.vatRate",
      "lastOrder.items.attributes.vatRate",
      "lastOrder.items.note",
      "userBadge",
      "userFullname",
      "userOrdersCount",
    ],
    unnoticed: [],
  });
});

test("a serving area with its tables", () => {
  const point = { description: "by the window", name: "G4", position: { x: 10, y: 20 } };
  const area = {
    createdAt: "2024-03-05T10:15:30.500Z",
    id: 3,
    index: 1,
    name: "Garden",
    points: [
      { ...point, shape: { tag: "Rectangle", height: 40, width: 80 } },
      { ...point, shape: { tag: "Circle", diameter: 60 } },
    ],
    restaurantId: 42,
    updatedAt: "2024-03-05T10:15:30.500Z",
  };
  expect(examineSchema(ServingArea, area)).toEqual({ written: area, optionals: ["index"], unnoticed: [] });
});

test("PINs are written but not shown", () => {
  const request = { orderId: 1, restaurantId: 2, reason: "late", waiterPin: 1234 };
  const value = decodeJsonValue(InvalidateOrderRequest, request);
  if (!value.ok) throw new Error(value.error);
  expect(InvalidateOrderRequest.encode(value.value)).toEqual(request);
  expect(InvalidateOrderRequest.show(value.value)).toBe(
    '{ orderId: 1, reason: "late", restaurantId: 2, waiterPin: *** }',
  );
});
