import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { NodeSocket } from "../../../sim/hosts/nodeSocket.ts";
import type { Device, Faults } from "../../../sim/printers/device.ts";
import { startEscPosPrinter } from "../../../sim/printers/escPosPrinters.ts";
import { registerAccount, startFiscalRegister } from "../../../sim/printers/fiscalRegister.ts";
import { emptyWorld } from "../../../sim/world.ts";
import type { World } from "../../../sim/world.ts";
import { Money } from "../../core/money.ts";
import { AccountId } from "../../core/uuid.ts";
import { hostGlobals } from "../../device/hostGlobals.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import { receiptOfOrder } from "../../features/fiscal/orderReceipt.ts";
import { soldReceipts, sumsOnPaper } from "../../features/fiscal/receipts.fixture.ts";
import type { SoldReceipt } from "../../features/fiscal/receipts.fixture.ts";
import { itemOf, orderWith } from "../../features/fiscal/soldOrders.fixture.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { PrinterId } from "../../model/ids.ts";
import type { ReceiptType } from "../../model/orders/sideRecords.ts";
import type { PrinterInfo } from "../../model/printing/printer.ts";
import { testPrinter } from "../../model/printing/testPrinter.fixture.ts";
import { fetchNatively } from "../simulatedPrinter.fixture.ts";
import { runWkfTask, wkfCancelTask, wkfDailyReportTask, wkfReceiptDevice, wkfStatusTask } from "./registerTasks.ts";
import type { RegisterEnv, RegisterLink } from "./registerTasks.ts";

const { signal } = new AbortController();
let world: World;
let register: Device;
let kitchen: Device;
const log = vi.fn<(...values: readonly unknown[]) => void>();
beforeEach(async () => {
  for (const level of ["log", "info", "error"] as const) vi.spyOn(console, level).mockImplementation(log);
  hostGlobals.Socket = NodeSocket;
  world = emptyWorld({}, AccountId(1));
  register = await startFiscalRegister(world);
  kitchen = await startEscPosPrinter(world, "kitchen");
});
afterEach(async () => {
  vi.restoreAllMocks();
  log.mockClear();
  delete hostGlobals.Socket;
  await Promise.all([register.close(), kitchen.close()]);
});

const auth = { ...registerAccount, vendorDeviceId: "t1" };
const kitchenRef = { tag: "ManagedEscPosPrinterRef", contents: PrinterId(1) } as const;
const kitchenInfo = (charactersPerLine: number): PrinterInfo => {
  return { tag: "VoucherNetworkPrinter", host: "127.0.0.1", port: kitchen.port, charactersPerLine };
};
interface Setup extends Partial<Pick<RegisterEnv["connection"], "auth" | "nonFiscalPrinter">> {
  readonly info?: PrinterInfo;
}
/** "done", or what staff see. */
function run(task: (link: RegisterLink) => Promise<unknown>, { info, ...connection }: Setup = {}): Promise<string> {
  const printer = testPrinter(1, { info: info ?? kitchenInfo(48) });
  const env: RegisterEnv = {
    connection: {
      tag: "WKF",
      host: "127.0.0.1",
      port: register.port,
      auth,
      nonFiscalPrinter: kitchenRef,
      ...connection,
    },
    device: {
      bluetooth: { ...idleDevice.bluetooth, enable: () => Promise.reject(new Error("Off")) },
      fetch: fetchNatively,
    },
    lookupPrinter: (id) => constDyn(id === PrinterId(1) ? printer : undefined),
  };
  return runWkfTask(env, () => {}, task, signal).then(
    (result) => (result.ok ? "done" : `${result.error.title}: ${result.error.message}`),
    (error: Error) => `raised: ${error.message}`,
  );
}

