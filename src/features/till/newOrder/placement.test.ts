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
import { newestOrderId } from "./placedOrders.ts";
import { followOwedPlacements, followPlacedOrder, placeOnce } from "./placement.ts";
import type { UnansweredAttempt } from "./placement.ts";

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
  const getOrderDetails: Backend["getOrderDetails"] = async ({ orderId }) => ({
    ok: true,
    value: { order: orders.read().find(({ id }) => id === orderId)! },
  });
  const printOrder = vi.fn<PrintService["printOrder"]>(async () => {});
  const printOrderChange = vi.fn<PrintService["printOrderChange"]>(async () => {});
  const clock = handClock(noon);
  const env = testSession({
    backend: { getOrderDetails, getOrderDraft, invalidateOrder, placePhoneOrder },
    menuStore: { menusFull: constDyn(new Map([[restaurantId, emptyMenu]])) },
    now: clock.now,
    orderStore: { addOrder() {}, allOrders: orders.dynamic, syncNow: async () => {} },
    print: { autoPrint: constDyn(true), hasPrinterManagementFeature: true, printOrder, printOrderChange },
    timer: clock.timer,
    userStorage: storage,
  });
  const { signal } = new AbortController();
  let unanswered: UnansweredAttempt | undefined;
  return {
    cancel: (id: number) =>
      orders.modify((before) =>
        before.map((one) => (one.id === id ? { ...one, invalidation: { message: undefined } as never } : one)),
      ),
    change: (id: number, draft: OrderDraft) => drafts.set(OrderId(id), draft),
    clock,
    env,
    invalidateOrder,
    orders,
    place,
    placePhoneOrder,
    printOrder,
    printOrderChange,
    storage,
    send: async (draft: OrderDraft, old?: OrderInfo) => {
      const lastKnownId = unanswered?.sent.lastKnownId ?? newestOrderId(env);
      const sent: SentOrder = { draft, invoice: undefined, lastKnownId, old, restaurantId };
      const request = { checkoutRequest: { draft }, existingOrderId: old?.id } as unknown as PlacePhoneOrderRequest;
      const answer = await placeOnce(env, { id: "a", originalDraft: undefined, request, sent, unanswered }, signal);
      const drafts = [draft, ...(unanswered?.drafts ?? [])];
      unanswered = answer.ok ? undefined : { sent, drafts, since: undefined };
      return answer;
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
  await settled();

  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), lost));
  await send(draftOf(3));
  await send(draftOf(3, 4));
  expect(orders.read().map(({ id }) => id)).toEqual([1, 2, 3]);
  await settled();
  expect(printOrder.mock.calls.map(([, { id }]) => id)).toEqual([2, 3]);
  expect(printOrderChange).not.toHaveBeenCalled(); // the test's orders have the same dishes
});

test("whose answers all get lost, the order and its change are there once, and nothing stays owed", async () => {
  const { env, orders, place, placePhoneOrder, send } = openTill();
  placePhoneOrder.mockImplementation(async (request) => (place(request), lost));
  await send(draftOf(1));
  await send(draftOf(1, 2));
  expect((await send(draftOf(1, 2))).ok).toBe(true);
  await settled();
  expect(orders.read().map(({ id }) => id)).toEqual([1, 2]);
  expect(env.owedPrintouts.placements.all()).toEqual([]);
});

test("a dish that was added after a lost answer arrives, also when its own call fails at first", async () => {
  const { orders, place, placePhoneOrder, send } = openTill();
  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), lost)).mockResolvedValueOnce(lost);
  await send(draftOf(1));
  await send(draftOf(1, 2));
  await send(draftOf(1, 2));
  expect(placePhoneOrder.mock.calls.map(([{ existingOrderId }]) => existingOrderId)).toEqual([undefined, 2, 2]);
  expect(orders.read()).toHaveLength(2);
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

test.each([
  ["split", (till: ReturnType<typeof openTill>) => void till.change(2, draftOf(2))],
  ["cancelled", ({ cancel }: ReturnType<typeof openTill>) => cancel(2)],
])("once an order has been %s, one like an earlier attempt is no order sent twice", async (_, touch) => {
  const till = openTill();
  till.placePhoneOrder.mockResolvedValueOnce(lost);
  await till.send(draftOf(1));
  let reconnect = (): void => {};
  const wait = () => new Promise<void>((resolve) => (reconnect = resolve));
  const sending = till.send(draftOf(1, 2));
  Object.assign(till.env.orderStore, { syncNow: wait });
  await sending;
  touch(till);
  till.place({ checkoutRequest: { draft: draftOf(1) } } as unknown as PlacePhoneOrderRequest);
  reconnect();
  await settled();
  expect(till.orders.read()).toHaveLength(3);
  expect(till.invalidateOrder).not.toHaveBeenCalled();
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
