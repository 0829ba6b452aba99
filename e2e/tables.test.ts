import type { Page } from "playwright";
import { expect, test } from "vitest";
import { commands } from "../sim/subjects.ts";
import { orderLines } from "../src/model/orders/orderInfo.ts";
import { openTerminals, withTerminals } from "./terminal.ts";
import { byId, go, phone, touchPhone } from "./page.ts";

const tables = `ServingLocations?mode=${encodeURIComponent('{"tag":"Preview","mServingAreaId":null}')}`;
const area = (page: Page, name: string) => page.getByRole("tab", { name, exact: true });
const table = (page: Page, name: string) => byId(page, `ServingPoint.${name}`);
const receipts = (page: Page) => page.getByRole("dialog").locator(".list__item");
const sumsOf = (rows: readonly string[]): readonly number[] =>
  rows.map((row) => Number(/([\d ]+),(\d\d) zł\s*$/.exec(row)!.slice(1).join("")));
const total = (sums: readonly number[]): number => sums.reduce((sum, one) => sum + one, 0);

test("the guests of a table pay apart, whoever of the waiters divides their order", () =>
  withTerminals(async ({ openAs, world }) => {
    const billed = world.orders.all().find(({ editable, invoiceInfo }) => editable && invoiceInfo)!;
    world.orders.update(billed.id, () => ({ invoiceInfo: undefined })); // an invoice is for the whole table
    const [ola, anna] = [await openAs("waiter", { at: tables }), await openAs("manager", { at: tables })];
    for (const page of [ola, anna]) {
      await area(page, "Ogródek").click();
      await table(page, "T2").click();
    }
    const whole = sumsOf(await receipts(ola).allInnerTexts());
    expect(whole).toHaveLength(1);
    // Both have the order before them when the first one divides it.
    for (const page of [ola, anna]) {
      await receipts(page).click();
      const order = /orderId=\d+&restaurantId=\d+/;
      await expect.poll(() => page.url()).toMatch(order);
      const [ids] = order.exec(page.url())!;
      await go(page, `SplitOrder?${ids}&returnToServingLocations=true`);
      await byId(page, "Order.addSubOrder").click();
      await byId(page, "SourceOrder.0").click();
      await byId(page, "Move.DestinationOrder.0").click();
    }
    await byId(ola, "SourceOrder.1").getByRole("button").click();
    await byId(ola, "SourceOrder.1.0").click();
    await byId(ola, "Move.DestinationOrder.1").click();
    const parts = sumsOf(await ola.locator(".split-receipt").allInnerTexts());
    await byId(ola, "Order.splitOrder").click();
    await table(ola, "T2").click();
    await expect.poll(() => receipts(ola).count()).toBe(3);
    const paid = sumsOf(await receipts(ola).allInnerTexts());
    expect([total(parts), total(paid)]).toEqual([whole[0], whole[0]]);
    expect(new Set(paid)).toEqual(new Set(parts));

    await byId(anna, "Order.splitOrder").click();
    await anna.getByText("Somebody has changed this order").waitFor();
    expect(sumsOf(await anna.locator(".split-receipt").allInnerTexts())).toEqual([parts[0], 0]);
    await byId(anna, "Order.splitCancel").click();
    await expect.poll(() => receipts(ola).count()).toBe(3);
  }));

