import { expect, test } from "vitest";
import { UTCTime } from "../../../core/utcTime.ts";
import { IntegrationId, StaffId } from "../../../model/ids.ts";
import type { InvalidationSource } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { orderChanges } from "./externallyConfirmed.ts";
import { sampleOrder } from "./sampleOrder.ts";

const cancelledBy = (originator: InvalidationSource): OrderInfo => ({
  ...sampleOrder,
  invalidation: { invalidatedAt: UTCTime("2018-08-01T13:00Z"), message: undefined, originator, refunded: undefined },
});
const byIntegration = cancelledBy({ tag: "CancelledByAPIIntegration", contents: IntegrationId(1) });
const byStaff = cancelledBy({ tag: "RestaurantStaff", contents: StaffId(1) });

test.each<readonly [string, OrderInfo | undefined, OrderInfo, boolean]>([
  ["a new order", undefined, sampleOrder, true],
  ["the same order, loaded again", sampleOrder, { ...sampleOrder }, false],
  ["a changed order", sampleOrder, { ...sampleOrder, items: [] }, true],
  ["an order that the integration cancels", sampleOrder, byIntegration, true],
  ["an order that staff cancel at a terminal, which prints that itself", sampleOrder, byStaff, false],
  ["a cancelled order that changes", byIntegration, { ...byIntegration, isDispatched: false }, false],
  ["an order that comes cancelled", undefined, byIntegration, false],
])("%s", (_, mPreviousOrder, order, isPrinted) => {
  const changes = orderChanges(mPreviousOrder ? [mPreviousOrder] : [], [order]);
  expect(changes).toEqual(isPrinted ? [{ order, mPreviousOrder }] : []);
});
