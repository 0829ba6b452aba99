/*
 * Builds the printer form into the document and checks what it sends. `open` surrounds the page
 * with a fake environment in which the printer list is a ref that a test writes to, while
 * additions, edits, connection tests, errors and saves all reach one spy, `done`, in the order
 * they happen. A test types through `enter`, presses submit and compares the calls. The cases for
 * new fiscal printers need no page, as they only compare starting values.
 */
import { expect, test, vi } from "vitest";
import { handClock } from "../../../core/handClock.fixture.ts";
import type { Result } from "../../../core/result.ts";
import { AccountId } from "../../../core/uuid.ts";
import { idleDevice } from "../../../device/mobileDevice.ts";
import { newRef } from "../../../fennic/ref.ts";
import type { FiscalConnection } from "../../../model/fiscal/fiscalConnection.ts";
import { PrinterId } from "../../../model/ids.ts";
import { printsNothing } from "../../../model/printing/printer.ts";
import type { Printer } from "../../../model/printing/printer.ts";
import { emptyGlobalInfo } from "../../../ui/globalInfo.ts";
import { buildPage, inputOf, pressId, texts } from "../../../ui/testPage.fixture.ts";
import { filterPrinters, lookupPrinter } from "../printers/printerStore.ts";
import { newFiscalPrinter, newNetworkPrinter } from "./printerForm.ts";
import type { PrinterFormEnv } from "./printerForm.ts";
import { printerFormPage } from "./printerFormPage.ts";

const accountId = AccountId(3);
const bar: Printer = {
  accountId,
  copies: 2,
  id: PrinterId(1),
  info: { tag: "VoucherNetworkPrinter", host: "10.0.0.6", port: 9100, charactersPerLine: 48 },
  name: "Bar",
  orderFormat: undefined,
  printables: { ...printsNothing, printsReports: true },
  restaurants: undefined,
  terminalId: undefined,
};
const kitchen: Printer = { ...bar, id: PrinterId(2), name: "Kitchen" };

/**
 * The list is empty unless `given` fills it, so a printer to be edited isn't found at first.
 * `answers` is read at each call, which lets a test change the answer after the page is built.
 */
function open(edited: Pick<PrinterFormEnv, "initial" | "printerId">, given: readonly Printer[] = []) {
  const printers = newRef(given);
  // Derived from the ref, so that one write to `printers` reaches both lookups and the backend's
  // answer alike.
  const store = {
    printers: printers.dynamic.map((all) => all.map((printer) => ({ printer, operatedByThisTerminal: true }))),
  };
  const done = vi.fn<(what: string, value: unknown) => void>();
  const answers: { addPrinter: Result<PrinterId, string> } = { addPrinter: { ok: true, value: PrinterId(7) } };
  const env: PrinterFormEnv = {
    ...edited,
    accountId,
    backend: {
      async addPrinter(request) {
        done("add", request);
        return answers.addPrinter;
      },
      async editPrinter({ printer }) {
        done("edit", printer);
        return { ok: true, value: undefined };
      },
      getPrintersForAccount: async () => ({ ok: true, value: { printersForAccount: store.printers.read() } }),
    },
    device: { ...idleDevice, supportedPrinters: ["VoucherNetwork"] },
    fiscalPrinters: {
      testConnection: (connection) => done("test", connection),
      printNonFiscal: async () => ({ ok: true, value: undefined }),
    },
    globalInfo: emptyGlobalInfo,
    print: {
      // Runs the change at once, under a signal that nothing aborts.
      changePrinter: (_, call) => call(undefined, new AbortController().signal),
      filterPrinters: (isIn) => filterPrinters(store, isIn),
      lookupPrinter: (id) => lookupPrinter(store, id),
      // The page asks for a sync when it doesn't know the printer; here the list changes only when
      // a test writes it.
      performPrinterSync() {},
    },
    exit() {},
    networkError: (error) => done("error", error),
    openMessageBox() {},
    saved: (id) => done("saved", id),
    showMessage() {},
    timer: handClock().timer,
  };
  buildPage(() => printerFormPage(env));
  return { answers, done, printers };
}
const input = (field: string): HTMLInputElement => inputOf(`PrinterForm.${field}`);
/**
 * Setting a value from a script fires no event, so the form would not hear of it without the one
 * sent here.
 */
function enter(field: string, value: string): void {
  input(field).value = value;
  input(field).dispatchEvent(new Event("input", { bubbles: true }));
}
const submit = (): void => pressId("PrinterForm.submit");
const network = "info.VoucherNetworkPrinter";

