import type { Day } from "../../core/day.ts";
import { formatDateDMY } from "../../core/localDateTime.ts";
import type { LocalDateTime } from "../../core/localDateTime.ts";
import { shownSum } from "../../core/money.ts";
import { formatMoney } from "../../i18n/currency.ts";
import type { Currency } from "../../i18n/currency.ts";
import { translateText } from "../../i18n/texts.ts";
import type { CategorySummary } from "../../model/invoices/reports.ts";
import {
  defaultFontSettings,
  defaultStyle,
  emptyLine,
  sideBySideText,
  textLines,
} from "../../model/printing/printCommand.ts";
import type { PrintCommand } from "../../model/printing/printCommand.ts";
import { printoutHead } from "./reportPage.ts";

export const categoryTotals = (categories: readonly CategorySummary[]): Omit<CategorySummary, "categoryName"> => ({
  quantity: categories.reduce((sum, { quantity }) => sum + quantity, 0),
  total: shownSum(categories.map(({ total }) => total)),
});

interface CategoryReport {
  readonly currency: Currency;
  /** When it is printed. */
  readonly localToday: LocalDateTime;
  readonly from: Day;
  readonly to: Day;
  readonly categories: readonly CategorySummary[];
}

/** The quantities of all categories, then their incomes, each with its sum. */
export function categoryReportPrintout(report: CategoryReport): readonly PrintCommand[] {
  const { currency, localToday, from, to, categories } = report;
  const totals = categoryTotals(categories);
  const emphasis = { ...defaultFontSettings, fontStyle: "Emphasis" } as const;
  const figures = (sumName: string, figure: (summary: typeof totals) => string): readonly PrintCommand[] => [
    ...categories.flatMap((one) => sideBySideText(defaultFontSettings, one.categoryName, figure(one))),
    ...sideBySideText(emphasis, sumName, figure(totals)),
  ];
  return [
    ...printoutHead(localToday),
    ...textLines({ ...defaultStyle, alignment: "AlignCenter" }, `${formatDateDMY(from)} - ${formatDateDMY(to)}`),
    ...emptyLine,
    ...figures(translateText("views.categoryReport.printout.quantitySummary"), ({ quantity }) => `${quantity}`),
    ...emptyLine,
    ...figures(translateText("views.categoryReport.printout.incomeSummary"), ({ total }) =>
      formatMoney(currency, total),
    ),
  ];
}
