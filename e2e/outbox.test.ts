import type { Page } from "playwright";
import { expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { addRule, hold, removeRule } from "../sim/rules.ts";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import type { World } from "../sim/world.ts";
import { orderLines } from "../src/model/orders/orderInfo.ts";
import { byId, dialog, go, programIsOpen } from "./page.ts";
import { tickets } from "./steps.ts";
import { withTerminals } from "./terminal.ts";

// Staff accept at the till and go on to the next guest. What they have accepted is placed once, or comes back to them.

const table = (number: number): string => {
  const place = encodeURIComponent(JSON.stringify({ tag: "Table", number }));
  return `NewDineInOrder?dineInLocation=${place}&restaurantId=${sampleRestaurantId}`;
};
const tile = (page: Page, name: string) => page.locator(".tilesgrid__tile", { hasText: name }).last();
const dishes = (page: Page) => page.locator(".swipeable__view:not([inert]) .cart .cart-line__name").allInnerTexts();
const accept = (page: Page) => byId(page, "NewOrder.accept").click();
const backToIt = (page: Page) => byId(page, "MessageBox.close").click();
/** What the tables have ordered since. */
const ordersAfter = ({ orders }: World, count: number): readonly string[] =>
  orders
    .all()
    .slice(count)
    .map((order) => {
      const { fulfillmentMethod: method } = order;
      const at = method.tag === "DineIn" && method.location?.tag === "Table" ? method.location.number : "?";
      return `${at}: ${orderLines(order)
        .map(({ name }) => name)
        .join()}`;
    })
    .sort();

async function orderAt(page: Page, number: number, ...names: readonly string[]): Promise<void> {
  await go(page, table(number));
  await expect.poll(() => dishes(page)).toEqual([]);
  for (const name of names) await tile(page, name).click();
  await expect.poll(() => dishes(page)).toHaveLength(names.length);
}

test("three tables' orders come back while the next guest orders: each is placed with its own dishes", () =>
  withTerminals(async ({ openAs, world }) => {
    const page = await openAs("manager", { at: "CurrentOrders" });
    const before = world.orders.all().length;
    const refuse = hold(world, { on: "placePhoneOrder", fail: { code: -32_000, message: "" } });
    const { number } = world.rules.at(-1)!;
    for (const [at, dish] of [
      [3, "Tiramisu"],
      [4, "Panna cotta"],
      [5, "Szarlotka"],
    ] as const) {
      await orderAt(page, at, dish);
      await accept(page);
    }
    await orderAt(page, 6, "Panna cotta", "Tiramisu");
    refuse();
    await dialog(page).getByText("Table 3").waitFor();
    removeRule(world, number);
    for (const at of [3, 4, 5]) {
      await dialog(page).getByText(`Table ${at}`).waitFor();
      await backToIt(page);
      await expect.poll(() => dishes(page)).toHaveLength(1);
      await accept(page);
      await expect.poll(() => ordersAfter(world, before)).toHaveLength(at - 2);
      await page
        .getByText(`${world.orders.all().at(-1)!.id}`)
        .first()
        .waitFor();
    }
    expect(ordersAfter(world, before)).toEqual(["3: Tiramisu", "4: Panna cotta", "5: Szarlotka z lodami"]);
    await go(page, table(6));
    await expect.poll(() => dishes(page)).toHaveLength(2);
  }));

test("a reload at the moment of the accept loses no order, and no second window places it again", () =>
  withTerminals(async ({ openAs, plugIn, world }) => {
    plugIn(await startEscPosPrinter(world, "kitchen"));
    const page = await openAs("manager", { at: "CurrentOrders" });
    const before = world.orders.all().length;
    const { number } = addRule(world, { on: "placePhoneOrder", fail: 503 });
    await orderAt(page, 3, "Tiramisu");
    await page.evaluate(() => {
      document.querySelector<HTMLElement>('[data-field-id="NewOrder.accept"]')!.click();
      window.location.reload();
    });
    await programIsOpen(page);
    const second = await page.context().newPage();
    await second.goto("/");
    await programIsOpen(second);
    removeRule(world, number);
    const isPlaced = (): boolean => ordersAfter(world, before).length > 0;
    const left = byId(page, "NewOrder.accept").and(page.locator(":enabled")); // not while it is on its way
    const isLeft = async () => (await dishes(page)).length > 0 && (await left.count()) > 0;
    await expect.poll(async () => isPlaced() || (await isLeft()), { timeout: 20_000 }).toBe(true);
    if (!isPlaced()) await accept(page); // it was closed before the device could note it
    await expect.poll(() => tickets(world, "kitchen").length, { timeout: 20_000 }).toBe(1);
    expect(ordersAfter(world, before)).toEqual(["3: Tiramisu"]);
  }));

test("a table whose order is on its way isn't free, and who logs out reads what is still here", () =>
  withTerminals(async ({ openAs, world }) => {
    const page = await openAs("manager", { at: "CurrentOrders" });
    const before = world.orders.all().length;
    const { number } = addRule(world, { on: "placePhoneOrder", fail: 503 });
    await orderAt(page, 3, "Tiramisu");
    await accept(page);
    await go(page, "Settings");
    await page.getByText("Table 3: The order is being sent").waitFor();
    await byId(page, "Settings.logout").click();
    await dialog(page).getByText("Not sent yet: Table 3").waitFor();
    await byId(page, "ConfirmLogoutDialog.cancel").click();
    await go(page, table(3));
    await expect.poll(() => dishes(page)).toEqual(["Tiramisu"]);
    await page.reload(); // who waits in vain tries that, and would enter it again
    await expect.poll(() => dishes(page)).toEqual(["Tiramisu"]);
    removeRule(world, number);
    await expect.poll(() => ordersAfter(world, before), { timeout: 20_000 }).toEqual(["3: Tiramisu"]);
    await page
      .getByText(`${world.orders.all().at(-1)!.id}`)
      .first()
      .waitFor();
  }));

test("an order that has come back is taken to another table", () =>
  withTerminals(async ({ openAs, world }) => {
    const page = await openAs("manager", { at: "CurrentOrders" });
    const before = world.orders.all().length;
    addRule(world, { on: "placePhoneOrder", times: 1, fail: { code: -32_000, message: "" } });
    await orderAt(page, 3, "Tiramisu");
    await accept(page);
    await dialog(page).getByText("There is no answer").waitFor();
    await backToIt(page);
    await byId(page, "NewOrder.tab").getByText("Customer").click();
    await byId(page, "NewOrder.selectServingPoint").click();
    await byId(page, "ServingPoint.6").click();
    await expect.poll(() => dishes(page)).toEqual(["Tiramisu"]);
    await accept(page);
    await expect.poll(() => world.orders.all().length).toBe(before + 1);
    expect(world.orders.all().at(-1)!.fulfillmentMethod).toMatchObject({ location: { pointName: "6" } });
  }));

test("what staff add to an order doesn't wait for the ticket of what they have added before", () =>
  withTerminals(async ({ openAs, plugIn, world }) => {
    const printers = [await startEscPosPrinter(world, "kitchen"), await startEscPosPrinter(world, "bar")].map(plugIn);
    const page = await openAs("manager", { at: "CurrentOrders" });
    const before = world.orders.all().length;
    await orderAt(page, 3, "Tiramisu");
    await accept(page);
    await expect.poll(() => tickets(world, "kitchen").length).toBe(1);
    for (const printer of printers) await printer.setFaults({ late: 60_000 });
    for (const [i, dish] of ["Panna cotta", "Szarlotka"].entries()) {
      await go(page, `EditOrder?orderId=${world.orders.all().at(-1)!.id}&restaurantId=${sampleRestaurantId}`);
      await expect.poll(() => dishes(page)).toHaveLength(i + 1);
      await tile(page, dish).click();
      await expect.poll(() => dishes(page)).toHaveLength(i + 2);
      await accept(page);
      await page.waitForURL(/#IncomingOrderDetails/, { timeout: 4000 });
      expect(ordersAfter(world, before).join()).toContain(dish);
    }
  }));
