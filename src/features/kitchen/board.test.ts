import { expect, onTestFinished, test } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { addMilliseconds } from "../../core/utcTime.ts";
import { RestaurantId } from "../../model/ids.ts";
import type { OrderId } from "../../model/ids.ts";
import { menuIds } from "../../model/menu/wholeMenu.fixture.ts";
import type { ItemInfo, ItemLifecycle } from "../../model/orders/item.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import { asTypedIn } from "../../model/orders/typedInDishes.ts";
import { decided } from "../../stores/scriptedLiveData.fixture.ts";
import { kitchenState } from "./board.ts";
import { drinksOnly, line, noon, orderOf, testKitchen } from "./kitchen.fixture.ts";
import type { KitchenOrderCard } from "./orderCard.ts";

function open(...orders: readonly OrderInfo[]) {
  const kitchen = testKitchen(...orders);
  const [board, end] = runCleanupScope(() => kitchenState(kitchen.env));
  onTestFinished(end);
  const cards = (): readonly KitchenOrderCard[] => board.orderCardsD.read();
  const card = (id: number): KitchenOrderCard => cards().find(({ orderId }) => orderId === id)!;
  return { ...kitchen, board, cards, card, shown: (): readonly OrderId[] => cards().map(({ orderId }) => orderId) };
}
const settled = (): Promise<void> => new Promise((resolve) => void setTimeout(resolve));
const cola = (place: number, state?: ItemLifecycle) => line("Cola", place, state);
const pizza = line("Margherita", 1, "Displayed");

test("an order has a card until the kitchen has finished it, also when it has been put away today", () => {
  const accepted = decided.confirmation!;
  const rejected = { ...accepted, status: { tag: "Rejected" } } as const;
  const { archiveTodayOrders, archiveYesterdayOrders, currentTime, shown } = open(
    orderOf(1, [cola(0, "Displayed")]),
    orderOf(2, [cola(0, "ReadyToBeServed")]),
    orderOf(3, [line("Flowers", 0, "Displayed")]),
    orderOf(4, [cola(0, "Displayed")], { confirmation: rejected }),
    orderOf(5, [cola(0, "Displayed")], { restaurantId: RestaurantId(99) }),
  );
  expect(shown()).toEqual([1, 4]);
  const put = (id: number, changes: Partial<OrderInfo>): OrderInfo => orderOf(id, [cola(0, "Cooked")], changes);
  archiveTodayOrders.write([
    put(6, {}),
    put(7, { confirmation: rejected }),
    put(8, { invalidation: decided.invalidation }),
  ]);
  expect(shown()).toEqual([6, 1, 4]);
  // A new day begins while the kitchen is still cooking.
  archiveYesterdayOrders.write(archiveTodayOrders.read());
  archiveTodayOrders.write([]);
  expect(shown()).toEqual([6, 1, 4]);
  currentTime.write(addMilliseconds(noon, 4 * 3_600_000));
  expect(shown()).toEqual([1, 4]);
});

test("no cook gets an order that has been cancelled, or whose restaurant has no kitchen display", () => {
  const { invalidation } = decided;
  const { archiveTodayOrders, board, currentOrders, shown } = open(
    orderOf(1, [cola(0, "Displayed")], { invalidation }),
    orderOf(2, [cola(0, "CookingStarted"), cola(1, "Cooked")], { invalidation }),
    orderOf(3, [cola(0)], { restaurantId: RestaurantId(7) }),
    orderOf(4, [cola(0, "Displayed")]),
  );
  archiveTodayOrders.write([orderOf(5, [cola(0, "Cooked")], { restaurantId: RestaurantId(7) })]);
  expect(shown()).toEqual([4]);
  currentOrders.modify((orders) => orders.slice(0, 3));
  expect([shown(), board.isLoading.read()]).toEqual([[], false]);
});

test("a kitchen gets its own dishes, those it need not make any more, and others to know of", () => {
  const { displayConfig, initialized, cards } = open(
    orderOf(1, [cola(0, "Displayed"), pizza], { deletedItems: [cola(2, "Displayed"), line("Margherita", 3)] }),
    orderOf(2, [pizza]),
  );
  const names = (): unknown =>
    cards().map(({ cardItems, additionalItems }) => [
      cardItems.map(({ itemInfo, deleted }) => (deleted ? "-" : "") + itemInfo.name),
      additionalItems.map(({ name }) => name),
    ]);
  displayConfig.write(drinksOnly());
  expect(names()).toEqual([[["Cola", "-Cola"], []]]);
  const side = { category: menuIds.pizzas, fulfillmentMethod: "TakeawayAndDelivery", restaurant: 42 };
  displayConfig.write(drinksOnly({ additionalProducts: [{ tag: "AdditionalProductsInPrintedOrder", ...side }] }));
  expect(names()).toEqual([[["Cola", "-Cola"], ["Margherita"]]]);
  initialized.write(false);
  expect(names()).toEqual([]);
});

