import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../../../core/environment.ts";
import { addMilliseconds } from "../../../core/utcTime.ts";
import { forEachDyn, uniqDyn } from "../../../fennic/dynamic.ts";
import { untilJust } from "../../../fennic/untilJust.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import type { OutgoingOrder } from "../../../model/checkout/outgoingOrder.ts";
import { draftOf, outgoing, requestOf } from "./outgoing.fixture.ts";
import { newestOrderId } from "./shownOrder.ts";
import { lost, never, openRestaurant, openTill, settled } from "./tillWindow.fixture.ts";

/** A window in which staff accept orders and go on at once. Their ids are this test's own: windows of all tests take turns. */
async function openWindow(restaurant = openRestaurant()) {
  const till = await openTill(restaurant);
  const { clock, env, firstCart, resume } = till;
  const session = resume();
  const nameOf = (label: string): string => `${firstCart} ${label}`;
  async function accept(label: string, draft: OrderDraft, changes: Partial<OutgoingOrder> = {}): Promise<void> {
    const lastKnownId = newestOrderId(env);
    await session.outbox.accept(
      nameOf(label),
      outgoing(draft, { acceptedAt: clock.now(), label, lastKnownId, ...changes }),
    );
  }
  const told = () => session.openBoxes().map(({ title, message }) => `${title}: ${message}`);
  /** Time passes, and what waits for it happens. */
  async function pass(seconds: number): Promise<void> {
    for (let left = seconds; left > 0; left--) {
      await clock.pass(1000);
      await settled();
    }
  }
  return { ...till, ...session, accept, nameOf, pass, told };
}
const failure = { tag: "CheckoutFailure", errors: [], fatalError: [{ tag: "InvalidCoupon" }] } as const;
const refusal = { ok: true, value: failure } as const;
const unsure = "There is no answer, so nobody can tell yet whether the order has arrived.";
const unsent = "The order hasn't been sent.";

test("orders that come back wait for staff one by one, each as it was accepted", async () => {
  const { accept, end, nameOf, openBoxes, orders, outbox, placePhoneOrder, told, tills } = await openWindow();
  placePhoneOrder.mockResolvedValueOnce(refusal).mockResolvedValueOnce(refusal).mockResolvedValueOnce(refusal);
  for (const table of [3, 4, 5]) await accept(`Table ${table}`, draftOf(table));
  await settled();
  expect(told()).toEqual([3, 4, 5].map((table) => `Table ${table}: ${unsent}`));

  for (const table of [3, 4, 5]) {
    openBoxes()[0]!.closed!();
    await settled();
    expect([told(), tills.at(-1)]).toEqual([[], `Table ${table}`]);
    await accept(`Table ${table}`, draftOf(table, 9));
    await settled();
    expect(outbox.orders.read().get(nameOf(`Table ${table}`))!.state.tag).toBe("Done");
    outbox.opened.write(undefined); // the page of the placed order
  }
  expect(orders.read().map(({ items }) => items.length)).toEqual([expect.anything(), 2, 2, 2]);
  expect(told()).toEqual([]);
  end();
});

test("an order that staff accept once more the moment it comes back is sent once more", async () => {
  const { accept, end, nameOf, outbox, placePhoneOrder } = await openWindow();
  placePhoneOrder.mockResolvedValueOnce(refusal);
  const states: (string | undefined)[] = [];
  const [isBack, stop] = runCleanupScope(() => {
    const state = outbox.orders.map((all) => all.get(nameOf("Table 3"))?.state.tag);
    forEachDyn((tag) => states.push(tag), uniqDyn(state));
    return state.map((tag) => tag === "Returned" || undefined);
  });
  await accept("Table 3", draftOf(3));
  await untilJust(isBack, new AbortController().signal);
  await accept("Table 3", draftOf(3));
  await settled();
  expect(states).toEqual([undefined, "Accepted", "Sent", "Returned", "Accepted", "Sent", "Placed", "Done"]);
  stop();
  end();
});

test("an error may have come once the order was there: it is taken in, not sent again", async () => {
  const { accept, end, nameOf, orders, outbox, pass, place, placePhoneOrder, printOrder, told } = await openWindow();
  const error = { tag: "RPCError", contents: { code: -32_603, message: "Internal error" } } as const;
  placePhoneOrder.mockImplementationOnce(async (request) => (place(request), { ok: false, error }));
  await accept("Table 3", draftOf(3));
  await pass(1);
  expect([outbox.orders.read().get(nameOf("Table 3"))!.state.tag, told()]).toEqual(["Done", []]);
  expect([orders.read().length, printOrder.mock.calls.length]).toEqual([2, 1]);
  end();
});

