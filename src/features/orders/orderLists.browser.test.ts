import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { unsafeDecode } from "../../core/schema.ts";
import { SortedMap } from "../../core/sortedMap.ts";
import { memoryStorage } from "../../core/storage.ts";
import { addMilliseconds, UTCTime } from "../../core/utcTime.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { newRef } from "../../fennic/ref.ts";
import type { ExternalCourierInfo } from "../../model/delivery/externalCourier.ts";
import { testCourierJob } from "../../model/delivery/testCourierJob.fixture.ts";
import { OrderId, ServingAreaId } from "../../model/ids.ts";
import type { ItemInfo, ItemLifecycle } from "../../model/orders/item.ts";
import { OrderInfo } from "../../model/orders/orderInfo.ts";
import { wholeOrder } from "../../model/orders/wholeOrder.fixture.ts";
import { testRestaurant, testStaff } from "../../model/staff/testStaff.fixture.ts";
import { emptyExternalCourierJobsStore } from "../../stores/deliveryStore.ts";
import type { OrderStageHistory } from "../../stores/orderStages.ts";
import { buildPage, byId, find, pressId, texts, withText } from "../../ui/testPage.fixture.ts";
import { testSession } from "../testSession.fixture.ts";
import type { SessionChanges } from "../testSession.fixture.ts";
import { incomingOrdersPage } from "./incomingOrdersPage.ts";
import type { IncomingOrdersEnv } from "./incomingOrdersPage.ts";
import { orderListPage } from "./orderListPage.ts";
import type { OrderListEnv } from "./orderListPage.ts";
import type { OrderRowPlace } from "./orderRowCell.ts";

// Rows outside the window have no `innerText`, and before the first frame all are.
const sheet = document.createElement("style");
sheet.textContent = ".order-row { content-visibility: visible !important }";
beforeAll(() => document.head.append(sheet));
afterAll(() => sheet.remove());

const now = UTCTime("2024-03-05T10:20:00Z");
const whole = unsafeDecode(OrderInfo, wholeOrder);
const soup: ItemInfo = { ...whole.items[0]![0]!, name: "Soup", quantity: 1, itemLifecycle: undefined };
const none = { requestedFulfillmentTime: undefined, invalidation: undefined, invoiceInfo: undefined };
const plain: OrderInfo = { ...whole, ...none, receiptInfo: undefined, shortId: undefined, items: [[soup]] };
const order = (id: number, changes: Partial<OrderInfo> = {}): OrderInfo => ({ ...plain, id: OrderId(id), ...changes });
const cooked = (...states: readonly (ItemLifecycle | undefined)[]): Partial<OrderInfo> => ({
  items: states.map((itemLifecycle) => [{ ...soup, itemLifecycle }]),
});

const session: SessionChanges = {
  currentTime: constDyn(now),
  externalCourierJobsStore: emptyExternalCourierJobsStore,
  isTablet: constDyn(false),
};
const noOrders = constDyn([]);
const lists = {
  initialized: constDyn(true),
  currentOrders: noOrders,
  plannedOrders: noOrders,
  archiveTodayOrders: noOrders,
  archiveYesterdayOrders: noOrders,
  externallyInvalidatedOrders: noOrders,
};
function showList(env: Partial<OrderListEnv>): void {
  const made: OrderListEnv = {
    ...testSession(session),
    mode: { tag: "CurrentOrdersMode" },
    orderStore: lists,
    backend: { searchOrdersByVatId: () => new Promise(() => {}) },
    viewOrder: () => {},
    enterSearchMode: () => {},
    exitSearchMode: () => {},
    ...env,
  };
  buildPage(() => orderListPage(made));
}
const showCurrent = (orders: readonly OrderInfo[], env: Partial<OrderListEnv> = {}): void =>
  showList({ orderStore: { ...lists, currentOrders: constDyn(orders) }, ...env });
/** What each row has in these places. */
const cells = (...places: readonly OrderRowPlace[]): readonly string[] =>
  [...document.querySelectorAll(".order-row")].map((row) =>
    [...row.children]
      .filter(({ className }) => places.some((place) => className.includes(`order-row__${place}`)))
      .map((cell) => (cell as HTMLElement).innerText.replaceAll("\n", " | ").replaceAll("\u{a0}", " "))
      .join(" | "),
  );
const rows = () => cells("name", "address", "items", "delivery", "state");
const rightSides = () => cells("time", "payment");
const chip = (label: string): void => withText(".mdc-chip", label).click();

