/*
 * Shows one person's transactions in a restaurant on one business day, with a card of totals
 * beside the list. The restaurant is settled first, as the currency, the request and the links all
 * depend on it. `reportPage` then loads summary and transactions in a single answer, from which
 * both columns are drawn. Labels, icons and totals come from the shared settlement functions, and
 * a tap on a row goes through `targets`, which holds what this user may open.
 */
import "../settlements.css";
import type { Backend } from "../../../backend/backend.ts";
import { el, text } from "../../../fennic/dom/builder.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { Currency } from "../../../i18n/currency.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { OrderCompoundId } from "../../../model/orders/orderInfo.ts";
import type { StaffTransactionSummary, Transaction } from "../../../model/staff/transactions.ts";
import { card, cardBody, cardHeader, cardTitle, mdcListDiv, plainSpan, section } from "../../../ui/elements.ts";
import { icon } from "../../../ui/icon.ts";
import { iconAttachMoney, iconCreditCard, iconMonetizationOn } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { pageWithoutToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { twoColumns } from "../../../ui/twoColumns.ts";
import type { Session } from "../../session.ts";
import { dayReportChoice, reportPage, withTill } from "../../reports/reportPage.ts";
import type { DayReportEnv, DayReportRoute } from "../../reports/reportPage.ts";
import { transactionLine } from "../transactionLine.ts";
import {
  settlementAmounts,
  settlementsTransactionFilter,
  settlementTotal,
  transactionDetailsAction,
  transactionInfoText,
  transactionKindLabel,
  transactionPaymentIcon,
} from "./settlementTransaction.ts";
import type { TransactionTargets } from "./settlementTransaction.ts";

interface StaffSettlementsEnv extends DayReportEnv, Pick<Session, "isDispatcher" | "logAnalytics"> {
  readonly backend: Pick<Backend, "getStaffTransactionsWithFilter">;
  /** Whose transactions they are. */
  readonly staffId: StaffTransactionSummary["staffId"];
  /**
   * Takes the restaurant along with the order id, whereas a transaction knows just the order id;
   * `targets` below adds the restaurant.
   */
  readonly goToOrderDetails: (order: OrderCompoundId) => void;
  /**
   * Always given here. Whether it may be used is decided when `targets` is built.
   */
  readonly goToDeliveryJobDetails: NonNullable<TransactionTargets["goToDeliveryJobDetails"]>;
}

/** What somebody took, paid out and settled in a restaurant on one business day. */
export function staffSettlementsPage(env: StaffSettlementsEnv, route: DayReportRoute): PageLayout {
  const { backend, isDispatcher, logAnalytics, restaurants, staffId } = env;
  // The restaurant of the route comes first, then the first one that `withTill` yields, then
  // simply the first. The page is thus empty only when there are no restaurants at all.
  const restaurant =
    restaurants.find(({ id }) => id === route.restaurantId) ?? withTill(restaurants)[0] ?? restaurants[0];
  if (restaurant === undefined) return pageWithoutToolbar(() => {});
  const { currency, id: restaurantId, vekDeliveryEnabled } = restaurant;
  // Comes after the check above, so an empty page isn't logged as a visit.
  logAnalytics("staff_settlements_enter");
  // All restaurants are offered, without narrowing them by `withTill`, so the one picked above is
  // sure to be among them.
  const { day, fields } = dayReportChoice(env, route, { restaurant, offered: restaurants });
  // Jobs open only for a dispatcher in a restaurant with delivery enabled. If either is missing
  // the target is undefined, and `transactionDetailsAction` tries the order instead.
  const targets: TransactionTargets = {
    goToOrderDetails: (orderId) => env.goToOrderDetails({ orderId, restaurantId }),
    goToDeliveryJobDetails: isDispatcher && vekDeliveryEnabled ? env.goToDeliveryJobDetails : undefined,
  };
  const request = { reportingDay: day, restaurantId, staffId, transactionFilter: settlementsTransactionFilter };
  return reportPage(env, {
    load: (signal) => backend.getStaffTransactionsWithFilter(request, signal),
    // The name is known only from the answer, so the title is empty until there is one.
    title: (answer) => answer?.summary.staffName ?? "",
    fields,
    content: ({ summary, transactions }) =>
      twoColumns(
        { first: 5, firstWide: 4 },
        () => totalsCard(currency, summary),
        () =>
          section(() =>
            mdcListDiv(() => transactions.forEach((transaction) => transactionRow(currency, transaction, targets))),
          ),
      ),
  });
}

/**
 * Matched by index with the first three entries of `settlementAmounts`: cash, card, online.
 * Changing the order in one place would put icons beside the wrong sums.
 */
const icons = [iconAttachMoney, iconCreditCard, iconMonetizationOn];

/**
 * The headline is the total of the signed amounts, so cash of -20 and card of 5 show 15 above rows
 * of 20 and 5.
 */
function totalsCard(currency: Currency, summary: StaffTransactionSummary): void {
  card([withClass("card--mobile-section")], () => {
    cardHeader(() => cardTitle(() => text(translateText("settlements.summary.total"))));
    cardBody(() => {
      el("div", [withClass("mdc-typography--headline4 settlements-balance")], () =>
        text(formatMoney(currency, settlementTotal(summary))),
      );
      icons.forEach((shown, i) => {
        // The list has a fourth entry, the total, which is skipped because it already stands in
        // the headline. The assertion holds as long as there are no more icons than entries.
        const [name, amount] = settlementAmounts(summary)[i]!;
        el("div", [withClass("settlements-sum")], () => {
          icon(shown);
          text(`${name}\u{a0}`);
          plainSpan(() => text(formatMoney(currency, amount)));
        });
      });
    });
  });
}

/**
 * Every row is a link, even a withdrawal or settlement, for which the action does nothing. The
 * amount has no sign; the title tells what kind of transaction it was.
 */
const transactionRow = (currency: Currency, transaction: Transaction, targets: TransactionTargets): void =>
  listItemLink(
    actionLink(() => transactionDetailsAction(transaction, targets)),
    () =>
      transactionLine({
        kind: transactionPaymentIcon(transaction),
        title: transactionKindLabel(transaction),
        details: transactionInfoText(transaction),
        amount: formatMoney(currency, settlementTotal(transaction)),
      }),
  );
