import { expect, test, vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { withDraftItem } from "../../../model/checkout/draftItems.ts";
import { changed, inTrip, testJob, testTrip } from "../../delivery/deliveries.fixture.ts";
import type { Session } from "../../session.ts";
import { changesOf } from "../drafts/sameDraft.ts";
import { draftOf, requestOf } from "./outgoing.fixture.ts";
import { lost, never, openRestaurant, openTill, settled } from "./tillWindow.fixture.ts";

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

test("an order that a colleague cancels before there is an answer isn't sent again: staff read that, and the kitchen gets nothing", async () => {
  const { cancel, env, place, placePhoneOrder, printOrder, send } = await openTill();
  const told = vi.fn<Session["openMessageBox"]>();
  Object.assign(env, { openMessageBox: told });
  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), lost));
  await send(draftOf(1));
  cancel(2);
  expect(await send(draftOf(1))).toBe(2);
  await settled();
  expect(told.mock.calls.map(([{ message }]) => message)).toEqual(["The order has already been cancelled."]);
  expect([placePhoneOrder.mock.calls.length, printOrder.mock.calls.length]).toEqual([1, 0]);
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
