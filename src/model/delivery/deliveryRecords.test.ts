import { expect, test } from "vitest";
import { decodeJsonValue } from "../../core/jsonText.ts";
import type { Any, Json } from "../../core/schema.ts";
import { examineSchema } from "../examineSchema.fixture.ts";
import { DeliveryJob, DeliveryPaymentMethod, DeliveryRef, DeliveryStatus, TripRef } from "./deliveryJob.ts";
import { ChangeDeliveryJobStatusRequest, GetStateUpdateRequest, StateUpdate } from "./deliveryRequests.ts";
import {
  AutoTripsMode,
  DeliveryJobFilter,
  deliveryJobFilterChoices,
  deliveryJobFilterLabel,
} from "./deliverySettings.ts";
import { AccountTransaction, AccountTransactionType } from "./driverAccount.ts";
import {
  CourierProviderClientError,
  ExternalCourier,
  ExternalCourierJob,
  UpdateExternalCourier,
} from "./externalCourier.ts";

const time = "2024-03-05T10:15:30.500Z";

const job = {
  createdAt: time,
  currency: "PLN",
  customerRemarks: "ring twice",
  deliveryAtExactTime: false,
  deliveryRef: { tag: "OrderDelivery", orderId: 77, shortOrderId: "A17" },
  deliveryTime: time,
  destination: {
    address: {
      apartmentNumber: "5",
      city: "Kraków",
      coordinates: { lat: 50.0614, lon: 19.9366 },
      country: "PL",
      extra: { placeId: 1 },
      floor: "2",
      formattedAddress: "Długa 12/5",
      postCode: "31-147",
      street: "Długa",
      streetNumber: "12",
    },
    deliveryCostForRestaurant: 6.5,
    deliveryZoneName: "Centre",
    name: "Jan",
    phone: "+48600100200",
  },
  id: 900,
  index: 2,
  note: "back door",
  paymentDue: 61.5,
  paymentMethod: { tag: "Mixed", cardAmount: 40, cashAmount: 21.5 },
  restaurantId: 42,
  status: {
    tag: "Delivered",
    completedAt: time,
    failureReason: { guilty: "Driver", reason: "late" },
    paidByBankTransfer: 0,
    paidByCard: 40,
    paidInCash: 21.5,
  },
  tripRef: { tag: "TripIdRef", contents: 17 },
  updatedAt: time,
  value: 61.5,
};

const jobOptionals = [
  "customerRemarks",
  "deliveryRef.shortOrderId",
  "deliveryTime",
  "destination.address",
  "destination.address.apartmentNumber",
  "destination.address.coordinates",
  "destination.address.floor",
  "destination.address.formattedAddress",
  "destination.address.postCode",
  "destination.deliveryCostForRestaurant",
  "destination.deliveryZoneName",
  "destination.name",
  "destination.phone",
  "note",
  "status.failureReason",
  "status.failureReason.reason",
  "status.paidByBankTransfer",
  "tripRef",
  "value",
];

test("a whole delivery job is read and written, and each of its faults is named", () => {
  expect(examineSchema(DeliveryJob, job)).toEqual({
    written: job,
    optionals: jobOptionals,
    unnoticed: ["destination.address.extra"],
  });
});

test("an update of the deliveries", () => {
  const location = {
    accuracy: 12.5,
    altitude: 210,
    bearing: 90,
    coordinates: { lat: 50, lon: 19.5 },
    isFromMockProvider: false,
    mockLocationsEnabled: false,
    provider: "gps",
    speed: 8.5,
    time,
  };
  const trip = {
    accountId: 5,
    createdAt: time,
    displayedId: 3,
    driverId: 12,
    finishedAt: time,
    id: 17,
    note: "two bags",
    startedAt: time,
    status: "InProgress",
    updatedAt: time,
  };
  const update = {
    complete: true,
    deliveryJobInfos: [{ deliveryJob: job, distanceFromRestaurant: 2700.5 }],
    driverLocations: [{ driverId: 12, location }],
    drivers: [
      { name: "Ola", onDuty: true, phoneNumber: "600100200", restaurantIds: [42, 43], staffId: 12, updatedAt: time },
    ],
    timestamp: time,
    trips: [trip],
  };
  expect(examineSchema(StateUpdate, update)).toEqual({
    written: update,
    optionals: [
      "complete",
      ...jobOptionals.map((field) => `deliveryJobInfos.deliveryJob.${field}`),
      "deliveryJobInfos.distanceFromRestaurant",
      "driverLocations.location.altitude",
      "driverLocations.location.bearing",
      "driverLocations.location.isFromMockProvider",
      "driverLocations.location.mockLocationsEnabled",
      "driverLocations.location.speed",
      "drivers.phoneNumber",
      "timestamp",
      "trips.driverId",
      "trips.finishedAt",
      "trips.note",
      "trips.startedAt",
    ],
    unnoticed: ["deliveryJobInfos.deliveryJob.destination.address.extra"],
  });
});