test("a row says whose order it is, where it goes and what is in it", () => {
  const dineIn = (location: OrderInfo["fulfillmentMethod"] & { readonly tag: "DineIn" }) => ({
    fulfillmentMethod: location,
  });
  const nobody = { ...plain.customer, name: "", phone: undefined };
  const terrace = { tag: "ServingLocation", areaId: ServingAreaId(1), areaName: "Terrace", pointName: "T2" } as const;
  const pickup = { tag: "CourierPickup", deliveryFee: plain.total, pickupCode: "77" } as const;
  showCurrent([
    order(1),
    order(2, { ...dineIn({ tag: "DineIn", location: { tag: "Table", number: 4 } }), customer: nobody }),
    order(3, dineIn({ tag: "DineIn", location: terrace })),
    order(4, { fulfillmentMethod: pickup }),
    order(5, { fulfillmentMethod: pickup, originV2: { tag: "Phone" } }),
    order(6, { items: [[{ ...soup, quantity: 3 }], [soup]], invalidation: whole.invalidation }),
    order(7, { confirmation: { ...plain.confirmation!, status: { tag: "Rejected" } } }),
  ]);
  expect(rows()).toEqual([
    "Jan | Długa 12, Kraków | Soup",
    "Table 4 | Dine in | Soup",
    "Table T2, Terrace (Jan) | Dine in | Soup",
    "Wolt, 77 | Courier pickup | Soup",
    "77 | Courier pickup | Soup",
    expect.stringMatching(/^Jan \| Długa 12, Kraków \| 3x Soup, Soup \| .*Cancelled$/),
    expect.stringMatching(/Order rejected$/),
  ]);
});

test("the right side holds the time, the papers and the payment", () => {
  const requested = { requestedFulfillmentTime: UTCTime("2024-03-05T11:30:00Z") };
  const papers = { invoiceInfo: whole.invoiceInfo, receiptInfo: whole.receiptInfo };
  const prepared = { receiptInfo: { ...whole.receiptInfo!, preparedOnly: true } };
  showCurrent([order(1), order(2, { ...requested, ...papers }), order(3, prepared)]);
  const money = "73,49 zł | Cash and card";
  expect(rightSides().map((side) => side.replaceAll(/[^ -~ł]/g, "").trim())).toEqual([
    `11:15 | ${money}`,
    expect.stringMatching(/^for 12:30 \| +73,49 zł/),
    `11:15 | ${money}`,
  ]);
  const titles = [...document.querySelectorAll(".order-row__payment [title]")].map((one) => one.getAttribute("title"));
  expect(titles).toEqual(["FV 1/2024", "Fiscalized"]);
});

test("an order that is due on another day says on which, until that day has come", () => {
  const currentTime = newRef(now);
  const tomorrow = order(1, { requestedFulfillmentTime: addMilliseconds(now, 24 * 3_600_000) });
  showCurrent([tomorrow], { currentTime: currentTime.dynamic });
  const time = (): string => cells("time")[0]!.replace(/^\W*/, "");
  expect(time()).toMatch(/^for \d\d\.\d\d\.\d{4} \d\d:\d\d$/);
  currentTime.write(addMilliseconds(now, 24 * 3_600_000));
  expect(time()).toMatch(/^for \d\d:\d\d$/);
});

test("what the kitchen has done shows as a badge, or as a check where there is no kitchen display", () => {
  const orders = [order(1, cooked("CookingStarted", undefined)), order(2, cooked("ReadyToBeServed", undefined))];
  const marks = (): readonly (string | null)[] =>
    [...document.querySelectorAll(".order-row [role=img]")].map((mark) => mark.getAttribute("title"));
  showCurrent(orders);
  expect(marks()).toEqual(["Done"]);
  document.body.replaceChildren();
  showCurrent(orders, { staffInfo: testStaff({ restaurants: [testRestaurant({ vekKdsEnabled: true })] }) });
  expect(marks()).toEqual(["In progress", "Done"]);
  expect(rightSides()[0]).toMatch(/In progress,.*11:15/);
});

test("the courier's line follows the clock", () => {
  const etaUTC = addMilliseconds(now, 90_000);
  const accepted = { providerName: "Wolt", etaUTC };
  const job = newRef<Partial<ExternalCourierInfo>>(accepted);
  const currentTime = newRef(now);
  showCurrent([order(1)], {
    currentTime: currentTime.dynamic,
    externalCourierJobsStore: {
      ...emptyExternalCourierJobsStore,
      findJobByOrderId: () => job.dynamic.map(testCourierJob),
    },
  });
  const line = (): string | undefined => rows()[0]!.split(" | ")[3];
  expect(line()).toBe("Pickup by Wolt courier (1 min)");
  currentTime.write(etaUTC);
  expect(line()).toBe("Wolt courier should already be present");
  job.write({ ...accepted, etaUTC: undefined });
  expect(line()).toBe("Pickup by Wolt courier");
  job.write({ ...accepted, state: { tag: "Estimate", validUntil: undefined } });
  expect(line()).toBeUndefined();
  job.write({ ...accepted, state: { tag: "CancellationFailed" } });
  expect(line()).toBe("Delivery cancellation failed, contact Wolt");
});

