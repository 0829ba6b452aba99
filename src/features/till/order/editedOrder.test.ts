import { expect, test } from "vitest";
import { runCleanupScope } from "../../../core/environment.ts";
import { handClock } from "../../../core/handClock.fixture.ts";
import { memoryStorage, writeStorageItem } from "../../../core/storage.ts";
import type { Storage } from "../../../core/storage.ts";
import { UTCTime } from "../../../core/utcTime.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import type { PromotionalItemState } from "../../../model/checkout/cartState.ts";
import type { OrderDraft } from "../../../model/checkout/checkoutRequest.ts";
import { readDraftItem, withDraftItem } from "../../../model/checkout/draftItems.ts";
import { PromotionId } from "../../../model/ids.ts";
import type { PaymentMethod } from "../../../model/orders/payment.ts";
import { orderDraftItems, userItems } from "../../../model/storedItems.ts";
import { testOrder } from "../../../stores/scriptedLiveData.fixture.ts";
import { testSession } from "../../testSession.fixture.ts";
import { cart, cartState, discount, line, soup, tea, twoSoups } from "../drafts/carts.fixture.ts";
import type { Lines } from "../drafts/carts.fixture.ts";
import { dropAbandonedChange, openDraft } from "../drafts/orderDraft.ts";
import type { OpenDraft } from "../drafts/orderDraft.ts";
import { numbered } from "../drafts/sameDraft.ts";
import { outgoing } from "../outbox/outgoing.fixture.ts";
import { openEditedOrder } from "./editedOrder.ts";

test.each([
  ["is there again after a restart", 1, 10, true],
  ["goes with the order that it belongs to", 2, 10, false],
  ["is forgotten by the next day", 1, 600, false],
])("what staff were doing to an order %s", (_, nextOrder, minutes, isKept) => {
  const userStorage = memoryStorage();
  const noon = UTCTime("2025-03-10T12:00Z");
  const open = (id: number, now: number) =>
    openEditedOrder(testSession({ now: () => now as UTCTime, userStorage }), {
      draft: cart(soup),
      orderInfo: testOrder(id),
    });
  const cartIn = (storage: Storage) => readDraftItem(openDraft(storage).read(), "cartState");
  const { storage } = open(1, noon);
  const changed = [soup, tea(2)];
  writeStorageItem(orderDraftItems.cartState, openDraft(storage).storage, cartState(...changed));

  const next = open(nextOrder, noon + minutes * 60_000);
  expect(cartIn(next.storage)).toEqual(cartState(...(isKept ? changed : [soup])));
  writeStorageItem(orderDraftItems.userNote, openDraft(next.storage).storage, "quickly");
  next.leave();
  const last = open(nextOrder, noon).storage;
  expect(cartIn(last)).toEqual(cartState(soup));
  expect(readDraftItem(openDraft(last).read(), "userNote")).toBe(undefined);
});

test.each([
  [30, true],
  [90, false],
])("%i minutes after the program was closed, what staff were doing is there: %s", async (minutes, isKept) => {
  const clock = handClock();
  const userStorage = memoryStorage();
  const env = testSession({ now: clock.now, timer: clock.timer, userStorage });
  const opened = openEditedOrder(env, { draft: cart(soup), orderInfo: testOrder(1) });
  writeStorageItem(orderDraftItems.userName, openDraft(opened.storage).storage, "Jan");
  clock.advance(minutes * 60_000);
  const [, end] = runCleanupScope(() => dropAbandonedChange(env));
  await clock.pass(10_000);
  expect(userStorage.getRawItem(userItems.editedOrder.key)?.includes("Jan") ?? false).toBe(isKept);
  end();
});

test.each([
  ["has arrived all the same: its dishes don't come twice", true],
  ["hasn't arrived: its dishes are there", false],
])("staff go on with a change that %s", (_, hasArrived) => {
  const [threeSoups, twoTeas] = [line("Soup", 3, 1), line("Tea", 2, 2)];
  const sent = numbered(cart(twoSoups, tea(2)));
  const own = withDraftItem(sent, "cartState", cartState(threeSoups, twoTeas));
  const state = { tag: "Returned", draft: own, why: { tag: "NotSent" } } as const;
  const order = outgoing(sent, { attempts: [sent], edited: { draft: cart(soup), orderInfo: testOrder(1) }, state });
  const session = testSession();
  const outbox = { ...session.outbox, orders: constDyn(new Map([["1", order]])) };
  const kept = { draft: hasArrived ? sent : cart(soup), orderInfo: testOrder(1) };
  const draft = openDraft(openEditedOrder({ ...session, outbox }, kept, "1").storage).read();
  expect(readDraftItem(draft, "cartState")!.items).toEqual([threeSoups, twoTeas]);
});

