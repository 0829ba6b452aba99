import { expect, test } from "vitest";
import { addMilliseconds, UTCTime } from "../../../core/utcTime.ts";
import { IntegrationId, OrderId, StaffId } from "../../../model/ids.ts";
import type { InvalidationSource } from "../../../model/orders/confirmation.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { orderChanges, ticketsDue } from "./externallyConfirmed.ts";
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

const noon = UTCTime("2018-08-01T12:00Z");
const at = (minutes: number): UTCTime => addMilliseconds(noon, minutes * 60_000);
const confirmed = (id: number, minutes: number, due?: number): OrderInfo => ({
  ...sampleOrder,
  id: OrderId(id),
  confirmation: { ...sampleOrder.confirmation!, confirmedAt: at(minutes) },
  requestedFulfillmentTime: due === undefined ? undefined : at(due),
});
const [old, fresh, later] = [confirmed(1, -60), confirmed(2, -5), confirmed(3, -60, 120)];
const tomorrow = confirmed(2, -5, 1440);

type Known = readonly number[] | undefined;
test.each<readonly [string, Known, readonly OrderInfo[] | undefined, readonly OrderInfo[], Known]>([
  ["at the very first start, what is confirmed from then on", undefined, undefined, [old, confirmed(4, 0)], [4]],
  ["after a restart, what hasn't been cooked yet", [1], undefined, [confirmed(5, -60), old, fresh, later], [2, 3]],
  ["later on, whatever is new", [1], [old], [old, later], [3]],
  ["what older live data bring back, not again", [2], [old], [old, fresh], []],
])("tickets are due %s", (_, ids, before, orders, due) => {
  const begun = addMilliseconds(noon, 300); // in the second that the backend calls noon
  const look = { begun, now: at(2), orders, planned: [] };
  const { changes } = ticketsDue({ before, known: ids?.map(OrderId) }, look);
  expect(changes.map(({ order }) => order.id)).toEqual(due);
});

test("an order that is moved to another day gets its ticket on that day, too, unless it is only still there", () => {
  const knownAfter = (before: readonly OrderInfo[] | undefined, planned: OrderInfo) =>
    ticketsDue({ before, known: [OrderId(2)] }, { begun: noon, now: at(2), orders: [], planned: [planned] }).known;
  expect([knownAfter([fresh], tomorrow), knownAfter(undefined, tomorrow)]).toEqual([[], []]);
  expect(knownAfter([tomorrow], tomorrow)).toEqual([2]);
});
