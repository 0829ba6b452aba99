import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { changeHosts } from "../sim/hosts/hostPages.ts";
import { allSystemPrinters } from "../sim/hosts/hostState.ts";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import type { TcpDevice } from "../sim/printers/tcpDevice.ts";
import { addRule } from "../sim/rules.ts";
import type { PhoneBridge } from "../src/device/hostGlobals.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { dialog, go, phone, programIsOpen } from "./page.ts";

let terminal: Terminals;
let kitchen: TcpDevice;

beforeAll(async () => {
  terminal = await openTerminals();
  const { plugIn, world } = terminal;
  for (const [id] of world.printers.entries()) world.printers.delete(id);
  kitchen = plugIn(await startEscPosPrinter(world, "kitchen"));
  plugIn(await startEscPosPrinter(world, "bluetooth"));
});
afterAll(() => terminal.close());

const stored = () => terminal.world.printers.all().map(({ name, copies, info }) => ({ name, copies, info }));
const testPages = (printer: "kitchen" | "bluetooth") =>
  terminal.world.paper[printer].filter(({ text, isCut }) => isCut && text.includes("Checking code page CP852")).length;

async function closeDialog(page: Page): Promise<void> {
  await dialog(page).getByRole("button", { name: "Close" }).click();
  await dialog(page).waitFor({ state: "detached" });
}
const heading = (page: Page, title: string) => page.locator(".toolbar").getByText(title, { exact: true }).waitFor();
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
const printTestPage = (page: Page) => page.getByTitle("Test printout").click();
async function remove(page: Page): Promise<void> {
  await page.getByTitle("Remove").click();
  await dialog(page).getByRole("button", { name: "Remove" }).click();
  await page.getByText("Add new printer").waitFor();
}
async function rename(page: Page, kind: string, name: string): Promise<void> {
  await page.getByText(kind, { exact: true }).click();
  await page.getByLabel("Printer name").fill(name);
  await press(page, "Save");
  await heading(page, name);
}

test("a printer in the network: tried until its address is right, added once, edited, taken over and removed", async () => {
  const { world, openAs, errors } = terminal;
  const [manager, cook] = [await openAs("manager", { at: "Settings" }), await openAs("cook", { at: "Settings" })];
  await manager.getByText("Add new printer").click();
  await manager.getByText("Network printer").click();
  await press(manager, "Add");
  await expect.poll(() => manager.getByText("Required").count()).toBe(2);
  await manager.getByLabel("Printer name").fill("Pizza oven");
  await manager.getByLabel("IP").fill("127.0.0.1 ");
  await manager.getByLabel("Port").fill("1");
  await press(manager, "Test connection");
  await dialog(manager).getByText("port / adress IP are correct").waitFor();
  await closeDialog(manager);
  await manager.getByLabel("Port").fill(String(kitchen.port));
  await kitchen.setFaults({ off: true });
  await press(manager, "Test connection");
  await dialog(manager).getByText("check if the printer is turned on").waitFor();
  await kitchen.setFaults({});
  await press(manager, "Try again");
  await dialog(manager).getByText("Device connection is fine").waitFor();
  await closeDialog(manager);

  await kitchen.setFaults({ breakAfter: 100 });
  await printTestPage(manager);
  await dialog(manager).getByText("The printer broke off the connection").waitFor();
  expect(testPages("kitchen")).toBe(0);
  await closeDialog(manager);
  await kitchen.setFaults({});
  await printTestPage(manager);
  await expect.poll(() => testPages("kitchen")).toBe(1);

  addRule(world, { on: "addPrinter", fail: "answerLost", times: 1 });
  await press(manager, "Add");
  await heading(manager, "Pizza oven");
  const info = { tag: "VoucherNetworkPrinter", host: "127.0.0.1", port: kitchen.port, charactersPerLine: 32 };
  expect(stored()).toEqual([{ name: "Pizza oven", copies: 1, info }]);

  const [id] = world.printers.entries()[0]!;
  await cook.getByText("Pizza oven").click();
  await cook.getByText("Operated by other device").click();
  await cook.getByText("Operated by this device").waitFor();
  await manager.getByText("Network printer").click();
  const { printables } = world.printers.get(id)!;
  world.printers.update(id, () => ({ printables: { ...printables, printsReports: true } })); // by somebody else
  await manager.getByLabel("Number of copies").fill("11");
  await press(manager, "Save");
  await manager.getByText("Value should be between 1 and 10").waitFor();
  await manager.getByLabel("Number of copies").fill("2");
  await press(manager, "Save");
  await heading(manager, "Pizza oven");
  expect(stored()).toEqual([{ name: "Pizza oven", copies: 2, info }]);
  expect(world.printers.get(id)).toMatchObject({ terminalId: 903, printables: { printsReports: true } });

  await remove(manager);
  expect(stored()).toEqual([]);
  expect(errors).toEqual([]);
});

