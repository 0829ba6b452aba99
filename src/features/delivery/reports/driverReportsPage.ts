import type { Day } from "../../../core/day.ts";
import { businessDate } from "../../../core/localDateTime.ts";
import type { Result } from "../../../core/result.ts";
import { startInBackground } from "../../../core/task.ts";
import { turnsOver } from "../../../core/turns.ts";
import { dynWidgetWith, whenJustDyn } from "../../../fennic/dom/dynWidget.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { GetReportDataForDateResponse } from "../../../model/delivery/deliveryRequests.ts";
import type { DeliveryJobId, StaffId } from "../../../model/ids.ts";
import { container, loadingIndicator, mainContent, pageColumn } from "../../../ui/elements.ts";
import { iconPrint } from "../../../ui/icons.ts";
import { loadPageData } from "../../../ui/loading.ts";
import { newPageChoice } from "../../../ui/pageChoice.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { toolbarIconButton } from "../../../ui/toolbar.ts";
import { reportFields, reportPeriodFields } from "../../reports/reportPeriod.ts";
import type { ReportDays } from "../../reports/reportPeriod.ts";
import type { Session } from "../../session.ts";
import { emptyDeliveries, missingPageData } from "../emptyDeliveries.ts";
import { driverReports, reportOfDriver } from "./driverReport.ts";
import type { DriverReport } from "./driverReport.ts";
import { driverReportPrintout } from "./driverReportPrintout.ts";
import type { ReportPeriod } from "./driverReportPrintout.ts";
import { driverReportView, reportPeriodHeading } from "./driverReportView.ts";
import { driversReportTable } from "./driversReportTable.ts";

/** What the address says of a report: whose it is, without a driver everybody's, and of which days. */
export interface DriverReportRoute {
  readonly driverId: StaffId | undefined;
  readonly from: Day | undefined;
  readonly to: Day | undefined;
}
type OfSession =
  | "backend"
  | "deliveryStore"
  | "globalInfo"
  | "isDashboardAvailable"
  | "isDispatcher"
  | "isDriver"
  | "logAnalytics"
  | "now"
  | "print"
  | "startOfDayOffset"
  | "tz";
interface DriverReportsEnv extends Pick<Session, OfSession> {
  readonly openReport: (route: DriverReportRoute) => void;
  /** Opens the report of other days in place of this one. */
  readonly changeDate: (route: DriverReportRoute) => void;
  readonly openDeliveryJob: (id: DeliveryJobId) => void;
}

interface ReportPage extends DriverReportsEnv {
  readonly answer: Dynamic<Result<GetReportDataForDateResponse, string> | undefined>;
  readonly loadAgain: () => void;
  readonly days: Ref<ReportDays>;
  readonly period: ReportPeriod;
}

const periodFields = ({ days }: ReportPage): void =>
  reportFields(() =>
    reportPeriodFields(days, {
      from: translateText("views.delivery.reports.dateFrom"),
      to: translateText("views.delivery.reports.dateTo"),
    }),
  );

function allDriversPage(page: ReportPage, { to }: DriverReportRoute): PageLayout {
  const openDriver = (driverId: StaffId): void => page.openReport({ driverId, from: page.period.from, to });
  return pageWithToolbar({
    toolbar: { ...defaultToolbar(page.globalInfo), title: constDyn(translateText("delivery.navigation.reports")) },
    body: () =>
      mainContent([withClass("background")], () =>
        container(() =>
          dynWidgetWith(page.answer, (loaded) => {
            if (!loaded) return loadingIndicator("");
            periodFields(page);
            if (loaded.ok) driversReportTable(driverReports(loaded.value), openDriver);
            else missingPageData(page, page.loadAgain);
          }),
        ),
      ),
  });
}

function printReport({ isDispatcher, logAnalytics, now, period, print, tz }: ReportPage, report: DriverReport): void {
  logAnalytics(`driver_report_print_by_${isDispatcher ? "dispatcher" : "driver"}`);
  const document = driverReportPrintout({ timezone: tz, now: now() }, period, report);
  const served = report.trips.flatMap(({ jobs }) => jobs.map(({ deliveryJob }) => deliveryJob.restaurantId));
  const { name: title } = report.driver;
  startInBackground((signal) =>
    print.printReport({ kind: "DriverAndTripReports", title, restaurants: [...new Set(served)], document }, signal),
  );
}

function driverPage(page: ReportPage, driverId: StaffId): PageLayout {
  const { answer, globalInfo, isDriver, period } = page;
  const report = answer.map((loaded) => (loaded?.ok ? reportOfDriver(loaded.value, driverId) : undefined));
  function content(shown: DriverReport | undefined): void {
    if (isDriver) periodFields(page);
    if (!shown) return missingPageData(page, page.loadAgain);
    if (shown.trips.length === 0) return emptyDeliveries(page, "delivery.report.empty");
    if (!isDriver) reportPeriodHeading(period);
    driverReportView(shown, page);
  }
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: report.map((shown) => shown?.driver.name ?? ""),
      extraButtons: () =>
        whenJustDyn(report, (shown) =>
          toolbarIconButton({
            title: translateText("generic.print"),
            icon: iconPrint,
            testId: "DriverReport/print",
            action: () => printReport(page, shown.read()),
          }),
        ),
    },
    body: () =>
      pageColumn(() =>
        dynWidgetWith(
          combine(answer, report, (loaded, shown) => loaded && { shown }),
          (loaded) => (loaded ? content(loaded.shown) : loadingIndicator("")),
        ),
      ),
  });
}

/** What drivers have done, and the money that they have brought back, on one business day or several. */
export function driverReportsPage(env: DriverReportsEnv, route: DriverReportRoute): PageLayout {
  const { backend, changeDate, deliveryStore, logAnalytics, now, startOfDayOffset, tz } = env;
  const { driverId, from = businessDate(tz, startOfDayOffset, now()), to } = route;
  const page: ReportPage = {
    ...env,
    ...loadPageData(async (signal) => {
      await turnsOver(deliveryStore, signal); // what is still being sent counts
      return backend.getReportDataForDate({ day: from, toDay: to }, signal);
    }),
    days: newPageChoice<ReportDays>({ from, to }, (chosen) => changeDate({ driverId, ...chosen })),
    period: { from, to: to ?? from },
  };
  logAnalytics(driverId === undefined ? "drivers_report_enter" : "driver_report_enter");
  return driverId === undefined ? allDriversPage(page, route) : driverPage(page, driverId);
}
