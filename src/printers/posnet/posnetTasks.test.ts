import { expect, test, vi } from "vitest";
import type { Faults } from "../../../sim/printers/device.ts";
import { startPosnetPrinter } from "../../../sim/printers/posnet.ts";
import type { Day } from "../../core/day.ts";
import { moneyFromHundredths as money } from "../../core/money.ts";
import { soldReceipts, sumsOnPaper } from "../../features/fiscal/receipts.fixture.ts";
import type { FiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import { separatorLine, textLines, defaultStyle } from "../../model/printing/printCommand.ts";
import type { DeviceLink } from "../deviceTask.ts";
import { SimulatedPrinter } from "../simulatedPrinter.fixture.ts";
import { posnetFormCommands, posnetForms, runPosnetTask } from "./posnetPrinter.ts";
import {
  posnetCancelTransactionTask,
  posnetDailyReportTask,
  posnetDeviceInfoTask,
  posnetOpenCashDrawerTask,
  posnetReceiptDevice,
} from "./posnetTasks.ts";

const printer = new SimulatedPrinter(runPosnetTask, startPosnetPrinter);
/** The way of a receipt action, without the backend. */
const sell = (receipt: FiscalReceipt, issued = () => {}) =>
  printer.run(async (link: DeviceLink) => {
    await posnetReceiptDevice.refuseAhead!(link, receipt);
    const printed = await posnetReceiptDevice.print(link, receipt, {
      closing: async () => {},
      issued: async () => issued(),
    });
    await posnetReceiptDevice.openDrawer!(link);
    return printed;
  });
/** The commands, with "|" behind the name and each field. */
const received = (): readonly string[] =>
  printer.world.fiscal.posnet.frames.flatMap(
    (frame) => /^→ \[STX\](.*)#/.exec(frame)?.[1]?.replaceAll("[TAB]", "|") ?? [],
  );

test.each(soldReceipts)("prints: $title", async ({ receipt, due }) => {
  expect(await sell(receipt(posnetReceiptDevice.discounts))).toEqual({ number: "1" });
  expect(sumsOnPaper(printer.world.paper.posnet[0])).toEqual([due, due, due]);
});

const pizza: FiscalReceipt = {
  items: [
    {
      productName: (length) => "Żurek ".repeat(20).slice(0, length),
      vat: "VatB",
      quantity: 0.5,
      price: money(5000),
      total: money(2500),
      description: "d".repeat(51),
      discount: { name: "Zniżka dla stałych bywalców", value: money(500) },
    },
    {
      productName: () => "Woda",
      vat: "VatA",
      quantity: 3,
      price: money(99),
      total: money(297),
      description: undefined,
      discount: { name: "Szkło", value: money(-100) },
    },
  ],
  discounts: [{ name: "Opakowanie", value: money(-103) }],
  total: money(2500),
  paymentMethod: [
    { id: "Card", amount: money(2000), description: undefined },
    { id: "WireTransfer", amount: money(500), description: "na konto" },
  ],
  vatId: "1234563218",
  footerExtra: { orderNumber: "Korvane 17", info: ["Dziękujemy za zamówienie i zapraszamy ponownie", "Tip 5"] },
};

test("a receipt's commands, letter by letter", async () => {
  const issued = vi.fn<() => void>();
  expect(await sell(pizza, issued)).toEqual({ number: "1" });
  expect(issued).toHaveBeenCalledOnce();
  expect(received()).toEqual([
    "strns|",
    "trinit|bm0|",
    `trline|na${"Żurek ".repeat(20).slice(0, 80)}|vt1|pr5000|il0.500|wa2500|op${"d".repeat(50)}|rd1|rnZniżka dla stałych bywalc|rw500|`,
    "trline|naWoda|vt0|pr99|il3.000|wa297|rd0|rnSzkło|rw100|",
    "trdiscntbill|rd0|naOpakowanie|rw103|",
    "trpayment|ty2|wa2000|",
    "trpayment|ty8|wa500|nana konto|",
    "trnipset|ni1234563218|",
    "trend|to2500|fp2500|re0|fe0|",
    "trftrln|id38|naDziękujemy za zamówienie i zapraszamy po|",
    "trftrln|id38|naTip 5|",
    "trftrln|id13|naKorvane 17|",
    "trftrend|",
    "scnt|",
    "opendrwr|",
  ]);
  expect(printer.seen).toEqual([
    "Connecting to printer...",
    "Sending a receipt…",
    "Receipt no. 1 issued",
    "Opening cash drawer",
  ]);
});

const unanswered = /^Connection error$/;
type Outcome = readonly [seen: RegExp, isIssued: boolean, paper: readonly ("receipt" | "cancelled")[], isOpen: boolean];
test.each<[string, Partial<Faults>, ...Outcome]>([
  ["before: another receipt is open", { receiptOpen: true }, /The printer is printing another/, false, [], false],
  ["before: no reply", { silent: "strns" }, unanswered, false, [], false],
  ["before: an unreadable reply", { garbled: "strns" }, /Invalid CRC: expected/, false, [], false],
  ["before: no paper", { noPaper: true, silent: "trinit" }, unanswered, false, [], false],
  [
    "during: a refused line",
    { refuse: { command: "trline", code: 2000 } },
    /_FLD_VAT: Błąd/,
    false,
    ["cancelled"],
    false,
  ],
  ["during: an unreadable reply", { garbled: "trpayment" }, /Invalid CRC/, false, ["cancelled"], false],
  ["during: no reply", { silent: "trend" }, unanswered, false, [], true],
  ["during: a broken connection", { breakAfter: 100 }, /closed before the reply/, false, [], true],
  ["at the end: no reply", { silent: "trftrend" }, unanswered, false, ["receipt"], false],
  ["after: no number", { refuse: { command: "scnt", code: 50 } }, /ERR_UNKN: Błąd/, true, ["receipt"], false],
  ["after: no reply", { silent: "scnt" }, unanswered, true, ["receipt"], false],
  ["after: no drawer", { noDrawer: true }, /DRAWER_VOLTAGE/, true, ["receipt"], false],
])("a receipt fails %s", async (_, faults, seen, isIssued, paper, isOpen) => {
  await printer.setFaults(faults);
  const issued = vi.fn<() => void>();
  expect(await sell(pizza, issued)).toMatch(seen);
  expect(issued).toHaveBeenCalledTimes(isIssued ? 1 : 0);
  const { world } = printer;
  expect(world.paper.posnet.map((one) => one.tag === "Receipt" && (one.isCancelled ? "cancelled" : "receipt"))).toEqual(
    paper,
  );
  expect(world.fiscal.posnet.receipt !== undefined).toBe(isOpen);
});

test("a refused receipt is cancelled, and one left open stands in the way until somebody cancels it", async () => {
  await printer.setFaults({ refuse: { command: "trend", code: 2805 }, times: 1 });
  await sell(pizza);
  expect(printer.seen.at(-1)).toBe("An error occurred, transaction canceled");
  await printer.setFaults({ breakAfter: 100, times: 1 });
  await sell(pizza);
  expect(await sell(pizza)).toMatch("The printer is printing another receipt");
  await printer.run(posnetCancelTransactionTask);
  expect(await sell(pizza)).toEqual({ number: "1" });
});

test("a printer tells what it wants to tell", async () => {
  await printer.setFaults({ refuse: { command: "sid", code: 50 }, times: 1 });
  const time = expect.stringMatching(/^20\d\d-/) as string;
  const rest = { factoryNumber: "SIM 0000000001", programmedId: "1", time };
  expect(await printer.run(posnetDeviceInfoTask)).toEqual({ deviceInfo: undefined, ...rest });
  const deviceInfo = { model: "Simulated POSNET", version: "1.00" };
  expect(await printer.run(posnetDeviceInfoTask)).toEqual({ deviceInfo, ...rest });
});

test("drawer, daily report and a printout that isn't fiscal", async () => {
  await sell(pizza);
  await printer.run(posnetOpenCashDrawerTask);
  await printer.run((link) => posnetDailyReportTask(link, "2024-03-05" as Day));
  await printer.run((link) =>
    posnetFormCommands([...textLines(defaultStyle, "Żurek"), ...separatorLine], posnetForms(link)),
  );
  expect(printer.world.paper.posnet.slice(2)).toMatchObject([
    { tag: "Drawer" },
    { tag: "DailyReport", day: "2024-03-05", receipts: 1, sums: { A: money(414), B: money(2086) } },
    { tag: "Text", lines: ["Żurek", "-".repeat(38)] },
  ]);
});
