import { expect, test, vi } from "vitest";
import type { Faults } from "../../../sim/printers/device.ts";
import { startElzabPrinter } from "../../../sim/printers/elzab.ts";
import { moneyFromHundredths as money } from "../../core/money.ts";
import { soldReceipts, sumsOnPaper } from "../../features/fiscal/receipts.fixture.ts";
import type { FiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import { defaultStyle, separatorLine, textLines } from "../../model/printing/printCommand.ts";
import { SimulatedPrinter } from "../simulatedPrinter.fixture.ts";
import { elzabCommand, runElzabTask } from "./elzabPrinter.ts";
import { printNonFiscalOnElzab } from "./elzabPrintout.ts";
import { elzabDailyReport, elzabDeviceInfo, elzabOpenCashDrawer, elzabReceiptDevice } from "./elzabTasks.ts";

const printer = new SimulatedPrinter(runElzabTask, startElzabPrinter);
const print = (receipt: FiscalReceipt, issued = () => {}) =>
  printer.run((link) =>
    elzabReceiptDevice.print(link, receipt, { closing: async () => {}, issued: async () => issued() }),
  );

test.each(soldReceipts)("prints: $title", async ({ receipt, due }) => {
  expect(await print(receipt(elzabReceiptDevice.discounts))).toEqual({ number: "1" });
  expect(sumsOnPaper(printer.world.paper.elzab[0])).toEqual([due, due, due]);
});

const pizza: FiscalReceipt = {
  items: [
    {
      productName: (length) => "Pizza Margherita".slice(0, length),
      vat: "VatB",
      quantity: 2,
      price: money(2500),
      total: money(5000),
      description: "bez sera",
      discount: { name: "Promocja", value: money(500) },
    },
  ],
  discounts: [{ name: "Opakowanie", value: money(-250) }],
  total: money(4750),
  paymentMethod: [
    { id: "Cash", amount: money(4000), description: "to the courier" },
    { id: "Bon", amount: money(750), description: undefined },
  ],
  vatId: "1234563218",
  footerExtra: { orderNumber: "A 17", info: ["Dziękujemy za zamówienie i zapraszamy ponownie", "Smacznego"] },
};

test("a receipt's commands, letter by letter", async () => {
  const issued = vi.fn<() => void>();
  expect(await print(pizza, issued)).toEqual({ number: "1" });
  expect(issued).toHaveBeenCalledOnce();
  const received = printer.world.fiscal.elzab.frames.filter((frame) => frame.startsWith("→ [STX]"));
  const commands = [
    "LOR",
    "LIT[GS]GAPizza Margherita[RS]BB[RS]C2,0[RS]D25,00[RS]E50,00[RS]HAbez sera[RS]IAt[US]B5,00[US]DPromocja",
    "LDS[GS]IAAf[US]B2,50[US]DOpakowanie",
    "LBP[GS]KA1[RS]Bgotówka[RS]C40,00",
    "LBP[GS]KA2[RS]Bbon[RS]C7,50",
    "LNP[GS]OA1234563218",
    "LAL[GS]QAAA 17",
    "LAL[GS]QAADziękujemy za zamówienie i zap",
    "LAL[GS]QAASmacznego",
    "LCL[GS]RA47,50",
    "SER",
  ];
  expect(received.map((frame) => frame.slice(0, -9))).toEqual(
    commands.map((command, i) => `→ [STX]${i + 1}[GS][GS]1[GS]1[GS][FS]${command}`),
  );
});

test("a description takes three lines at most", async () => {
  const [first, second, third] = ["a", "b", "ż"].map((letter) => letter.repeat(36));
  const item = { ...pizza.items[0]!, description: `${first}${second}${third}and more` };
  await print({ ...pizza, items: [item] });
  const described = `[RS]HA${first}[US]B${second}[US]C${third}[RS]I`;
  expect(printer.world.fiscal.elzab.frames.join("\n")).toContain(described);
});

test("no text changes its command", async () => {
  const nasty = "a\x03b\x1cc\x1dGd\x1eBe\x1ff\ng";
  const item = { ...pizza.items[0]!, productName: () => nasty, description: nasty.repeat(6) };
  const discount = { name: nasty, value: money(500) };
  await print({
    ...pizza,
    items: [{ ...item, discount }],
    discounts: [{ name: nasty, value: money(-250) }],
    vatId: nasty,
    footerExtra: { orderNumber: nasty, info: [nasty] },
  });
  const harmless = "a_b_c_Gd_Be_f_g";
  expect(printer.world.paper.elzab).toMatchObject([
    {
      receiptNumber: "1",
      lines: [{ name: harmless, description: harmless.repeat(6), discount: { name: harmless } }],
      discounts: [{ name: harmless }],
      vatId: harmless,
      footer: [harmless, harmless],
    },
  ]);
});

type Outcome = readonly [seen: RegExp, state: "open" | "closed", isIssued: boolean, printed: number];
test.each<[string, Partial<Faults>, ...Outcome]>([
  ["before: no paper", { noPaper: true }, /^No paper/, "closed", false, 0],
  ["before: another receipt is open", { receiptOpen: true }, /^Receipt is open/, "closed", false, 0],
  ["before: no reply", { silent: "LOR" }, /^Connection error$/, "open", false, 0],
  ["during: a refused line", { refuse: { command: "LIT", code: 435 } }, /^Discount or overhead too/, "open", false, 0],
  ["during: an unreadable reply", { garbled: "LBP" }, /Invalid printer response: printer/, "open", false, 0],
  ["during: no reply", { silent: "LDS" }, /^Connection error$/, "open", false, 0],
  ["during: a broken connection", { breakAfter: 40 }, /closed before the reply/, "open", false, 0],
  ["at the end: no reply", { silent: "LCL" }, /^Connection error$/, "closed", false, 1],
  [
    "after: no number",
    { refuse: { command: "SER", code: 466 } },
    /Error parsing SER reponse body: 466/,
    "closed",
    true,
    1,
  ],
  ["after: an unreadable reply", { garbled: "SER" }, /Invalid printer response/, "closed", true, 1],
  ["after: no reply", { silent: "SER" }, /^Connection error$/, "closed", true, 1],
])("a receipt fails %s", async (_, faults, seen, state, isIssued, printed) => {
  await printer.setFaults(faults);
  const issued = vi.fn<() => void>();
  expect(await print(pizza, issued)).toMatch(seen);
  expect(issued).toHaveBeenCalledTimes(isIssued ? 1 : 0);
  expect(printer.world.fiscal.elzab.receipt === undefined ? "closed" : "open").toBe(state);
  expect(printer.world.paper.elzab).toHaveLength(printed);
});

test("drawer, daily report, device information and a printout that isn't fiscal", async () => {
  await printer.setFaults({ noDrawer: true, times: 1 });
  for (const _ of ["there is none", "it opens"]) await printer.run(elzabOpenCashDrawer);
  await printer.run(elzabDailyReport);
  expect(await printer.run(elzabDeviceInfo)).toEqual({
    modelName: "Simulated",
    modelNo: "1",
    firmwareVersionName: "Elzab",
    firmwareVersionNo: "1.0",
  });
  const centred = { ...defaultStyle, alignment: "AlignCenter" } as const;
  const document = [...textLines(centred, "Żurek"), ...separatorLine];
  await printer.run((link) => printNonFiscalOnElzab(document, (text) => elzabCommand(link, text)));
  expect(printer.world.paper.elzab).toMatchObject([
    { tag: "Drawer" },
    { tag: "DailyReport" },
    { tag: "Text", lines: [`${" ".repeat(18)}Żurek`, `   ${"-".repeat(15)}`] },
  ]);
});
