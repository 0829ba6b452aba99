import type { Backend } from "../../backend/backend.ts";
import type { Day } from "../../core/day.ts";
import { el, text } from "../../fennic/dom/builder.ts";
import { withClass } from "../../fennic/dom/props.ts";
import { formatMoney } from "../../i18n/currency.ts";
import type { Currency } from "../../i18n/currency.ts";
import { translateText } from "../../i18n/texts.ts";
import type { RestaurantId } from "../../model/ids.ts";
import type { CategorySummary } from "../../model/invoices/reports.ts";
import { card } from "../../ui/elements.ts";
import { newPageChoice } from "../../ui/pageChoice.ts";
import { pageWithoutToolbar } from "../../ui/pageLayout.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { stripedTable } from "../../ui/table.ts";
import { categoryReportPrintout, categoryTotals } from "./categoryReportPrintout.ts";
import { currentDay, headRow, reportPage, restaurantField, withTill } from "./reportPage.ts";
import type { ReportEnv } from "./reportPage.ts";
import { reportPeriodFields } from "./reportPeriod.ts";
import type { ReportDays } from "./reportPeriod.ts";

interface CategoryReportRoute {
  readonly from: Day | undefined;
  readonly to: Day | undefined;
  readonly restaurantId: RestaurantId | undefined;
}
interface CategoryReportEnv extends ReportEnv {
  readonly backend: Pick<Backend, "getCategoryReportData">;
  /** Opens the report of other days or another restaurant in place of this one. */
  readonly changeDate: (route: CategoryReportRoute) => void;
}

/** What a restaurant sold of each category, on one business day or several. */
export function categoryReportPage(env: CategoryReportEnv, route: CategoryReportRoute): PageLayout {
  const { backend, changeDate, restaurants } = env;
  const offered = withTill(restaurants);
  if (offered[0] === undefined) return pageWithoutToolbar(() => {});
  const { currency, id: restaurantId } = restaurants.find(({ id }) => id === route.restaurantId) ?? offered[0];
  const { from = currentDay(env), to = from } = route;
  const chosenRestaurant = newPageChoice(restaurantId, (id) => changeDate({ ...route, restaurantId: id }));
  const chosenDays = newPageChoice<ReportDays>({ from, to: route.to }, (days) => changeDate({ ...route, ...days }));
  return reportPage(env, {
    load: (signal) => backend.getCategoryReportData({ restaurantId, from, to }, signal),
    title: () => translateText("views.categoryReport.header"),
    fields() {
      restaurantField(env, chosenRestaurant, offered);
      reportPeriodFields(chosenDays, {
        from: translateText("views.categoryReport.dateFrom"),
        to: translateText("views.categoryReport.dateTo"),
      });
    },
    content: ({ categories }) => categoryTable(currency, categories),
    printout: {
      testId: "CategoryReport/print",
      event: "categoryreport_print",
      kind: "CategoryReports",
      restaurants: [restaurantId],
      document: ({ categories }, localToday) => categoryReportPrintout({ currency, localToday, from, to, categories }),
    },
  });
}

function categoryTable(currency: Currency, categories: readonly CategorySummary[]): void {
  const row = (name: string, { quantity, total }: Omit<CategorySummary, "categoryName">): void =>
    el("tr", [], () => {
      el("td", [], () => text(name));
      for (const figure of [`${quantity}`, formatMoney(currency, total)]) {
        el("td", [withClass("u-text-nowrap")], () => text(figure));
      }
    });
  card([withClass("u-base-margin-y report-table")], () =>
    stripedTable({
      head: () =>
        headRow([
          translateText("views.categoryReport.table.category"),
          translateText("views.categoryReport.table.quantity"),
          translateText("views.categoryReport.table.income"),
        ]),
      body: () => categories.forEach((summary) => row(summary.categoryName, summary)),
      foot: () => row(translateText("views.delivery.reports.totalValue"), categoryTotals(categories)),
    }),
  );
}
