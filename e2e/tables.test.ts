import type { Page } from "playwright";
import { expect, test } from "vitest";
import { commands } from "../sim/subjects.ts";
import { openTerminal } from "./terminal.ts";

const tables = `ServingLocations?mode=${encodeURIComponent('{"tag":"Preview","mServingAreaId":null}')}`;
const area = (page: Page, name: string) => page.getByRole("tab", { name, exact: true });
const table = (page: Page, name: string) => page.locator(`[data-field-id="ServingPoint.${name}"]`);
const byId = (page: Page, id: string) => page.locator(`[data-field-id="${id}"]`);
const receipts = (page: Page) => page.getByRole("dialog").locator(".list__item");
const sumsOf = (rows: readonly string[]): readonly number[] =>
  rows.map((row) => Number(/([\d ]+),(\d\d) zł\s*$/.exec(row)!.slice(1).join("")));
const total = (sums: readonly number[]): number => sums.reduce((sum, one) => sum + one, 0);

test("the guests of a table pay apart, whoever of the waiters divides their order", async () => {
  const { openAs, errors, close } = await openTerminal("/simulator");
  try {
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
      await page.evaluate((hash) => (window.location.hash = hash), `SplitOrder?${ids}&returnToServingLocations=true`);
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
    expect(errors).toEqual([]);
  } finally {
    await close();
  }
});

test("a plan is zoomed with two fingers, and loses a table while somebody looks at its receipts", async () => {
  const { world, openAs, errors, close } = await openTerminal("/simulator");
  try {
    const page = await openAs("waiter", { at: tables, viewport: { width: 360, height: 740 } });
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
    await expect.poll(width).toBeCloseTo(2 * before, 0);
    expect(await page.evaluate(() => window.visualViewport!.scale)).toBe(1);

    await table(page, "T2").click();
    commands["changeArea"]!.run(world, { area: "Ogródek", table: "T2" });
    await expect.poll(() => page.getByRole("button", { name: "Add new" }).isDisabled()).toBe(true);
    await receipts(page).click();
    await expect.poll(() => page.url()).toContain("IncomingOrderDetails");
    expect(errors).toEqual([]);
  } finally {
    await close();
  }
});
