import type { Page } from "playwright";
import { expect, test } from "vitest";
import { addRule, hold } from "../sim/rules.ts";
import type { World } from "../sim/world.ts";
import { withTerminals } from "./terminal.ts";
import { dialog } from "./page.ts";
import { isStatusInSight } from "./steps.ts";

const customer = "Katarzyna Wiśniewska";
const row = (page: Page) => page.locator("#main-content").getByText(customer);

/** The manager's and the waiter's terminal side by side, with the list of waiting orders. */
const twoTerminals = (steps: (manager: Page, waiter: Page, world: World) => Promise<void>) =>
  withTerminals(async ({ world, openAs }) => {
    const options = { at: "IncomingOrderList", viewport: { width: 768, height: 900 } };
    const [manager, waiter] = [await openAs("manager", options), await openAs("waiter", options)];
    for (const page of [manager, waiter]) await row(page).waitFor();
    await steps(manager, waiter, world);
  });

async function openTiles(page: Page): Promise<void> {
  await row(page).click();
  await page.getByRole("button", { name: "Accept" }).click();
  await dialog(page).getByText("15 min.").waitFor();
}
const choose = (page: Page, minutes: number) => dialog(page).getByText(`${minutes} min.`).first().click();

test("an order accepted on one terminal leaves the other's list; a refused call changes nothing", () =>
  twoTerminals(async (manager, waiter, world) => {
    addRule(world, { on: "confirmOrder", times: 1, fail: 500 });
    await openTiles(manager);
    await choose(manager, 45);
    await dialog(manager).getByText("The order taking was unsuccessful. Try again.").waitFor();
    await dialog(manager).getByText("Close").click();
    await expect.poll(() => row(waiter).count()).toBe(1);

    await manager.getByRole("button", { name: "Accept" }).click();
    await choose(manager, 45);
    await row(waiter).waitFor({ state: "detached" });
    await manager.getByRole("row", { name: "Accepted by Anna Nowak" }).waitFor();
    await expect.poll(() => manager.getByRole("button", { name: "Accept" }).count()).toBe(0);
  }));

const phone = { width: 360, height: 640 };
const tablet = { width: 1024, height: 700 };
test.each([
  ["Accept", phone],
  ["Reject", phone],
  ["Accept", tablet],
  ["Reject", tablet],
])("what has become of the order is in sight, and back leads to the next one: %s, %o", (name, viewport) =>
  withTerminals(async ({ openAs }) => {
    const page = await openAs("waiter", { at: "IncomingOrderList", viewport });
    await row(page).click();
    await page.getByRole("button", { name }).click();
    await dialog(page).locator("[testid=acceptConfirm], [testid=rejectConfirm]").first().click();
    await dialog(page).waitFor({ state: "detached" });
    await expect.poll(() => isStatusInSight(page)).toBe(true);
    await page.getByRole("button", { name: "Back" }).click();
    await expect.poll(() => page.url()).toMatch(/#IncomingOrderList$/);
  }),
);

test("of two who accept at the same moment, the second is told who was first", () =>
  twoTerminals(async (manager, waiter, world) => {
    const arrive = hold(world, { on: "confirmOrder", times: 1, staff: "manager" });
    await openTiles(manager);
    await openTiles(waiter);
    await choose(manager, 15);
    await choose(waiter, 30);
    await waiter.getByRole("row", { name: "Accepted by Ola Mazur" }).waitFor();
    arrive();
    await dialog(manager).getByText("The order has already been confirmed.").waitFor();
    await dialog(manager).getByText("Accepted by: Ola Mazur").waitFor();
    await dialog(manager).getByText("Close").click();
    await manager.getByRole("row", { name: "Accepted by Ola Mazur" }).waitFor();
    await expect.poll(() => dialog(waiter).count()).toBe(0);
  }));

test("a rejection goes on when its page has been left", () =>
  twoTerminals(async (manager, waiter, world) => {
    const arrive = hold(world, { on: "confirmOrder", times: 1 });
    await row(manager).click();
    await manager.getByRole("button", { name: "Reject" }).click();
    await dialog(manager).locator("li", { hasText: "Problemy z dostawą" }).click();
    await dialog(manager).getByText("OK").click();
    await manager.goBack();
    await row(manager).waitFor();
    arrive();
    for (const page of [manager, waiter]) await row(page).waitFor({ state: "detached" });
    const order = world.orders
      .all()
      .filter((one) => one.customer.name === customer)
      .at(-1)!;
    expect(order.confirmation).toMatchObject({ status: { tag: "Rejected" }, message: "Problemy z dostawą" });
    expect(manager.url()).toMatch(/#IncomingOrderList$/);
  }));