test("sends nothing that no printer can have, and says so", async () => {
  const { done } = open({ printerId: undefined, initial: newNetworkPrinter });
  submit();
  await expect.poll(() => texts(".mdc-text-field-helper-text")).toEqual(["Required", "Required"]);
  // The blanks around both texts are there on purpose: the request below must come without them.
  enter("name", " Grill ");
  enter(`${network}.host`, "10.0.0.7 ");
  // A row holds the field, a value that is accepted and then those that are refused. The good ones
  // are upper limits, such as 10 copies, with 11 just beyond. Each field is put right before the
  // next row, so that a refusal there is due to that row's field alone.
  for (const [field, good, ...refused] of [
    ["copies", "10", "0", "11", "two"],
    [`${network}.port`, "65535", "0", "65536", ""],
    [`${network}.charactersPerLine`, "128", "31", "129"],
  ] as const) {
    for (const value of refused) {
      enter(field, value);
      submit();
    }
    enter(field, good);
  }
  // Nine presses so far, the first one and eight with a refused value.
  expect(done).not.toHaveBeenCalled();
  submit();
  const printerInfo = { tag: "VoucherNetworkPrinter", host: "10.0.0.7", port: 65535, charactersPerLine: 128 };
  // Compared right after the press, while the answer is still awaited, so "saved" isn't among the
  // calls yet.
  expect(done.mock.calls).toEqual([["add", { accountId, name: "Grill", copies: 10, printerInfo }]]);
  await expect.poll(() => done).toHaveBeenLastCalledWith("saved", 7);
});

test("only changes of the printer itself replace what is being typed; all else of it stays", async () => {
  const { done, printers } = open({ printerId: bar.id, initial: undefined });
  expect(document.querySelector("input")).toBeNull(); // the list hasn't come yet
  printers.write([bar, kitchen]);
  enter("name", "Cocktails");
  // Printables aren't edited in this form, and the other change is to another printer, so neither
  // may overwrite the typed name.
  printers.write([
    { ...bar, printables: printsNothing },
    { ...kitchen, copies: 5 },
  ]);
  expect(input("name").value).toBe("Cocktails");
  submit();
  await expect.poll(() => done).toHaveBeenLastCalledWith("saved", 1);
  // The name comes from the form but the printables from the newest list, not from the printer as
  // it was first loaded.
  expect(done.mock.calls[0]).toEqual(["edit", { ...bar, name: "Cocktails", printables: printsNothing }]);
  printers.write([{ ...bar, name: "Coffee" }, kitchen]);
  expect(input("name").value).toBe("Coffee");

  printers.write([kitchen]); // deleted elsewhere
  // The form keeps its values when its printer disappears. Saving then adds a new one, without the
  // old id or printables.
  submit();
  const { copies, info: printerInfo } = bar;
  expect(done).toHaveBeenLastCalledWith("add", { accountId, name: "Coffee", copies, printerInfo });
});

test("a printer counts as added once the list shows it, though the answer was lost", async () => {
  const { answers, done, printers } = open({ printerId: undefined, initial: kitchen }, [bar]);
  answers.addPrinter = { ok: false, error: "NetworkError" };
  submit();
  await expect.poll(() => done).toHaveBeenLastCalledWith("error", "NetworkError");
  // No second press is needed: the new list entry equals what was entered, and its own id, 2, is
  // reported.
  printers.write([bar, kitchen]);
  expect(done).toHaveBeenLastCalledWith("saved", 2);
});

const address = { host: "10.0.0.5", port: 6001 };
const device = { ...address, cashDrawerEnabled: true };
// Connections that print documents give their name, address and protocol, the last in the form's
// spelling: "ElZab" becomes "Elzab". The cash drawer setting isn't carried over. A dummy and a
// missing connection both give an empty host and port 1.
test.each<[FiscalConnection | undefined, string, object]>([
  [{ tag: "POSNET", ...device }, "POSNET", { ...address, protocol: "Posnet" }],
  [{ tag: "Novitus", ...device }, "Novitus", { ...address, protocol: "Novitus" }],
  [{ tag: "ElZab", ...device }, "ElZab", { ...address, protocol: "Elzab" }],
  [{ tag: "Dummy" }, "", { host: "", port: 1, protocol: "Posnet" }],
  [undefined, "", { host: "", port: 1, protocol: "Posnet" }],
])("a new fiscal printer is the terminal's own, if that prints documents: %#", (connection, name, info) => {
  const tag = "FiscalNetworkPrinter";
  expect(newFiscalPrinter(connection)).toEqual({ name, copies: 1, info: { tag, ...info } });
});