test("the filter is kept, and holds for all lists but that of cancelled orders", () => {
  const userStorage = memoryStorage();
  const takeaway = order(2, { fulfillmentMethod: { tag: "Takeaway", pickupCode: undefined } });
  const pickup = order(3, { fulfillmentMethod: { tag: "CourierPickup", deliveryFee: plain.total, pickupCode: "77" } });
  const archiveTodayOrders = constDyn([order(1), takeaway, pickup]);
  showList({ userStorage, mode: { tag: "ArchivedOrdersMode" }, orderStore: { ...lists, archiveTodayOrders } });
  expect(texts(".mdc-chip")).toEqual(["All", "Delivery", "Pick up", "Dine in"]);
  chip("Delivery");
  expect(rows()).toHaveLength(2);
  find("[data-option-id=Yesterday]").click();
  expect(texts("h2")).toEqual(["No orders"]);
  document.body.replaceChildren();
  showCurrent([takeaway], { userStorage });
  expect(texts("h2")).toEqual(["No orders"]); // not that all are handled
  expect(texts("h2 + p")).toEqual([expect.stringContaining("All (1)")]);
  find("h2 + p > *").click();
  expect(rows()).toHaveLength(1);
  chip("Delivery");
  document.body.replaceChildren();
  const cancelled = { ...lists, externallyInvalidatedOrders: constDyn([takeaway]) };
  showList({ userStorage, mode: { tag: "CancelledOrdersMode" }, orderStore: cancelled });
  expect([texts(".mdc-chip"), rows().length]).toEqual([[], 1]); // whoever follows a notice finds what it tells of
  document.body.replaceChildren();
  showCurrent([takeaway], { userStorage });
  chip("All");
  expect(rows()).toHaveLength(1);
});

test("planned orders stand below their local dates", () => {
  const due = (id: number, time: string): OrderInfo => order(id, { requestedFulfillmentTime: UTCTime(time) });
  const planned = [due(1, "2024-03-06T23:30:00Z"), due(2, "2024-03-06T12:00:00Z"), due(3, "2024-03-06T11:00:00Z")];
  showList({
    mode: { tag: "PlannedOrdersMode" },
    orderStore: { ...lists, plannedOrders: constDyn([...planned, order(4)]) },
  });
  expect(texts("h2, .order-row__time").map((shown) => shown.split("\n")[0])).toEqual([
    "Wed, 06.03.2024 (2)",
    "for 12:00",
    "for 13:00",
    "Thu, 07.03.2024 (1)",
    "for 00:30",
  ]);
});

test("a search begins with the tenth digit and shows what was found, or why nothing was", async () => {
  const enterSearchMode = vi.fn<OrderListEnv["enterSearchMode"]>();
  const answers = [
    { ok: true, value: { orders: [order(1)] } },
    { ok: false, error: "NetworkError: refused" },
  ] as const;
  const searchOrdersByVatId = vi.fn<OrderListEnv["backend"]["searchOrdersByVatId"]>();
  for (const answer of answers) searchOrdersByVatId.mockResolvedValueOnce(answer);
  const search = (vatId: string | undefined): void =>
    showList({ mode: { tag: "SearchOrdersMode", vatId }, enterSearchMode, backend: { searchOrdersByVatId } });
  const enter = (value: string): void => {
    const input = find("#vat-id-search-input") as HTMLInputElement;
    input.value = value;
    input.dispatchEvent(new InputEvent("input", { bubbles: true }));
  };

  search(undefined);
  await expect.poll(() => document.activeElement?.id).toBe("vat-id-search-input");
  enter("676249999");
  enter("676-249-99");
  expect(enterSearchMode).not.toHaveBeenCalled();
  enter("6762499998");
  expect(enterSearchMode.mock.calls).toEqual([["6762499998"]]);
  expect(searchOrdersByVatId).not.toHaveBeenCalled();
  document.body.replaceChildren();

  search("6762499998");
  expect(texts("h2")).toEqual(["No orders"]);
  await expect.poll(rightSides).toEqual([expect.stringMatching(/^05\.03\.2024 11:15/)]);
  expect(searchOrdersByVatId.mock.calls[0]![0]).toEqual({ vatId: "6762499998" });
  expect(enterSearchMode).toHaveBeenCalledTimes(1);
  enter("676249999");
  expect(rows()).toEqual([]);
  document.body.replaceChildren();

  search("6762499998");
  await expect.poll(() => texts("h2")).toEqual(["NetworkError: refused"]);
});

