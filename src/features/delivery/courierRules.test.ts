import { expect, test } from "vitest";
import { UTCTime } from "../../core/utcTime.ts";
import type { Cancellation, ExternalCourierJob, ExternalCourierState } from "../../model/delivery/externalCourier.ts";
import { OrderId, RestaurantId } from "../../model/ids.ts";
import { canChangeExternalCourier, isPastEstimate } from "./courierRules.ts";

const job = (state: ExternalCourierState, cancellable: Cancellation): ExternalCourierJob => ({
  courier: {
    tag: "Unknown",
    info: {
      cancellable,
      currency: undefined,
      eta: undefined,
      etaUTC: undefined,
      externalId: undefined,
      price: undefined,
      providerName: "Rider",
      state,
    },
  },
  id: 1,
  isAccepted: false,
  orderId: OrderId(2),
  restaurantId: RestaurantId(3),
  scheduledTime: UTCTime("2024-03-05T10:00Z"),
});

test("a courier can be changed before he is booked, after it has failed, and for free once accepted", () => {
  const can = (tag: Exclude<ExternalCourierState["tag"], "Estimate">, cancellable: Cancellation): boolean =>
    canChangeExternalCourier(job({ tag }, cancellable));
  const estimate = job({ tag: "Estimate", validUntil: undefined }, "NonCancellable");
  expect([isPastEstimate(estimate), canChangeExternalCourier(estimate)]).toEqual([false, true]);
  expect([can("Accepted", "Cancellable"), can("Accepted", "CancellableWithFee")]).toEqual([true, false]);
  expect([can("Rejected", "NonCancellable"), can("PickupStarted", "Cancellable")]).toEqual([true, false]);
  expect(isPastEstimate(job({ tag: "Failed" }, "Cancellable"))).toBe(true);
});
