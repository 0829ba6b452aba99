import type { Page } from "playwright";
import { expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { startPosnetPrinter } from "../sim/printers/posnet.ts";
import { addRule } from "../sim/rules.ts";
import { dishes, pizzas, sampleRestaurantId } from "../sim/sampleIds.ts";
import { acceptedIn, decideOrder, invalidateOrder, staffDecision } from "../sim/subjects/orders.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import { seedTill } from "../sim/subjects/till.ts";
import type { World } from "../sim/world.ts";
import { addMilliseconds } from "../src/core/utcTime.ts";
import { IntegrationId, PrinterId } from "../src/model/ids.ts";
import { orderLines } from "../src/model/orders/orderInfo.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { byId, go, runDebugAction } from "./page.ts";
import { acceptOrder, placePizzaAndCola } from "./steps.ts";
import { withTerminals } from "./terminal.ts";

// What staff of other tills and kitchens complain of most.

const day = 86_400_000;
const tile = (page: Page, name: string) => page.locator(".tilesgrid__tile", { hasText: name }).last();
const dishesInCart = (page: Page) =>
  page.locator(".swipeable__view:not([inert]) .cart .cart-line__name").allInnerTexts();
const dishesOf = (world: World, { id }: OrderInfo): readonly string[] =>
  orderLines(world.orders.get(id)!).map(({ name, quantity }) => `${quantity} ${name}`);

/** Accepted at the counter, for so many days from now. */
function orderFor(world: World, days: number, name: string, fulfillment: "DineIn" | "Takeaway"): OrderInfo {
  const due = addMilliseconds(world.now(), days * day);
  const order = placeOrder(world, {
    restaurantId: sampleRestaurantId,
    fulfillment,
    dishes: [{ dish: [pizzas.margherita] }],
    orderedAt: addMilliseconds(world.now(), Math.min(0, days * day)),
    fields: {
      customer: { name, phone: undefined, email: undefined, originalPhone: undefined },
      requestedFulfillmentTime: due,
    },
  });
  const status = { tag: "Accepted", deliveryTime: due } as const;
  return decideOrder(world, order, { status, source: staffDecision(world.staff.all()[0]!) });
}

test.each([
  ["for later", 3, "PlannedOrders", "Takeaway"],
  ["of a table that is open for days", -5, "CurrentOrders", "DineIn"],
] as const)("an order %s stays on every screen until it is cancelled, and on none after that", (_, days, at, method) =>
  withTerminals(async ({ openAs, world }) => {
    const order = orderFor(world, days, "Ela Za Dni", method);
    const options = { at, prepare: (page: Page) => page.clock.install() };
    const pages = [await openAs("manager", options), await openAs("dispatcher", options)];
    const row = (page: Page) => page.locator("#main-content").getByText("Ela Za Dni");
    for (const page of pages) await row(page).waitFor();
    orderFor(world, days, "Jan Po Niej", method);
    for (const page of pages) await page.locator("#main-content").getByText("Jan Po Niej").waitFor();
    for (const page of pages) await expect.poll(() => row(page).count()).toBe(1);

    for (const { socket } of world.connections) socket.terminate(); // the terminals hear of it only later
    const originator = { tag: "CancelledByAPIIntegration", contents: IntegrationId(12) } as const;
    invalidateOrder(world, order, { originator, message: undefined });
    for (const page of pages) {
      await page.clock.runFor(10_000);
      await row(page).waitFor({ state: "detached", timeout: 20_000 }); // who hears of it after that connects in ten seconds
    }
  }),
);

/** Guests at a table have got a soup. */
function tableOrder(world: World): OrderInfo {
  const order = placeOrder(world, {
    restaurantId: sampleRestaurantId,
    origin: { tag: "Bar" },
    fulfillment: "DineIn",
    dishes: [{ dish: [dishes.tomatoSoup] }],
    fields: { hasOrderDraft: true, paymentMethod: "Offline" },
  });
  seedTill(world);
  return decideOrder(world, order, { status: acceptedIn(world, 20), source: staffDecision(world.staff.all()[0]!) });
}
test("without the internet a ticket comes out on the local network, and staff know whose doesn't", () =>
  withTerminals(async ({ openAs, plugIn, world }) => {
    const printer = plugIn(await startPosnetPrinter(world));
    const info = { tag: "FiscalNetworkPrinter", host: "127.0.0.1", port: printer.port, protocol: "Posnet" } as const;
    world.printers.update(PrinterId(1), () => ({ info }));
    placePizzaAndCola(world, "Ela Bez Sieci");
    const page = await openAs("manager");
    const scripts = () => page.evaluate(() => performance.getEntriesByType("resource").length);
    async function isAllHere(): Promise<boolean> {
      const before = await scripts();
      await page.waitForTimeout(2000); // the program fetches its further parts one after the other
      return (await scripts()) === before;
    }
    await go(page, "IncomingOrderList");
    await page.locator("#main-content").getByText("Ela Bez Sieci").first().waitFor();
    await expect.poll(isAllHere).toBe(true);
    await page.route("**/*.js", (request) => request.abort());
    addRule(world, { on: "enqueuePrintJob", fail: "unreachable" });
    await acceptOrder(page, "Ela Bez Sieci");
    await page
      .getByText(/Error while enqueueing print job in the backend: Bar:/)
      .first()
      .waitFor();
    await expect.poll(() => JSON.stringify(world.paper.posnet)).toContain("Margherita");
  }));

const edit = ({ id, restaurantId }: OrderInfo): string => `EditOrder?orderId=${id}&restaurantId=${restaurantId}`;

test("the last dishes of a table's order outlive a reload, and go when staff think better of it", () =>
  withTerminals(async ({ openAs, world }) => {
    const order = tableOrder(world);
    const page = await openAs("manager", { at: edit(order) });
    await tile(page, "Tiramisu").click();
    const withDessert = ["Tiramisu", "Krem z pomidorów"];
    await expect.poll(() => dishesInCart(page)).toEqual(withDessert);
    await page.reload();
    await expect.poll(() => dishesInCart(page)).toEqual(withDessert);

    await go(page, "CurrentOrders");
    await page.locator(".order-row").first().waitFor();
    await go(page, edit(order));
    await expect.poll(() => dishesInCart(page)).toEqual(["Krem z pomidorów"]);
    await tile(page, "Tiramisu").click();
    await page.reload();
    await tile(page, "Tiramisu").waitFor();
    await byId(page, "NewOrder.accept").click();
    await expect.poll(() => dishesOf(world, order)).toContain("1 Tiramisu");
  }));

test("two waiters add to one table's order: it has both dishes, and the kitchen gets each once", () =>
  withTerminals(async ({ openAs, plugIn, world }) => {
    plugIn(await startEscPosPrinter(world, "kitchen"));
    const order = tableOrder(world);
    const before = dishesOf(world, order);
    const [anna, ola] = [await openAs("manager", { at: edit(order) }), await openAs("manager", { at: edit(order) })];
    await tile(anna, "Tiramisu").click();
    await tile(ola, "Panna cotta").click();
    await byId(anna, "NewOrder.accept").click();
    await expect.poll(() => dishesOf(world, order)).toContain("1 Tiramisu");
    await byId(ola, "NewOrder.accept").click();
    await ola.getByText("Somebody has changed this order").waitFor();
    await expect.poll(() => dishesInCart(ola)).toContain("Tiramisu");
    await byId(ola, "NewOrder.accept").click();
    await expect.poll(() => dishesOf(world, order).length).toBe(before.length + 2);
    await expect.poll(() => world.printJobs.all().length).toBe(1);
    await runDebugAction(anna, "syncPrintJobs");
    const tickets = () => world.paper.kitchen.filter(({ isCut }) => isCut).map(({ text }) => text);
    await expect.poll(() => tickets().length).toBe(2);
    expect(["Tiramisu", "Panna cotta"].map((dish) => tickets().filter((text) => text.includes(dish)).length)).toEqual([
      1, 1,
    ]);
  }));