test("a printer of the desktop appears when it is plugged in, and says why it doesn't print", async () => {
  const { world, openAs, errors } = terminal;
  changeHosts(world, { systemPrinters: [] });
  const manager = await openAs("manager", { at: "AddPrinter" });
  await manager.getByText("USB printer (local)").click();
  await manager.getByText("Make sure the printer is connected to the computer").waitFor();
  changeHosts(world, { systemPrinters: allSystemPrinters, systemPrinterRefusal: "The lid is open" });
  await manager.getByText("POS-80").click();
  await printTestPage(manager);
  await dialog(manager).getByText("The lid is open").waitFor();
  await closeDialog(manager);
  changeHosts(world, { systemPrinterRefusal: undefined });
  await printTestPage(manager);
  await expect.poll(() => world.paper.system.map(({ printerName }) => printerName)).toEqual(["Counter USB"]);
  await press(manager, "Add");
  await heading(manager, "Counter USB");
  const info = { tag: "SystemPrinter", ident: "POS-80" };
  expect(stored()).toEqual([{ name: "Counter USB", copies: 1, info }]);

  const cook = await openAs("cook", { at: "Settings" });
  await cook.getByText("Counter USB").click();
  await cook.getByText("Operated by other device").click();
  await cook.getByText("Operated by this device").waitFor();
  const { terminalId } = world.printers.all()[0]!;
  await rename(manager, "USB printer (local)", "Counter");
  expect(world.printers.all()).toMatchObject([{ name: "Counter", copies: 1, info, terminalId }]);
  await remove(manager);
  expect(stored()).toEqual([]);
  expect(errors).toEqual([]);
});

test("a phone's Bluetooth printer, for somebody who first refuses the permission", async () => {
  const { world, openAs, errors } = terminal;
  changeHosts(world, { problems: ["isBluetoothDevicesPermissionDenied"] });
  const mobile = await openAs("manager", phone);
  await mobile.goto("/?host=android");
  await programIsOpen(mobile);
  const refusals = await mobile.evaluateHandle(() => {
    const bridge = (globalThis as unknown as { readonly phoneBridge: { call: PhoneBridge["call"] } }).phoneBridge;
    const { call } = bridge;
    const refusal = { count: 0, end: () => void (bridge.call = call) };
    bridge.call = (service, action, ...others) => {
      if (action === "fixBluetoothDevicesPermission") refusal.count += 1;
      else call(service, action, ...others);
    };
    return refusal;
  });
  await go(mobile, "AddPrinter");
  await mobile.getByText("Bluetooth printer").click();
  await mobile.getByText("No permission to view the list of bluetooth devices").waitFor();
  expect(await refusals.evaluate(({ count }) => count)).toBe(1); // asked by itself, once
  await refusals.evaluate(({ end }) => end());
  await press(mobile, "Fix");
  await mobile.getByText("Ticket printer").click();

  changeHosts(world, { bluetooth: { connect: "fails" } });
  await press(mobile, "Test connection");
  await dialog(mobile).getByText("turned on and connected to this device").waitFor();
  changeHosts(world, { bluetooth: {} });
  await press(mobile, "Try again");
  await dialog(mobile).getByText("Device connection is fine").waitFor();
  await closeDialog(mobile);
  await printTestPage(mobile);
  await expect.poll(() => testPages("bluetooth")).toBe(1);
  await press(mobile, "Add");
  await heading(mobile, "Ticket printer");
  const info = { tag: "BluetoothPrinter", ident: "00:11:22:33:44:01" };
  expect(stored()).toEqual([{ name: "Ticket printer", copies: 1, info }]);

  const desk = await openAs("cook", { at: "Settings" });
  await desk.getByText("Ticket printer").click();
  await desk.getByText("Operated by other device").waitFor();
  expect(await desk.getByText("Click to connect").count()).toBe(0); // it has no Bluetooth
  await rename(mobile, "Bluetooth printer", "Pocket");
  expect(stored()).toEqual([{ name: "Pocket", copies: 1, info }]);
  await remove(mobile);
  expect(stored()).toEqual([]);
  expect(errors).toEqual([]);
});
