import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Backend } from "../../backend/backend.ts";
import { Day } from "../../core/day.ts";
import { moneyFromNumber } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import { SortedMap, SortedSet } from "../../core/sortedMap.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { OrderId, RestaurantId, StaffId } from "../../model/ids.ts";
import { ReportKey } from "../../model/invoices/reports.ts";
import { OrderOrigin } from "../../model/orders/origin.ts";
import type { RestaurantInfo } from "../../model/staff/staffInfo.ts";
import { testRestaurant } from "../../model/staff/testStaff.fixture.ts";
import type { StaffTransactionSummary } from "../../model/staff/transactions.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { buildPage, enter, find, texts, wait } from "../../ui/testPage.fixture.ts";
import type { PrintService } from "../printing/printService.ts";
import type { Session } from "../session.ts";
import { settlementsSummaryPage } from "../settlements/waiters/settlementsSummaryPage.ts";
import { settlementsTransactionFilter } from "../settlements/waiters/settlementTransaction.ts";
import { staffSettlementsPage } from "../settlements/waiters/staffSettlementsPage.ts";
import { testSession } from "../testSession.fixture.ts";
import { categoryReportPage } from "./categoryReportPage.ts";
import { salesReportPage } from "./salesReportPage.ts";

const restaurant = (id: number, posEnabled = true): RestaurantInfo =>
  testRestaurant({ id: RestaurantId(id), name: `No. ${id}`, posEnabled, vekDeliveryEnabled: true });
const three = [restaurant(1, false), restaurant(2), restaurant(3)];

const summary: StaffTransactionSummary = {
  staffId: StaffId(9),
  staffName: "Ola Mazur",
  amountCash: moneyFromNumber(-20),
  amountCard: moneyFromNumber(5),
  amountOnline: moneyFromNumber(0),
};
const payment = {
  amountCash: moneyFromNumber(30),
  amountCard: moneyFromNumber(0),
  amountOnline: moneyFromNumber(0),
  createdAt: UTCTime("2024-03-04T18:00Z"),
  transactionType: { tag: "Order", orderId: OrderId(7), shortId: undefined },
} as const;

const newTargets = () => ({
  changeDate: vi.fn<(route: object) => void>(),
  goToDeliveryJobDetails: vi.fn<() => void>(),
  goToOrderDetails: vi.fn<(order: object) => void>(),
  gotoDetails: vi.fn<(id: StaffId) => void>(),
});
type Env = Session & ReturnType<typeof newTargets>;
type Answer = <T>(value: T) => (request: unknown) => Promise<Result<T, string>>;
interface Report {
  readonly page: (env: Env, route: object) => PageLayout;
  readonly backend: (answer: Answer) => Partial<Backend>;
  /** The restaurant that the address names, the one that the report is of, and those to choose from. */
  readonly restaurants: readonly (readonly [named: number | undefined, asked: number, offered: readonly string[]])[];
  /** What a request calls its one day. */
  readonly day?: string;
  readonly fieldsWithoutAnswer: number;
}

const noDay = { day: undefined, restaurantId: undefined };
const noDays = { from: undefined, to: undefined, restaurantId: undefined };
const withTill = ["No. 2", "No. 3"];
const reports = {
  sales: {
    page: (env, route) => salesReportPage(env, { ...noDay, ...route }),
    backend: (answer) => ({
      getSalesReportDataForDate: answer({
        activeOrigins: new SortedSet<OrderOrigin>(OrderOrigin),
        sales: new SortedMap(ReportKey, [
          [{ orderOrigin: { tag: "Bar" }, paymentMethod: "Cash" }, moneyFromNumber(20)],
        ]),
      }),
    }),
    restaurants: [
      [1, 2, withTill],
      [3, 3, withTill],
    ],
    day: "day",
    fieldsWithoutAnswer: 2,
  },
  categories: {
    page: (env, route) => categoryReportPage(env, { ...noDays, ...route }),
    backend: (answer) => ({
      getCategoryReportData: answer({
        categories: [{ categoryName: "Pizza", quantity: 12, total: moneyFromNumber(400.1) }],
      }),
    }),
    restaurants: [
      [1, 1, ["1", ...withTill]],
      [8, 2, withTill],
    ],
    fieldsWithoutAnswer: 3,
  },
  summary: {
    page: (env, route) => settlementsSummaryPage(env, { ...noDay, ...route }),
    backend: (answer) => ({ getRestaurantTransactionSummaryWithFilter: answer({ summary: [summary] }) }),
    restaurants: [
      [1, 1, ["1", ...withTill]],
      [undefined, 2, withTill],
    ],
    day: "reportingDay",
    fieldsWithoutAnswer: 2,
  },
  staff: {
    page: (env, route) => staffSettlementsPage({ ...env, staffId: summary.staffId }, { ...noDay, ...route }),
    backend: (answer) => ({ getStaffTransactionsWithFilter: answer({ summary, transactions: [payment] }) }),
    restaurants: [
      [1, 1, ["No. 1", ...withTill]],
      [undefined, 2, ["No. 1", ...withTill]],
    ],
    day: "reportingDay",
    fieldsWithoutAnswer: 2,
  },
} satisfies { readonly [name: string]: Report };
const rows = Object.entries<Report>(reports);