test("rows stay in place while orders come, change and go; a long list fills bit by bit", async () => {
  const viewOrder = vi.fn<OrderListEnv["viewOrder"]>();
  const addNewOrder = vi.fn<() => void>();
  const orders = newRef<readonly OrderInfo[]>(Array.from({ length: 100 }, (_, i) => order(100 - i)));
  showList({ viewOrder, addNewOrder, orderStore: { ...lists, currentOrders: orders.dynamic } });
  expect(rows().length).toBeLessThan(100);
  await expect.poll(rows).toHaveLength(100);
  const link = byId("OrderDetails.100");
  const changed = order(100, { customer: { ...plain.customer, name: "Ewa" } });
  orders.modify(([, ...others]) => [order(101), changed, ...others.slice(1)]);
  expect(rows()).toHaveLength(100);
  expect(link.innerText).toMatch("Ewa");
  expect(link.previousElementSibling).toBe(byId("OrderDetails.101"));
  link.click();
  expect(viewOrder.mock.calls).toEqual([[changed]]);
  orders.write([]);
  expect(texts("h2")).toEqual(["All orders are handled"]);
  pressId("order/new");
  expect(addNewOrder).toHaveBeenCalledTimes(1);
});

const listPages: readonly [OrderListEnv["mode"] | undefined, empty: string][] = [
  [undefined, "No orders"],
  [{ tag: "CurrentOrdersMode" }, "All orders are handled"],
  [{ tag: "PlannedOrdersMode" }, "No orders"],
  [{ tag: "ArchivedOrdersMode" }, "No orders"],
];
test.each(listPages)("nothing is said of orders before their first data: %o", (mode, empty) => {
  const initialized = newRef(false);
  const orderStore = { ...lists, initialized: initialized.dynamic };
  if (mode) showList({ mode, orderStore });
  else {
    const store = {
      ...orderStore,
      incomingOrders: noOrders,
      orderStageHistory: newRef<OrderStageHistory>(new SortedMap(OrderId)),
    };
    buildPage(() => incomingOrdersPage({ ...testSession(session), orderStore: store, viewOrder: () => {} }));
  }
  expect([texts("h2"), texts("main [role=progressbar]").length]).toEqual([[], 1]);
  initialized.write(true);
  expect([texts("h2"), texts("main [role=progressbar]").length]).toEqual([[empty], 0]);
});

test("waiting orders show their age and are marked as displayed", () => {
  const came = (id: number, minutesAgo: number, changes: Partial<OrderInfo> = {}): OrderInfo =>
    order(id, { orderedAt: addMilliseconds(now, -60_000 * minutesAgo), ...changes });
  const currentTime = newRef(now);
  const orderStageHistory = newRef<OrderStageHistory>(new SortedMap(OrderId));
  const incomingOrders = newRef<readonly OrderInfo[]>([order(1, { orderedAt: undefined })]);
  const env: IncomingOrdersEnv = {
    ...testSession({ ...session, currentTime: currentTime.dynamic, isDashboardAvailable: true }),
    orderStore: { incomingOrders: incomingOrders.dynamic, initialized: constDyn(true), orderStageHistory },
    viewOrder: () => {},
  };
  buildPage(() => incomingOrdersPage(env));
  expect(texts("h2, main button, .mdc-button")).toEqual(["No orders", expect.stringMatching(/Go to the dashboard$/)]);
  expect(orderStageHistory.read().size).toBe(0);

  const dineIn = { tag: "DineIn", location: { tag: "Table", number: 4 } } as const;
  const delivery = plain.fulfillmentMethod as Extract<OrderInfo["fulfillmentMethod"], { tag: "Delivery" }>;
  const fromPortal = { ...delivery, deliveryAddress: { ...delivery.deliveryAddress, city: "", street: "" } };
  incomingOrders.write([
    came(4, -0.5),
    came(3, 3, { fulfillmentMethod: fromPortal }),
    came(2, 10.5, { fulfillmentMethod: dineIn }),
  ]);
  expect(rows()).toEqual([
    expect.stringMatching(/^Jan \| 31-147 Kraków \| Długa 12 \| .*Centre \| Soup$/),
    expect.stringMatching(/^Jan \| Długa 12\/5, Kraków \| .*Centre \| Soup$/),
    "Table 4 (Jan) | Dine in | Soup",
  ]);
  const ages = (): readonly string[] => rightSides().map((side) => side.split(" | ")[0]!);
  expect(ages()).toEqual(["1 min.", "4 min.", "11:09"]);
  currentTime.write(addMilliseconds(now, 60_000));
  expect(ages()).toEqual(["2 min.", "5 min.", "11:09"]);
  expect([...orderStageHistory.read()].map(([id, stages]) => [id, [...stages.keys()]])).toEqual(
    [2, 3, 4].map((id) => [id, ["Displayed"]]),
  );
});
