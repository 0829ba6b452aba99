import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { Backend } from "../../backend/backend.ts";
import { Day } from "../../core/day.ts";
import { TZLabel } from "../../core/localDateTime.ts";
import { moneyFromNumber } from "../../core/money.ts";
import type { Result } from "../../core/result.ts";
import { SortedMap, SortedSet } from "../../core/sortedMap.ts";
import { UTCTime } from "../../core/utcTime.ts";
import { OrderId, RestaurantId, StaffId } from "../../model/ids.ts";
import { ReportKey } from "../../model/invoices/reports.ts";
import { OrderOrigin } from "../../model/orders/origin.ts";
import type { StaffTransactionSummary } from "../../model/staff/transactions.ts";
import type { RestaurantInfo } from "../../model/staff/staffInfo.ts";
import { emptyGlobalInfo } from "../../ui/globalInfo.ts";
import type { PageLayout } from "../../ui/pageLayout.ts";
import { buildPage, enter, find, texts, wait } from "../../ui/testPage.fixture.ts";
import type { PrintService } from "../printing/printService.ts";
import { categoryReportPage } from "./categoryReportPage.ts";
import { salesReportPage } from "./salesReportPage.ts";
import { settlementsSummaryPage } from "./settlementsSummaryPage.ts";
import { settlementsTransactionFilter } from "./settlementTransaction.ts";
import { staffSettlementsPage } from "./staffSettlementsPage.ts";

const restaurant = (id: number, posEnabled = true): RestaurantInfo =>
  ({
    id: RestaurantId(id),
    name: `No. ${id}`,
    currency: "PLN",
    posEnabled,
    vekDeliveryEnabled: true,
  }) as RestaurantInfo;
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
const answers = {
  getSalesReportDataForDate: {
    activeOrigins: new SortedSet<OrderOrigin>(OrderOrigin),
    sales: new SortedMap(ReportKey, [[{ orderOrigin: { tag: "Bar" }, paymentMethod: "Cash" }, moneyFromNumber(20)]]),
  },
  getCategoryReportData: { categories: [{ categoryName: "Pizza", quantity: 12, total: moneyFromNumber(400.1) }] },
  getRestaurantTransactionSummaryWithFilter: { summary: [summary] },
  getStaffTransactionsWithFilter: { summary, transactions: [payment] },
};
type Call = keyof typeof answers;

/** What a report page may ask for, at two in the night of 5 March: the business day of the 4th hasn't ended. */
function reportEnv(restaurants: readonly RestaurantInfo[], isAnswered: boolean) {
  const requests: unknown[] = [];
  const answer =
    <C extends Call>(call: C) =>
    async (request: unknown): Promise<Result<(typeof answers)[C], string>> => {
      requests.push(request);
      return isAnswered ? { ok: true, value: answers[call] } : { ok: false, error: "no network" };
    };
  const backend: Pick<Backend, Call> = {
    getSalesReportDataForDate: answer("getSalesReportDataForDate"),
    getCategoryReportData: answer("getCategoryReportData"),
    getRestaurantTransactionSummaryWithFilter: answer("getRestaurantTransactionSummaryWithFilter"),
    getStaffTransactionsWithFilter: answer("getStaffTransactionsWithFilter"),
  };
  return {
    backend,
    requests,
    restaurants,
    changeDate: vi.fn<(route: object) => void>(),
    globalInfo: emptyGlobalInfo,
    goToDeliveryJobDetails: vi.fn<() => void>(),
    goToOrderDetails: vi.fn<(order: object) => void>(),
    gotoDetails: vi.fn<(id: StaffId) => void>(),
    isDispatcher: true,
    logAnalytics: vi.fn<(event: string) => void>(),
    now: () => UTCTime("2024-03-05T01:00Z"),
    print: {
      printCategoryReport: vi.fn<PrintService["printCategoryReport"]>(async () => {}),
      printSalesReport: vi.fn<PrintService["printSalesReport"]>(async () => {}),
    },
    staffId: StaffId(9),
    startOfDayOffset: 4,
    tz: TZLabel("Europe/Warsaw"),
  };
}
type Env = ReturnType<typeof reportEnv>;

