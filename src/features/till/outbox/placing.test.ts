import { describe, expect, test, vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { abortable } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { memoryTexts } from "../../../device/sharedTexts.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { readDraftItem, withDraftItem } from "../../../model/checkout/draftItems.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { testOrder as anyOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import { changed, inTrip, testJob, testTrip } from "../../delivery/deliveries.fixture.ts";
import type { Session } from "../../session.ts";
import { draftOf, requestOf, restaurantId } from "./outgoing.fixture.ts";
import { changesOf } from "./sentDrafts.ts";
import { lost, never, openRestaurant, openTill, settled, unbilled } from "./tillWindow.fixture.ts";
import type { Till } from "./tillWindow.fixture.ts";

const testOrder = (id: number, changes: Partial<OrderInfo> = {}): OrderInfo =>
  anyOrder(id, { invoiceInfo: undefined, ...changes });

test("an order whose answer was lost isn't placed again, but brought up to date", async () => {
  const { orders, place, placePhoneOrder, printOrder, printOrderChange, send } = await openTill();
  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), lost));
  expect(await send(draftOf(1, 2))).toBe("Unanswered");
  expect(await send(draftOf(1, 2))).toBe(2);
  expect(placePhoneOrder).toHaveBeenCalledTimes(1);
  await settled();

  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), lost));
  await send(draftOf(3));
  await send(draftOf(3, 4));
  expect(orders.read().map(({ id }) => id)).toEqual([1, 2, 3]);
  await settled();
  expect(printOrder.mock.calls.map(([, { id }]) => id)).toEqual([2, 3]);
  expect(printOrderChange.mock.calls.map(([change]) => [change.old.items.length, change.new.items.length])).toEqual([
    [1, 2],
  ]);
});

test("whose answers all get lost, the order and its change are there once, and nothing stays owed", async () => {
  const { orders, owed, place, placePhoneOrder, send } = await openTill();
  placePhoneOrder.mockImplementation(async (request) => (place(request), lost));
  await send(draftOf(1));
  await send(draftOf(1, 2));
  expect(await send(draftOf(1, 2))).toBe(2);
  await settled();
  expect(orders.read().map(({ id }) => id)).toEqual([1, 2]);
  expect(owed()).toEqual([]);
});

test("a dish that was added after a lost answer arrives, also when its own call fails at first", async () => {
  const { orders, place, placePhoneOrder, send } = await openTill();
  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), lost)).mockResolvedValueOnce(lost);
  await send(draftOf(1));
  await send(draftOf(1, 2));
  await send(draftOf(1, 2));
  expect(placePhoneOrder.mock.calls.map(([{ existingOrderId }]) => existingOrderId)).toEqual([undefined, 2, 2]);
  expect(orders.read()).toHaveLength(2);
});

test("what a colleague has changed since a lost answer stays", async () => {
  const { change, place, placePhoneOrder, send } = await openTill();
  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), lost));
  await send(draftOf(1));
  const { draft: seen = null } = placePhoneOrder.mock.calls[0]![0].checkoutRequest;
  change(2, withDraftItem(draftOf(1, 3), "changes", changesOf(seen)));
  expect(await send(draftOf(1, 2))).toMatchObject({ tag: "OrderChanged" });
  expect(placePhoneOrder).toHaveBeenCalledOnce();
});

test("nothing is added to an order that a colleague has finished meanwhile before staff know so", async () => {
  const { orders, place, placePhoneOrder, send } = await openTill();
  const order = place(requestOf(draftOf(1)));
  const finished = { ...order, lifecycle: "Archived" } as const;
  orders.write([finished]);
  const text = "views.newOrder.orderFinished";
  expect(await send(draftOf(1, 2), order, draftOf(1))).toMatchObject({ tag: "OrderChanged", text });
  expect(placePhoneOrder).not.toHaveBeenCalled();
  expect(await send(draftOf(1, 2), finished, draftOf(1))).toBe(2);
});

test.each([
  ["holds beside what staff add", "Cash", "Card", "Card"],
  ["isn't undone by staff who have chosen another one", "Online", "Card", undefined],
  ["stays to be looked at if it names sums", "Cash", "CashAndCard", undefined],
] as const)("a payment that a colleague enters meanwhile %s", async (_, wanted, entered, sent) => {
  const { orders, place, placePhoneOrder, send } = await openTill();
  const order = place(requestOf(draftOf(1)));
  orders.write([{ ...order, paymentMethod: entered }]);
  const old = { ...order, paymentMethod: "Cash" } as const;
  const changes = { paymentMethod: wanted, vatId: old.vatId };
  const outcome = await send(draftOf(1, 2), old, draftOf(1), changes);
  expect(outcome === order.id).toBe(sent !== undefined);
  expect(placePhoneOrder.mock.calls.map(([call]) => call.checkoutRequest.paymentMethod)).toEqual(sent ? [sent] : []);
});

