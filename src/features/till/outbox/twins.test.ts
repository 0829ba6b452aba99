import { describe, expect, test, vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { generateUUID } from "../../../core/uuid.ts";
import { memoryTexts } from "../../../device/sharedTexts.ts";
import { newRef } from "../../../fennic/ref.ts";
import { withDraftItem } from "../../../model/checkout/draftItems.ts";
import type { Session } from "../../session.ts";
import { changesOf } from "../drafts/sameDraft.ts";
import { draftOf, requestOf } from "./outgoing.fixture.ts";
import { lost, openTill, settled } from "./tillWindow.fixture.ts";
import type { Till } from "./tillWindow.fixture.ts";

/** The live data stand still. Gives what lets them go on. */
function holdNews({ env, orders }: Till): () => void {
  const shown = newRef(orders.read());
  Object.assign(env.orderStore, { allOrders: shown.dynamic });
  return () => shown.write(orders.read());
}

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
    holdNews(first);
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
    const reconnect = holdNews(till);
    await till.placeTwice();
    await till.clock.pass(50_000);
    const noAnswer = { ok: false, error: "lost" } as const;
    const getOrderDraft = vi.fn<Backend["getOrderDraft"]>(till.backend.getOrderDraft).mockResolvedValueOnce(noAnswer);
    Object.assign(till.env.backend, { getOrderDraft });
    reconnect();
    await till.clock.pass(10_000);
    expect(cancelled(till)).toEqual([2]);
  });

  test.each([2, 3])("staff are told of the second once a colleague has added to order %i", async (changed) => {
    const till = await placeTwice();
    const told = vi.fn<Session["openMessageBox"]>();
    Object.assign(till.env, { openMessageBox: told });
    const reconnect = holdNews(till);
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
  const { change, env, invalidateOrder, place, placePhoneOrder, send } = await openTill();
  const told = vi.fn<Session["openMessageBox"]>();
  Object.assign(env, { openMessageBox: told });
  await send(draftOf(1, 2));
  const numbers = changesOf(placePhoneOrder.mock.calls[0]![0].checkoutRequest.draft);
  change(2, withDraftItem(draftOf(1), "changes", numbers));
  place(requestOf(withDraftItem(draftOf(2), "changes", [...numbers, generateUUID()])));
  await settled();
  expect([told.mock.calls, invalidateOrder.mock.calls]).toEqual([[], []]);
});

test.each([
  ["split", (till: Till) => till.change(2, draftOf(2))],
  ["cancelled", ({ cancel }: Till) => cancel(2)],
])("once an order has been %s, one like an earlier attempt is no order sent twice", async (_, touch) => {
  const till = await openTill();
  till.placePhoneOrder.mockResolvedValueOnce(lost);
  await till.send(draftOf(1));
  const reconnect = holdNews(till);
  await till.send(draftOf(1, 2));
  await settled();
  touch(till);
  till.place(requestOf(draftOf(1)));
  reconnect();
  await settled();
  expect(till.orders.read()).toHaveLength(3);
  expect(till.invalidateOrder).not.toHaveBeenCalled();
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

test("an attempt that arrives only after the next one's answer isn't cooked too", async () => {
  const { clock, invalidateOrder, place, placePhoneOrder, printOrder, send } = await openTill();
  let arrive = (): void => {};
  placePhoneOrder.mockImplementationOnce(async (request) => ((arrive = () => void place(request)), lost));
  await send(draftOf(1));
  expect(await send(draftOf(1))).toBe(2);
  await settled();
  await clock.pass(5000);
  arrive();
  await clock.pass(3000);
  expect(invalidateOrder.mock.calls.map(([{ orderId }]) => orderId)).toEqual([3]);
  expect(printOrder.mock.calls.map(([, { id }]) => id)).toEqual([2]);
});