test("whoever leaves a table's order reads that it is sent; a long outage ends in a box, and that by itself", async () => {
  const { accept, end, nameOf, outbox, pass, place, placePhoneOrder, printOrder, strips, told } = await openWindow();
  placePhoneOrder.mockResolvedValue(lost);
  outbox.opened.write(nameOf("Table 3"));
  await accept("Table 3", draftOf(3));
  outbox.opened.write(undefined);
  await pass(4);
  expect(strips).toEqual(["Table 3: The order is being sent", expect.stringContaining("Table 3: Not sent yet")]);
  await pass(70);
  expect(told()).toEqual([`Table 3: ${unsure}`]);
  place(placePhoneOrder.mock.calls[0]![0]); // it was on its way all the time
  await pass(11);
  expect([told(), printOrder.mock.calls.length]).toEqual([[], 1]);
  end();
});

test("an order that was still here when the restaurant closed for the weekend comes back to staff", async () => {
  const { accept, clock, end, pass, placePhoneOrder, restaurant } = await openWindow();
  placePhoneOrder.mockResolvedValue(lost);
  await accept("Table 3", draftOf(3));
  await pass(1);
  end();
  await clock.pass(60 * 3_600_000);
  const monday = await openWindow(restaurant);
  await monday.pass(1);
  expect(monday.told()).toEqual([`Table 3: ${unsure}`]);
  monday.end();
});

test("nobody reads that an order isn't sent yet while a slow printer has its ticket", async () => {
  const { accept, end, nameOf, outbox, pass, printOrder, strips } = await openWindow();
  let printed = (): void => {};
  printOrder.mockReturnValue(new Promise((resolve) => (printed = resolve)));
  await accept("Table 3", draftOf(3));
  await pass(5);
  expect([outbox.orders.read().get(nameOf("Table 3"))!.state.tag, strips]).toEqual(["Placed", []]);
  printed();
  end();
});

test("when the connection hangs, staff decide after half a minute: a second call might arrive, too", async () => {
  const { accept, end, pass, placePhoneOrder, told } = await openWindow();
  placePhoneOrder.mockImplementation(never);
  await accept("Table 3", draftOf(3));
  await pass(32);
  expect([told(), placePhoneOrder.mock.calls.length]).toEqual([[`Table 3: ${unsure}`], 1]);
  end();
});

test("an order comes back to staff whatever goes wrong on its way", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { accept, end, pass, placePhoneOrder, told } = await openWindow();
  placePhoneOrder.mockRejectedValue(new Error("A mistake in the program"));
  await accept("Table 3", draftOf(3));
  await pass(1);
  expect(told()).toEqual([`Table 3: ${unsure}`]);
  end();
});

test("a dish that staff add while the kitchen gets what has arrived late goes out, too", async () => {
  const { accept, end, nameOf, outbox, pass, place, placePhoneOrder, printOrder } = await openWindow();
  placePhoneOrder.mockResolvedValue(lost);
  await accept("Table 3", draftOf(3));
  await pass(75);
  outbox.opened.write(nameOf("Table 3"));
  outbox.keepDraft(nameOf("Table 3"), draftOf(3, 9));
  let endTicket = (): void => {};
  printOrder.mockReturnValueOnce(new Promise((resolve) => (endTicket = resolve)));
  place(placePhoneOrder.mock.calls[0]![0]);
  await pass(11);
  placePhoneOrder.mockReset();
  const isNoted = accept("Table 3", draftOf(3, 9));
  const seen: (string | undefined)[] = [];
  const [, stop] = runCleanupScope(() =>
    forEachDyn((all) => seen.push(all.get(nameOf("Table 3"))?.state.tag), outbox.orders),
  );
  endTicket();
  await isNoted;
  await pass(2);
  expect(placePhoneOrder.mock.calls.map(([{ existingOrderId }]) => existingOrderId)).toEqual([2]);
  expect(seen).not.toContain("Returned"); // staff would read that it hasn't been sent
  stop();
  end();
});

