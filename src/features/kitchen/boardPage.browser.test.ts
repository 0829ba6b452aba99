import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { addMilliseconds } from "../../core/utcTime.ts";
import type { ExternalCourierJob } from "../../model/delivery/externalCourier.ts";
import { OrderId, ServingAreaId } from "../../model/ids.ts";
import { menuIds } from "../../model/menu/wholeMenu.fixture.ts";
import type { ItemInfo } from "../../model/orders/item.ts";
import type { OrderInfo, OrderInfoFulfillment } from "../../model/orders/orderInfo.ts";
import { decided } from "../../stores/scriptedLiveData.fixture.ts";
import { buildPage, byId, drawn, find, lines, soon, tap, wait } from "../../ui/testPage.fixture.ts";
import { kitchenPage } from "./boardPage.ts";
import { drinksOnly, line, noon, orderOf, testKitchen } from "./kitchen.fixture.ts";

// Cards outside the window have no `innerText`, and before the first frame all are.
const sheet = document.createElement("style");
sheet.textContent = ".kitchen--card { content-visibility: visible !important }";
beforeAll(() => document.head.append(sheet));
afterAll(() => sheet.remove());

function show(...orders: readonly OrderInfo[]) {
  const kitchen = testKitchen(...orders);
  buildPage(() => kitchenPage(kitchen.env));
  return kitchen;
}
/** A finger comes down on the element, and goes up at once. */
function touch(element: Element): void {
  const { x: clientX, y: clientY } = element.getBoundingClientRect();
  element.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true, clientX, clientY }));
  tap(element);
}
const shown = (selector: string): readonly string[] => lines(selector, " | ");
const tableAt = (location: Extract<OrderInfoFulfillment, { tag: "DineIn" }>["location"]) => ({
  fulfillmentMethod: { tag: "DineIn", location } as const,
  confirmation: undefined,
  shortId: undefined,
  userNote: undefined,
});

test("a card shows whose order it is, what the restaurant wants to see of it, and its dishes", () => {
  const [pizza] = decided.items[0]!;
  const half = { ...pizza!, name: "Margherita", quantity: 1, itemLifecycle: "Added" } as const;
  const terrace = { tag: "ServingLocation", areaId: ServingAreaId(1), areaName: "Terrace", pointName: "T2" } as const;
  const { currentTime, displayConfig, jobs } = show(
    orderOf(1, [half, { ...line("Cola", 2, "Displayed"), quantity: 3 }], {
      deletedItems: [line("Cola", 3, "Displayed")],
    }),
    orderOf(2, [line("Cola", 0, "Displayed")], tableAt({ tag: "Table", number: 4 })),
    orderOf(3, [line("Cola", 0, "Displayed")], tableAt(terrace)),
  );
  expect(shown(".kitchen--card-header")).toEqual(["12:00 | No. A17", "4 | 13:02", "T2 | Terrace | 13:03"]);
  expect(shown(".kitchen--card-address, .kitchen--card-note")).toEqual(["Długa 12, Kraków", "ring twice"]);
  expect(shown(".kitchen--card:first-child li")).toEqual([
    expect.stringMatching(/^1x \| Margherita \(Added\) \| Pizza.*Large, Thin \| well done \| Onion \| 2 × Olives$/),
    "3x | Cola",
    "1x | Cola (Deleted)",
  ]);

  const etaUTC = addMilliseconds(noon, 540_000);
  const courier = { tag: "WoltDrive", info: { etaUTC } } as ExternalCourierJob["courier"];
  const job = { orderId: OrderId(1), courier, isAccepted: false } as ExternalCourierJob;
  jobs.write(new Map([[1, job]]));
  expect(document.querySelector(".kitchen--card-header img")).toBeNull();
  jobs.write(new Map([[1, { ...job, isAccepted: true }]]));
  expect(shown(".kitchen--card-header--method")[0]).toBe("9 min");
  currentTime.write(addMilliseconds(etaUTC, 60_000));
  expect(shown(".kitchen--card-header--method")[0]).toBe("0 min");

  const rules = { category: menuIds.pizzas, fulfillmentMethod: "TakeawayAndDelivery", restaurant: 42 } as const;
  const additionalProducts = [{ tag: "AdditionalProductsInPrintedOrder", ...rules }];
  displayConfig.write({ ...drinksOnly({ additionalProducts }), displaySettings: { settings: [] } });
  expect(shown(".kitchen--card-header")).toEqual(["0 min | 12:00", "13:02", "13:03"]);
  expect(shown(".kitchen--card-address, .kitchen--card-note")).toEqual([]);
  expect(shown(".kitchen--card:first-child .kitchen--card-lines")).toEqual([
    "3x | Cola | 1x | Cola (Deleted) | Dania z innej kuchni | 1x | Margherita | Large, Thin | well done | Onion | 2 × Olives",
  ]);
});