test("a pizza that has left the menu since the cook began is still wanted, and goes on as it was", () => {
  const begun: ItemInfo = { ...decided.items[0]![0]!, itemLifecycle: "CookingStarted" };
  const { name } = asTypedIn(begun);
  const description = { tag: "TextDescription", description: "", vatRate: undefined } as const;
  const { card } = open(
    orderOf(1, [{ ...begun, description, itemLifecycle: undefined, name }], { deletedItems: [begun] }),
  );
  const { cardItems, isStartedCooking } = card(1);
  const shown = cardItems.map(({ deleted, itemInfo }) => [itemInfo.name, deleted]);
  expect([shown, isStartedCooking]).toEqual([[["Half and half", false]], true]);
});

test("lines that nobody has seen are reported, once as long as the answer is on its way", async () => {
  const other = { restaurantId: RestaurantId(43) };
  const { currentOrders, holdAnswers, menus, report, reported, syncNow } = open(
    orderOf(1, [cola(0)]),
    orderOf(2, [cola(0)], other),
    orderOf(3, [cola(0, "Displayed"), cola(1)]),
    orderOf(4, [cola(0)]),
  );
  const release = holdAnswers();
  await settled();
  expect(reported()).toEqual(["42: 1/0 >Displayed", "43: 2/0 >Displayed", "42: 3/1 >Added, 4/0 >Displayed"]);
  currentOrders.modify((orders) => [...orders, orderOf(5, [cola(0, "Displayed")])]);
  release();
  await settled();
  expect(syncNow).toHaveBeenCalledTimes(5); // at the opening, before the reports and after each
  expect(report).toHaveBeenCalledTimes(3);
  menus.modify((all) => new Map(all)); // brings nothing new
  await settled();
  expect(report).toHaveBeenCalledTimes(3);
  currentOrders.modify((orders) => orders.slice(3));
  await settled();
  expect(reported().slice(3)).toEqual(["42: 4/0 >Displayed"]);
});

test("start, undo, finish and its undo set the kitchen's own lines", async () => {
  const waiting = orderOf(1, [cola(0, "Displayed"), pizza]);
  const { board, card, currentOrders, displayConfig, reported, showMessage } = open(waiting);
  displayConfig.write(drinksOnly());
  expect(card(1)).toMatchObject({ isStartedCooking: false, mUndoMarkStarted: undefined, mMarkDone: undefined });
  card(1).mMarkStarted!();
  await settled();
  currentOrders.write([orderOf(1, [cola(0, "Displayed"), { ...pizza, itemLifecycle: "CookingStarted" }])]);
  // Another kitchen has begun: there is nothing of ours to undo.
  expect(card(1)).toMatchObject({ isStartedCooking: true, mMarkStarted: undefined, mUndoMarkStarted: undefined });
  currentOrders.write([orderOf(1, [cola(0, "CookingStarted"), cola(1, "Added"), cola(2, "Displayed"), pizza])]);
  card(1).mUndoMarkStarted!();
  await settled();
  card(1).mMarkDone!();
  const [text, action] = showMessage.mock.calls[0]!;
  expect([text, action!.actionText]).toEqual(["The order has been prepared", "Undo"]);
  currentOrders.write([]);
  action!.actionHandler();
  expect(board.orderCardsD.read()).toEqual([]);
  await settled();
  expect(reported()).toEqual([
    "42: 1/0 Displayed>CookingStarted",
    "42: 1/0 CookingStarted>Displayed, 1/1 Added>Displayed, 1/2 Displayed>Displayed",
    "42: 1/0 CookingStarted>ReadyToBeServed, 1/1 Added>ReadyToBeServed, 1/2 Displayed>ReadyToBeServed",
    "42: 1/0 CookingStarted>CookingStarted, 1/1 Added>Added, 1/2 Displayed>Displayed",
  ]);
});

