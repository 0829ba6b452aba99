import { el, text } from "../../../fennic/dom/builder.ts";
import { withClass, withClassWhen } from "../../../fennic/dom/props.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { StaffId } from "../../../model/ids.ts";
import { ariaHidden, tabIndex } from "../../../ui/attributes.ts";
import { card } from "../../../ui/elements.ts";
import { emptyState } from "../../../ui/emptyState.ts";
import { iconMarkup } from "../../../ui/icon.ts";
import { iconChevronRight } from "../../../ui/icons.ts";
import { actionLink, linkElement } from "../../../ui/link.ts";
import { stripedTable } from "../../../ui/table.ts";
import { amounts } from "./amounts.ts";
import { reportTotals, sumsShownIn } from "./driverReport.ts";
import type { DriverReport, ReportTotals } from "./driverReport.ts";

interface Column {
  readonly label: string;
  readonly value: (totals: ReportTotals) => void;
  readonly isAlarming?: (totals: ReportTotals) => boolean;
  readonly classText?: string;
}
/** A narrow window leaves this out. */
const detail = "report-table__detail";

/** "8/10" when two have failed */
const deliveriesText = ({ jobCount, failedJobCount: failed }: ReportTotals): string =>
  failed === 0 ? `${jobCount}` : `${jobCount - failed}/${jobCount}`;

const columns = (): readonly Column[] => [
  {
    label: translateText("views.delivery.reports.numberOfTrips"),
    value: ({ tripCount }) => text(`${tripCount}`),
    classText: detail,
  },
  {
    label: translateText("views.delivery.reports.numberOfDeliveries"),
    value: (totals) => text(deliveriesText(totals)),
    isAlarming: ({ failedJobCount }) => failedJobCount > 0,
  },
  ...sumsShownIn("Table").map(({ name, label }) => ({
    label,
    value: (totals: ReportTotals) => amounts(totals[name]),
    classText: name === "totalValue" ? "report-table__total" : detail,
  })),
];

/** What each driver has done, and all of them together. */
export function driversReportTable(
  reports: readonly DriverReport[],
  openDriverReport: (driver: StaffId) => void,
): void {
  const shown = columns();
  const cells = (totals: ReportTotals): void =>
    shown.forEach(({ value, isAlarming, classText = "" }) => {
      const colour = withClassWhen(isAlarming?.(totals) ?? false, "u-color-error");
      el("td", [withClass(classText), colour], () => value(totals));
    });
  const row = (report: DriverReport): void =>
    el("tr", [], () => {
      const { name, staffId } = report.driver;
      const target = actionLink(() => openDriverReport(staffId));
      el("td", [], () => linkElement(target, [withClass("touch-link")], () => text(name)));
      cells(report);
      el("td", [withClass("report-table__open")], () =>
        linkElement(target, [withClass("mdc-icon-button material-icons"), ariaHidden, tabIndex(-1)], () =>
          iconMarkup(iconChevronRight),
        ),
      );
    });
  card([withClass("u-base-margin-y report-table")], () =>
    stripedTable({
      head: () =>
        el("tr", [], () => {
          el("th", [], () => text(translateText("_core_types.delivery.trips.driver")));
          shown.forEach(({ label, classText = "" }) => el("th", [withClass(classText)], () => text(label)));
          el("td", []);
        }),
      body: () => reports.forEach(row),
      foot: () =>
        el("tr", [], () => {
          el("td", [], () => text(translateText("delivery.report.summary")));
          cells(reportTotals(reports));
          el("td", []);
        }),
    }),
  );
  if (reports.length === 0) emptyState(undefined, () => text(translateText("delivery.report.empty")));
}