test("a time says of which day it is unless it is today's", () => {
  const tomorrow = { requestedFulfillmentTime: addMilliseconds(noon, 24 * 3_600_000) };
  const { currentTime } = show(orderOf(1, [line("Cola", 0, "Displayed")], tomorrow));
  expect(shown(".kitchen--card-header--main")).toEqual(["13:00 | 11.03.2025"]);
  currentTime.write(addMilliseconds(noon, 13 * 3_600_000));
  expect(shown(".kitchen--card-header--main")).toEqual(["13:00"]);
});

test("each touch on a line is one tick; what hasn't changed stays under the finger", async () => {
  const lines = (...all: readonly ItemInfo[]) => [orderOf(1, all, { deletedItems: [line("Cola", 9, "Displayed")] })];
  const { currentOrders, holdAnswers, reported } = show(
    ...lines(line("Cola", 0, "Displayed"), line("Margherita", 1, "Displayed")),
  );
  const release = holdAnswers();
  const [first, second, deleted] = document.querySelectorAll("li");
  await userEvent.click(first!);
  await userEvent.click(second!.querySelector("input")!);
  await userEvent.click(deleted!);
  expect(shown(".u-line-through")).toEqual(["1x | Cola", "1x | Margherita", "1x | Cola (Deleted)"]);
  release();
  await drawn();
  expect(reported()).toEqual(["42: 1/0 Displayed>Cooked", "42: 1/1 Displayed>Cooked"]);
  const boxes = (): readonly HTMLInputElement[] => [...document.querySelectorAll<HTMLInputElement>("li input")];
  const [cola, pizza] = boxes();
  currentOrders.write(lines(line("Cola", 0, "Cooked"), line("Margherita", 1, "Cooked"), line("Cola", 2, "Added")));
  expect([boxes()[0] === cola, boxes()[1] === pizza]).toEqual([true, true]);
  expect(boxes().map(({ checked }) => checked)).toEqual([true, true, false, false]);
});

test("the second half of a double tap presses nothing that the first has brought there", async () => {
  const { currentOrders, report, reported } = show(orderOf(1, [line("Cola", 0, "Displayed")]));
  report.mockImplementation(async ({ changes }) => {
    currentOrders.write([orderOf(1, [line("Cola", 0, changes[0]!.itemLifecycle)])]);
    return { ok: true, value: { success: true } };
  });
  await userEvent.dblClick(byId("Kitchen.markStarted"));
  expect(shown(".kitchen--card-actions")).toEqual(["Finish"]);
  expect(reported()).toEqual(["42: 1/0 Displayed>CookingStarted"]);
  await wait(320);
  await userEvent.click(byId("Kitchen.markDone"));
  expect(shown("h2")).toEqual(["All orders are handled"]);
});

test("a quick cook finishes an order and starts the next one as soon as they can be seen", async () => {
  const { reported, syncNow } = show(...[1, 2].map((id) => orderOf(id, [line("Cola", 0, "Displayed")])));
  syncNow.mockReturnValue(new Promise(() => {}));
  for (const id of ["Kitchen.markStarted", "Kitchen.markDone", "Kitchen.markStarted"]) {
    touch(byId(id));
    await wait(320);
  }
  expect(reported()).toEqual([
    "42: 1/0 Displayed>CookingStarted",
    "42: 1/0 CookingStarted>ReadyToBeServed",
    "42: 2/0 Displayed>CookingStarted",
  ]);
});

test("a tap meant for what has just made way finishes no other order and ticks no new dish", async () => {
  const started = (id: number, ...dishes: readonly string[]): OrderInfo =>
    orderOf(
      id,
      dishes.map((name, i) => line(name, i, "CookingStarted")),
    );
  const { currentOrders, reported } = show(started(1, "Cola"), started(2, "Cola"));
  const finish = (): void => touch(byId("Kitchen.markDone"));
  finish();
  currentOrders.write([started(2, "Cola")]);
  finish();
  await drawn();
  expect(reported()).toEqual(["42: 1/0 CookingStarted>ReadyToBeServed"]);
  await wait(320);
  currentOrders.write([started(2, "Cola", "Margherita")]);
  touch(document.querySelectorAll(".kitchen--card-line")[1]!);
  await drawn();
  expect(reported()).toHaveLength(1);
  currentOrders.write([started(1, "Cola"), started(2, "Cola", "Margherita")]);
  finish();
  await drawn();
  expect(reported()).toHaveLength(1);
  await wait(320);
  finish();
  await drawn();
  expect(reported()).toHaveLength(2);
});

