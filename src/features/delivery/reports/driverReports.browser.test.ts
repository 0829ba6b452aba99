import { afterEach, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import type { Day } from "../../../core/day.ts";
import { sendInTurn } from "../../../device/windowLocks.ts";
import { StaffId } from "../../../model/ids.ts";
import { buildPage, drawn, enter, find, lines, pressId, texts } from "../../../ui/testPage.fixture.ts";
import { testDeliveries } from "../deliveries.fixture.ts";
import { deliverySession, dispatcher, driver, lost } from "../deliveryPages.fixture.ts";
import { driverReportsPage } from "./driverReportsPage.ts";
import type { DriverReportRoute } from "./driverReportsPage.ts";

const [ola, jan, ewa] = [1, 2, 3].map(StaffId) as [StaffId, StaffId, StaffId];
const { deliveryJobInfos, drivers, trips } = testDeliveries;
const loaded = {
  ok: true,
  value: {
    deliveryJobInfos: [...deliveryJobInfos.values()],
    drivers: [...drivers.values()],
    trips: [...trips.values()],
  },
};

const initial = { width: window.innerWidth, height: window.innerHeight };
afterEach(() => browser.viewport(initial.width, initial.height));

async function open(route: Partial<DriverReportRoute>, person = dispatcher, answer: unknown = loaded) {
  const session = deliverySession(person);
  const { heard, hears } = session;
  session.test.answer = () => answer;
  const leads = { openReport: hears("open"), changeDate: hears("change"), openDeliveryJob: hears("job") };
  const page = {
    ...session,
    ...leads,
    startOfDayOffset: 14, // at one o'clock it is still yesterday
    isDashboardAvailable: person === dispatcher,
  };
  const whole = { driverId: undefined, from: undefined, to: undefined, ...route };
  buildPage(() => driverReportsPage(page, whole));
  expect(document.querySelector(".loading-progress")).not.toBeNull();
  await expect.poll(() => document.querySelector(".loading-progress")).toBeNull();
  return { heard, take: () => heard.splice(0), answerWith: (given: unknown) => void (answer = given) };
}
const rows = (selector: string): readonly string[] => lines(selector, " | ");
const yesterday = "2025-03-04" as Day;

test("a driver's report has what he has brought while that was still being sent", async () => {
  const session = deliverySession(driver);
  session.test.answer = () => loaded;
  let sent = (): void => {};
  void sendInTurn(session.deliveryStore, () => new Promise<void>((resolve) => (sent = resolve)));
  const leads = { openReport() {}, changeDate() {}, openDeliveryJob() {} };
  const page = { ...session, ...leads, isDashboardAvailable: false, startOfDayOffset: 0 };
  buildPage(() => driverReportsPage(page, { driverId: jan, from: yesterday, to: undefined }));
  await drawn();
  const asked = () => session.heard.filter(([what]) => what === "getReportDataForDate");
  expect(asked()).toEqual([]);
  sent();
  await expect.poll(asked).toHaveLength(1);
});

test("a dispatcher sees all drivers, opens one's report and prints it", async () => {
  await browser.viewport(1000, 800);
  const { take } = await open({});
  expect(take()).toEqual([
    ["analytics", "drivers_report_enter"],
    ["getReportDataForDate", { day: yesterday, toDay: undefined }],
  ]);
  expect(rows("tr")).toEqual([
    "Driver | Trips | Deliveries | Cash | Card | Bank transfer | Prepaid | Total",
    "Ola Nowak | 2 | 1", // nothing delivered, in no currency
    "Jan Maria Kowalski | 2 | 3/4 | 100,00 zł | 0,00 zł | 0,00 zł | 0,00 zł | 100,00 zł",
    "Summary | 4 | 4/5 | 100,00 zł | 0,00 zł | 0,00 zł | 0,00 zł | 100,00 zł",
  ]);
  find("tr:nth-child(2) .touch-link").click();
  expect(take()).toEqual([["open", { driverId: jan, from: yesterday, to: undefined }]]);
  document.body.replaceChildren();

  const report = await open({ driverId: jan, from: yesterday, to: "2025-03-05" as Day });
  expect(texts(".mdc-toolbar__title")).toEqual(["Jan Maria Kowalski"]);
  expect(texts("h2")).toEqual(["Tuesday, 04.03.2025 - Wednesday, 05.03.2025"]);
  expect(rows(".driver-report__summary tr")).toEqual([
    "Trips | 2",
    "Deliveries | 4",
    "Failed deliveries | 1",
    "Delivery cost | 12,00 zł",
    "Cash | 100,00 zł",
    "Card | 0,00 zł",
    "Bank transfer | 0,00 zł",
    "Prepaid | 0,00 zł",
    "Total | 100,00 zł",
  ]);
  expect(rows(".driver-report__trip .card__header")).toEqual([
    "Trip 4 | 11:00 – 11:50 (50 min.) | Cash: 50,00 zł",
    "Trip 3 | Cash: 50,00 zł",
  ]);
  expect(rows(".driver-report__job").slice(1, 3)).toEqual([
    "P8 | 12:50, 31-147 Kraków, Długa 8, apt. 12 | Cash: 50,00 zł | 12:48",
    "P9 | 14:00, 31-147 Kraków, Długa 9, apt. 12 | Cash: 50,00 zł",
  ]);
  expect(rows(".u-line-through")).toEqual(["Cash: 50,00 zł", "Cash: 50,00 zł"]);
  report.take();
  find(".driver-report__job").click();
  pressId("DriverReport/print");
  expect(report.take()).toEqual([
    ["job", 11],
    ["analytics", "driver_report_print_by_dispatcher"],
    ["print", [1], expect.objectContaining({ title: "Jan Maria Kowalski" })],
  ]);
});

test("a driver chooses the days of his own report", async () => {
  const { take } = await open({ driverId: ewa }, driver);
  expect(rows("main h2")).toEqual(["No deliveries"]);
  take();
  const [, to] = document.querySelectorAll<HTMLInputElement>("input[type=date]");
  expect(to!.value).toBe(yesterday);
  enter(to!, "2025-03-03");
  expect(document.querySelectorAll(".mdc-select--invalid")).toHaveLength(1);
  await expect.poll(take).toEqual([["change", { driverId: ewa, from: yesterday, to: "2025-03-03" }]]);
});

test("a driver without a connection tries again", async () => {
  const { answerWith } = await open({ driverId: ewa }, driver, lost);
  expect(rows("main h2")).toEqual(["Error"]);
  answerWith(loaded);
  find("main button").click();
  await expect.poll(() => rows("main h2")).toEqual(["No deliveries"]);
});

test.each([
  ["the table", {}, lost],
  ["a report", { driverId: ola }, lost],
  ["a report of somebody unknown", { driverId: StaffId(99) }, loaded],
])("when there are no data for %s, it says so and shows a way on", async (_, route, answer) => {
  const { take } = await open(route, dispatcher, answer);
  expect(rows("main h2")).toEqual(["Error"]);
  expect(document.querySelector("[data-field-id='DriverReport/print']")).toBeNull();
  take();
  find("main button").click();
  expect(take().map(([what]) => what)).toEqual(["dashboard"]);
});
