/*
 * Builds the report of staff takings for one restaurant and one business day. The route and the
 * list of restaurants settle which restaurant and day are meant, `reportPage` loads the summaries
 * with that request, and `summaryTable` draws one row per person. Opening a row passes the staff
 * id to `gotoDetails`. The same filter is used on the page of a single person, so the two pages
 * count the same kinds of transaction.
 */
import type { Backend } from "../../../backend/backend.ts";
import { el, text } from "../../../fennic/dom/builder.ts";
import { withClass, withClassWhen } from "../../../fennic/dom/props.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { StaffId } from "../../../model/ids.ts";
import type { StaffTransactionSummary } from "../../../model/staff/transactions.ts";
import { ariaHidden, tabIndex } from "../../../ui/attributes.ts";
import { card } from "../../../ui/elements.ts";
import { iconMarkup } from "../../../ui/icon.ts";
import { iconChevronRight } from "../../../ui/icons.ts";
import { actionLink, linkElement } from "../../../ui/link.ts";
import { pageWithoutToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { stripedTable } from "../../../ui/table.ts";
import { amountCells, dayReportChoice, headRow, reportPage, withTill } from "../../reports/reportPage.ts";
import type { DayReportEnv, DayReportRoute } from "../../reports/reportPage.ts";
import { settlementAmounts, settlementsTransactionFilter } from "./settlementTransaction.ts";

interface SettlementsSummaryEnv extends DayReportEnv {
  readonly backend: Pick<Backend, "getRestaurantTransactionSummaryWithFilter">;
  /** Opens somebody's transactions. */
  readonly gotoDetails: (id: StaffId) => void;
}

/** What each of a restaurant's people took on one business day. */
export function settlementsSummaryPage(env: SettlementsSummaryEnv, route: DayReportRoute): PageLayout {
  const { backend, gotoDetails, restaurants } = env;
  const offered = withTill(restaurants);
  // Nothing to report on, so the page stays empty and no request is made. The check also assures
  // the compiler that `offered[0]` exists below.
  if (offered[0] === undefined) return pageWithoutToolbar(() => {});
  // The id in the route is looked up among all restaurants; a missing or unknown id falls back to
  // the first one offered.
  const restaurant = restaurants.find(({ id }) => id === route.restaurantId) ?? offered[0];
  const { day, fields } = dayReportChoice(env, route, { restaurant, offered });
  const transactionFilter = settlementsTransactionFilter;
  const request = { reportingDay: day, restaurantId: restaurant.id, transactionFilter };
  return reportPage(env, {
    // The signal is handed on so that the request is tied to the page's own loading.
    load: (signal) => backend.getRestaurantTransactionSummaryWithFilter(request, signal),
    title: () => translateText("order.reports.waiterReports"),
    fields,
    content: ({ summary }) => summaryTable(restaurant.currency, summary, gotoDetails),
  });
}

/**
 * Rows come in the order of the answer; nothing is sorted here.
 */
function summaryTable(
  currency: Currency,
  summary: readonly StaffTransactionSummary[],
  open: SettlementsSummaryEnv["gotoDetails"],
): void {
  const row = (member: StaffTransactionSummary): void =>
    el("tr", [], () => {
      // One target for both links of the row, so the name and the arrow can't lead to different
      // places.
      const target = actionLink(() => open(member.staffId));
      el("td", [], () => linkElement(target, [withClass("touch-link")], () => text(member.staffName)));
      // Fills the four middle columns, in the order that `settlementAmounts` gives them.
      amountCells(currency, settlementAmounts(member));
      // Repeats the link on the name for the pointer only. It is hidden from screen readers and
      // taken out of the tab order, so that nobody meets the same link twice.
      el("td", [withClass("report-table__open")], () =>
        linkElement(target, [withClass("mdc-icon-button material-icons"), ariaHidden, tabIndex(-1)], () =>
          iconMarkup(iconChevronRight),
        ),
      );
    });
  // Where it folds there is no head, and so nothing at all without a row.
  card([withClass("u-base-margin-y report-table"), withClassWhen(summary.length > 0, "report-table--fold")], () =>
    stripedTable({
      // Six headings for the six cells of a row. The name and the arrow have no heading, and a
      // non-breaking space stands in for it.
      head: () =>
        headRow([
          "\u{a0}",
          translateText("settlements.summary.cashTotal"),
          translateText("settlements.summary.cardTotal"),
          translateText("settlements.summary.onlineTotal"),
          translateText("settlements.summary.total"),
          "\u{a0}",
        ]),
      body: () => summary.forEach(row),
    }),
  );
}
