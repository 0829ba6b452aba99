/*
 * Runs the Novitus tasks against a simulated printer and checks what a task returns, which packet
 * went out and what then stands on paper. A failed task comes back from the run as text, so
 * failures are matched against a pattern instead of being caught. Faults are set before the task
 * they are to disturb. A receipt passes a check ahead before it is printed, so a fault can strike
 * in either step, and the paper shows which one it was.
 */
import { expect, test, vi } from "vitest";
import type { Faults } from "../../../sim/printers/device.ts";
import { startNovitusPrinter } from "../../../sim/printers/novitus.ts";
import type { Day } from "../../core/day.ts";
import { moneyFromHundredths as money } from "../../core/money.ts";
import { soldReceipts, sumsOnPaper } from "../../features/fiscal/receipts.fixture.ts";
import type { FiscalReceipt } from "../../model/fiscal/fiscalReceipt.ts";
import { defaultStyle, separatorLine, textLines } from "../../model/printing/printCommand.ts";
import { runDeviceTask } from "../deviceTask.ts";
import { SimulatedPrinter } from "../simulatedPrinter.fixture.ts";
import { novitusNonFiscalPrintout, printNonFiscalOnNovitus } from "./novitusPrinter.ts";
import {
  novitusCancelReceipt,
  novitusDailyReport,
  novitusDeviceInfo,
  novitusOpenCashDrawer,
  novitusReceiptDevice,
} from "./novitusTasks.ts";

const printer = new SimulatedPrinter(runDeviceTask, (world) => startNovitusPrinter(world, 0, 10));
/** As the receipt action does it. */
const print = (receipt: FiscalReceipt, issued = () => {}) =>
  printer.run(async (link) => {
    // When this throws, the receipt's packet is not sent at all: the rows marked "before" in the
    // table of failures end here with nothing on paper.
    await novitusReceiptDevice.refuseAhead?.(link, receipt);
    return novitusReceiptDevice.print(link, receipt, { closing: async () => {}, issued: async () => issued() });
  });

test.each(soldReceipts)("prints: $title", async ({ receipt, due }) => {
  expect(await print(receipt(novitusReceiptDevice.discounts))).toEqual({ number: "1" });
  expect(sumsOnPaper(printer.world.paper.novitus[0])).toEqual([due, due, due]);
});

/**
 * The last frame that carries the arrow, without the arrow and the character after it. With no
 * such frame yet, the call itself throws, which also fails the test.
 */
const received = (): string =>
  printer.world.fiscal.novitus.frames
    .filter((frame) => frame.startsWith("→"))
    .at(-1)!
    .slice(2);

/**
 * The smallest valid receipt: one item and one payment which both come to the total. Money is in
 * hundredths, so 2500 is written as 25.00. Other tests spread it and change just what they are
 * about.
 */
const pizza: FiscalReceipt = {
  items: [
    {
      productName: () => "Pizza",
      vat: "VatB",
      quantity: 1,
      price: money(2500),
      total: money(2500),
      description: undefined,
      discount: undefined,
    },
  ],
  discounts: [],
  total: money(2500),
  paymentMethod: [{ id: "Cash", amount: money(2500), description: undefined }],
  vatId: undefined,
  footerExtra: { orderNumber: "123", info: [] },
};

test("a receipt's packet, letter by letter", async () => {
  const issued = vi.fn<() => void>();
  expect(await print(pizza, issued)).toEqual({ number: "1" });
  expect(issued).toHaveBeenCalledOnce();
  // The optional parts show here by how they are missing: the absent description is still written
  // as an empty `opis`, while the absent `vatId` leaves no `nip` at all. Quantity 1 is written as
  // 1.0.
  expect(received()).toBe(
    '<pakiet><paragon akcja="poczatek" tryb="online" apteczny="nie"/><pozycja nazwa="Pizza" ilosc="1.0" jednostka="szt" ' +
      'stawka="B" cena="25.00" kwota="25.00" opis="" akcja="sprzedaz"/><platnosc typ="gotowka" akcja="dodaj" ' +
      'wartosc="25.00" tryb="platnosc"/><paragon akcja="zamknij" kwota="25.00"><linia_niefiskalna typ="linia" ' +
      'identyfikator="13" wartosc="123"/></paragon><informacja akcja="ostatnia_transakcja"/></pakiet>',
  );
});

// The sums have to agree, or the printer leaves the receipt open: half of 25.00 is 12.50, the
// item's surcharge makes it 15.00, the receipt's surcharge 17.50, and the payments are 10.00 and
// 7.50. An item's `total` stands before its own surcharge.
test("surcharges, payments and what stands below, with markup in each text", async () => {
  const typed = `Żur & "chleb" <b> 'x' />`;
  const [item] = pizza.items;
  // A negative discount is a surcharge, here of 2.50.
  const surcharge = { name: typed, value: money(-250) };
  const receipt: FiscalReceipt = {
    items: [{ ...item!, productName: () => typed, quantity: 0.5, total: money(1250), discount: surcharge }],
    discounts: [surcharge],
    total: money(1750),
    paymentMethod: [
      { id: "Bon", amount: money(1000), description: undefined },
      { id: "Voucher", amount: money(750), description: undefined },
    ],
    vatId: "1234563218",
    footerExtra: { orderNumber: undefined, info: [typed] },
  };
  expect(await print(receipt)).toEqual({ number: "1" });
  const packet = received();
  const written = "Żur &amp; &quot;chleb&quot; &lt;b&gt; &apos;x&apos; /&gt;";
  // Within an item the amount keeps its minus sign. The payment that follows was given as "Bon"
  // and is sent as "voucher".
  expect(packet).toContain(
    `<rabat wartosc="-2.50" nazwa="${written}" akcja="narzut"/></pozycja><platnosc typ="voucher"`,
  );
  // For the whole receipt the same surcharge goes without its sign, and `akcja` alone tells the
  // direction.
  expect(packet).toContain(`<rabat wartosc="2.50" nazwa="${written}" typ="podsuma" akcja="narzut"/><paragon`);
  expect(packet).toContain('<paragon akcja="zamknij" kwota="17.50" nip="1234563218"><linia_niefiskalna typ="linia"');
  // The simulated printer has undone the escaping, so the text on paper is again what was typed,
  // and each surcharge has its negative value back.
  expect(printer.world.paper.novitus).toMatchObject([
    {
      lines: [{ name: typed, quantity: 0.5, discount: surcharge }],
      discounts: [surcharge],
      payments: [{ name: "voucher" }, { name: "bon" }],
      vatId: "1234563218",
      footer: [typed],
    },
  ]);
});