test("nothing is sent while nobody can tell whether it would undo a colleague's change", async () => {
  const { backend, change, place, placePhoneOrder, restaurant } = await openTill();
  const order = place(requestOf(draftOf(1)));
  change(order.id, draftOf(1, 3));
  const getOrderDraft: Backend["getOrderDraft"] = async () => ({ ok: false, error: "Offline" });
  const { send } = await openTill({ ...restaurant, backend: { ...backend, getOrderDraft } });
  expect(await send(draftOf(1, 2), order, draftOf(1))).toBe("Unanswered");
  expect(placePhoneOrder).not.toHaveBeenCalled();
});

test("nothing is added to an order that its driver has just taken along", async () => {
  const { deliveryStore, place, placePhoneOrder, send } = await openTill();
  const order = place(requestOf(draftOf(1)));
  const deliveryRef = { tag: "OrderDelivery", orderId: order.id, shortOrderId: undefined } as const;
  const onItsWay = changed({
    deliveryJobInfos: [testJob(1, { deliveryRef, tripRef: inTrip(20) })],
    trips: [testTrip(20, { status: "InProgress" })],
  });
  vi.spyOn(deliveryStore, "syncNow").mockImplementation(async () => deliveryStore.syncWith(onItsWay));
  expect(await send(draftOf(1, 2), order, draftOf(1))).toMatchObject({ tag: "OrderChanged" });
  expect(placePhoneOrder).not.toHaveBeenCalled();
});

test("of two who accept changes to one order at the same moment, the one whose change has gone learns of it", async () => {
  const restaurant = openRestaurant();
  const { clock, orders, place, placePhoneOrder } = restaurant;
  const open = async () => {
    const till = await openTill({ ...restaurant, firstCart: generateUUID(), texts: memoryTexts() });
    const told = vi.fn<Session["openMessageBox"]>();
    Object.assign(till.env, { openMessageBox: told });
    return { ...till, told };
  };
  const [ola, anna] = [await open(), await open()];
  await ola.send(draftOf(1));
  const [, order] = orders.read();

  let arrive = (): void => {};
  const bothSent = new Promise<void>((resolve) => (arrive = resolve));
  placePhoneOrder.mockImplementation(async (request) => {
    await bothSent;
    return { ok: true, value: { tag: "CheckoutSuccess", errors: [], result: place(request) } };
  });
  const answers = [ola.send(draftOf(1, 2), order, draftOf(1)), anna.send(draftOf(1, 3), order, draftOf(1))];
  await expect.poll(() => placePhoneOrder).toHaveBeenCalledTimes(3);
  arrive();
  expect(await Promise.all(answers)).toEqual([2, 2]);
  await settled();
  await clock.pass(2000);
  await expect.poll(() => ola.told).toHaveBeenCalledOnce();
  expect(anna.told).not.toHaveBeenCalled();
  await settled();
  const dishes = ola.printOrderChange.mock.calls.map(([change]) => [change.old.items.length, change.new.items.length]);
  expect(dishes).toEqual([
    [1, 2],
    [1, 2],
    [2, 1], // the kitchen doesn't cook what has gone
  ]);
});

test.each([
  ["has arrived late, the kitchen and the one whose change has gone learn of it", false, [1, -1]],
  ["has seen it, a change may be taken back", true, [1]],
])("when a colleague's change %s", async (_, hasSeen, tickets) => {
  const { change, clock, env, orders, placePhoneOrder, printOrderChange, send } = await openTill();
  const told = vi.fn<Session["openMessageBox"]>();
  Object.assign(env, { openMessageBox: told });
  await send(draftOf(1));
  const [, order] = orders.read();
  await send(draftOf(1, 2), order, draftOf(1));
  await settled();
  await clock.pass(2000);
  const { draft: seen = null } = placePhoneOrder.mock.calls[1]![0].checkoutRequest;
  change(2, withDraftItem(draftOf(1, 3), "changes", hasSeen ? readDraftItem(seen, "changes")! : []));
  await settled();
  await clock.pass(6000);
  await settled();
  await clock.pass(22_000);
  await settled();
  expect(told).toHaveBeenCalledTimes(hasSeen ? 0 : 1);
  const dishes = printOrderChange.mock.calls.map(([one]) => one.new.items.length - one.old.items.length);
  expect(dishes).toEqual(tickets);
});

