/*
 * Turns a day's sales, keyed by origin and payment method, into a full grid with sums at the end
 * of both directions. `salesReportAxes` settles which rows and columns there are, then
 * `salesReportRows` fills each cell by filtering the sales anew. The page and the printout both
 * take their rows from here.
 */
import { shownSum } from "../../core/money.ts";
import type { Money } from "../../core/money.ts";
import { equal } from "../../core/schema.ts";
import { SortedSet } from "../../core/sortedMap.ts";
import { translateText } from "../../i18n/texts.ts";
import type { GetSalesReportDataForDateResponse } from "../../model/invoices/reports.ts";
import { orderOriginLabel, paymentMethodLabel } from "../../model/orders/orderTexts.ts";
import { OrderOrigin } from "../../model/orders/origin.ts";
import { PaymentMethod } from "../../model/orders/payment.ts";
import type { NamedAmounts } from "./reportPage.ts";

const usualOrigins = (["Online", "IosApp", "AndroidApp", "Phone", "Bar", "QrWaiter"] as const).map((tag) => ({ tag }));
/**
 * Another method, such as Prepaid, gets a column only when there is a sale with it. The order here
 * doesn't matter, as the set sorts by `PaymentMethod`.
 */
const usualMethods: readonly PaymentMethod[] = ["Cash", "Card", "Online", "BankTransfer"];

/** The usual origins and payment methods are there without sales, too. */
function salesReportAxes({ activeOrigins, sales }: GetSalesReportDataForDateResponse) {
  const keys = [...sales.keys()];
  const origins = keys.map(({ orderOrigin }) => orderOrigin);
  const methods = keys.map(({ paymentMethod }) => paymentMethod);
  return {
    rows: new SortedSet<OrderOrigin>(OrderOrigin, [...usualOrigins, ...activeOrigins, ...origins]),
    cols: new SortedSet(PaymentMethod, [...usualMethods, ...methods]),
  };
}

/** What was taken through one origin, or through all of them, by each payment method. */
export interface SalesReportRow {
  readonly title: string;
  readonly amounts: NamedAmounts;
}

/** A row for each origin, then their sum. */
export function salesReportRows(reportData: GetSalesReportDataForDateResponse): readonly SalesReportRow[] {
  const { rows, cols } = salesReportAxes(reportData);
  const sales = [...reportData.sales];
  const total = translateText("views.delivery.reports.totalValue");
  // `undefined` means no restriction, so leaving out both gives the grand total. With 20 in cash
  // at the bar and 0.05 in cash elsewhere, `taken(undefined, "Cash")` is 20.05. Origins are
  // objects and need `equal`; methods are plain strings.
  const taken = (origin: OrderOrigin | undefined, method: PaymentMethod | undefined): Money =>
    shownSum(
      sales
        .filter(([{ orderOrigin }]) => origin === undefined || equal(OrderOrigin, origin, orderOrigin))
        .filter(([{ paymentMethod }]) => method === undefined || method === paymentMethod)
        .map(([, amount]) => amount),
    );
  // The added `undefined` makes the sum row and the sum column. The row must stay last: the page's
  // table takes it for its foot.
  return [...rows, undefined].map((origin) => ({
    title: origin ? orderOriginLabel(origin) : total,
    amounts: [...cols, undefined].map((method) => [method ? paymentMethodLabel(method) : total, taken(origin, method)]),
  }));
}