// The last column counts the receipts on paper. In the rows marked "after" it is 1 although the
// task fails: the receipt came out and only the answer was lost or unreadable, so trying again
// blindly would print a second one.
test.each<[string, Partial<Faults>, seen: RegExp, printed: number]>([
  ["before: another receipt is open", { receiptOpen: true }, /Printer not ready$/, 0],
  ["before: no reply", { silent: "enq_pl" }, /^Connection error$/, 0],
  ["before: another reply", { refuse: { command: "enq_pl", code: 5 } }, /Unexpected Novitus response/, 0],
  ["during: refused", { refuse: { command: "paragon", code: 5 } }, /Unexpected .*<blad kod="5"\/>/, 0],
  ["before: no paper", { noPaper: true }, /Printer reports no paper left$/, 0],
  ["during: a broken connection", { breakAfter: 200 }, /closed before the reply/, 0],
  ["after: no reply", { silent: "paragon" }, /^Connection error$/, 1],
  ["after: an unreadable reply", { garbled: "paragon" }, /Unexpected .*: <informacja .*numer="1"\/>$/, 1],
])("a receipt fails %s", async (_, faults, seen, printed) => {
  await printer.setFaults(faults);
  const issued = vi.fn<() => void>();
  expect(await print(pizza, issued)).toMatch(seen);
  // Even a receipt that is on paper isn't reported as issued, because its number never became
  // known.
  expect(issued).not.toHaveBeenCalled();
  expect(printer.world.paper.novitus).toHaveLength(printed);
});

test("whether a receipt is open, a printer may say without a packet", async () => {
  // The same fault on "paragon" makes a receipt fail, since a bare element is accepted only as the
  // answer to `enq_pl`.
  await printer.setFaults({ garbled: "enq_pl" });
  expect(await print(pizza)).toEqual({ number: "1" });
});

test("a receipt with wrong sums stays open until it is cancelled", async () => {
  // Without a payment nothing covers the 25.00, so the closing fails after the receipt has been
  // opened.
  expect(await print({ ...pizza, paymentMethod: [] })).toMatch(/Unexpected Novitus response/);
  // This one is good but is stopped by the check ahead, which finds the earlier receipt still in
  // its transaction.
  expect(await print(pizza)).toMatch(/Printer not ready$/);
  await printer.run(novitusCancelReceipt);
  expect(await print(pizza)).toEqual({ number: "1" });
  // The cancelled receipt stays on paper beside the good one; the refused attempt has left
  // nothing.
  expect(printer.world.paper.novitus).toMatchObject([{ isCancelled: true }, { isCancelled: false }]);
});

test("drawer, daily report and device information", async () => {
  // The fault holds for one command, so the first attempt opens nothing and the second does. That
  // is why the paper below has a single drawer entry.
  await printer.setFaults({ noDrawer: true, times: 1 });
  for (const _ of ["there is none", "it opens"]) await printer.run(novitusOpenCashDrawer);
  await printer.run((link) => novitusDailyReport(link, "2024-03-07" as Day));
  expect(await printer.run(novitusDeviceInfo)).toEqual({
    model: "Simulated Novitus",
    version: "1.0",
  });
  // Just the device information reports its progress; the drawer and the daily report add nothing
  // here.
  expect(printer.seen).toEqual(["Audible signal", "Downloading data"]);
  expect(printer.world.paper.novitus).toMatchObject([
    { tag: "Drawer" },
    { tag: "DailyReport", day: "2024-03-07" },
    { tag: "Beep" },
  ]);
});

test("a printout that isn't fiscal is sent only to a printer with paper", async () => {
  // Alignment is done with blanks in the text itself: 13 characters on a line of 38 get 25 blanks
  // in front, and these must survive the XML.
  const right = { ...defaultStyle, alignment: "AlignRight" } as const;
  const document = [...textLines(right, "Żurek & chleb"), ...separatorLine];
  const printDocument = () =>
    printer.run((link) => printNonFiscalOnNovitus(document, (lines) => novitusNonFiscalPrintout(link, lines)));
  await printer.setFaults({ noPaper: true });
  expect(await printDocument()).toMatch(/Printer reports no paper left$/);
  await printer.setFaults({});
  expect(await printDocument()).toBeUndefined();
  // One entry only: the attempt without paper was stopped by the status check before the printout
  // was sent.
  expect(printer.world.paper.novitus).toMatchObject([
    { tag: "Text", lines: ["Żurek & chleb".padStart(38), "-".repeat(38)] },
  ]);
});