test("a table's order is opened, moved, added to and split into three, and a colleague's older copy undoes none of it", async () => {
  const { world, openAs, errors, close } = await openTerminals();
  const tile = (page: Page, name: string) => page.locator(".tilesgrid__tile", { hasText: name }).last();
  const dishes = (page: Page) => page.locator(".swipeable__view:not([inert]) .cart-line__name").allInnerTexts();
  const at = (name: string): readonly (readonly string[])[] =>
    world.orders
      .all()
      .filter(({ fulfillmentMethod: method }) => {
        const location = method.tag === "DineIn" ? method.location : undefined;
        return location?.tag === "ServingLocation" && location.pointName === name;
      })
      .map((order) => orderLines(order).map(({ name: dish, quantity }) => `${quantity} ${dish}`));
  try {
    const waiter = await openAs("waiter", { ...touchPhone, at: tables });
    await area(waiter, "Ogródek").tap();
    await table(waiter, "T1").tap();
    await tile(waiter, "Zupy").tap();
    for (let i = 0; i < 3; i++) await tile(waiter, "Barszcz").tap();
    await byId(waiter, "NewOrder.accept").tap();
    await expect.poll(() => at("T1")).toEqual([["3 Barszcz czerwony z uszkami"]]);
    const { id, restaurantId } = world.orders.all().at(-1)!;
    const ids = `orderId=${id}&restaurantId=${restaurantId}`;

    const manager = await openAs("manager", { at: `EditOrder?${ids}` });
    await tile(manager, "Kompot").click();
    await byId(waiter, "Order.edit").tap();
    await byId(waiter, "NewOrder.tab").getByRole("tab").last().tap();
    await byId(waiter, "NewOrder.selectServingPoint").tap();
    await area(waiter, "Sala").tap();
    await table(waiter, "Okno").tap();
    await byId(waiter, "NewOrder.tab").getByRole("tab").first().tap(); // the form is as it was left
    await tile(waiter, "Desery").tap();
    await tile(waiter, "Sernik").tap();
    await byId(waiter, "NewOrder.accept").tap();
    await expect
      .poll(() => [...at("T1"), ...at("Okno")])
      .toEqual([["1 Sernik krakowski", "3 Barszcz czerwony z uszkami"]]);

    await byId(manager, "NewOrder.accept").click();
    await manager.getByText("Somebody has changed this order").waitFor();
    const ofBoth = ["Sernik krakowski", "Kompot", "Barszcz czerwony z uszkami"];
    await expect.poll(() => dishes(manager)).toEqual(ofBoth);

    await go(waiter, `SplitOrder?${ids}&returnToServingLocations=true`);
    await byId(waiter, "Order.addSubOrder").tap();
    await byId(waiter, "SourceOrder.1").getByRole("button").tap();
    for (const receipt of [0, 1]) {
      await byId(waiter, `SourceOrder.1.${receipt}`).tap();
      await byId(waiter, `Move.DestinationOrder.${receipt}`).tap();
      if (receipt === 0) await byId(waiter, "SourceOrder.1").getByRole("button").tap();
    }
    await byId(waiter, "Order.splitOrder").tap();
    const soup = ["1 Barszcz czerwony z uszkami"];
    await expect.poll(() => at("Okno")).toEqual([["1 Sernik krakowski", ...soup], soup, soup]);
    expect(errors).toEqual([]);
  } finally {
    await close();
  }
}, 60_000);

test("a plan is zoomed with two fingers, and loses a table while somebody looks at its receipts", () =>
  withTerminals(async ({ world, openAs }) => {
    const page = await openAs("waiter", { ...phone, at: tables });
    await area(page, "Ogródek").click();
    const width = async (): Promise<number> => (await table(page, "T2").boundingBox())!.width;
    const { x, y } = (await page.locator("#zoomable-scene").boundingBox())!;
    const before = await width();
    const touch = await page.context().newCDPSession(page);
    const fingers = (type: "touchStart" | "touchMove" | "touchEnd", ...distances: readonly number[]) =>
      touch.send("Input.dispatchTouchEvent", {
        type,
        touchPoints: distances.flatMap((distance) => [
          { x: x + 150 - distance / 2, y: y + 120, id: 0 },
          { x: x + 150 + distance / 2, y: y + 120, id: 1 },
        ]),
      });
    await fingers("touchStart", 80);
    for (const distance of [100, 150, 200]) await fingers("touchMove", distance);
    await fingers("touchEnd");
    // The browser smooths the fingers' way, so that the gesture begins anywhere between its first two distances.
    const factor = async (): Promise<number> => (await width()) / before;
    await expect.poll(factor).toBeGreaterThan(200 / 100 - 0.01);
    expect(await factor()).toBeLessThan(200 / 80 + 0.01);
    expect(await page.evaluate(() => window.visualViewport!.scale)).toBe(1);

    await table(page, "T2").click();
    commands["changeArea"]!.run(world, { area: "Ogródek", table: "T2" });
    await expect.poll(() => page.getByRole("button", { name: "Add new" }).isDisabled()).toBe(true);
    await receipts(page).click();
    await expect.poll(() => page.url()).toContain("IncomingOrderDetails");
  }));
