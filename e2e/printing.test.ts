import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import type { TcpDevice } from "../sim/printers/tcpDevice.ts";
import { addRule, removeRule } from "../sim/rules.ts";
import { PrinterId } from "../src/model/ids.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { defaultOrderFormat } from "../src/model/printing/orderFormat.ts";
import type { OrderFormatSection } from "../src/model/printing/orderFormat.ts";
import { openTerminal } from "./terminal.ts";
import type { Terminal } from "./terminal.ts";
import { programIsOpen, runDebugAction } from "./page.ts";
import { acceptOrder, placePizzaAndCola, tickets } from "./steps.ts";

// The kitchen's printer stands at the manager's terminal, the bar's at the cook's.

type Notified = { readonly notified: string[] };
let terminal: Terminal;
let kitchen: TcpDevice;
let bar: TcpDevice;
let manager: Page;
let cook: Page;

/** Keeps what the device would show beside the program. */
const keepNotifications = (page: Page) =>
  page.addInitScript(() => {
    const notified: string[] = [];
    class Notification {
      static requestPermission = async () => "granted";
      constructor(title: string, { body }: { readonly body: string }) {
        notified.push(`${title}: ${body}`);
      }
      close() {}
    }
    Object.assign(globalThis, { Notification, notified });
  });
const notified = (page: Page) => page.evaluate(() => (globalThis as unknown as Notified).notified);

const textStyle = { bold: true, size: "Large" } as const;
const crmContent: OrderFormatSection = { tag: "CrmContent", separatorOnTop: true, textStyle };
/** Dishes in big letters, a word to the customer at the end. */
const layout = {
  tag: "OrderFormat",
  sections: [
    ...defaultOrderFormat.sections.map((section) => (section.tag === "Items" ? { ...section, textStyle } : section)),
    crmContent,
  ],
} as const;

beforeAll(async () => {
  terminal = await openTerminal("/simulator/paper");
  const { plugIn, world } = terminal;
  kitchen = plugIn(await startEscPosPrinter(world, "kitchen"));
  bar = plugIn(await startEscPosPrinter(world, "bar"));
  world.printers.update(PrinterId(1), () => ({ orderFormat: layout }));
  const options = { prepare: keepNotifications };
  [manager, cook] = [await terminal.openAs("manager", options), await terminal.openAs("cook", options)];
});
afterAll(() => terminal.close());

const newOrder = (name: string): OrderInfo =>
  placePizzaAndCola(terminal.world, name, {
    crmContent: { text: "Zajrzyj na [SITE_DOMAIN]", actionUrl: "https://pod-platanem.example.com/?a=1" },
  });
async function accept({ id, customer }: OrderInfo): Promise<void> {
  await acceptOrder(manager, customer.name!);
  await expect.poll(() => terminal.world.orders.get(id)?.confirmation?.status.tag).toBe("Accepted");
}
const printed = (printer: "kitchen" | "bar") => tickets(terminal.world, printer);
const lookForJobs = () => runDebugAction(cook, "syncPrintJobs");

test("an accepted order comes out once at each printer, also when the terminal restarts before the job is deleted", async () => {
  const { world, page: paper } = terminal;
  const office = { tag: "SystemPrinter", ident: world.hostState.systemPrinters[0]!.name } as const;
  const printer = world.printers.get(PrinterId(1))!;
  const printables = { ...printer.printables, includedCategories: undefined, includedProducts: undefined };
  world.printers.set(PrinterId(3), { ...printer, id: PrinterId(3), name: "Office", info: office, printables });
  await manager.reload();
  const rule = addRule(world, { on: "deletePrintJobs", fail: 500 });

  const order = newOrder("Łucja Żółć");
  await accept(order);
  await expect.poll(() => [printed("kitchen"), printed("bar")]).toEqual([[order.id], [order.id]]);
  await expect.poll(() => world.paper.system.length).toBe(1);

  const strip = paper.locator("#kitchen");
  await strip.locator(".cut").waitFor();
  expect(await strip.locator(".isBold.isDouble").allInnerTexts()).toContainEqual(expect.stringContaining("Margherita"));
  expect(await strip.innerText()).toContain("Lucja Zolc"); // every receipt printer knows these letters
  expect(await strip.innerText()).not.toContain("Cola");
  expect(await strip.locator(".qr").innerText()).toBe("https://pod-platanem.example.com/?a=1&utm_medium=ticket");
  expect(await strip.locator(".isFault").count()).toBe(0);
  const sheet = paper.frameLocator("#system iframe");
  await sheet.getByText("Łucja Żółć").waitFor();
  expect(await sheet.locator("img").evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);

  await cook.reload();
  await programIsOpen(cook);
  removeRule(world, rule.number);
  await lookForJobs();
  await expect.poll(() => world.printJobs.all()).toEqual([]);
  expect([printed("kitchen"), printed("bar")]).toEqual([[order.id], [order.id]]);
});

test("a printer that is off or breaks off holds no order up; staff are told, and the next ticket comes out", async () => {
  await kitchen.setFaults({ off: true });
  await bar.setFaults({ breakAfter: 200 });
  const order = newOrder("Jan Bez Biletu");
  await accept(order);
  await manager.getByRole("row", { name: "Accepted by Anna Nowak" }).waitFor(); // long before the printer is given up
  expect(await notified(manager)).not.toContainEqual(expect.stringContaining("Kitchen"));
  await manager.getByText("Printing failed: Kitchen: Connection timeout").waitFor();
  const ticket = `(Order number ${order.shortId})`;
  await expect.poll(() => notified(manager)).toContain(`Printer error: Kitchen: Connection timeout ${ticket}`);
  await expect
    .poll(() => notified(cook))
    .toContain(`Printer error: Bar: The printer broke off the connection ${ticket}`);
  expect([printed("kitchen"), printed("bar")].flat()).not.toContain(order.id);

  await kitchen.setFaults({});
  await bar.setFaults({});
  await lookForJobs();
  await expect.poll(() => printed("bar")).toContain(order.id);
  const next = newOrder("Ewa Następna");
  await accept(next);
  await expect.poll(() => [printed("kitchen").at(-1), printed("bar").at(-1)]).toEqual([next.id, next.id]);
  expect(printed("bar").filter((id) => id === order.id)).toHaveLength(1);
  expect(terminal.errors).toEqual([]);
});

test("a layout that couldn't be fetched at the start comes with the first ticket", async () => {
  const layout = "**/orderPrintout-*.js";
  let refused = 0;
  await manager.route(layout, (request) => ((refused += 1), request.abort()));
  await manager.reload();
  await expect.poll(() => refused).toBeGreaterThan(0);
  await manager.unroute(layout);
  const order = newOrder("Adam Pierwszy");
  await accept(order);
  await expect.poll(() => printed("kitchen")).toContain(order.id);
});
