import { expect, test, vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { memoryStorage } from "../../../core/storage.ts";
import { UTCTime } from "../../../core/utcTime.ts";
import { UUID } from "../../../core/uuid.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { PlacePhoneOrderRequest } from "../../../model/checkout/checkoutCalls.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { withDraftItem } from "../../../model/checkout/draftItems.ts";
import type { SentOrder } from "../../../model/checkout/sentOrder.ts";
import { OrderId } from "../../../model/ids.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import type { PrintService } from "../../printing/printService.ts";
import { testSession } from "../../testSession.fixture.ts";
import { followOwedPlacements, followPlacedOrder, newestOrderId, placeOnce } from "./placement.ts";

const noon = UTCTime("2025-03-10T12:00Z");
const never = (): Promise<never> => new Promise(() => {});
const { restaurantId } = testOrder(1);
/** The draft of a cart whose lines have these numbers. */
const draftOf = (...lines: readonly number[]): OrderDraft =>
  withDraftItem(null, "cartState", {
    couponCode: undefined,
    extraDiscount: undefined,
    items: lines.map((line) => ({
      checkoutTrackingItem: { list: undefined, trackingId: UUID(`00000000-0000-4000-8000-00000000000${line}`) },
      key: { tag: "CustomProduct", contents: { name: `${line}`, price: 100 as never, vatRate: undefined } },
      note: undefined,
      quantity: 1,
    })),
    promotionalItems: [],
    restaurantId,
  });

/** A backend that takes every order, and a terminal with its storage. */
function openTill(storage = memoryStorage(), placed: Partial<OrderInfo> = {}) {
  const orders = newRef<readonly OrderInfo[]>([testOrder(1)]);
  const drafts = new Map<OrderId, OrderDraft>();
  const place = (request: PlacePhoneOrderRequest): OrderInfo => {
    const { checkoutRequest, existingOrderId } = request;
    const id = existingOrderId ?? OrderId(orders.read().length + 1);
    const updatedAt = (noon + drafts.size) as UTCTime;
    const order = testOrder(id, { hasOrderDraft: true, restaurantId, updatedAt, ...placed });
    drafts.set(id, checkoutRequest.draft ?? null);
    orders.modify((before) => [...before.filter((one) => one.id !== id), order]);
    return order;
  };
  const placePhoneOrder = vi.fn<Backend["placePhoneOrder"]>(async (request) => ({
    ok: true,
    value: { tag: "CheckoutSuccess", errors: [], result: place(request) },
  }));
  const invalidateOrder = vi.fn<Backend["invalidateOrder"]>(async () => ({
    ok: true,
    value: { invalidation: undefined },
  }));
  const getOrderDraft: Backend["getOrderDraft"] = async ({ orderId }) => ({
    ok: true,
    value: drafts.get(orderId) ?? undefined,
  });
  const printOrder = vi.fn<PrintService["printOrder"]>(async () => {});
  const printOrderChange = vi.fn<PrintService["printOrderChange"]>(async () => {});
  const clock = handClock(noon);
  const env = testSession({
    backend: { getOrderDraft, invalidateOrder, placePhoneOrder },
    menuStore: { menusFull: constDyn(new Map([[restaurantId, emptyMenu]])) },
    now: clock.now,
    orderStore: { addOrder() {}, allOrders: orders.dynamic, syncNow: async () => {} },
    print: { autoPrint: constDyn(true), hasPrinterManagementFeature: true, printOrder, printOrderChange },
    timer: clock.timer,
    userStorage: storage,
  });
  const { signal } = new AbortController();
  return {
    clock,
    env,
    invalidateOrder,
    orders,
    place,
    placePhoneOrder,
    printOrder,
    printOrderChange,
    storage,
    send: (draft: OrderDraft, old?: OrderInfo) => {
      const sent: SentOrder = { draft, invoice: undefined, lastKnownId: newestOrderId(env), old, restaurantId };
      const request = { checkoutRequest: { draft }, existingOrderId: old?.id } as unknown as PlacePhoneOrderRequest;
      return placeOnce(env, { id: "a", mayBeUnderWay: false, request, sent }, signal);
    },
  };
}
const settled = () => new Promise((resolve) => void setTimeout(resolve, 5));
const lost = { ok: false, error: { tag: "NetworkError", contents: "lost" } } as const;

test("an order whose answer was lost isn't placed again, but brought up to date", async () => {
  const { orders, place, placePhoneOrder, printOrder, printOrderChange, send } = openTill();
  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), lost));
  expect((await send(draftOf(1, 2))).ok).toBe(false);
  expect((await send(draftOf(1, 2))).ok).toBe(true);
  expect(placePhoneOrder).toHaveBeenCalledTimes(1);

  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), lost));
  await send(draftOf(3));
  await send(draftOf(3, 4));
  expect(orders.read().map(({ id }) => id)).toEqual([1, 2, 3]);
  await settled();
  expect(printOrder.mock.calls.map(([, { id }]) => id)).toEqual([2, 3]);
  expect(printOrderChange).not.toHaveBeenCalled(); // the test's orders have the same dishes
});