test("a tick is reported and holds until the orders know of it, whatever else changes", async () => {
  const before = orderOf(1, [cola(0), cola(1, "Displayed")]);
  const { card, currentOrders, reported, syncNow } = open(before, orderOf(2, [cola(0, "Displayed")]));
  const ticks = (): readonly boolean[] => card(1).cardItems.map(({ selected }) => selected.read());
  const tick = (place: number): void => card(1).cardItems[place]!.selected.modify((isDone) => !isDone);
  const other = card(2);
  const show = (...states: readonly [ItemLifecycle, ItemLifecycle]): void =>
    currentOrders.modify(([, second]) => [
      orderOf(
        1,
        states.map((state, i) => cola(i, state)),
      ),
      second!,
    ]);
  let catchUp = (): void => {};
  syncNow.mockReturnValue(new Promise((resolve) => (catchUp = resolve)));
  tick(0);
  tick(1);
  await settled();
  expect(reported()).toEqual(["42: 1/0 >Cooked", "42: 1/1 Displayed>Cooked"]);
  show("Displayed", "Displayed");
  expect(ticks()).toEqual([true, true]);
  expect(card(2)).toBe(other);
  tick(0);
  for (const state of ["Displayed", "Cooked"] as const) {
    show(state, "Cooked");
    expect(ticks()).toEqual([false, true]); // these are the earlier ones
  }
  await settled();
  expect(reported().at(-1)).toBe("42: 1/0 Cooked>Displayed");
  show("Displayed", "Displayed");
  catchUp();
  await settled();
  expect(ticks()).toEqual([false, false]); // somebody else has taken the second one off
});

test("a dish that is finished while the live data are cut off doesn't come back", async () => {
  const { card, shown, syncNow } = open(orderOf(1, [cola(0, "CookingStarted")]));
  syncNow.mockResolvedValue(false);
  card(1).mMarkDone!();
  await settled();
  expect(shown()).toEqual([]);
});

test("what is pressed while a report is under way goes with the next one, in its newest state", async () => {
  const places = [0, 1, 2];
  const dishes = (state: ItemLifecycle) => places.map((place) => cola(place, state));
  const { card, holdAnswers, reported } = open(orderOf(1, dishes("Displayed")));
  const release = holdAnswers();
  card(1).mMarkStarted!();
  for (const place of [0, 1, 1, 2]) card(1).cardItems[place]!.selected.modify((isDone) => !isDone);
  expect(card(1).cardItems.map(({ itemInfo }) => itemInfo.itemLifecycle)).toEqual([
    "Cooked",
    "CookingStarted",
    "Cooked",
  ]);
  release();
  await settled();
  expect(reported().slice(1)).toEqual([
    "42: 1/0 CookingStarted>Cooked, 1/1 Cooked>CookingStarted, 1/2 CookingStarted>Cooked",
  ]);
});

test("one report of an order waits for the other; those of other orders don't", async () => {
  const both = [orderOf(1, [cola(0, "CookingStarted")]), orderOf(2, [cola(0, "CookingStarted")])];
  const { card, holdAnswers, reported, showMessage } = open(...both);
  const release = holdAnswers();
  card(1).mMarkDone!();
  showMessage.mock.calls[0]![1]!.actionHandler();
  card(2).cardItems[0]!.selected.write(true);
  await settled();
  const first = ["42: 1/0 CookingStarted>ReadyToBeServed", "42: 2/0 CookingStarted>Cooked"];
  expect(reported()).toEqual(first);
  release();
  await settled();
  expect(reported()).toEqual([...first, "42: 1/0 CookingStarted>CookingStarted"]);
});

test("the undo of Finish knows of a tick that was made just before", async () => {
  const { card, reported, showMessage } = open(orderOf(1, [cola(0, "CookingStarted"), cola(1, "CookingStarted")]));
  card(1).cardItems[0]!.selected.write(true);
  card(1).mMarkDone!();
  showMessage.mock.calls[0]![1]!.actionHandler();
  await settled();
  expect(reported().at(-1)).toBe("42: 1/0 Cooked>Cooked, 1/1 CookingStarted>CookingStarted");
});

test("a report on several orders waits for none but its own", async () => {
  const both = (...added: readonly ItemInfo[]) => [1, 2].map((id) => orderOf(id, [cola(0, "Displayed"), ...added]));
  const { card, currentOrders, holdAnswers, reported } = open(...both());
  const release = holdAnswers();
  const tick = (id: number): void => card(id).cardItems[0]!.selected.modify((isDone) => !isDone);
  tick(1);
  currentOrders.write(both(cola(1)));
  await settled();
  tick(2);
  await settled();
  const first = ["42: 1/0 Displayed>Cooked", "42: 2/1 >Added, 2/0 Displayed>Cooked"];
  expect(reported()).toEqual(first);
  release();
  await settled();
  expect(reported()).toEqual([...first, "42: 1/1 >Added"]);
});

test("a display that lags doesn't report as new what a colleague has begun meanwhile", async () => {
  const { currentOrders, reported, syncNow } = open();
  const now = [orderOf(1, [cola(0, "CookingStarted"), cola(1)]), orderOf(2, [cola(0, "ReadyToBeServed")])];
  syncNow.mockImplementation(async () => currentOrders.write(now));
  currentOrders.write([orderOf(1, [cola(0), cola(1)]), orderOf(2, [cola(0)])]);
  await settled();
  expect(reported()).toEqual(["42: 1/1 >Added"]);
});