const order = orderWith({ total: 10, items: [[itemOf({ name: "Żurek", price: 10 })]] });
const soup = (receiptOfOrder("VatB", order) as { readonly value: SoldReceipt["receipt"] }).value(
  "DistributeReceiptDiscounts",
);
const issued = vi.fn<() => void>();
beforeEach(() => issued.mockClear());
const print =
  (type: ReceiptType = { tag: "Paper" }, receipt = soup) =>
  (link: RegisterLink) =>
    wkfReceiptDevice(type).print(link, receipt, { closing: async () => {}, issued: async () => issued() });

test.each(soldReceipts)("the register takes a receipt with $title", async ({ receipt, due }) => {
  const type = { tag: "Sms", phoneNumber: "600100200" } as const;
  expect(await run(print(type, receipt(wkfReceiptDevice(type).discounts)))).toBe("done");
  expect(sumsOnPaper(world.paper.fiscalRegister[0])).toEqual([due, due, due]);
});

test("a receipt is issued, printed on the terminal's own printer, and named by number and address", async () => {
  const results: unknown[] = [];
  expect(await run(async (link) => void results.push(await print()(link)))).toBe("done");
  expect(results).toEqual([{ number: "1", url: expect.stringContaining("/simulator/paper#fiscalRegister-1-") }]);
  expect(issued).toHaveBeenCalledOnce();
  expect(world.paper.fiscalRegister).toMatchObject([
    { tag: "Receipt", receiptNumber: "1", total: 1000, vatId: "6762499998", footer: ["Korvane 1234567"] },
  ]);
  expect(world.paper.kitchen).toMatchObject([
    { text: expect.stringMatching(/Żurek\.B\n {2}1 x 10\.00 {28,}10\.00 B\n/) },
  ]);
});

test("an e-mail or text message needs no printer", async () => {
  const email = print({ tag: "Email", emailAddress: "jan@example.com" });
  expect(await run(email, { nonFiscalPrinter: undefined })).toBe("done");
  expect(world.paper.fiscalRegister).toMatchObject([{ recipient: "jan@example.com" }]);
  expect(world.paper.kitchen).toEqual([]);
});

const bluetooth = { tag: "NotManagedBtEscPosPrinterRef", contents: { address: "00:11", name: undefined } } as const;
test.each<readonly [string, () => Setup, string, string]>([
  ["with 48 characters a line", () => ({ info: kitchenInfo(48) }), "80", "done"],
  ["with 42", () => ({ info: kitchenInfo(42) }), "58", "done"],
  ["over Bluetooth", () => ({ info: { tag: "BluetoothPrinter", ident: "00:11" } }), "58", "raised: Off"],
  ["over Bluetooth, not managed", () => ({ nonFiscalPrinter: bluetooth }), "58", "raised: Off"],
])("a printer %s gets its own form", async (_, setup, form, outcome) => {
  expect(await run(print(), setup())).toBe(outcome);
  expect(world.paper.fiscalRegister[0]?.frames[0]).toContain(`"disableReceiptEsc${form}Response":false`);
  expect(issued).toHaveBeenCalledOnce(); // also when the printer fails
});

const missingPrinter = expect.stringMatching(/^Settings error: The printer on which/);
test.each<readonly [string, Setup, unknown]>([
  ["no printer", { nonFiscalPrinter: undefined }, missingPrinter],
  ["a printer that is gone", { nonFiscalPrinter: { ...kitchenRef, contents: PrinterId(2) } }, missingPrinter],
  ["a printer of another kind", { info: { tag: "SystemPrinter", ident: "PDF" } }, missingPrinter],
  ["no authentication", { auth: undefined }, expect.stringMatching(/^WKF printer not authenticated: /)],
])("with %s nothing is sent", async (_, setup, outcome) => {
  expect([await run(print(), setup), await run(wkfDailyReportTask, setup)]).toEqual([outcome, outcome]);
  expect(world.fiscal.fiscalRegister.frames).toEqual([]);
});

