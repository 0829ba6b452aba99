import { expect, test, vi } from "vitest";
import { abortable } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { memoryTexts } from "../../../device/sharedTexts.ts";
import { newRef } from "../../../fennic/ref.ts";
import { readDraftItem, withDraftItem } from "../../../model/checkout/draftItems.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { testOrder as anyOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import type { Session } from "../../session.ts";
import { draftOf, noon, requestOf, restaurantId } from "./outgoing.fixture.ts";
import { never, openRestaurant, openTill, settled, unbilled } from "./tillWindow.fixture.ts";

const testOrder = (id: number, changes: Partial<OrderInfo> = {}): OrderInfo =>
  anyOrder(id, { invoiceInfo: undefined, ...changes });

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
  expect(await stored()).toMatch(/"over":\["2 \S+ kitchen"\]/);
  const old = testOrder(2, { ...unbilled, items: [] }); // a backend needn't keep the time of each change
  await send(draftOf(1, 2), old, draftOf(1));
  await settled();
  await send(draftOf(1, 2, 3), old, draftOf(1, 2));
  await settled();
  expect([printOrder.mock.calls.length, printOrderChange.mock.calls.length]).toEqual([1, 2]);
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

test("staff hear of the receipt that a colleague has printed while their change was under way", async () => {
  const { env, place, placePhoneOrder, send } = await openTill();
  const told = vi.fn<Session["openMessageBox"]>();
  Object.assign(env, { openMessageBox: told });
  const order = place(requestOf(draftOf(1)));
  const none = { number: undefined, printerType: undefined, receiptType: undefined, url: undefined };
  const receiptInfo = { ...none, preparedOnly: false, printedAt: noon, total: 1 };
  placePhoneOrder.mockImplementationOnce(async (request) => {
    const result = { ...place(request), receiptInfo };
    return { ok: true, value: { tag: "CheckoutSuccess", errors: [], result } };
  });
  await send(draftOf(1, 2), order, draftOf(1));
  await expect
    .poll(() => told.mock.calls)
    .toMatchObject([[{ message: expect.stringContaining("already been printed") }]]);
});