test.each<readonly [string, now: ItemLifecycle, seen: ItemLifecycle, again: readonly string[]]>([
  [
    "that a colleague's late Start takes back is made once more",
    "CookingStarted",
    "Cooked",
    ["42: 1/0 CookingStarted>Cooked"],
  ],
  ["that a colleague takes off stays off", "Displayed", "Displayed", []],
  ["doesn't keep a colleague from finishing the dish", "ReadyToBeServed", "ReadyToBeServed", []],
])("a tick %s", async (_, now, seen, again) => {
  const { card, currentOrders, reported } = open(orderOf(1, [cola(0, "Displayed"), cola(1, "Displayed")]));
  const show = (state: ItemLifecycle): void =>
    currentOrders.write([orderOf(1, [cola(0, state), cola(1, "Displayed")])]);
  card(1).cardItems[0]!.selected.write(true);
  await settled();
  show("Cooked");
  show(now);
  expect(card(1).cardItems[0]!.itemInfo.itemLifecycle).toBe(seen);
  await settled();
  expect(reported().slice(1)).toEqual(again);
});

test.each<readonly [string, readonly ItemLifecycle[], ItemLifecycle]>([
  ["of a started order", ["CookingStarted"], "CookingStarted"],
  ["of one that waits", ["Displayed"], "Displayed"],
  ["that a colleague has ticked", ["Added", "Cooked"], "Added"],
  ["that was ticked before this screen was opened", ["Cooked"], "CookingStarted"],
])("a dish %s goes back to its state before the tick", async (_, [start, ...later], back) => {
  const { card, currentOrders, reported } = open(orderOf(1, [cola(0, start)]));
  for (const state of later) currentOrders.write([orderOf(1, [cola(0, state)])]);
  const { selected } = card(1).cardItems[0]!;
  if (!selected.read()) selected.write(true);
  selected.write(false);
  await settled();
  expect(reported().at(-1)).toMatch(new RegExp(`>${back}$`));
});

test.each([
  [{ ok: false, error: "no way" } as const, "no way"],
  [{ ok: true, value: { success: false } } as const, "Failed to change selection."],
])("who hears that a report has failed has the card back as it was", async (answer, told) => {
  const { card, networkError, report, shown } = open(orderOf(1, [cola(0, "CookingStarted")]));
  report.mockResolvedValueOnce(answer);
  card(1).mMarkDone!();
  expect(shown()).toEqual([]);
  await settled();
  expect(networkError.mock.calls).toEqual([[told]]);
  expect(card(1).cardItems[0]!.selected.read()).toBe(false);
});

test("what comes again unchanged is no change", () => {
  const all = [orderOf(1, [cola(0, "Displayed")]), orderOf(2, [cola(0, "Cooked")])];
  const { board, currentOrders, displayConfig } = open(...all);
  const cards = board.orderCardsD.read();
  currentOrders.write([orderOf(1, [cola(0, "Displayed")]), orderOf(2, [cola(0, "Cooked")])]);
  displayConfig.modify((config) => ({ ...config, displaySettings: { settings: [] } }));
  expect(board.orderCardsD.read()).toBe(cards);
});

test("an order that has just been started is pointed out when its card has moved", () => {
  const states = (...all: readonly ItemLifecycle[]): readonly OrderInfo[] =>
    all.map((state, i) => orderOf(i + 1, [cola(0, state)]));
  const { board, currentOrders, shown } = open(...states("Displayed", "Displayed", "Displayed"));
  const pointedOut = (...all: readonly ItemLifecycle[]): readonly OrderId[] => {
    currentOrders.write(states(...all));
    return board.recentlyStartedD.read();
  };
  expect(board.recentlyStartedD.read()).toEqual([]);
  expect(pointedOut("CookingStarted", "Displayed", "Displayed")).toEqual([]);
  expect(pointedOut("CookingStarted", "Displayed", "CookingStarted")).toEqual([3]);
  expect(shown()).toEqual([1, 3, 2]);
  expect(pointedOut("CookingStarted", "Displayed", "Displayed")).toEqual([]);
});

test("an empty board is only then a reason for praise when nothing is missing", () => {
  const { board, currentOrders, initialized, menus } = open();
  expect(board.isLoading.read()).toBe(false);
  currentOrders.write([orderOf(1, [cola(0, "Displayed")], { restaurantId: RestaurantId(99) })]);
  expect(board.isLoading.read()).toBe(false); // it has no menu that can be read
  menus.write(new Map());
  expect(board.isLoading.read()).toBe(true);
  currentOrders.write([]);
  initialized.write(false);
  expect(board.isLoading.read()).toBe(true);
});