test("when a closed window's change arrives after another window's, the kitchen gets what the order has then", async () => {
  const first = await openTill();
  const told = vi.fn<Session["openMessageBox"]>();
  await first.send(draftOf(1));
  const [, order] = first.orders.read();
  first.placePhoneOrder.mockReturnValueOnce(never());
  const lostWithItsWindow = first.send(draftOf(1, 2, 4), order, draftOf(1)).catch(() => {});
  await expect.poll(() => first.placePhoneOrder).toHaveBeenCalledTimes(2);
  first.close();
  await lostWithItsWindow;

  const second = await openTill(first.restaurant);
  Object.assign(second.env, { openMessageBox: told });
  expect(await second.send(draftOf(1, 3), order, draftOf(1))).toBe(2);
  await settled();
  first.place(first.placePhoneOrder.mock.calls[1]![0]);
  await second.clock.pass(2000);
  await expect.poll(() => told).toHaveBeenCalledOnce();
  await settled();
  const dishes = first.printOrderChange.mock.calls.map(([{ new: now, old }]) => now.items.length - old.items.length);
  expect(dishes).toEqual([1, 1]);
});

test.each([
  ["isn't sent again", true, 1],
  ["is sent again by itself only once it surely isn't", false, 2],
])("an order that may be there without an answer %s", async (_, isThere, calls) => {
  const restaurant = openRestaurant();
  const { backend, clock, place, placePhoneOrder, printOrder } = restaurant;
  const getOrderDraft = vi.fn<Backend["getOrderDraft"]>(backend.getOrderDraft);
  const { resume, send } = await openTill({ ...restaurant, backend: { ...backend, getOrderDraft } });
  placePhoneOrder.mockImplementationOnce(
    async (request) => (place(isThere ? request : { ...request, checkoutRequest: {} as never }), lost),
  );
  expect(await send(draftOf(1))).toBe("Unanswered");
  getOrderDraft.mockResolvedValueOnce({ ok: false, error: "No answer" });
  const { end } = resume();
  await settled();
  expect([placePhoneOrder.mock.calls.length, printOrder.mock.calls.length]).toEqual([1, 0]);
  await clock.pass(3000);
  await settled();
  expect([placePhoneOrder.mock.calls.length, printOrder.mock.calls.length]).toEqual([calls, 1]);
  end();
});

test("an answer that stays away isn't waited for once the order is there", async () => {
  const { clock, place, placePhoneOrder, printOrder, send } = await openTill();
  placePhoneOrder.mockImplementationOnce((request) => (place(request), never()));
  const sent = send(draftOf(1));
  await clock.pass(10_000);
  expect(await sent).toBe(2);
  await settled();
  expect(printOrder).toHaveBeenCalledOnce();
});

test("one that never arrived is placed, and a refused one is staff's again", async () => {
  const { orders, owed, placePhoneOrder, send } = await openTill();
  placePhoneOrder.mockResolvedValueOnce(lost);
  await send(draftOf(1));
  await send(draftOf(1));
  expect(orders.read()).toHaveLength(2);

  await settled();
  const refusal = { tag: "CheckoutFailure", errors: [], fatalError: [{ tag: "InvalidCoupon" }] } as const;
  placePhoneOrder.mockResolvedValueOnce({ ok: true, value: refusal });
  const why = { tag: "OrderRefused", result: refusal };
  expect(await send(draftOf(2))).toEqual(why);
  expect(owed().map(({ work }) => work.state)).toEqual([{ tag: "Returned", draft: undefined, why }]);
});

