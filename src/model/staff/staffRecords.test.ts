import { expect, test } from "vitest";
import { decodeJsonValue } from "../../core/jsonText.ts";
import { equal, unsafeDecode } from "../../core/schema.ts";
import type { Any, Json } from "../../core/schema.ts";
import { examineSchema } from "../examineSchema.fixture.ts";
import { OrderStageMessage } from "./appEvent.ts";
import { hasDevelopmentFeature, hasPermission, mayAccessInvoices, mayEditInvoices } from "./permissions.ts";
import {
  LoginWithAuthCodeRequest,
  LoginWithAuthCodeResponse,
  LoginWithPhoneNumberResponse,
  LogoutRequest,
  SubscribeMultiRequest,
  UpgradeAvailability,
} from "./sessionRequests.ts";
import { StaffInfo } from "./staffInfo.ts";
import { StaffTransactions, TransactionFilter } from "./transactions.ts";

const restaurant = {
  address: "Długa 12",
  city: "Kraków",
  companyId: 8,
  coordinates: { lat: 50.0614, lon: 19.9366 },
  country: "PL",
  currency: "PLN",
  customOrigins: ["Fair"],
  deliveryAreas: [
    {
      area: [
        { lat: 50, lon: 19 },
        { lat: 51, lon: 20 },
      ],
      areaName: "Centre",
    },
  ],
  enableCoupons: true,
  fiscalizationEnabled: true,
  id: 42,
  logoUrl: "https://pizza.example/logo.png",
  name: "Pizza Place",
  orderNumberPrefix: "A",
  posEnabled: true,
  renderNewMenu: true,
  renderOldMenu: false,
  vekAutomaticCrossSellingEnabled: false,
  vekCallerEnabled: true,
  vekCourierMarketEnabled: false,
  vekCrossSellingEnabled: true,
  vekDeliveryEnabled: true,
  vekInvoicingEnabled: true,
  vekKdsEnabled: true,
  vekManualCrossSellingEnabled: false,
  vekServingLocationsEnabled: true,
  vekTakeawayViaLiveOrdersEnabled: false,
  siteUrl: "https://pizza.example",
  tablesCount: 12,
  timezone: "Europe/Warsaw",
};

const staff = {
  accountId: 5,
  canEditInvoices: false,
  country: "PL",
  developmentFeatures: ["SomethingNew", "WKF"],
  email: "ann@example.com",
  fullName: "Ann Smith",
  isAdmin: false,
  isDeliveryBillingAgent: false,
  isDeliveryBillingManager: false,
  isDispatcher: true,
  isDriver: false,
  isOrderManager: true,
  isSharedAccount: false,
  kdsAccess: true,
  permissions: ["Invoices_Access", "Invoices_Edit"],
  phone: "+48600100200",
  restaurants: [restaurant],
  vekDeliveryBillingEnabled: true,
  vekDeliveryEnabled: true,
  vekDeliveryLocationTrackingEnabled: true,
  vekNotDeliveredReasons: [{ guilty: "Customer", reason: "nobody at home" }],
  vekTelEnabled: true,
  staffId: 12,
  startOfDayOffset: 4,
  supportAdmin: { email: "help@example.com", fullName: "Eve Help", phone: "+48111222333" },
  terminalId: 31,
  timezone: "Europe/Warsaw",
  username: "ann",
};

test("a whole staff record is read and written, and each of its faults is named", () => {
  expect(examineSchema(StaffInfo, staff)).toEqual({
    written: staff,
    optionals: [
      "phone",
      "restaurants.companyId",
      "restaurants.deliveryAreas.areaName",
      "restaurants.logoUrl",
      "restaurants.siteUrl",
      "restaurants.tablesCount",
      "vekNotDeliveredReasons.reason",
    ],
    unnoticed: [],
  });
  const reordered = { ...staff, permissions: [...staff.permissions].reverse() };
  expect(equal(StaffInfo, unsafeDecode(StaffInfo, staff), unsafeDecode(StaffInfo, reordered))).toBe(true);
});