interface Opening {
  readonly route?: object;
  readonly restaurants?: readonly RestaurantInfo[];
  readonly isAnswered?: boolean;
}
/** At two in the night of 5 March: the business day of the 4th hasn't ended. */
async function open(report: Report, { route = {}, restaurants = three, isAnswered = true }: Opening = {}) {
  const requests: unknown[] = [];
  const logAnalytics = vi.fn<(event: string) => void>();
  const printReport = vi.fn<PrintService["printReport"]>(async () => {});
  const targets = newTargets();
  const session = testSession({
    staffInfo: { restaurants, isDispatcher: true, startOfDayOffset: 4 },
    now: () => UTCTime("2024-03-05T01:00Z"),
    backend: report.backend((value) => async (request) => {
      requests.push(request);
      return isAnswered ? { ok: true, value } : { ok: false, error: "no network" };
    }),
    logAnalytics,
    print: { printReport },
  });
  buildPage(() => report.page({ ...session, ...targets }, route));
  expect(document.querySelector("td, .mdc-list-item")).toBeNull();
  await wait(0);
  return { ...targets, requests, logAnalytics, printReport };
}
const chooseIn = (place: number, value: string): void =>
  enter(document.querySelectorAll<HTMLInputElement | HTMLSelectElement>("select, [type=date]")[place]!, value);
const printButton = "[data-testid$='Report/print']";

test.each(rows.flatMap(([name, report]) => report.restaurants.map((one) => [name, ...one, report] as const)))(
  "the %s report for restaurant %s is that of %s",
  async (_, named, asked, offered, report) => {
    const { requests } = await open(report, { route: { restaurantId: named } });
    expect(requests).toMatchObject([{ restaurantId: asked }]);
    const choices = texts("select")[0]!.split("\n");
    expect(choices.map((text) => text.trim())).toEqual(offered);
  },
);

test.each(rows.filter(([, { day }]) => day))("the %s report means today until a day is chosen", async (_, report) => {
  const { changeDate, requests } = await open(report);
  expect(requests).toMatchObject([{ [report.day!]: "2024-03-04" }]);
  const [restaurants, days] = Array.from(document.querySelectorAll("select"), ({ options }) => options);
  expect([days!.length, days![0]!.text, days![7]!.text]).toEqual([8, "Monday, 04.03.2024", "Monday, 26.02.2024"]);
  chooseIn(0, `${restaurants!.length - 1}`);
  await expect.poll(() => changeDate.mock.lastCall).toEqual([{ day: undefined, restaurantId: 3 }]);
  chooseIn(1, "7");
  await expect.poll(() => changeDate.mock.lastCall).toEqual([{ day: "2024-02-26", restaurantId: undefined }]);
  expect(changeDate).toHaveBeenCalledTimes(2);
});

