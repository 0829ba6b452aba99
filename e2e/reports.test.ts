import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Wish } from "../sim/orderLines.ts";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { dishes, drinks, sampleRestaurantId } from "../sim/sampleIds.ts";
import { ago } from "../sim/seedOrders.ts";
import { acceptedIn, decideOrder, staffDecision } from "../sim/subjects/orders.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import { addDays, Day } from "../src/core/day.ts";
import type { MenuEntityId } from "../src/core/uuid.ts";
import { PrinterId } from "../src/model/ids.ts";
import type { OrderOrigin } from "../src/model/orders/origin.ts";
import type { PaymentMethod } from "../src/model/orders/payment.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { go } from "./page.ts";

let terminal: Terminals;
let page: Page;

const sold = (dish: MenuEntityId, quantity: number): Wish => ({ dish: [dish], quantity });
interface Sale {
  readonly by?: "manager" | "waiter";
  readonly minutesAgo?: number;
  readonly isRejected?: boolean;
}
function sell(
  origin: OrderOrigin,
  paymentMethod: PaymentMethod,
  wishes: readonly Wish[],
  { by = "manager", minutesAgo = 0, isRejected = false }: Sale = {},
): void {
  const world = ago(terminal.world, minutesAgo);
  const fields = { paymentMethod };
  const restaurantId = sampleRestaurantId;
  const order = placeOrder(world, { restaurantId, origin, fulfillment: "DineIn", dishes: wishes, fields });
  const source = staffDecision(world.staff.all().find(({ name }) => name === by)!);
  decideOrder(world, order, { status: isRejected ? { tag: "Rejected" } : acceptedIn(world, 30), source });
}

beforeAll(async () => {
  terminal = await openTerminals();
  const { plugIn, world } = terminal;
  plugIn(await startEscPosPrinter(world, "kitchen"));
  plugIn(await startEscPosPrinter(world, "bar"));
  const { printables, terminalId } = world.printers.get(PrinterId(1))!;
  const reports = { ...printables, printsSalesReports: true, printsCategoryReports: true };
  for (const id of [1, 2]) world.printers.update(PrinterId(id), () => ({ printables: reports, terminalId }));

  for (const { id } of world.orders.all()) world.orders.delete(id);
  sell({ tag: "Bar" }, "Cash", [sold(drinks.cola, 3), sold(dishes.garlicBread, 1)]); // 27 + 16 zł
  sell({ tag: "Phone" }, "Card", [sold(drinks.coffee, 2)]); // 22 zł
  sell({ tag: "Online" }, "Online", [sold(drinks.juice, 1)], { by: "waiter" }); // 10 zł
  sell({ tag: "Online" }, "Online", [sold(drinks.juice, 5)], { isRejected: true });
  sell({ tag: "Bar" }, "Cash", [sold(drinks.cola, 1)], { minutesAgo: 24 * 60 }); // 9 zł, yesterday
  page = await terminal.openAs("manager");
});
afterAll(() => terminal.close());

const open = (hash: string) => go(page, hash);
const rows = async () =>
  (await page.locator("tbody tr, tfoot tr").allInnerTexts()).map((row) => row.split(/\s*\t\s*/).join(" | "));
/** The end of the last printout of each printer, the wide one first. */
const printed = (count: number) => {
  const { paper } = terminal.world;
  return [paper.kitchen, paper.bar].map((strip) => strip.at(-1)?.text.split("\n").slice(-count));
};

test("the day's sales stand on the screen as on paper, wide and narrow", async () => {
  await open("SalesReport");
  await expect.poll(rows).toContain("Total | 43,00 zł | 10,00 zł | 22,00 zł | 0,00 zł | 75,00 zł");
  await expect.poll(() => rows()).toContain("Bar | 43,00 zł | 0,00 zł | 0,00 zł | 0,00 zł | 43,00 zł");
  await page.getByTitle("Print").click();
  await expect
    .poll(() => printed(2))
    .toEqual([
      ["Transfer                                 0,00 zl", "Total                                   75,00 zl"],
      ["Transfer                 0,00 zl", "Total                   75,00 zl"],
    ]);
});

test("the categories of today, of yesterday, then of both", async () => {
  await open("CategoryReport");
  const today = ["Napoje | 6 | 59,00 zł", "Przystawki i sałatki | 1 | 16,00 zł", "Total | 7 | 75,00 zł"];
  await expect.poll(async () => (await rows()).sort()).toEqual(today);
  const to = await page.getByLabel("To", { exact: true }).inputValue();
  await page.getByLabel("From").fill(addDays(-1, Day(to)));
  await expect.poll(rows).toContain("Total | 1 | 9,00 zł");
  await page.getByLabel("To", { exact: true }).fill(to);
  await expect.poll(rows).toContain("Total | 8 | 84,00 zł");
  await page.getByTitle("Print").click();
  await expect
    .poll(() => printed(1))
    .toEqual([["Total income                            84,00 zl"], ["Total income            84,00 zl"]]);
});

test("settlements lead from everybody to one person's orders", async () => {
  await open("WaiterSettlements");
  // Everybody has taken out 20 zł and handed in 50 zł.
  await expect
    .poll(rows)
    .toEqual([
      expect.stringContaining("Anna Nowak | 27,00 zł | 22,00 zł | 0,00 zł | 5,00 zł"),
      expect.stringContaining("Ola Mazur | 70,00 zł | 0,00 zł | 10,00 zł | 60,00 zł"),
    ]);
  await page.getByText("Ola Mazur").click();
  await page.getByText("Online payments").click();
  await page.getByText("Sok pomarańczowy").waitFor();
  expect(terminal.errors).toEqual([]);
});
