import { expect, onTestFinished, test } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { memoryStorage } from "../../core/storage.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { persistentRef } from "../../fennic/persistent.ts";
import { newRef } from "../../fennic/ref.ts";
import { OrderId } from "../../model/ids.ts";
import { userItems } from "../../model/storedItems.ts";
import { sortKitchenCards } from "./cardSorting.ts";
import type { KitchenOrderCard } from "./orderCard.ts";

const time = (minute: number | undefined): UTCTime | undefined => minute as UTCTime | undefined;
const card = (id: number, orderedAt: number, requested?: number, confirmed?: number, isStartedCooking = false) =>
  ({
    orderId: OrderId(id),
    orderedAt: time(orderedAt),
    requestedTime: time(requested),
    confirmedDeliveryTime: time(confirmed),
    isStartedCooking,
  }) as KitchenOrderCard;

test("cards in work come first, then the earliest; a card keeps its place when its times change", () => {
  const userStorage = memoryStorage();
  userStorage.setRawItem("orderSortBy", '"SortByRequestedTime"');
  const cards = newRef([
    card(1, 10),
    card(2, 10),
    card(3, 5, 90),
    card(4, 8, undefined, 40),
    card(5, 60, 70, 20, true),
  ]);
  const [[sortBy, sorted], end] = runCleanupScope(() => {
    const setting = persistentRef(userItems.orderSortBy, userStorage);
    return [setting, sortKitchenCards(setting, cards.dynamic)] as const;
  });
  onTestFinished(end);
  const order = (): readonly OrderId[] => sorted.read().map(({ orderId }) => orderId);
  expect(order()).toEqual([5, 3, 4, 1, 2]);
  sortBy.write({ tag: "SortByRequestedTime" });
  expect(order()).toEqual([5, 1, 2, 4, 3]);
  cards.modify((all) => [...all.slice(0, 3), card(4, 8, 1), ...all.slice(4)]);
  expect(order()).toEqual([5, 1, 2, 4, 3]);
  sortBy.write({ tag: "SortByOrderedAt" });
  sortBy.write({ tag: "SortByRequestedTime" });
  expect(order()).toEqual([5, 4, 1, 2, 3]);
  expect(userStorage.items.get("orderSortBy")).toBe('{"tag":"SortByRequestedTime"}');
});
