/*
 * Shows one restaurant's sales of a day as a table and offers the same figures for printing.
 * Restaurant and day are settled first, and the call to the backend and the printout then share
 * them. `reportPage` gets these steps as callbacks, and `content` and `document` work on the
 * loaded report data.
 */
import type { Backend } from "../../backend/backend.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { withClass } from "../../fennic/dom/props.ts";
import type { Currency } from "../../i18n/currency.ts";
import { translateText } from "../../i18n/texts.ts";
import { card } from "../../ui/elements.ts";
import { pageWithoutToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { stripedTable } from "../../ui/table.ts";
import { amountCells, dayReportChoice, headRow, reportPage, withTill } from "./reportPage.ts";
import type { DayReportEnv, DayReportRoute } from "./reportPage.ts";
import { salesReportRows } from "./salesReport.ts";
import type { SalesReportRow } from "./salesReport.ts";
import { salesReportPrintout } from "./salesReportPrintout.ts";

interface SalesReportEnv extends DayReportEnv {
  readonly backend: Pick<Backend, "getSalesReportDataForDate">;
}

/** What a restaurant took on one business day, by origin and payment method. */
export function salesReportPage(env: SalesReportEnv, route: DayReportRoute): PageLayout {
  const { backend, logAnalytics } = env;
  const offered = withTill(env.restaurants);
  // A restaurant in the route that isn't among those offered gives way to the first one.
  const restaurant = offered.find(({ id }) => id === route.restaurantId) ?? offered[0];
  // With no restaurant to offer the page stays empty, and the visit isn't logged.
  if (restaurant === undefined) return pageWithoutToolbar(() => {});
  const { currency, id: restaurantId, name: restaurantName } = restaurant;
  logAnalytics("sales_report_enter");
  const { day, fields } = dayReportChoice(env, route, { restaurant, offered });
  return reportPage(env, {
    load: (signal) => backend.getSalesReportDataForDate({ day, restaurantId }, signal),
    title: () => translateText("views.salesReport.title"),
    fields,
    content: (reportData) => salesTable(currency, salesReportRows(reportData)),
    printout: {
      testId: "SalesReport/print",
      event: "salesreport_print",
      kind: "SalesReports",
      restaurants: [restaurantId],
      // Starts from the loaded data and works out the rows again, so it doesn't depend on the
      // table on the screen.
      document: (reportData, localToday) =>
        salesReportPrintout({ currency, localToday, restaurantName, day, reportData }),
    },
  });
}

function salesTable(currency: Currency, rows: readonly SalesReportRow[]): void {
  const row = ({ title, amounts }: SalesReportRow): void =>
    el("tr", [], () => {
      el("td", [], () => text(title));
      amountCells(currency, amounts);
    });
  // There even on a day without sales, as `salesReportRows` adds the sum row whatever it is given.
  const sums = rows.at(-1)!;
  card([withClass("u-base-margin-y report-table report-table--fold")], () =>
    stripedTable({
      // Every row has the same methods in the same order, so the names of the sum row fit all of
      // them. The last name is that of the total column.
      head: () => headRow([translateText("order.attributes.origin"), ...sums.amounts.map(([name]) => name)]),
      body: () => rows.slice(0, -1).forEach(row),
      foot: () => row(sums),
    }),
  );
}