test("whoever tries again after the time for which the order was meant is led to it, to choose another", async () => {
  const { accept, clock, end, openBoxes, pass, placePhoneOrder, tills, told } = await openWindow();
  placePhoneOrder.mockResolvedValue(lost);
  const requestedFulfillmentTime = addMilliseconds(clock.now(), 1_800_000);
  await accept("Ola", draftOf(3), { request: requestOf(draftOf(3), { requestedFulfillmentTime }) });
  await pass(75);
  await clock.pass(1_800_000);
  openBoxes()[0]!.mAction!.action();
  await pass(1);
  expect([told(), tills]).toEqual([[], ["Ola"]]);
  end();
});

test("two windows show the box of one order: the first answer counts, whenever the second comes", async () => {
  const first = await openWindow();
  first.placePhoneOrder.mockResolvedValue(lost);
  await first.accept("Table 3", draftOf(3));
  await first.pass(75);
  const second = await openWindow(first.restaurant);
  await settled();
  expect([first.told(), second.told()]).toEqual([[`Table 3: ${unsure}`], [`Table 3: ${unsure}`]]);

  first.placePhoneOrder.mockReset();
  second.openBoxes()[0]!.mAction!.action();
  await second.pass(3);
  expect([first.placePhoneOrder.mock.calls.length, second.told()]).toEqual([1, []]);
  await first.pass(75);
  for (const { closed } of first.openBoxes()) closed!();
  await first.pass(3);
  expect([first.placePhoneOrder.mock.calls.length, first.told(), first.tills]).toEqual([1, [], []]);
  first.end();
  second.end();
});

test("the box of a refused order goes once another window has placed it", async () => {
  const first = await openWindow();
  first.placePhoneOrder.mockResolvedValueOnce(refusal);
  await first.accept("Table 3", draftOf(3));
  await first.pass(1);
  const second = await openWindow(first.restaurant);
  await second.pass(1);
  expect([first.told(), second.told()]).toEqual([[`Table 3: ${unsent}`], [`Table 3: ${unsent}`]]);
  await first.accept("Table 3", draftOf(3, 9));
  await first.pass(12);
  expect([first.orders.read().length, second.told()]).toEqual([2, []]);
  first.end();
  second.end();
});

test("a window learns what another one has taken in of a changed order, and asks for it no more", async () => {
  const restaurant = openRestaurant();
  const { getOrderDraft } = restaurant.backend;
  const asked = vi.spyOn(restaurant.backend, "getOrderDraft");
  asked.mockImplementation((...all) => (asked.mock.calls.length > 50 ? never() : getOrderDraft(...all)));
  const first = await openWindow(restaurant);
  const { nameOf, outbox, place, placePhoneOrder } = first;
  placePhoneOrder.mockResolvedValue(lost);
  await first.accept("Table 3", draftOf(3));
  await first.pass(75);
  const second = await openWindow(restaurant);
  outbox.keepDraft(nameOf("Table 3"), draftOf(3, 9));
  place(placePhoneOrder.mock.calls[0]![0]);
  await second.pass(15);
  expect(second.outbox.orders.read().get(nameOf("Table 3"))).toMatchObject({ attempts: [], edited: {} });
  expect(asked.mock.calls.length).toBeLessThan(50);
  first.end();
  second.end();
});

test("an order that staff have rejected is looked for until the next day", async () => {
  const { accept, clock, end, nameOf, outbox, pass, placePhoneOrder, restaurant } = await openWindow();
  placePhoneOrder.mockResolvedValue(lost);
  await accept("Table 3", draftOf(3));
  await pass(75);
  outbox.keepDraft(nameOf("Table 3"), null);
  await pass(1);
  end();
  const known: number[] = [];
  for (const hours of [20, 5]) {
    await clock.pass(hours * 3_600_000);
    const next = await openWindow(restaurant);
    await next.pass(1);
    known.push(next.outbox.orders.read().size);
    next.end();
  }
  expect(known).toEqual([1, 0]);
});

test("staff reject an order that has come back; one that may still arrive has its ticket all the same", async () => {
  const { accept, end, nameOf, outbox, pass, place, placePhoneOrder, printOrder, told } = await openWindow();
  placePhoneOrder.mockResolvedValue(lost);
  await accept("Table 3", draftOf(3));
  await pass(75);
  outbox.keepDraft(nameOf("Table 3"), null);
  await pass(1);
  expect(told()).toEqual([]);
  place(placePhoneOrder.mock.calls[0]![0]);
  await pass(11);
  expect([told(), printOrder.mock.calls.length]).toEqual([[], 1]);
  end();
});