const noDay = { day: undefined, restaurantId: undefined };
const noDays = { from: undefined, to: undefined, restaurantId: undefined };
const pages = {
  sales: (env: Env, route: object) => salesReportPage(env, { ...noDay, ...route }),
  categories: (env: Env, route: object) => categoryReportPage(env, { ...noDays, ...route }),
  summary: (env: Env, route: object) => settlementsSummaryPage(env, { ...noDay, ...route }),
  staff: (env: Env, route: object) => staffSettlementsPage(env, { ...noDay, ...route }),
} satisfies { readonly [name: string]: (env: Env, route: object) => PageLayout };
type Name = keyof typeof pages;

interface Opening {
  readonly route?: object;
  readonly restaurants?: readonly RestaurantInfo[];
  readonly isAnswered?: boolean;
}
async function open(name: Name, { route = {}, restaurants = three, isAnswered = true }: Opening = {}): Promise<Env> {
  const env = reportEnv(restaurants, isAnswered);
  buildPage(() => pages[name](env, route));
  expect(document.querySelector("td, .mdc-list-item")).toBeNull();
  await wait(0);
  return env;
}
const chooseIn = (place: number, value: string): void =>
  enter(document.querySelectorAll<HTMLInputElement | HTMLSelectElement>("select, [type=date]")[place]!, value);
const printButton = "[data-testid$='Report/print']";

test.each<[Name, named: number | undefined, asked: number, offered: readonly string[]]>([
  ["sales", 1, 2, ["No. 2", "No. 3"]],
  ["sales", 3, 3, ["No. 2", "No. 3"]],
  ["categories", 1, 1, ["1", "No. 2", "No. 3"]],
  ["categories", 8, 2, ["No. 2", "No. 3"]],
  ["summary", 1, 1, ["1", "No. 2", "No. 3"]],
  ["summary", undefined, 2, ["No. 2", "No. 3"]],
  ["staff", 1, 1, ["No. 1", "No. 2", "No. 3"]],
  ["staff", undefined, 2, ["No. 1", "No. 2", "No. 3"]],
])("the %s report for restaurant %s is that of %s", async (name, named, asked, offered) => {
  const { requests } = await open(name, { route: { restaurantId: named } });
  expect(requests).toMatchObject([{ restaurantId: asked }]);
  expect(
    texts("select")[0]!
      .split("\n")
      .map((text) => text.trim()),
  ).toEqual(offered);
});

test.each<Name>(["sales", "summary", "staff"])("the %s report means today until a day is chosen", async (name) => {
  const { changeDate, requests } = await open(name);
  const today = "2024-03-04";
  expect(requests).toMatchObject([{ [name === "sales" ? "day" : "reportingDay"]: today }]);
  const days = document.querySelectorAll("select")[1]!.options;
  expect([days.length, days[0]!.text, days[7]!.text]).toEqual([8, "Monday, 04.03.2024", "Monday, 26.02.2024"]);
  chooseIn(0, name === "staff" ? "2" : "1");
  await vi.waitFor(() => expect(changeDate.mock.lastCall).toEqual([{ day: undefined, restaurantId: 3 }]));
  chooseIn(1, "7");
  await vi.waitFor(() => expect(changeDate.mock.lastCall).toEqual([{ day: "2024-02-26", restaurantId: undefined }]));
  expect(changeDate).toHaveBeenCalledTimes(2);
});

test("a change of the category report keeps the rest as the address has it", async () => {
  const { changeDate, requests } = await open("categories", { route: { restaurantId: 3 } });
  expect(requests).toEqual([{ restaurantId: 3, from: "2024-03-04", to: "2024-03-04" }]);
  chooseIn(0, "0");
  await vi.waitFor(() => expect(changeDate.mock.lastCall).toEqual([{ ...noDays, restaurantId: 2 }]));
  chooseIn(1, "2024-03-02");
  const to = document.querySelectorAll<HTMLInputElement>("[type=date]")[1]!;
  expect(to.value).toBe("2024-03-02");
  const changed = { from: "2024-03-02", to: undefined, restaurantId: 3 };
  await vi.waitFor(() => expect(changeDate.mock.lastCall).toEqual([changed]));
  chooseIn(2, "2024-03-01");
  expect(to.closest(".mdc-select--invalid")).not.toBeNull();
  await vi.waitFor(() => expect(changeDate.mock.lastCall).toEqual([{ ...changed, to: "2024-03-01" }]));
});

