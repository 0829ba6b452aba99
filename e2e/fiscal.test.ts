import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Device } from "../sim/printers/device.ts";
import { startElzabPrinter } from "../sim/printers/elzab.ts";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import type { FiscalDeviceName } from "../sim/printers/fiscalMemory.ts";
import { startFiscalRegister } from "../sim/printers/fiscalRegister.ts";
import { startNovitusPrinter } from "../sim/printers/novitus.ts";
import { startPosnetPrinter } from "../sim/printers/posnet.ts";
import { openTerminal } from "./terminal.ts";
import type { Terminal } from "./terminal.ts";
import { byId, dialog, go } from "./page.ts";
import { connectFiscalPrinter } from "./steps.ts";

let terminal: Terminal;
let devices: { readonly [N in FiscalDeviceName | "kitchen"]: Device };
beforeAll(async () => {
  terminal = await openTerminal("/simulator/paper");
  const { plugIn, world } = terminal;
  devices = {
    kitchen: plugIn(await startEscPosPrinter(world, "kitchen")),
    posnet: plugIn(await startPosnetPrinter(world)),
    elzab: plugIn(await startElzabPrinter(world)),
    novitus: plugIn(await startNovitusPrinter(world, 0, 10)),
    fiscalRegister: plugIn(await startFiscalRegister(world)),
  };
});
afterAll(() => terminal.close());

const strip = (device: FiscalDeviceName) => terminal.page.locator(`#${device}`);
const printed = (device: FiscalDeviceName, text: string) => strip(device).locator(".paper", { hasText: text });

async function fillReceipt(page: Page, name: string): Promise<void> {
  await go(page, "ManualReceipt");
  await page.getByLabel("Name").fill(name);
  await page.getByLabel("Quantity").fill("2");
  await page.getByLabel("Price per unit.").fill("12,50");
  await page.getByText("25,00 zł").first().waitFor();
}
const issue = (page: Page) => byId(page, "ManualReceipt.issue").click();
/** The receipt has been issued: an empty form waits for the next one. */
const whenIssued = (page: Page) => page.locator(".receipt-total", { hasText: "0,00 zł" }).filter({ hasNotText: "25" });

test.each([
  ["POSNet", "posnet"],
  ["ElZab", "elzab"],
  ["Novitus", "novitus"],
] as const)("a %s printer is set up and tested, sells, opens the drawer, and closes the day", async (family, name) => {
  const page = await terminal.openAs("manager");
  await connectFiscalPrinter(page, family, devices[name].port);
  await byId(page, "Settings.Fiscalization.testConnection").click();
  await dialog(page).getByText("Device connection is fine").waitFor();
  if (name !== "elzab") await strip(name).locator("h3", { hasText: "Beep" }).waitFor();
  await dialog(page).getByText("Close").click();
  await byId(page, "Settings.Fiscalization.cashDrawer").click();
  await dialog(page).getByText("After clicking on the button").click();
  await byId(page, "DrawerTrigger.save").click();

  await fillReceipt(page, "Żurek");
  await issue(page);
  await whenIssued(page).waitFor();
  await dialog(page).waitFor({ state: "detached" });
  await printed(name, "Żurek.B").waitFor();
  expect(await strip(name).innerText()).toMatch(/Drawer opened[^]*PARAGON FISKALNY\s+1[^]*SUMA PLN\s+25\.00/);

  await page.getByText("Open cash drawer").click();
  await expect.poll(() => strip(name).getByText("Drawer opened").count()).toBe(2);
  await go(page, "Settings");
  await byId(page, "Settings.Fiscalization.printDailyReport").click();
  await printed(name, "RAPORT DOBOWY").waitFor();
  expect(await strip(name).innerText()).toMatch(/RAPORT DOBOWY[^]*Paragony\s+1/);
  await page.context().close();
});

test("a virtual register issues receipts and reports on the terminal's printer", async () => {
  const page = await terminal.openAs("manager", { host: "android" });
  await connectFiscalPrinter(page, "Wirtualna kasa fiskalna", devices.fiscalRegister.port, "Kitchen");
  await fillReceipt(page, "Pierogi");
  await issue(page);
  await whenIssued(page).waitFor();
  await printed("fiscalRegister", "Pierogi.B").waitFor();
  await expect.poll(() => terminal.world.paper.kitchen.at(-1)?.text).toContain("Pierogi.B");
  await go(page, "Settings");
  await byId(page, "Settings.Fiscalization.printDailyReport").click();
  await expect.poll(() => terminal.world.paper.kitchen.at(-1)?.text).toMatch(/^RAPORT DOBOWY/);
  await page.context().close();
});

test("a receipt left open stands in the way until somebody cancels it", async () => {
  const page = await terminal.openAs("manager");
  await connectFiscalPrinter(page, "POSNet", devices.posnet.port);
  await devices.posnet.setFaults({ receiptOpen: true });
  await fillReceipt(page, "Barszcz");
  await issue(page);
  await dialog(page).getByText("The printer is printing another receipt").waitFor();
  await dialog(page).getByText("Close").click();
  await go(page, "Settings");
  await byId(page, "Settings.Fiscalization.cancelCurrentTransaction").click();
  await dialog(page).getByText("The current transaction has been canceled").waitFor();
  await dialog(page).getByText("Close").click();
  await fillReceipt(page, "Barszcz");
  await issue(page);
  await printed("posnet", "Barszcz.B").waitFor();
  await expect.poll(() => printed("posnet", "Barszcz.B").count()).toBe(1);
  await page.context().close();
});

test("the test printer shows what it would print", async () => {
  const page = await terminal.openAs("manager", { at: "Settings" });
  for (let i = 0; i < 5; i++) await byId(page, "appVersion").click();
  await page.getByText("Simulated receipt printer").click();
  await fillReceipt(page, "Kompot");
  await issue(page);
  await dialog(page).getByText("* Kompot.B 2.0 * 12.50 = 25.00 (VatB)").waitFor();
  expect(terminal.errors).toEqual([]);
  await page.context().close();
});