test("an answer that stays away isn't waited for once the order is there", async () => {
  const { clock, place, placePhoneOrder, printOrder, send } = openTill();
  placePhoneOrder.mockImplementationOnce((request) => (place(request), never()));
  const sent = send(draftOf(1));
  await clock.pass(10_000);
  expect(await sent).toMatchObject({ ok: true, value: { id: 2 } });
  await settled();
  expect(printOrder).toHaveBeenCalledOnce();
});

test("one that never arrived is placed, and a refused one is forgotten", async () => {
  const { env, orders, placePhoneOrder, send } = openTill();
  placePhoneOrder.mockResolvedValueOnce(lost);
  await send(draftOf(1));
  await send(draftOf(1));
  expect(orders.read()).toHaveLength(2);

  env.owedPrintouts.placements.forget("a");
  const refusal = { tag: "CheckoutFailure", errors: [], fatalError: [{ tag: "InvalidCoupon" }] } as const;
  placePhoneOrder.mockResolvedValueOnce({ ok: true, value: refusal });
  expect(await send(draftOf(2))).toEqual({ ok: false, error: { tag: "OrderRefused" } });
  expect(env.owedPrintouts.placements.all()).toEqual([]);
});

test("of an order that the browser has sent twice, one is left", async () => {
  const { invalidateOrder, place, placePhoneOrder, send } = openTill();
  placePhoneOrder.mockImplementationOnce(async (request) => {
    place(request);
    return { ok: true, value: { tag: "CheckoutSuccess", errors: [], result: place(request) } };
  });
  await send(draftOf(1));
  await settled();
  expect(invalidateOrder.mock.calls.map(([{ orderId }]) => orderId)).toEqual([2]);
});

test("the receipts into which a new order is split at once are no orders sent twice", async () => {
  const { env, invalidateOrder, place, send } = openTill();
  let reconnect = (): void => {};
  Object.assign(env.orderStore, { syncNow: () => new Promise<void>((resolve) => (reconnect = resolve)) });
  await send(draftOf(1, 2));
  place({ checkoutRequest: { draft: draftOf(2) } } as unknown as PlacePhoneOrderRequest);
  reconnect();
  await settled();
  expect(invalidateOrder).not.toHaveBeenCalled();
});

test("a ticket comes out once, also when the program was closed before the answer", async () => {
  const first = openTill();
  const draft = draftOf(1);
  first.placePhoneOrder.mockImplementationOnce(never);
  void first.send(draft);
  first.storage.setRawItem("draftOrder", JSON.stringify(draft));

  const second = openTill(first.storage);
  const [, end] = runCleanupScope(() => followOwedPlacements(second.env));
  await settled();
  expect(second.printOrder).not.toHaveBeenCalled();
  const placed = second.place({ checkoutRequest: { draft } } as unknown as PlacePhoneOrderRequest);
  await settled();
  followPlacedOrder(second.env, "a", placed);
  await settled();
  expect(second.printOrder.mock.calls.map(([, order]) => order.id)).toEqual([placed.id]);
  expect(second.storage.getRawItem("draftOrder")).toBe(undefined);
  end();
});

test.each<readonly [string, Partial<OrderInfo>, number]>([
  ["has other dishes", {}, 1],
  ["has the same dishes", { items: [] }, 0],
  ["counts as an integration's", { confirmation: { source: { tag: "APIIntegration" } } as never }, 0],
])("of a changed order that %s the changes are printed as often as they must", async (_, placed, times) => {
  const { printOrder, printOrderChange, send } = openTill(memoryStorage(), placed);
  await send(draftOf(1), testOrder(1, { items: [] }));
  await settled();
  expect([printOrder.mock.calls.length, printOrderChange.mock.calls.length]).toEqual([0, times]);
});