const unreachable = /^Error: Could not connect to WKF app: /;
test.each<readonly [string, Partial<Faults>, RegExp, number]>([
  ["is off", { off: true }, unreachable, 0],
  ["breaks off", { breakAfter: 100 }, unreachable, 0],
  ["has a fault", { status: 500 }, /^Error: Could not connect to WKF app: 500:The register is out of order$/, 0],
  ["cancels", { cancelled: true }, /^Error: Receipt was cancelled$/, 0],
  ["answers unreadably", { garbled: "print" }, /^Error: Could not connect to WKF app: Invalid JSON$/, 0],
  ["forgets the printout", { withoutPieces: true }, /^Error: WKF error: .* for transaction number 1\. Cannot print/, 1],
  ["is late", { late: 50 }, /^done$/, 1],
])("a receipt from a register that %s", async (_, faults, outcome, timesIssued) => {
  await register.setFaults(faults);
  expect(await run(print())).toMatch(outcome);
  expect(issued).toHaveBeenCalledTimes(timesIssued);
  expect(world.paper.kitchen).toHaveLength(faults.late ? 1 : 0);
});

test("a register refuses strangers and wrong sums", async () => {
  expect(await run(print(), { auth: { ...auth, vendorId: "x" } })).toMatch(/app: 401:/);
  expect(await run(print(undefined, { ...soup, total: Money.read(11, "message") }))).toMatch(/app: 400:/);
  expect(world.paper.fiscalRegister).toEqual([]);
});

test("a daily report has the sums since the last one", async () => {
  await run(print({ tag: "Sms", phoneNumber: "600100200" }));
  expect(await run(wkfDailyReportTask)).toBe("done");
  expect(world.paper.kitchen).toMatchObject([
    { text: expect.stringMatching(/^RAPORT DOBOWY\nParagony +1\nSprzedaż B +10\.00$/) },
  ]);
  await run(print({ tag: "Sms", phoneNumber: "600100200" }));
  await kitchen.setFaults({ breakAfter: 1 });
  expect(await run(wkfDailyReportTask)).toMatch(/^raised/);
  await kitchen.setFaults({});
  expect(await run(wkfDailyReportTask)).toBe("done");
  const receipts = world.paper.kitchen.flatMap(({ text }) => /Paragony +(\d+)/.exec(text)?.[1] ?? []);
  expect(receipts).toEqual(["1", "1", "0"]); // what is issued comes out
  await register.setFaults({ reportRefused: true });
  expect(await run(wkfDailyReportTask)).toBe(
    "Error: WKF error: Failed to send report to government repository: The repository doesn't answer",
  );
  await register.setFaults({ withoutPieces: true, reportRefused: true });
  expect(await run(wkfDailyReportTask)).toMatch(/cannot print a daily report although it was issued/);
  expect(world.paper.kitchen).toHaveLength(4);
});

test("the connection test tells whether the register is online; cancelling says what it says", async () => {
  expect([await run(wkfStatusTask), await run(wkfCancelTask)]).toEqual(["done", "done"]);
  await register.setFaults({ offline: true });
  expect(await run(wkfStatusTask)).toBe("Error: WKF app not configured properly");
  await register.setFaults({ status: 503 });
  expect([await run(wkfStatusTask), await run(wkfCancelTask)]).toEqual([
    expect.stringMatching(unreachable),
    expect.stringMatching(unreachable),
  ]);
});

test("the log tells of the buyer once, when a receipt is sent, and never holds an envelope", async () => {
  const email = print({ tag: "Email", emailAddress: "jan@example.com" });
  for (const faults of [{}, { garbled: "print" }, { status: 500 }]) {
    log.mockClear();
    await register.setFaults(faults);
    await run(email);
    const lines = log.mock.calls.map((values) => values.join(" "));
    expect(lines.filter((line) => /6762499998|jan@example/.test(line))).toEqual([
      expect.stringMatching(/^\[wkf\] Sending json to server: \{.*\} - url: http:\/\/127\.0\.0\.1:\d+\/print$/),
    ]);
    expect(lines.join("\n")).not.toMatch(/opPayload|[A-Za-z\d+/]{60}/);
  }
});
