import type { Day } from "../../../core/day.ts";
import { formatDateDMY, formatDateTimeDMY, formatTimeHM, utcToLocalDateTime } from "../../../core/localDateTime.ts";
import type { TZLabel } from "../../../core/localDateTime.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { translateText } from "../../../i18n/texts.ts";
import { defaultFontSettings, defaultStyle, sideBySideText, textLines } from "../../../model/printing/printCommand.ts";
import type { PrintCommand, Style } from "../../../model/printing/printCommand.ts";
import { moneyByCurrencyText } from "../payments.ts";
import { sumsShownIn } from "./driverReport.ts";
import type { DriverReport } from "./driverReport.ts";

interface PrintoutEnv {
  readonly timezone: TZLabel;
  readonly now: UTCTime;
}
export interface ReportPeriod {
  readonly from: Day;
  /** The same day for a report of one. */
  readonly to: Day;
}

const centred: Style = { ...defaultStyle, alignment: "AlignCenter" };
const field = (label: string, value: string): readonly PrintCommand[] =>
  sideBySideText(defaultFontSettings, label, value);

/** What the driver signs at the end of the day. */
export function driverReportPrintout(
  { timezone, now }: PrintoutEnv,
  { from, to }: ReportPeriod,
  report: DriverReport,
): readonly PrintCommand[] {
  const printed = utcToLocalDateTime(now, timezone);
  const period = from === to ? formatDateDMY(from) : `${formatDateDMY(from)} - ${formatDateDMY(to)}`;
  return [
    ...field(formatDateTimeDMY(printed), formatTimeHM(printed)),
    ...textLines(centred, report.driver.name),
    ...textLines(centred, period),
    ...field(translateText("views.delivery.reports.numberOfTrips"), `${report.tripCount}`),
    ...field(translateText("views.delivery.reports.numberOfDeliveries"), `${report.jobCount}`),
    ...field(translateText("views.delivery.reports.failedDeliveries"), `${report.failedJobCount}`),
    ...sumsShownIn("Paper").flatMap(({ name, label }) => field(label, moneyByCurrencyText(report[name]))),
  ];
}