test("the answer to an earlier visit takes nothing from those who have come back to the order", async () => {
  const userStorage = memoryStorage();
  const open = () => openEditedOrder(testSession({ userStorage }), { draft: cart(soup), orderInfo: testOrder(1) });
  const first = openDraft(open().storage);
  writeStorageItem(orderDraftItems.cartState, first.storage, cartState(twoSoups));
  first.moveTo(memoryStorage(), Promise.resolve());
  await Promise.resolve();
  writeStorageItem(orderDraftItems.cartState, openDraft(open().storage).storage, cartState(twoSoups, tea(2)));
  first.close();
  expect(readDraftItem(openDraft(open().storage).read(), "cartState")!.items).toEqual([twoSoups, tea(2)]);
});

test("an order is paid as its page says, also when that changes while staff are at it, unless they choose otherwise", () => {
  const userStorage = memoryStorage();
  const placed = withDraftItem(cart(soup), "paymentMethod", "Offline");
  const open = (paymentMethod: PaymentMethod) => {
    const orderInfo = testOrder(1, { paymentMethod, vatId: undefined });
    return openDraft(openEditedOrder(testSession({ userStorage }), { draft: placed, orderInfo }).storage);
  };
  const paymentIn = (draft: OpenDraft) => readDraftItem(draft.read(), "paymentMethod");
  const first = open("Card");
  expect(paymentIn(first)).toBe("Card");
  writeStorageItem(orderDraftItems.userNote, first.storage, "quickly");
  const second = open("BankTransfer");
  expect(paymentIn(second)).toBe("BankTransfer");
  writeStorageItem(orderDraftItems.paymentMethod, second.storage, "Cash");
  expect(paymentIn(open("Card"))).toBe("Cash");
});

test("a colleague's discount stays, unless staff give another", () => {
  const userStorage = memoryStorage();
  const withDiscount = (name: string, ...items: Lines) => ({ ...cartState(...items), extraDiscount: discount(name) });
  const open = (draft: OrderDraft) =>
    openDraft(openEditedOrder(testSession({ userStorage }), { draft, orderInfo: testOrder(1) }).storage);
  const found = (draft: OrderDraft) => readDraftItem(open(draft).read(), "cartState");
  writeStorageItem(orderDraftItems.cartState, open(cart(soup)).storage, cartState(soup, tea(2)));
  const theirs = withDraftItem(null, "cartState", withDiscount("Regular", soup));
  expect(found(theirs)).toEqual(withDiscount("Regular", soup, tea(2)));
  writeStorageItem(orderDraftItems.cartState, open(cart(soup)).storage, withDiscount("Late", soup));
  expect(found(theirs)).toEqual(withDiscount("Late", soup));
});

test("a promotion that a colleague has ticked stays, though it was off when staff began", () => {
  const userStorage = memoryStorage();
  const off = { tag: "AutoDisabled" } as const;
  const withPromotion = (selection: PromotionalItemState, ...items: Lines) => {
    const promotion = {
      assignment: { tag: "UnassignmentToCart" },
      input: { tag: "NoInput" },
      promotionId: PromotionId(1),
    } as const;
    return withDraftItem(null, "cartState", {
      ...cartState(...items),
      promotionalItems: [{ ...promotion, selection, source: { tag: "NoSource" } }],
    });
  };
  const open = (draft: OrderDraft) =>
    openDraft(openEditedOrder(testSession({ userStorage }), { draft, orderInfo: testOrder(1) }).storage);
  const own = readDraftItem(withPromotion(off, soup, tea(2)), "cartState")!;
  writeStorageItem(orderDraftItems.cartState, open(withPromotion(off, soup)).storage, own);
  const merged = readDraftItem(open(withPromotion({ tag: "UserEnabled", contents: 1 }, soup)).read(), "cartState")!;
  expect(merged.promotionalItems.map(({ selection }) => selection.tag)).toEqual(["UserEnabled"]);
  expect(merged.items).toHaveLength(2);
});