describe("of an order that the browser has sent twice", () => {
  async function placeTwice() {
    const till = await openTill();
    const { place, placePhoneOrder, send } = till;
    placePhoneOrder.mockImplementationOnce(async (request) => {
      place(request);
      return { ok: true, value: { tag: "CheckoutSuccess", errors: [], result: place(request) } };
    });
    return { ...till, placeTwice: () => send(draftOf(1)) };
  }
  const cancelled = ({ invalidateOrder }: Pick<Till, "invalidateOrder">) =>
    invalidateOrder.mock.calls.map(([{ orderId }]) => orderId);

  test("one is left, though it takes several tries", async () => {
    const till = await placeTwice();
    till.invalidateOrder.mockResolvedValueOnce(lost);
    await till.placeTwice();
    await settled();
    await till.clock.pass(2000);
    expect(cancelled(till)).toEqual([2, 2]);
    expect(till.orders.read().map(({ invalidation }) => invalidation === undefined)).toEqual([true, false, true]);
  });

  test("one is left with its ticket, though the program is closed in between", async () => {
    vi.spyOn(console, "error").mockReturnValue();
    const first = await placeTwice();
    let close = (): void => {};
    const closing = new Promise<never>((_, reject) => (close = () => reject(new Error("closed"))));
    Object.assign(first.env.orderStore, { syncNow: () => closing });
    first.printOrder.mockReturnValueOnce(closing);
    await first.placeTwice();
    await settled();
    const texts = memoryTexts();
    for (const [key, text] of await first.texts.all()) await texts.write(key, text);
    close();
    await settled();
    expect(cancelled(first)).toEqual([]);

    const { end } = (await openTill({ ...first.restaurant, texts })).resume();
    await settled();
    expect(cancelled(first)).toEqual([2]);
    expect(first.printOrder.mock.calls.map(([, { id }]) => id)).toEqual([3, 3]);
    end();
  });

  test("one is left, though the network is gone for a while", async () => {
    const till = await placeTwice();
    const syncNow = vi.fn<() => Promise<boolean>>(async () => true).mockResolvedValueOnce(false);
    Object.assign(till.env.orderStore, { allOrders: constDyn([]), syncNow });
    await till.placeTwice();
    await settled();
    Object.assign(till.env.orderStore, { allOrders: till.orders.dynamic });
    const noAnswer = { ok: false, error: "lost" } as const;
    const getOrderDraft = vi.fn<Backend["getOrderDraft"]>(till.backend.getOrderDraft);
    getOrderDraft.mockResolvedValueOnce(noAnswer).mockResolvedValueOnce(noAnswer);
    Object.assign(till.env.backend, { getOrderDraft });
    await till.clock.pass(3000);
    await settled();
    await till.clock.pass(3000);
    await settled();
    expect(cancelled(till)).toEqual([2]);
  });

  test.each([2, 3])("staff are told of the second once a colleague has added to order %i", async (changed) => {
    const till = await placeTwice();
    const told = vi.fn<Session["openMessageBox"]>();
    let reconnect = (): void => {};
    Object.assign(till.env, { openMessageBox: told });
    Object.assign(till.env.orderStore, { syncNow: () => new Promise<void>((resolve) => (reconnect = resolve)) });
    await till.placeTwice();
    await settled();
    const sent = till.placePhoneOrder.mock.calls[0]![0].checkoutRequest.draft;
    till.change(changed, withDraftItem(draftOf(1, 9), "changes", [...changesOf(sent), generateUUID()]));
    reconnect();
    await settled();
    expect([told.mock.calls.length, cancelled(till)]).toEqual([1, []]);
  });

  test("staff are told of the second if it can't be cancelled", async () => {
    const till = await placeTwice();
    const told = vi.fn<Session["openMessageBox"]>();
    Object.assign(till.env, { openMessageBox: told });
    till.invalidateOrder.mockResolvedValue(lost);
    await till.placeTwice();
    await settled();
    await till.clock.pass(2000);
    await till.clock.pass(8000);
    expect(told).toHaveBeenCalledOnce();
  });
});

test("the receipts into which a new order is split at once are no orders sent twice", async () => {
  const { env, invalidateOrder, place, send } = await openTill();
  let reconnect = (): void => {};
  Object.assign(env.orderStore, { syncNow: () => new Promise<void>((resolve) => (reconnect = resolve)) });
  await send(draftOf(1, 2));
  await settled();
  place(requestOf(draftOf(2)));
  reconnect();
  await settled();
  expect(invalidateOrder).not.toHaveBeenCalled();
});

