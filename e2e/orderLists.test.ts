import type { Page } from "playwright";
import { expect, test } from "vitest";
import { decideOrder } from "../sim/subjects/orders.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import { addMilliseconds } from "../src/core/utcTime.ts";
import { VatId } from "../src/model/ids.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import type { World } from "../sim/world.ts";
import { withTerminals } from "./terminal.ts";
import { byId, go, phone } from "./page.ts";

/** The manager's terminal on a phone. */
const onPhone = (steps: (page: Page, world: World) => Promise<void>) =>
  withTerminals(async ({ world, openAs }) => steps(await openAs("manager", phone), world));
const row = (page: Page, { id }: OrderInfo) => byId(page, `OrderDetails.${id}`);
const chip = (page: Page, name: string) => page.locator(".chip-tabs").getByText(name, { exact: true });

test("an order goes from list to list as it is decided; the filter is there again after a restart", () =>
  onPhone(async (page, world) => {
    await go(page, "IncomingOrderList");
    await page.locator(".order-row").first().waitFor();
    const order = placeOrder(world, { fulfillment: "Takeaway" });
    await row(page, order).getByText("1 min.").waitFor();
    await expect
      .poll(() => page.locator(".order-row").first().getAttribute("data-field-id"))
      .toBe(`OrderDetails.${order.id}`);

    const deliveryTime = addMilliseconds(world.now(), 1_800_000);
    decideOrder(world, order, { status: { tag: "Accepted", deliveryTime }, source: { tag: "PosBistro" } });
    await row(page, order).waitFor({ state: "detached" });
    await go(page, "CurrentOrders");
    await row(page, order).waitFor();
    await chip(page, "Delivery").click();
    await row(page, order).waitFor({ state: "detached" });
    await page.reload();
    await chip(page, "Pick up").click();
    await row(page, order).click();
    await expect.poll(() => page.url()).toContain(`orderId=${order.id}`);
  }));

test("orders of any age are found by their VAT id", () =>
  onPhone(async (page, world) => {
    const now = addMilliseconds(world.now(), -30 * 86_400_000);
    const old = placeOrder({ ...world, now: () => now }, { fields: { vatId: VatId("5260250274") } });
    await go(page, "ArchivedOrders");
    await page.getByRole("button", { name: "Search" }).click();
    await page.locator("input:focus").waitFor(); // it comes a moment after the page
    await page.keyboard.type("5260250274");
    await row(page, old).waitFor();
    await page.keyboard.press("Backspace"); // the field has kept the focus
    await row(page, old).waitFor({ state: "detached" });
    await page.getByRole("button", { name: "Cancel" }).click();
    await expect.poll(() => page.url()).toContain("#ArchivedOrders");
  }));
