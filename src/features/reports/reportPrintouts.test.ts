/*
 * Renders the sales and category reports for an ESC/POS printer and reads the bytes back as text,
 * so the expected strings are what would stand on the paper. `onPaper` does this round trip for a
 * given width, and both tests use 32 as well as 48 characters. The width comes in with the
 * encoding, so one sales document serves for both.
 */
import { expect, test } from "vitest";
import { EscPosReader } from "../../../sim/printers/escPosReader.ts";
import type { Ticket } from "../../../sim/printers/escPosReader.ts";
import { Day } from "../../core/day.ts";
import { moneyFromNumber } from "../../core/money.ts";
import { SortedMap, SortedSet } from "../../core/sortedMap.ts";
import { ReportKey } from "../../model/invoices/reports.ts";
import type { CategorySummary } from "../../model/invoices/reports.ts";
import { OrderOrigin } from "../../model/orders/origin.ts";
import type { PaymentMethod } from "../../model/orders/payment.ts";
import type { PrintCommand } from "../../model/printing/printCommand.ts";
import { escPosCommandsOfDocument, printEscPos } from "../../printers/escPos/escPos.ts";
import { categoryReportPrintout } from "./categoryReportPrintout.ts";
import { salesReportPrintout } from "./salesReportPrintout.ts";

/**
 * The time is in milliseconds since midnight: 65 100 000 are 1085 minutes, hence the 18:05 at the
 * top of the printouts.
 */
const localToday = { date: Day("2024-03-06"), time: 65_100_000 };

/** The lines as they come out of a printer of this width; "*" marks a bold one. */
async function onPaper(charactersPerLine: number, document: readonly PrintCommand[]): Promise<readonly string[]> {
  const tickets: Ticket[] = [];
  const reader = new EscPosReader(charactersPerLine, (ticket) => tickets.push(ticket));
  // What is sent goes straight into the reader, which has to be made for the same width as the
  // commands.
  const printer = { send: async (bytes: Uint8Array) => reader.receive(bytes) };
  const commands = escPosCommandsOfDocument({ charactersPerLine }, document);
  await printEscPos("Cp852", commands, printer, new AbortController().signal);
  // Only the first ticket is looked at, and without one this throws. Pieces other than lines are
  // dropped.
  const lines = tickets[0]!.pieces.flatMap((piece) => (piece.tag === "Line" ? [piece.runs] : []));
  // The first run decides for the whole line: one that turns bold later gets no mark, and a line
  // without runs becomes an empty string.
  const texts = lines.map((runs) => (runs[0]?.isBold ? "*" : "") + runs.map(({ text }) => text).join(""));
  // Trims the end of the whole text, not of each line: blank lines at the end go, while those
  // between sections stay.
  return texts.join("\n").trimEnd().split("\n");
}

const online: OrderOrigin = { tag: "Online" };
const market: OrderOrigin = { tag: "Custom", contents: "Stoisko na Jarmarku Bożonarodzeniowym" };
const sale = (orderOrigin: OrderOrigin, paymentMethod: PaymentMethod, amount: number) =>
  [{ orderOrigin, paymentMethod }, moneyFromNumber(amount)] as const;

test("the sales report has a section for each origin, and one for all", async () => {
  // Quillmar and Portal are active but have no sales, whereas the custom origin is known from its
  // sale alone. Each must still get a section.
  const document = salesReportPrintout({
    currency: "PLN",
    localToday,
    restaurantName: "Trattoria Pod Aniołami – Stare Miasto",
    day: Day("2024-03-05"),
    reportData: {
      activeOrigins: new SortedSet<OrderOrigin>(OrderOrigin, [{ tag: "Quillmar" }, { tag: "Portal" }]),
      sales: new SortedMap(ReportKey, [
        sale(online, "Online", 1234.1),
        sale(online, "Prepaid", 0.2),
        sale({ tag: "Bar" }, "Cash", 20),
        sale(market, "Cash", 0.05),
      ]),
    },
  });
  // The restaurant's name has 37 characters and so breaks at 32. Its dash comes out as a hyphen,
  // as code page 852 has no en dash.
  const narrow = await onPaper(32, document);
  expect(narrow.slice(0, 13)).toEqual([
    "06.03.2024                 18:05",
    "",
    "*Trattoria Pod Aniołami - Stare",
    "*Miasto",
    "*05.03.2024",
    "",
    "*Online",
    "Cash payment             0,00 zł",
    "Online               1 234,10 zł",
    "Card on delivery         0,00 zł",
    "Prepaid                  0,20 zł",
    "Transfer                 0,00 zł",
    "Total                1 234,30 zł",
  ]);
  // All origins together: cash is 20 + 0.05 = 20.05, and the total is 1234.10 + 0.20 + 20 + 0.05 =
  // 1254.35.
  expect(narrow.slice(-6)).toEqual([
    "Cash payment            20,05 zł",
    "Online               1 234,10 zł",
    "Card on delivery         0,00 zł",
    "Prepaid                  0,20 zł",
    "Transfer                 0,00 zł",
    "Total                1 254,35 zł",
  ]);
  // At 48 characters the restaurant's name fits on one line, so `slice(2)` drops just the name and
  // the day. The origins left are in the order of `OrderOrigin`, not in the one they were given
  // in.
  const wide = await onPaper(48, document);
  expect(wide.filter((line) => line.startsWith("*")).slice(2)).toEqual([
    "*Online",
    "*Phone",
    "*Bar",
    "*QR Waiter",
    "*Portal",
    "*Stoisko na Jarmarku Bożonarodzeniowym",
    "*Mobile application Android",
    "*Mobile application iOS",
    "*Quillmar",
    "*Total",
  ]);
  expect(wide.at(-1)).toBe("Total                                1 254,35 zł");
});

const sold = (categoryName: string, quantity: number, total: number): CategorySummary => ({
  categoryName,
  quantity,
  total: moneyFromNumber(total),
});

test("the category report has quantities and incomes in the backend's order, each with its sum", async () => {
  const days = { from: Day("2024-03-01"), to: Day("2024-03-05") };
  // Pizza comes twice, once negative. Lines of the same name aren't merged, but all count in the
  // sums: 12 + 3 - 2 = 13 and 400.10 + 30.20 - 60 = 370.30.
  const categories = [sold("Pizza", 12, 400.1), sold("Napoje", 3, 30.2), sold("Pizza", -2, -60)];
  const printout = (list: typeof categories) =>
    categoryReportPrintout({ currency: "PLN", localToday, ...days, categories: list });
  const head = ["06.03.2024                 18:05", "", "01.03.2024 - 05.03.2024", ""];
  expect(await onPaper(32, printout(categories))).toEqual([
    ...head,
    "Pizza                         12",
    "Napoje                         3",
    "Pizza                         -2",
    "*Total quantity                13",
    "",
    "Pizza                  400,10 zł",
    "Napoje                  30,20 zł",
    "Pizza                  -60,00 zł",
    "*Total income           370,30 zł",
  ]);
  // `slice(4)` skips the head that was compared above. Without categories both sums are still
  // printed, as zero.
  expect((await onPaper(48, printout([]))).slice(4)).toEqual([
    "*Total quantity                                 0",
    "",
    "*Total income                             0,00 zł",
  ]);
  const year = [sold("Pizza", 1, 21_000_000), sold("Napoje", 1, 21_000_000)]; // more than an amount can hold
  expect((await onPaper(32, printout(year))).at(-1)).toBe("*Total income    42 000 000,00 zł");
});
