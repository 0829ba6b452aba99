/*
 * Runs the printer's page in a real browser against a backend that keeps one printer in memory.
 * Each test opens the page through one helper, clicks like staff and then looks at the stored
 * printer, the rows on the page or the log of messages and navigations. Errors are queued before
 * the click that is to meet them. Writing to the stored printer directly plays the part of another
 * terminal, or of a call whose answer was lost.
 */
import { expect, test } from "vitest";
import { nowUTCTime } from "../../../core/utcTime.ts";
import { idleDevice } from "../../../device/mobileDevice.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { RestaurantId } from "../../../model/ids.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import type { ScheduledPrintJob } from "../../../model/printing/printerRequests.ts";
import { buildPage, dialogOpened, find, noDialog, texts, withText } from "../../../ui/testPage.fixture.ts";
import { printerDetailsPage } from "./printerDetailsPage.ts";
import { printerPage } from "./printerPage.fixture.ts";

/**
 * The page is told of the first two; the third stands for a restaurant that these staff don't see.
 */
const [lipa, dab, elsewhere] = [RestaurantId(7), RestaurantId(9), RestaurantId(50)];

/**
 * Fields override those of the fixture's printer, and the queued jobs are what the backend reports
 * as waiting for it.
 */
function open(fields?: Partial<Printer>, queued: readonly ScheduledPrintJob[] = []) {
  const page = printerPage(fields);
  const { answer, done, env } = page;
  buildPage(() =>
    printerDetailsPage({
      ...env,
      backend: {
        ...page.backend,
        // Stores the list exactly as sent, so a test sees whether the dialog kept the restaurants
        // it doesn't show.
        assignPrinterToRestaurants: ({ restaurantIds }) =>
          answer((printer) => ({ ...printer, restaurants: restaurantIds })),
        claimPrinterForTerminal: () => answer((printer) => printer),
        // Storing undefined is how the printer disappears from the list that the page follows.
        deletePrinter: () => answer(() => undefined),
        getPrintJobs: async () => ({ ok: true, value: queued }),
      },
      device: { ...idleDevice, supportedPrinters: ["VoucherNetwork"] },
      menuStore: { menusFull: constDyn(new Map()) },
      restaurants: [
        { id: lipa, name: "Pod Lipą", vekInvoicingEnabled: true },
        { id: dab, name: "Pod Dębem", vekInvoicingEnabled: false },
      ],
      // Messages and navigations share one log, which lets a test check their order as well as
      // their content.
      openMessageBox: ({ message }) => done.push(message),
      editConnection: (type) => done.push(type),
      editDishes: (id) => done.push(`dishes ${id}`),
      editPrintoutSettings: (id) => done.push(`printout ${id}`),
    }),
  );
  return page;
}
/**
 * Finds nothing when no row has the text, which tests use to prove that a row is absent.
 */
const row = (name: string): HTMLElement => withText("main .mdc-list-item", name);
/**
 * The buttons and the checkbox labels of the dialog are both reached by their text.
 */
const press = (name: string): void => withText("[role=dialog] :is(button, label)", name).click();

test("restaurants of others stay assigned, and none at all is refused", async () => {
  // Restaurants 50 and 7 are assigned, but the page can name only 7.
  const { done, failures, stored } = open({ restaurants: [elsewhere, lipa] });
  expect(row("Printer in restaurants").innerText).toContain("Pod Lipą");
  expect(row("Pod Lipą").innerText).toContain("No dishes");
  expect(row("Pod Dębem")).toBeUndefined();
  row("Printer in restaurants").click();
  await dialogOpened();
  press("Pod Lipą");
  press("Confirm");
  // Unticking 7 leaves just 50, which staff can't see here; this still counts as choosing none.
  expect(done).toEqual(["Printer has to be assigned to at least one restaurant"]);
  press("Pod Dębem");
  // The dialog keeps the choice after a failed save, so the second Confirm sends it again without
  // another tick.
  failures.push("Offline");
  press("Confirm");
  await expect.poll(() => done.at(-1)).toBe("Offline");
  press("Confirm");
  // 9 was ticked and 50 carried along, while 7 is gone.
  await expect.poll(() => stored.read()!.restaurants).toEqual([dab, elsewhere]);
  await noDialog();
  expect(row("Printer in restaurants").innerText).toContain("Pod Dębem");
});

