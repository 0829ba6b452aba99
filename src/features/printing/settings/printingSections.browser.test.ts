import { expect, test, vi } from "vitest";
import { memoryStorage } from "../../../core/storage.ts";
import { idleDevice } from "../../../device/mobileDevice.ts";
import type { MobileDevice } from "../../../device/mobileDevice.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { FiscalConnection } from "../../../model/fiscal/fiscalConnection.ts";
import { RestaurantId } from "../../../model/ids.ts";
import type { PrintBackend } from "../../../model/printing/hostPrinters.ts";
import type { PrinterForAccount } from "../../../model/printing/printer.ts";
import { testPrinter } from "../../../model/printing/testPrinter.fixture.ts";
import { build, dialogOpened, find, pressId, soon, texts, withText } from "../../../ui/testPage.fixture.ts";
import { loadLegacyPrintSettings } from "../service/legacyPrintSettings.ts";
import { legacyPrintingSection } from "./legacyPrintingSection.ts";
import { managedPrintersSection } from "./managedPrintersSection.ts";

const rows = (): readonly string[] => texts(".mdc-list-item__text");

function openLegacy(backends: readonly PrintBackend["tag"][], bluetooth: Partial<MobileDevice["bluetooth"]> = {}) {
  const storage = memoryStorage();
  const connection = newRef<FiscalConnection | undefined>(undefined);
  const navigateToHelp = vi.fn<() => void>();
  const settings = build(() => {
    const legacyPrintSettings = loadLegacyPrintSettings(
      backends.map((tag) => ({ tag })),
      storage,
    );
    legacyPrintingSection({
      userStorage: storage,
      device: { ...idleDevice, bluetooth: { ...idleDevice.bluetooth, ...bluetooth } },
      print: { legacyPrintSettings, printReport: async () => {} },
      fiscalizationSettings: { connection },
      restaurants: [{ vekInvoicingEnabled: true }],
      navigateToHelp,
    });
    return legacyPrintSettings;
  });
  return { connection, navigateToHelp, settings, storage };
}

test("the device's own printing shows what its way to print has", async () => {
  const { connection, navigateToHelp, settings, storage } = openLegacy(["WebPrint"]);
  find(".printing-banner button").click();
  expect(navigateToHelp).not.toHaveBeenCalled();
  expect(storage.items.get("printing-management-banner-dismissed")).toBe("true");
  expect(rows()).toEqual(["Automatic printout", "Test printout", "Invoices"]);
  settings.printInvoices.write(true);
  expect(rows()).toHaveLength(3); // the browser's dialog asks for the copies
  connection.write({ tag: "Novitus", host: "10.0.0.5", port: 6001, cashDrawerEnabled: undefined });
  settings.printBackend.write({ tag: "FiscalPrinter" });
  expect(rows()).toEqual([
    "Print driver",
    "Automatic printout",
    "Number of order copies",
    "Test printout",
    "Invoices",
    "Number of invoice copies",
  ]);
  connection.write({ tag: "Dummy" });
  pressId("Settings.Print.changeBackend"); // the fiscal printer is gone
  const dialog = await dialogOpened();
  dialog.querySelector<HTMLElement>("input")!.click();
  withText("[role=dialog] button", "Confirm").click();
  expect(settings.printBackend.read()).toEqual({ tag: "WebPrint" });
  expect(rows()[0]).toBe("Automatic printout");
});

test("a Bluetooth printer is stored once it has answered", async () => {
  const connect = vi.fn<MobileDevice["bluetooth"]["connect"]>(async () => {});
  connect.mockRejectedValueOnce(new Error("Out of reach"));
  const ticket = { name: "Ticket printer", address: "00:01" };
  const found = { list: async () => [ticket], discoverUnpaired: () => new Promise<never>(() => {}), connect };
  const { settings } = openLegacy(["BluetoothPrinter"], found);
  expect(rows().slice(1)).toEqual(["Printer"]);
  pressId("Settings.Print.changeBluetoothPrinter");
  const dialog = await dialogOpened();
  const choose = () => soon(() => find("#print-dialog a").click());
  await choose();
  await expect.poll(() => dialog.innerText).toContain("Out of reach");
  expect(settings.selectedBluetoothPrinter.read()).toBeUndefined();
  await choose();
  await expect.poll(() => settings.selectedBluetoothPrinter.read()).toEqual(ticket);
  expect(rows()).toContain("Automatic printout");

  pressId("Settings.Print.editNumberOfCopies");
  await dialogOpened();
  find("#number-of-copies-2").click();
  expect(settings.numCopies.read()).toBe(3);
  await expect.poll(() => document.querySelector(".mdc-dialog")).toBeNull();
});

test("what fails on the way to a Bluetooth printer is tried again in its place", async () => {
  const failingOnce = <T>(problem: string, value: T) =>
    vi.fn<() => Promise<T>>(async () => value).mockRejectedValueOnce(new Error(problem));
  openLegacy(["BluetoothPrinter"], {
    enable: failingOnce("Switched off", undefined),
    list: failingOnce("Not allowed", [{ name: "Ticket printer", address: "00:01" }]),
    discoverUnpaired: async () => [],
  });
  pressId("Settings.Print.changeBluetoothPrinter");
  await dialogOpened();
  for (const problem of ["Switched off", "Not allowed"]) {
    await expect.poll(() => texts("#print-dialog .alert")).toEqual([problem]);
    pressId("BluetoothDialog.tryAgain");
  }
  await expect.poll(() => texts("#print-dialog a")).toEqual(["Ticket printer"]);
});

const served = RestaurantId(1);
const printer = (id: number, name: string, restaurants?: readonly RestaurantId[]): PrinterForAccount => ({
  operatedByThisTerminal: false,
  printer: testPrinter(id, { name, restaurants }),
});
test.each<[string, Partial<MobileDevice>, readonly PrinterForAccount[], readonly string[]]>([
  ["a browser without printers", {}, [], ["No printers"]],
  ["a browser", {}, [printer(1, "Bar")], ["Bar"]],
  [
    "a device that reaches printers",
    { supportedPrinters: ["System"] },
    [printer(1, "Bar"), printer(2, "Kitchen", [served]), printer(3, "Elsewhere", [RestaurantId(2)])],
    ["Add new printer", "Bar", "Kitchen"],
  ],
])("printers of the account on %s", (_, device, printers, expected) => {
  build(() =>
    managedPrintersSection({
      device: { ...idleDevice, ...device },
      print: { filterPrinters: (isIn) => constDyn(printers.filter(isIn)) },
      restaurants: [{ id: served }],
      addPrinter() {},
      editPrinter() {},
    }),
  );
  expect(rows()).toEqual(expected);
});