test("who ticks a dish just after a colleague doesn't take the tick off, by keyboard neither", async () => {
  const { currentOrders, reported } = show(
    orderOf(1, [line("Cola", 0, "Displayed"), line("Margherita", 1, "Displayed")]),
  );
  const box = find("li input");
  box.focus();
  currentOrders.write([orderOf(1, [line("Cola", 0, "Cooked"), line("Margherita", 1, "Displayed")])]);
  box.click(); // as from the keyboard
  expect([(box as HTMLInputElement).checked, reported()]).toEqual([true, []]);
  await wait(320);
  await userEvent.keyboard(" ");
  expect(reported()).toEqual(["42: 1/0 Cooked>Displayed"]);
});

test("a tap that closes a menu does nothing else", async () => {
  const { reported } = show(orderOf(1, [line("Cola", 0, "Displayed")]));
  await userEvent.click(byId("kdsSortByMenu"));
  await soon(() => find(".mdc-menu-surface--open")); // it comes with the next frame
  await userEvent.click(find(".kitchen--card-line"), { force: true });
  expect(reported()).toEqual([]);
  await wait(320); // else it counts as the second half of a double tap
  await userEvent.click(find(".kitchen--card-line"));
  expect(reported()).toHaveLength(1);
});

test("only who has started an order here is led to its new place, not who has scrolled in it", async () => {
  const led = vi.spyOn(Element.prototype, "scrollIntoView").mockReturnValue();
  onTestFinished(() => led.mockRestore());
  const orders = (...started: readonly number[]) =>
    [1, 2, 3].map((id) => orderOf(id, [line("Cola", 0, started.includes(id) ? "CookingStarted" : "Displayed")]));
  const { currentOrders } = show(...orders());
  const touch = (place: number, end: "pointercancel" | "pointerup"): void => {
    const card = document.querySelectorAll(".kitchen--card")[place]!;
    for (const type of ["pointerdown", end]) card.dispatchEvent(new PointerEvent(type));
  };
  touch(2, "pointercancel");
  currentOrders.write(orders(3));
  await drawn();
  expect(led).not.toHaveBeenCalled();
  touch(2, "pointerup");
  currentOrders.write(orders(2, 3));
  await drawn();
  expect(led).toHaveBeenCalledTimes(1);
});

test("the clock warns; the time left takes its place or stands below it", () => {
  const due = { requestedFulfillmentTime: addMilliseconds(noon, 660_000) };
  const { currentTime } = show(
    orderOf(1, [line("Cola", 0, "Displayed")], due),
    orderOf(2, [line("Cola", 0)], tableAt(undefined)),
  );
  const timers = (): readonly string[] => shown(".kitchen--card-header--main");
  const toggle = (flag: string): void => find(`[data-testid='kitchenTimeConfigMenu:show${flag}']`).click();
  const colours = (): readonly string[] =>
    [...document.querySelectorAll(".kitchen--card-header--main")].map(({ className }) => className.split(" ")[1] ?? "");
  expect([timers(), colours()]).toEqual([
    ["13:11", "13:02"],
    ["", ""],
  ]);
  toggle("RemainingTime");
  expect(timers()).toEqual(["13:11 | 11 min", "13:02 | As soon as possible"]);
  toggle("RequestedTime");
  currentTime.write(addMilliseconds(noon, 90_000));
  expect([timers(), colours()]).toEqual([
    ["9 min", "As soon as possible"],
    ["u-color-warning", ""],
  ]);
  currentTime.write(addMilliseconds(noon, 690_000));
  expect([timers(), colours()]).toEqual([
    ["0 min", "As soon as possible"],
    ["u-color-error", ""],
  ]);
  toggle("RemainingTime");
  expect(timers()).toEqual(["13:11", "13:02"]);
});

test("once all dishes in sight are done, the next one comes into sight", async () => {
  const dishes = (done: number) => [
    orderOf(
      1,
      Array.from({ length: 60 }, (_, i) => line("Cola", i, i < done ? "Cooked" : "Displayed")),
    ),
  ];
  const { currentOrders } = show(...dishes(1));
  const box = find(".kitchen--card-lines");
  const top = (place: number): number =>
    document.querySelectorAll("li")[place]!.getBoundingClientRect().top - box.getBoundingClientRect().top;
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(box.scrollTop).toBe(0);
  currentOrders.write(dishes(20));
  await expect.poll(() => Math.abs(top(20))).toBeLessThan(2);
});

test("an empty board praises; one that waits for its data doesn't", () => {
  const { initialized } = show();
  expect(shown("h2, #main-content p")).toEqual(["All orders are handled", "Good job!"]);
  initialized.write(false);
  expect(shown("h2")).toEqual([]);
});