test.each([
  ["split", (till: Till) => till.change(2, draftOf(2))],
  ["cancelled", ({ cancel }: Till) => cancel(2)],
])("once an order has been %s, one like an earlier attempt is no order sent twice", async (_, touch) => {
  const till = await openTill();
  till.placePhoneOrder.mockResolvedValueOnce(lost);
  await till.send(draftOf(1));
  let reconnect = (): void => {};
  const wait = () => new Promise<void>((resolve) => (reconnect = resolve));
  const syncNow = vi.fn<typeof wait>(wait).mockResolvedValueOnce(undefined); // for the look that comes before the call
  Object.assign(till.env.orderStore, { syncNow });
  await till.send(draftOf(1, 2));
  await settled();
  touch(till);
  till.place(requestOf(draftOf(1)));
  reconnect();
  await settled();
  expect(till.orders.read()).toHaveLength(3);
  expect(till.invalidateOrder).not.toHaveBeenCalled();
});

test("a ticket comes out once, also when the program was closed before the answer", async () => {
  const first = await openTill();
  const draft = draftOf(1);
  first.placePhoneOrder.mockImplementationOnce(never);
  void first.send(draft).catch(() => {});
  await settled();
  first.close();

  const windows = [await openTill(first.restaurant), await openTill(first.restaurant)];
  const ends = windows.map(({ resume }) => resume().end);
  await settled();
  expect(first.printOrder).not.toHaveBeenCalled();
  const placed = first.place(first.placePhoneOrder.mock.calls[0]![0]);
  await settled();
  expect(first.printOrder.mock.calls.map(([, order]) => order.id)).toEqual([placed.id]);
  for (const end of ends) end();
});

test("a ticket that was left waits for the menu, which names its printer", async () => {
  const first = await openTill();
  first.printOrder.mockImplementationOnce((_, __, signal) => abortable(never(), signal));
  await first.send(draftOf(1));
  await settled();
  first.close();
  await settled();

  const menus = newRef(new Map());
  const second = await openTill(first.restaurant);
  Object.assign(second.env.menuStore, { menusFull: menus.dynamic, syncNow: async () => {} });
  const { end } = second.resume();
  await settled();
  expect(first.printOrder).toHaveBeenCalledTimes(1);
  menus.write(new Map([[restaurantId, emptyMenu]]));
  await settled();
  expect(first.printOrder).toHaveBeenCalledTimes(2);
  end();
});

test("a ticket that is out stays so, though the program is closed before all that follows is done", async () => {
  const first = await openTill();
  const syncNow = (signal: AbortSignal) => delay(first.clock.timer, 60_000, signal); // the network is gone
  Object.assign(first.env, { orderStore: { ...first.env.orderStore, syncNow } });
  await first.send(draftOf(1));
  await settled();
  const texts = memoryTexts();
  for (const [key, text] of await first.texts.all()) await texts.write(key, text);
  first.close();
  const { end } = (await openTill({ ...first.restaurant, texts })).resume();
  await settled();
  expect(first.printOrder).toHaveBeenCalledTimes(1);
  end();
});

test("which printers have the ticket is known at the next start, of a changed order too", async () => {
  const { printOrder, printOrderChange, send, texts } = await openTill();
  const stored = async () => [...(await texts.all()).values()].join();
  printOrder.mockImplementation(async ({ parts }) => {
    await parts!.note("kitchen", true);
    expect(parts!.isOver("kitchen")).toBe(true);
  });
  printOrderChange.mockImplementation(async ({ parts }) => {
    expect(parts!.isOver("kitchen")).toBe(false); // that was another ticket
    await parts!.note("kitchen", true);
  });
  await send(draftOf(1));
  await settled();
  expect(await stored()).toContain('"over":["2 new kitchen","2 new ticket"]');
  await send(draftOf(1, 2), testOrder(2, { ...unbilled, items: [] }), draftOf(1));
  await settled();
  expect([printOrder.mock.calls.length, printOrderChange.mock.calls.length]).toEqual([1, 1]);
});

test.each([false, true])(
  "accepted again after a reload, the order gets what staff have added since (was it there before: %s)",
  async (wasThere) => {
    const first = await openTill();
    const { orders, place, placePhoneOrder, printOrder, printOrderChange } = first;
    let arrive = (): void => {};
    placePhoneOrder.mockImplementationOnce((request) => ((arrive = () => void place(request)), never()));
    void first.send(draftOf(1)).catch(() => {});
    await settled();
    first.close();

    const second = await openTill(first.restaurant);
    const { end } = second.resume();
    if (wasThere) arrive();
    await settled();
    const answer = second.send(draftOf(1, 2));
    await settled();
    if (!wasThere) arrive();
    await second.clock.pass(1000);
    expect(await answer).toBe(2);
    await settled();
    expect(orders.read().map(({ id }) => id)).toEqual([1, 2]);
    expect([printOrder.mock.calls.length, printOrderChange.mock.calls.length]).toEqual([1, 1]);
    end();
  },
);