test("invoices need a printer that names its restaurants", async () => {
  // Undefined, unlike a list, means that the printer names no restaurants.
  const { stored } = open({ restaurants: undefined });
  row("Invoices").click();
  // Switching on stores one copy, as the field holds a number and not a flag.
  await expect.poll(() => stored.read()!.printables.printsInvoices).toBe(1);
  expect(row("Invoices").innerText).toContain("has to be assigned to at least one restaurant");
  // Changed behind the page's back: the warning has to give way without a click.
  stored.modify((printer) => printer && { ...printer, restaurants: [lipa] });
  expect(row("Invoices").innerText).toContain("Print invoices on this printer");
});

test("leaves once the printer is gone, also when the answer says that there was none", async () => {
  const { done, failures, stored } = open();
  find("[data-testid=Delete]").click();
  const dialog = await dialogOpened();
  // Queued after the dialog has opened, so that it meets the deletion and nothing before it.
  failures.push("Offline");
  press("Remove");
  await expect.poll(() => done).toEqual(["Offline"]);
  expect(dialog.isConnected).toBe(true);
  stored.write(undefined); // the browser has repeated the call
  // Remove isn't pressed again: the printer's absence alone makes the page leave.
  await expect.poll(() => done).toEqual(["Offline", "exit"]);
});

test("staff learn which tickets of other terminals go with their printer", async () => {
  // The index serves as the job's id, so the two are 0 and 1.
  const jobs = ["Order number A1", "Order number A2"].map((title, id): ScheduledPrintJob => {
    return {
      id,
      createdAt: nowUTCTime(),
      job: { tag: "PrintDocument", copies: 1, document: [], title },
      state: "Pending",
    };
  });
  const { done, failures, stored } = open({}, jobs);
  find("[data-testid=Delete]").click();
  await dialogOpened();
  failures.push("Offline");
  press("Remove");
  // Taking the entries out while polling leaves the log empty for the next check.
  await expect.poll(() => done.splice(0)).toEqual(["Offline"]);
  stored.write(undefined); // only the answer was lost
  const lost = "Printing failed: Kitchen (Order number A1, Order number A2)";
  // Sorted so that the order of message and exit doesn't matter; capital P comes before small e.
  await expect.poll(() => done.sort()).toEqual([lost, "exit"]);
});

test("a printer that was deleted elsewhere is missed, with a way back", () => {
  const { clock, done, stored } = open();
  const printer = stored.read();
  stored.write(undefined);
  // Both writes happen before the clock moves, so the notice must not have replaced the page.
  stored.write(printer); // had only been away for a moment
  expect(row("Printer in restaurants")).toBeDefined();
  stored.write(undefined);
  // Takes the page's timer past the loading stage that precedes the notice.
  clock.advance(5000);
  expect(find("main").innerText).toMatch(/^Printer not found[^]*Settings/);
  find("main button").click();
  expect(done).toEqual(["exit"]);
});

const ident = "AA:01";
// Each row gives the printer's info, the text of its connection row, the form that opens and
// whether this device can operate it. The device supports VoucherNetwork only, hence a single
// true.
test.each<[Printer["info"], string, string, boolean]>([
  [
    { tag: "FiscalNetworkPrinter", host: "10.0.0.7", port: 6666, protocol: "Posnet" },
    "Fiscal printer (as voucher)\nPosnet 10.0.0.7:6666",
    "FiscalNetwork",
    false,
  ],
  [
    { tag: "VoucherNetworkPrinter", host: "10.0.0.6", port: 9100, charactersPerLine: 32 },
    "Network printer\n10.0.0.6:9100",
    "VoucherNetwork",
    true,
  ],
  [{ tag: "SystemPrinter", ident }, "USB printer (local)\nAA:01", "System", false],
  [{ tag: "BluetoothPrinter", ident }, "Bluetooth printer\nAA:01", "Bluetooth", false],
])("how it is reached: %o", (info, text, type, isOperated) => {
  const { done } = open({ info });
  const [connection] = texts("main .list__col--main");
  expect(connection).toBe(text);
  // The connection row is the first link on the page.
  find("main a").click();
  expect(done).toEqual([type]);
  expect(row("Operated by").innerText).toContain(isOperated ? "this device" : "other device");
  // A printer that can be claimed gets a link, any other a plain row.
  expect(row("Operated by").matches("a")).toBe(isOperated);
});