test("a change of the category report keeps the rest as the address has it", async () => {
  const { changeDate, requests } = await open(reports.categories, { route: { restaurantId: 3 } });
  expect(requests).toEqual([{ restaurantId: 3, from: "2024-03-04", to: "2024-03-04" }]);
  chooseIn(0, "0");
  await expect.poll(() => changeDate.mock.lastCall).toEqual([{ ...noDays, restaurantId: 2 }]);
  chooseIn(1, "2024-03-02");
  const to = document.querySelectorAll<HTMLInputElement>("[type=date]")[1]!;
  expect(to.value).toBe("2024-03-02");
  const changed = { from: "2024-03-02", to: undefined, restaurantId: 3 };
  await expect.poll(() => changeDate.mock.lastCall).toEqual([changed]);
  chooseIn(2, "2024-03-01");
  expect(to.closest(".mdc-select--invalid")).not.toBeNull();
  await expect.poll(() => changeDate.mock.lastCall).toEqual([{ ...changed, to: "2024-03-01" }]);
});

test("a printout has the day of its figures, also when somebody is about to choose another", async () => {
  const { changeDate, logAnalytics, printReport } = await open(reports.categories, { restaurants: [restaurant(2)] });
  expect(texts("select")).toEqual([]);
  expect(texts("tfoot td")).toEqual(["Total", "12", "400,10 zł"]);
  find("[type=date]").focus();
  await userEvent.keyboard("02");
  printReport.mockRejectedValueOnce(new Error("no paper"));
  const errors = vi.spyOn(console, "error").mockReturnValue();
  await userEvent.click(find(printButton));
  const { document, ...report } = printReport.mock.calls[0]![0];
  expect(report).toEqual({ kind: "CategoryReports", title: "Category sale", restaurants: [2] });
  expect(JSON.stringify(document)).toContain("04.03.2024 - 04.03.2024");
  expect(logAnalytics.mock.calls).toEqual([["categoryreport_print"]]);
  await expect.poll(() => errors).toHaveBeenCalledOnce();
  await expect.poll(() => changeDate.mock.calls).toEqual([[{ ...noDays, from: Day("2024-02-04") }]]);
});

test("the sales report shows and prints a row for each origin", async () => {
  const { logAnalytics, printReport } = await open(reports.sales, { route: { day: Day("2023-12-24") } });
  expect(texts("tbody tr:nth-child(3) td")).toEqual(["Bar", "20,00 zł", "0,00 zł", "0,00 zł", "0,00 zł", "20,00 zł"]);
  expect(texts("tfoot td").at(-1)).toBe("20,00 zł");
  find(printButton).click();
  const { document, ...report } = printReport.mock.calls[0]![0];
  expect(report).toEqual({ kind: "SalesReports", title: "Sales report", restaurants: [2] });
  expect(JSON.stringify(document)).toMatch(/No\. 2.*24\.12\.2023/);
  expect(logAnalytics.mock.calls).toEqual([["sales_report_enter"], ["salesreport_print"]]);
});

test("settlements show amounts without sign, and lead to the person and the order", async () => {
  const { gotoDetails } = await open(reports.summary);
  expect(texts("tbody td").slice(0, 5)).toEqual(["Ola Mazur", "20,00 zł", "5,00 zł", "0,00 zł", "15,00 zł"]);
  for (const link of document.querySelectorAll<HTMLElement>("tbody a")) link.click();
  expect(gotoDetails.mock.calls).toEqual([[9], [9]]);
});

test("somebody's transactions stand beside their sums", async () => {
  const { goToOrderDetails, logAnalytics, requests } = await open(reports.staff);
  const scope = { reportingDay: "2024-03-04", restaurantId: 2, transactionFilter: settlementsTransactionFilter };
  expect(requests).toEqual([{ ...scope, staffId: 9 }]);
  expect(texts(".settlements-balance")).toEqual(["15,00 zł"]);
  expect(texts(".settlements-sum > :last-child")).toEqual(["20,00 zł", "5,00 zł", "0,00 zł"]);
  find(".mdc-list-item").click();
  expect(goToOrderDetails.mock.calls).toEqual([[{ orderId: 7, restaurantId: 2 }]]);
  expect(logAnalytics.mock.calls).toEqual([["staff_settlements_enter"]]);
});

test.each(rows)("without an answer the %s report goes on loading and prints nothing", async (_, report) => {
  await open(report, { isAnswered: false });
  expect(texts("figure")).toHaveLength(1);
  expect(texts("select, [type=date]")).toHaveLength(report.fieldsWithoutAnswer);
  expect(document.querySelector(`table, ${printButton}`)).toBeNull();
});