test("a printout has the day of its figures, also when somebody is about to choose another", async () => {
  const { changeDate, logAnalytics, print } = await open("categories", { restaurants: [restaurant(2)] });
  expect(texts("select")).toEqual([]);
  expect(texts("tfoot td")).toEqual(["Total", "12", "400,10 zł"]);
  find("[type=date]").focus();
  await userEvent.keyboard("02");
  print.printCategoryReport.mockRejectedValueOnce(new Error("no paper"));
  const errors = vi.spyOn(console, "error").mockReturnValue();
  await userEvent.click(find(printButton));
  const [restaurants, document] = print.printCategoryReport.mock.calls[0]!;
  expect([restaurants, JSON.stringify(document)]).toEqual([[2], expect.stringContaining("04.03.2024 - 04.03.2024")]);
  expect(logAnalytics.mock.calls).toEqual([["categoryreport_print"]]);
  await vi.waitFor(() => expect(errors).toHaveBeenCalledOnce());
  await vi.waitFor(() => expect(changeDate.mock.calls).toEqual([[{ ...noDays, from: Day("2024-02-04") }]]));
});

test("the sales report shows and prints a row for each origin", async () => {
  const { logAnalytics, print } = await open("sales", { route: { day: Day("2023-12-24") } });
  expect(texts("tbody tr:nth-child(3) td")).toEqual(["Bar", "20,00 zł", "0,00 zł", "0,00 zł", "0,00 zł", "20,00 zł"]);
  expect(texts("tfoot td").at(-1)).toBe("20,00 zł");
  find(printButton).click();
  const [restaurants, document] = print.printSalesReport.mock.calls[0]!;
  expect([restaurants, JSON.stringify(document)]).toEqual([[2], expect.stringMatching(/No\. 2.*24\.12\.2023/)]);
  expect(logAnalytics.mock.calls).toEqual([["sales_report_enter"], ["salesreport_print"]]);
});

test("settlements show amounts without sign, and lead to the person and the order", async () => {
  const { gotoDetails } = await open("summary");
  expect(texts("tbody td").slice(0, 5)).toEqual(["Ola Mazur", "20,00 zł", "5,00 zł", "0,00 zł", "15,00 zł"]);
  for (const link of document.querySelectorAll<HTMLElement>("tbody a")) link.click();
  expect(gotoDetails.mock.calls).toEqual([[9], [9]]);
});

test("somebody's transactions stand beside their sums", async () => {
  const { goToOrderDetails, logAnalytics, requests } = await open("staff");
  const scope = { reportingDay: "2024-03-04", restaurantId: 2, transactionFilter: settlementsTransactionFilter };
  expect(requests).toEqual([{ ...scope, staffId: 9 }]);
  expect(texts(".report-balance")).toEqual(["15,00 zł"]);
  expect(texts(".report-sum > :last-child")).toEqual(["20,00 zł", "5,00 zł", "0,00 zł"]);
  find(".mdc-list-item").click();
  expect(goToOrderDetails.mock.calls).toEqual([[{ orderId: 7, restaurantId: 2 }]]);
  expect(logAnalytics.mock.calls).toEqual([["staff_settlements_enter"]]);
});

test.each<[Name, fields: number]>([
  ["sales", 0],
  ["categories", 3],
  ["summary", 0],
  ["staff", 0],
])("without an answer the %s report goes on loading and prints nothing", async (name, fields) => {
  await open(name, { isAnswered: false });
  expect(texts("figure")).toHaveLength(1);
  expect(texts("select, [type=date]")).toHaveLength(fields);
  expect(document.querySelector(`table, ${printButton}`)).toBeNull();
});
