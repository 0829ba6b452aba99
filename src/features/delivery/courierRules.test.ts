import { expect, test } from "vitest";
import type { Cancellation, ExternalCourierJob, ExternalCourierState } from "../../model/delivery/externalCourier.ts";
import { testCourierJob } from "../../model/delivery/testCourierJob.fixture.ts";
import { canChangeExternalCourier, isPastEstimate } from "./courierRules.ts";

const job = (state: ExternalCourierState, cancellable: Cancellation): ExternalCourierJob =>
  testCourierJob({ cancellable, state });

test("a courier can be changed before he is booked, after it has failed, and for free once accepted", () => {
  const can = (tag: Exclude<ExternalCourierState["tag"], "Estimate">, cancellable: Cancellation): boolean =>
    canChangeExternalCourier(job({ tag }, cancellable));
  const estimate = job({ tag: "Estimate", validUntil: undefined }, "NonCancellable");
  expect([isPastEstimate(estimate), canChangeExternalCourier(estimate)]).toEqual([false, true]);
  expect([can("Accepted", "Cancellable"), can("Accepted", "CancellableWithFee")]).toEqual([true, false]);
  expect([can("Rejected", "NonCancellable"), can("PickupStarted", "Cancellable")]).toEqual([true, false]);
  expect(isPastEstimate(job({ tag: "Failed" }, "Cancellable"))).toBe(true);
});
