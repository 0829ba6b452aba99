/*
 * Lays out the sales report as print commands: the head, the restaurant's name and the day, then a
 * section for each row of `salesReportRows`. The paper's width isn't needed here, so one document
 * serves printers of different widths.
 */
import type { Day } from "../../core/day.ts";
import { formatDateDMY } from "../../core/localDateTime.ts";
import type { LocalDateTime } from "../../core/localDateTime.ts";
import { formatMoney } from "../../i18n/currency.ts";
import type { Currency } from "../../i18n/currency.ts";
import type { GetSalesReportDataForDateResponse } from "../../model/invoices/reports.ts";
import {
  defaultFontSettings,
  defaultStyle,
  emptyLine,
  sideBySideText,
  wrappedTextLines,
} from "../../model/printing/printCommand.ts";
import type { PrintCommand } from "../../model/printing/printCommand.ts";
import { printoutHead } from "./reportPage.ts";
import { salesReportRows } from "./salesReport.ts";

interface SalesReport {
  readonly currency: Currency;
  /** When it is printed. */
  readonly localToday: LocalDateTime;
  readonly restaurantName: string;
  readonly day: Day;
  readonly reportData: GetSalesReportDataForDateResponse;
}

/** A section for each origin, then one for all. */
export function salesReportPrintout(report: SalesReport): readonly PrintCommand[] {
  const { currency, localToday, restaurantName, day, reportData } = report;
  const emphasis = { ...defaultStyle, fontStyle: "Emphasis" } as const;
  // Builds on `emphasis`, so the name and the day are bold as well as centred. Section titles take
  // `emphasis` alone.
  const centred = { ...emphasis, alignment: "AlignCenter" } as const;
  // The empty line goes before each title: it parts the first section from the day and leaves none
  // after the last.
  return [
    ...printoutHead(localToday),
    ...wrappedTextLines(centred, restaurantName),
    ...wrappedTextLines(centred, formatDateDMY(day)),
    ...salesReportRows(reportData).flatMap(({ title, amounts }) => [
      ...emptyLine,
      ...wrappedTextLines(emphasis, title),
      ...amounts.flatMap(([name, amount]) => sideBySideText(defaultFontSettings, name, formatMoney(currency, amount))),
    ]),
  ];
}