test("two windows that accept one draft place one order; a minute later it is another one", async () => {
  const first = await openTill();
  const second = await openTill(first.restaurant);
  const answers = await Promise.all([first.send(draftOf(1)), second.send(draftOf(1))]);
  expect(answers).toEqual([2, 2]);
  await settled();
  const third = await openTill(first.restaurant);
  expect(await third.send(draftOf(1))).toBe(2);
  await settled();
  expect(first.printOrder).toHaveBeenCalledOnce();

  await first.clock.pass(61_000);
  const fourth = await openTill(first.restaurant);
  expect(await fourth.send(draftOf(1))).toBe(3);
});

test("of two windows that accept changes to one order, the second learns of the first one's", async () => {
  const first = await openTill();
  const second = await openTill(first.restaurant);
  const order = first.place(requestOf(draftOf(1)));
  const answers = [first.send(draftOf(1, 2), order, draftOf(1)), second.send(draftOf(1, 3), order, draftOf(1))];
  expect(await Promise.all(answers)).toMatchObject([2, { tag: "OrderChanged" }]);
  await settled();
  expect(first.printOrderChange.mock.calls.map(([change]) => change.new.items.length)).toEqual([2]);
});

test("another window waits for an answer only until the order is there", async () => {
  const first = await openTill();
  const second = await openTill(first.restaurant);
  first.placePhoneOrder.mockImplementationOnce((request) => (first.place(request), never()));
  const answers = Promise.all([first.send(draftOf(1)), second.send(draftOf(1))]);
  await first.clock.pass(10_000);
  expect(await answers).toEqual([2, 2]);
  expect(first.placePhoneOrder).toHaveBeenCalledOnce();
});

test("an answer that a later one has overtaken changes nothing any more", async () => {
  const { clock, orders, place, placePhoneOrder, printOrderChange, send } = await openTill();
  await send(draftOf(1));
  let answer = (): void => {};
  placePhoneOrder.mockImplementationOnce((request) => {
    const result = place(request);
    return new Promise((resolve) => {
      answer = () => resolve({ ok: true, value: { tag: "CheckoutSuccess", errors: [], result } });
    });
  });
  const change = async (draft: OrderDraft, before: OrderDraft) => {
    const sending = send(draft, orders.read()[1], before);
    await clock.pass(10_000);
    expect(await sending).toBe(2);
  };
  await change(draftOf(1, 2), draftOf(1));
  await change(draftOf(1, 2, 3), draftOf(1, 2));
  answer();
  await settled();
  expect(orders.read()[1]?.items).toHaveLength(3);
  expect(printOrderChange.mock.calls.map(([{ new: order }]) => order.items.length)).toEqual([2, 3]);
});

test("an attempt that arrives only while the next one is under way isn't cooked too", async () => {
  const { clock, invalidateOrder, place, placePhoneOrder, printOrder, send } = await openTill();
  let arrive = (): void => {};
  placePhoneOrder.mockImplementationOnce(async (request) => ((arrive = () => void place(request)), lost));
  await send(draftOf(1));
  let answer = (): void => {};
  placePhoneOrder.mockImplementationOnce(
    (request) =>
      new Promise((resolve) => {
        answer = () => resolve({ ok: true, value: { tag: "CheckoutSuccess", errors: [], result: place(request) } });
      }),
  );
  const sending = send(draftOf(1, 2));
  await settled();
  arrive();
  await clock.pass(10_000);
  answer();
  expect(await sending).toBe(3);
  await settled();
  expect(invalidateOrder.mock.calls.map(([{ orderId }]) => orderId)).toEqual([2]);
  expect(printOrder.mock.calls.map(([, { id }]) => id)).toEqual([3]);
});

test.each<readonly [string, Partial<OrderInfo>, number]>([
  ["has other dishes", {}, 1],
  ["has the same dishes", { items: [] }, 0],
  ["counts as an integration's", { confirmation: { source: { tag: "APIIntegration" } } as never }, 0],
])("of a changed order that %s the changes are printed as often as they must", async (_, placed, times) => {
  const { printOrder, printOrderChange, send } = await openTill(openRestaurant(placed));
  await send(draftOf(1), testOrder(1, { items: [] }));
  await settled();
  expect([printOrder.mock.calls.length, printOrderChange.mock.calls.length]).toEqual([0, times]);
});