test("invoices are open to order managers with the permission and a restaurant that has the till", () => {
  const rights = (changes: { readonly [field: string]: Json }): readonly boolean[] => {
    const member = unsafeDecode(StaffInfo, { ...staff, ...changes });
    return [mayAccessInvoices(member), mayEditInvoices(member)];
  };
  const withoutTill = { ...restaurant, posEnabled: false };
  expect(rights({})).toEqual([true, true]);
  expect(rights({ restaurants: [withoutTill, restaurant] })).toEqual([true, true]);
  expect(rights({ restaurants: [withoutTill] })).toEqual([false, false]);
  expect(rights({ isOrderManager: false })).toEqual([false, false]);
  expect(rights({ permissions: ["Invoices_Access"] })).toEqual([true, false]);
  expect(rights({ permissions: ["Invoices_Edit", "invoices_access"] })).toEqual([false, false]);
  const member = unsafeDecode(StaffInfo, staff);
  expect([hasDevelopmentFeature(member, "WKF"), hasDevelopmentFeature(member, "Preorder")]).toEqual([true, false]);
  expect(hasPermission(member, "Kds_Access")).toBe(false);
});

test("a staff member's transactions", () => {
  const amounts = { amountCard: 10.5, amountCash: 0, amountOnline: 3 };
  const createdAt = "2024-03-05T10:15:30.500Z";
  const transactions = [
    { tag: "Order", orderId: 1, shortId: "A1" },
    { tag: "Delivery", deliveryJobId: 7, mOrderId: 1, orderShortId: "A1", tripDisplayedId: 3 },
    { tag: "Withdrawal" },
    { tag: "Settlement" },
  ].map((transactionType) => ({ ...amounts, createdAt, transactionType }));
  const json = { summary: { ...amounts, staffId: 12, staffName: "Ann" }, transactions };
  const optionals = ["transactionType.mOrderId", "transactionType.orderShortId", "transactionType.shortId"];
  expect(examineSchema(StaffTransactions, json)).toEqual({
    written: json,
    optionals: optionals.map((field) => `transactions.${field}`),
    unnoticed: [],
  });
});

test("a filter of transactions is written in the order of their kinds", () => {
  const filter = unsafeDecode(TransactionFilter, ["Settlement", "Order"]);
  expect(TransactionFilter.encode(filter)).toEqual(["Order", "Settlement"]);
});

test.each<readonly [Any, unknown, Json]>([
  [LogoutRequest, undefined, []],
  [UpgradeAvailability, "AlreadyUpToDate", "AlreadyUpToDate"],
  [
    LoginWithPhoneNumberResponse,
    { tag: "LoginWithPhoneNumberStaffNotFound" },
    { tag: "LoginWithPhoneNumberStaffNotFound" },
  ],
  [
    OrderStageMessage,
    { orderId: 1, stage: "Received", time: undefined },
    { orderId: 1, stage: "Received", time: null },
  ],
  [SubscribeMultiRequest, { deviceId: "d-1", fcmToken: undefined }, { deviceId: "d-1", fcmToken: null }],
])("%# is written as it stands", (schema, value, json) => {
  expect(schema.encode(value)).toEqual(json);
  expect(decodeJsonValue(schema, json)).toEqual({ ok: true, value });
});

test("logs show no code and no token", () => {
  const request = { code: "123456", deviceInfo: undefined, deviceName: "Till" };
  expect(LoginWithAuthCodeRequest.show(request)).toBe('{ code: ***, deviceInfo: Nothing, deviceName: "Till" }');
  const response = { tag: "LoginWithAuthCodeSuccess", authToken: "abc" } as const;
  expect(LoginWithAuthCodeResponse.show(response)).toBe("(LoginWithAuthCodeSuccess { authToken: *** })");
});
