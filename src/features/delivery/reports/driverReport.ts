import { additiveSum } from "../../../core/money.ts";
import type { Money } from "../../../core/money.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { DeliveryJob, DeliveryJobInfo, DriverInfo } from "../../../model/delivery/deliveryJob.ts";
import type { GetReportDataForDateResponse } from "../../../model/delivery/deliveryRequests.ts";
import type { StaffId } from "../../../model/ids.ts";
import { emptyDeliveryState } from "../../../stores/deliveryStore.ts";
import { driverKind, jobKind, tripKind, withNews } from "../../../stores/mergeDeliveries.ts";
import { addByCurrency, jobAmounts, sumByCurrency } from "../payments.ts";
import type { MoneyByCurrency } from "../payments.ts";
import { tripsWithJobs } from "../trips.ts";
import type { TripWithDriver } from "../trips.ts";

/** Where a sum shows: in the table of all drivers, in one's report and on its trips, on paper. */
type Place = "Table" | "Report" | "Trip" | "Paper";
interface SumRow {
  /** What a job adds. */
  readonly amount: (job: DeliveryJob) => Money;
  readonly places: readonly Place[];
  /** Of what shouldn't be there; screens leave it out where it isn't. */
  readonly colour?: "u-color-error" | "u-color-warning";
}
const { bankTransfer, card, cash, deliveryCost, overpaid, prepaid, stillDue } = jobAmounts;
/** In the order of a report. */
const sumRows = {
  deliveryCostForRestaurantTotal: { amount: deliveryCost, places: ["Report"] },
  cashTotal: { amount: cash, places: ["Table", "Report", "Trip", "Paper"] },
  cardTotal: { amount: card, places: ["Table", "Report", "Trip", "Paper"] },
  bankTransferTotal: { amount: bankTransfer, places: ["Table", "Report", "Trip", "Paper"] },
  overpaidTotal: { amount: overpaid, places: ["Report", "Trip", "Paper"], colour: "u-color-warning" },
  underpaidTotal: { amount: stillDue, places: ["Report", "Trip", "Paper"], colour: "u-color-error" },
  prepaidTotal: { amount: prepaid, places: ["Table", "Report", "Paper"] },
  totalValue: {
    amount: (job) => additiveSum([cash(job), card(job), bankTransfer(job), prepaid(job)]),
    places: ["Table", "Report", "Paper"],
  },
} as const satisfies { readonly [name: string]: SumRow };
type SumName = keyof typeof sumRows;
type ReportSums = { readonly [S in SumName]: MoneyByCurrency };

const names = Object.keys(sumRows) as SumName[];
const sums = (sumOf: (name: SumName) => MoneyByCurrency): ReportSums =>
  Object.fromEntries(names.map((name) => [name, sumOf(name)])) as ReportSums;
export const jobSums = (jobs: readonly DeliveryJobInfo[]): ReportSums =>
  sums((name) => sumByCurrency(sumRows[name].amount, jobs));

interface ShownSum extends Pick<SumRow, "colour"> {
  readonly name: SumName;
  readonly label: string;
}
export const sumsShownIn = (place: Place): readonly ShownSum[] =>
  names.flatMap((name) => {
    const { places, ...row }: SumRow = sumRows[name];
    return places.includes(place) ? { ...row, name, label: translateText(`views.delivery.reports.${name}`) } : [];
  });

// The reports

interface Counts {
  readonly tripCount: number;
  /** All jobs, whatever has become of them. */
  readonly jobCount: number;
  readonly failedJobCount: number;
}
/** The sums are of what has been delivered. */
export interface ReportTotals extends Counts, ReportSums {}
export interface DriverReport extends ReportTotals {
  readonly driver: DriverInfo;
  readonly trips: readonly TripWithDriver[];
}

function driverReportOf({ driver, trips }: Pick<DriverReport, "driver" | "trips">): DriverReport {
  const jobs = trips.flatMap((trip) => trip.jobs);
  const withStatus = (tag: DeliveryJob["status"]["tag"]): readonly DeliveryJobInfo[] =>
    jobs.filter(({ deliveryJob }) => deliveryJob.status.tag === tag);
  return {
    driver,
    trips,
    tripCount: trips.length,
    jobCount: jobs.length,
    failedJobCount: withStatus("NotDelivered").length,
    ...jobSums(withStatus("Delivered")),
  };
}
const emptyDriverReport = (driver: DriverInfo): DriverReport => driverReportOf({ driver, trips: [] });

/** What all drivers have done together. */
export function reportTotals(reports: readonly DriverReport[]): ReportTotals {
  const count = (name: keyof Counts): number => reports.reduce((sum, report) => sum + report[name], 0);
  return {
    tripCount: count("tripCount"),
    jobCount: count("jobCount"),
    failedJobCount: count("failedJobCount"),
    ...sums((name) => addByCurrency(reports.flatMap((report) => [...report[name]]))),
  };
}

/** One for each driver who had a trip, by ascending id; each begins with the latest trip. */
export function driverReports(data: GetReportDataForDateResponse): readonly DriverReport[] {
  const found = tripsWithJobs({
    trips: withNews(tripKind, emptyDeliveryState.trips, data.trips),
    deliveryJobInfos: withNews(jobKind, emptyDeliveryState.deliveryJobInfos, data.deliveryJobInfos),
    drivers: withNews(driverKind, emptyDeliveryState.drivers, data.drivers),
  });
  const byDriver = new Map<DriverInfo, TripWithDriver[]>();
  for (const trip of [...found].reverse()) {
    if (trip.driver) byDriver.set(trip.driver, [...(byDriver.get(trip.driver) ?? []), trip]);
  }
  return Array.from(byDriver, ([driver, trips]) => driverReportOf({ driver, trips })).sort(
    (a, b) => a.driver.staffId - b.driver.staffId,
  );
}

/** Absent when the data don't know the driver. */
export function reportOfDriver(data: GetReportDataForDateResponse, id: StaffId): DriverReport | undefined {
  const driver = data.drivers.find(({ staffId }) => staffId === id);
  return driver && (driverReports(data).find((report) => report.driver.staffId === id) ?? emptyDriverReport(driver));
}
