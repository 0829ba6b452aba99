import type { Page } from "playwright";
import { drinks, pizzas, sampleRestaurantId } from "../sim/sampleIds.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import type { World } from "../sim/world.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import type { UTCTime } from "../src/core/utcTime.ts";
import { byId, dialog, go, inputOf } from "./page.ts";

// What several tests do on their way.

/** One restaurant before its doors open: guests of earlier days are remembered, and nothing is left to do. */
export function clearUp({ deliveryJobs, driverAccounts, orders, staff, trips }: World, today: UTCTime): void {
  for (const [id] of staff.entries()) staff.update(id, () => ({ restaurantIds: [sampleRestaurantId] }));
  for (const { id, lifecycle, orderedAt = 0 } of orders.all()) {
    if (lifecycle === "Current" || orderedAt >= today) orders.delete(id);
  }
  for (const [id] of deliveryJobs.entries()) deliveryJobs.delete(id);
  for (const [id] of trips.entries()) trips.delete(id);
  for (const [id] of driverAccounts.entries()) driverAccounts.delete(id);
}

export async function logInByCode(page: Page, code: string): Promise<void> {
  await page.getByText("I have a code").click();
  await page.getByLabel("Authentication code").fill(code);
  await page.keyboard.press("Enter");
}
export async function logOut(page: Page): Promise<void> {
  await go(page, "Settings");
  await byId(page, "Settings.logout").click();
  await byId(page, "ConfirmLogoutDialog.accept").click();
}

/** A pizza for the kitchen's printer, and a cola for the bar's. */
export const placePizzaAndCola = (world: World, name = "Jan", fields: Partial<OrderInfo> = {}): OrderInfo =>
  placeOrder(world, {
    restaurantId: sampleRestaurantId,
    fulfillment: "Takeaway",
    dishes: [{ dish: [pizzas.margherita] }, { dish: [drinks.cola] }],
    fields: { customer: { name, phone: undefined, email: undefined, originalPhone: undefined }, ...fields },
  });
/** Accepts this person's order, for in half an hour. */
export async function acceptOrder(page: Page, name: string): Promise<void> {
  await go(page, "IncomingOrderList");
  await page.locator("#main-content").getByText(name).first().click();
  await page.getByRole("button", { name: "Accept" }).click();
  await dialog(page).getByText("30 min.").first().click();
}
/** Whether nothing covers what the order's page says of its answer or its end. */
export const isStatusInSight = (page: Page): Promise<boolean> =>
  page.getByRole("row", { name: /^Status/ }).evaluate((row) => {
    const { bottom, left, top } = row.getBoundingClientRect();
    return [top + 4, bottom - 4].every((y) => row.contains(document.elementFromPoint(left + 20, y)));
  });
/** The numbers of the orders whose tickets have come out whole. */
export const tickets = ({ paper }: World, printer: "kitchen" | "bar"): readonly number[] =>
  paper[printer].filter(({ isCut }) => isCut).map(({ text }) => Number(/ID (\d+)/.exec(text)?.[1]));

/**
 * Has the terminal use a fiscal printer on this machine, with its cash drawer; or the virtual register, which prints on
 * another printer.
 */
export async function connectFiscalPrinter(page: Page, family: string, port: number, other?: string): Promise<void> {
  await go(page, "Settings");
  await byId(page, "Settings.Fiscalization.edit").click();
  await dialog(page).getByLabel(family).click();
  await inputOf(page, "FiscalPrinter.port").fill(String(port));
  if (other === undefined) {
    await inputOf(page, "FiscalPrinter.host").fill("127.0.0.1");
    await dialog(page).getByRole("switch").click();
  } else await dialog(page).locator("select").selectOption({ label: other });
  await byId(page, "FiscalPrinter.submit").click();
  await dialog(page).waitFor({ state: "detached" });
}
