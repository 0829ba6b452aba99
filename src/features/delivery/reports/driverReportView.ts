import "../delivery.css";
import "./driverReports.css";
import type { Day } from "../../../core/day.ts";
import { formatTimeHM, utcToLocalDateTime } from "../../../core/localDateTime.ts";
import { additiveNegate } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import type { UTCTime } from "../../../core/utcTime.ts";
import { text } from "../../../fennic/dom/builder.ts";
import { withClass } from "../../../fennic/dom/props.ts";
import { formatMoney } from "../../../i18n/currency.ts";
import type { TextKey } from "../../../i18n/keys.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import type { DeliveryJobInfo } from "../../../model/delivery/deliveryJob.ts";
import type { DeliveryJobId } from "../../../model/ids.ts";
import { formatWeekdayDate, minutesText } from "../../../model/orders/orderTexts.ts";
import {
  card,
  cardHeader,
  cardText,
  cardTitle,
  headline5,
  listCol,
  mdcListDiv,
  plainDiv,
  section,
  listColMain,
} from "../../../ui/elements.ts";
import { iconWith } from "../../../ui/icon.ts";
import { iconLocalShipping } from "../../../ui/icons.ts";
import { actionLink } from "../../../ui/link.ts";
import { listItemLink } from "../../../ui/listItems.ts";
import { plainTable } from "../../../ui/table.ts";
import type { PlainTableRow } from "../../../ui/table.ts";
import type { Session } from "../../session.ts";
import { sortByJobIndex } from "../jobs.ts";
import { jobPaymentText, jobReferenceText } from "../jobTexts.ts";
import { jobSummaryLine } from "../jobs/jobWidgets.ts";
import { allSumsZero, deliveredPaymentSummary } from "../payments.ts";
import type { TripWithDriver } from "../trips.ts";
import { amounts } from "./amounts.ts";
import { jobSums, sumsShownIn } from "./driverReport.ts";
import type { DriverReport } from "./driverReport.ts";
import type { ReportPeriod } from "./driverReportPrintout.ts";

interface TripsEnv extends Pick<Session, "tz"> {
  readonly openDeliveryJob: (id: DeliveryJobId) => void;
}

export function reportPeriodHeading({ from, to }: ReportPeriod): void {
  const dayText = (date: Day): string => formatWeekdayDate({ date, time: 0 });
  headline5([withClass("driver-report__period")], () =>
    text(from === to ? dayText(from) : `${dayText(from)} - ${dayText(to)}`),
  );
}

function summary(report: DriverReport): void {
  const count = (label: string, value: number): PlainTableRow => [label, () => text(`${value}`)];
  const sums = sumsShownIn("Report").flatMap(({ name, label, colour = "" }): readonly PlainTableRow[] => {
    if (colour !== "" && allSumsZero(report[name])) return [];
    const classText = name === "totalValue" ? "delivery-fact--figure" : colour;
    return [[label, () => plainDiv([withClass(classText)], () => amounts(report[name]))]];
  });
  section([withClass("driver-report__summary")], () =>
    plainTable([
      count(translateText("views.delivery.reports.numberOfTrips"), report.tripCount),
      count(translateText("views.delivery.reports.numberOfDeliveries"), report.jobCount),
      count(translateText("views.delivery.reports.failedDeliveries"), report.failedJobCount),
      ...sums,
    ]),
  );
}

const localTime = (time: UTCTime, { tz }: TripsEnv): string => formatTimeHM(utcToLocalDateTime(time, tz));

type AmountKey = Extract<
  TextKey,
  `views.incomingOrderDetails.paymentSummary.${string}` | `delivery.deliveryJobs.${"over" | "under"}paid`
>;
/** What came of the job in money. */
function paymentLines(info: DeliveryJobInfo): void {
  const { currency, paymentDue } = info.deliveryJob;
  const paid = deliveredPaymentSummary(info.deliveryJob);
  if (!paid) {
    const due = paymentDue === 0 ? "" : `: ${formatMoney(currency, paymentDue)}`;
    return plainDiv([withClass("driver-report__paid u-line-through")], () => text(`${jobPaymentText(info)}${due}`));
  }
  const line = (amount: Money, key: AmountKey, colour = ""): void => {
    if (amount <= 0) return;
    plainDiv([withClass(`driver-report__paid ${colour}`)], () =>
      text(translateWith(key, { amount: formatMoney(currency, amount) })),
    );
  };
  line(paid.paidInCash, "views.incomingOrderDetails.paymentSummary.cash");
  line(paid.paidByCard, "views.incomingOrderDetails.paymentSummary.card");
  line(paid.paidByBankTransfer, "views.incomingOrderDetails.paymentSummary.bankTransfer");
  line(paid.stillDue, "delivery.deliveryJobs.underpaid", "u-color-error");
  line(additiveNegate(paid.stillDue), "delivery.deliveryJobs.overpaid", "u-color-warning");
}

const jobLine = (info: DeliveryJobInfo, env: TripsEnv): void =>
  listItemLink(
    actionLink(() => env.openDeliveryJob(info.deliveryJob.id)),
    [withClass("driver-report__job")],
    () => {
      const { status } = info.deliveryJob;
      listColMain(() => {
        plainDiv([withClass("driver-report__reference")], () => text(jobReferenceText(info)));
        plainDiv(() => jobSummaryLine(env.tz, info));
        paymentLines(info);
      });
      if (status.tag !== "Delivered") return;
      listCol([withClass("u-text-nowrap")], () => {
        iconWith([withClass("md-18 u-va-middle")], iconLocalShipping);
        text(localTime(status.completedAt, env));
      });
    },
  );

function tripCard({ trip, jobs }: TripWithDriver, env: TripsEnv): void {
  const { displayedId, finishedAt, startedAt } = trip;
  const sums = jobSums(jobs);
  card([withClass("card--mobile-section driver-report__trip")], () => {
    cardHeader(() => {
      plainDiv(() => {
        cardTitle(() => text(translateWith("delivery.trips.name", { id: `${displayedId}` })));
        if (startedAt === undefined || finishedAt === undefined) return;
        const duration = minutesText((finishedAt - startedAt) / 60_000);
        cardText(() => text(`${localTime(startedAt, env)} – ${localTime(finishedAt, env)} (${duration})`));
      });
      plainDiv([withClass("driver-report__trip-sums")], () =>
        sumsShownIn("Trip")
          .filter(({ name }) => !allSumsZero(sums[name]))
          .forEach(({ name, label, colour = "" }) =>
            plainDiv([withClass(colour)], () => amounts(sums[name], `${label}: `)),
          ),
      );
    });
    mdcListDiv(() => sortByJobIndex(jobs).forEach((job) => jobLine(job, env)));
  });
}

/** What one driver has done: in sums, then trip by trip. */
export function driverReportView(report: DriverReport, env: TripsEnv): void {
  summary(report);
  report.trips.forEach((trip) => tripCard(trip, env));
}