test("an entry of a driver's account", () => {
  const earnings = {
    tag: "CalculatedEarnings",
    formula: {
      deliveryFeesPercentage: 10,
      deliveryJobRate: 5,
      distanceRate: 1.2,
      holidayHourRate: 30,
      tripRate: 2,
      workdayHourRate: 25,
    },
    formulaName: "Standard",
    input: {
      deliveryFees: 80,
      manualAdjustment: -5,
      totalDeliveryJobs: 11,
      totalDistance: 42.5,
      totalTimeHoliday: 3600.5,
      totalTimeWorkday: 7200,
      totalTrips: 4,
    },
    period: { from: time, to: time },
  };
  const entry = {
    amount: -120.5,
    createdAt: time,
    driverId: 12,
    note: "March",
    transactionId: 1,
    transactionType: earnings,
  };
  const rates = Object.keys(earnings.formula).map((rate) => `transactionType.formula.${rate}`);
  expect(examineSchema(AccountTransaction, entry)).toEqual({
    written: entry,
    optionals: ["note", ...rates],
    unnoticed: [],
  });
});

test("a booked courier", () => {
  const info = {
    cancellable: "CancellableWithFee",
    currency: "PLN",
    eta: 25,
    etaUTC: time,
    externalId: "w-1",
    price: 15.9,
    providerName: "Wolt Drive",
    state: { tag: "Estimate", validUntil: time },
  };
  const courier = { tag: "WoltDrive", coordinates: { lat: 50, lon: 19.5 }, id: "w-1", info, isAsap: true };
  const booked = { courier, id: 5, isAccepted: true, orderId: 77, restaurantId: 42, scheduledTime: time };
  const optionals = ["currency", "eta", "etaUTC", "externalId", "price", "state.validUntil"];
  expect(examineSchema(ExternalCourierJob, booked)).toEqual({
    written: booked,
    optionals: optionals.map((field) => `courier.info.${field}`),
    unnoticed: [],
  });
  const other = { tag: "GlovoOnDemand", info: { ...info, state: { tag: "Accepted" } }, quoteId: null };
  expect(decodeJsonValue(ExternalCourier, other)).toMatchObject({ ok: true, value: { quoteId: undefined } });
});

test.each<readonly [Any, Json, unknown]>([
  [DeliveryPaymentMethod, "Cash", { tag: "Cash" }],
  [DeliveryPaymentMethod, "Card", { tag: "Card" }],
  [DeliveryPaymentMethod, { tag: "BankTransfer" }, { tag: "BankTransfer" }],
  [DeliveryRef, { tag: "OtherDelivery" }, { tag: "OtherDelivery" }],
  [
    DeliveryRef,
    { tag: "ExternalDelivery", externalId: null, source: "Hub" },
    { tag: "ExternalDelivery", externalId: undefined, source: "Hub" },
  ],
  [DeliveryStatus, { tag: "NotDelivered", failureReason: null }, { tag: "NotDelivered", failureReason: undefined }],
  [TripRef, { tag: "ExternalCourierJobRef", contents: 5 }, { tag: "ExternalCourierJobRef", contents: 5 }],
  [AccountTransactionType, { tag: "Loan" }, { tag: "Loan" }],
  [
    AccountTransactionType,
    {
      tag: "TripTransaction",
      amountsList: [{ subamount: 3.5, timestamp: null }],
      displayedId: 3,
      tripId: 17,
      tripTransactionType: "CardPaymentsConfirmation",
    },
    {
      tag: "TripTransaction",
      amountsList: [{ subamount: 350, timestamp: undefined }],
      displayedId: 3,
      tripId: 17,
      tripTransactionType: "CardPaymentsConfirmation",
    },
  ],
  [GetStateUpdateRequest, { updateKind: { tag: "Initial" } }, { updateKind: { tag: "Initial" } }],
  [
    ChangeDeliveryJobStatusRequest,
    { deliveryJobId: 900, deliveryStatus: { tag: "Delivered", failureReason: null } },
    { deliveryJobId: 900, deliveryStatus: { tag: "Delivered", failureReason: undefined } },
  ],
  [
    UpdateExternalCourier,
    { deliveryJobId: 900, orderId: 77, provider: null, restaurantId: 42 },
    { deliveryJobId: 900, orderId: 77, provider: undefined, restaurantId: 42 },
  ],
  [
    CourierProviderClientError,
    { tag: "ConnectionError", message: "down" },
    { tag: "ConnectionError", message: "down" },
  ],
  [DeliveryJobFilter, { tag: "LastHours", contents: 12 }, { tag: "LastHours", contents: 12 }],
  [AutoTripsMode, { tag: "OnlyAuto" }, { tag: "OnlyAuto" }],
])("%# reads and is written as it stands", (schema, json, value) => {
  expect(decodeJsonValue(schema, json)).toEqual({ ok: true, value });
  expect(schema.encode(value)).toEqual(json);
});

test("a recipient's payment is also read as an object, but no other bare name", () => {
  expect(decodeJsonValue(DeliveryPaymentMethod, { tag: "Cash" })).toEqual({ ok: true, value: { tag: "Cash" } });
  for (const name of ["BankTransfer", "Mixed"]) {
    expect(decodeJsonValue(DeliveryPaymentMethod, name)).toEqual({ ok: false, error: "Invalid PaymentMethod" });
  }
});

test("the choices of the delivery filter", () => {
  expect(deliveryJobFilterChoices.map(deliveryJobFilterLabel)).toEqual([
    "Last 12 hour(s)",
    "Last 24 hour(s)",
    "Only today",
    "Hide completed and cancelled",
  ]);
});
