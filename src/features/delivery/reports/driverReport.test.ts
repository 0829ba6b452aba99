import { expect, test } from "vitest";
import type { Day } from "../../../core/day.ts";
import type { TZLabel } from "../../../core/localDateTime.ts";
import { moneyFromNumber } from "../../../core/money.ts";
import { StaffId } from "../../../model/ids.ts";
import { inTrip, minutesFromNoon, noon, testDriver, testJob, testTrip } from "../deliveries.fixture.ts";
import { allSumsZero, moneyByCurrencyText } from "../payments.ts";
import { driverReports, reportOfDriver, reportTotals, sumsShownIn } from "./driverReport.ts";
import type { ReportTotals } from "./driverReport.ts";
import { driverReportPrintout } from "./driverReportPrintout.ts";

const zloty = moneyFromNumber;
const [ola, jan, ewa] = [1, 2, 3].map(StaffId) as [StaffId, StaffId, StaffId];
const delivered = (paidInCash: number, paidByCard = 0) =>
  ({
    tag: "Delivered",
    completedAt: minutesFromNoon(-12),
    failureReason: undefined,
    paidByBankTransfer: undefined,
    paidByCard: zloty(paidByCard),
    paidInCash: zloty(paidInCash),
  }) as const;
const failed = { tag: "NotDelivered", failureReason: undefined } as const;

/** Two trips of Ola, one of Jan, and two that are nobody's. */
const data = {
  drivers: [testDriver(jan, { name: "Jan" }), testDriver(ola), testDriver(ewa)],
  trips: [
    testTrip(11, { driverId: ola }),
    testTrip(12, { driverId: jan }),
    testTrip(13, { driverId: ola }),
    testTrip(14),
    testTrip(15, { driverId: StaffId(99) }),
  ],
  deliveryJobInfos: [
    testJob(1, { tripRef: inTrip(11), status: delivered(60) }), // 10 too much
    testJob(2, { tripRef: inTrip(11), status: delivered(10.1, 20.2), paymentDue: zloty(30.31), value: zloty(80.31) }),
    testJob(3, { tripRef: inTrip(13), status: delivered(7), paymentDue: zloty(7), value: undefined, currency: "EUR" }),
    testJob(4, { tripRef: inTrip(13), status: failed }),
    testJob(5, { tripRef: inTrip(12), status: { tag: "InDelivery" } }),
    testJob(6, { tripRef: inTrip(14), status: delivered(50) }),
    testJob(7, { tripRef: inTrip(15), status: delivered(50) }),
  ],
};
const sumTexts = (totals: ReportTotals): readonly string[] =>
  sumsShownIn("Report").map(({ name, label }) => `${label}: ${moneyByCurrencyText(totals[name])}`);

test("a driver's sums are of what has been delivered, each currency apart", () => {
  const [first, second, ...others] = driverReports(data);
  expect(others).toEqual([]);
  expect(first).toMatchObject({ driver: { staffId: ola }, tripCount: 2, jobCount: 4, failedJobCount: 1 });
  expect(first!.trips.map(({ trip }) => trip.id)).toEqual([13, 11]);
  expect(sumTexts(first!)).toEqual([
    "Delivery cost: 12,00 zł, 6,00 EUR",
    "Cash: 70,10 zł, 7,00 EUR",
    "Card: 20,20 zł, 0,00 EUR",
    "Bank transfer: 0,00 zł, 0,00 EUR",
    "Overpaid: 10,00 zł, 0,00 EUR",
    "Underpaid: 0,01 zł, 0,00 EUR",
    "Prepaid: 50,00 zł, 0,00 EUR",
    "Total: 140,30 zł, 7,00 EUR",
  ]);
  expect(second).toMatchObject({ driver: { staffId: jan }, tripCount: 1, jobCount: 1 });
  expect(allSumsZero(second!.totalValue)).toBe(true);
  const totals = reportTotals(driverReports(data));
  expect(totals).toMatchObject({ tripCount: 3, jobCount: 5, failedJobCount: 1 });
  expect(sumTexts(totals)).toEqual(sumTexts(first!));
});

test("whoever had no trip has an empty report; of somebody unknown there is none", () => {
  const report = reportOfDriver(data, ewa)!;
  expect([report.tripCount, report.trips, moneyByCurrencyText(report.totalValue)]).toEqual([0, [], ""]);
  expect(reportOfDriver(data, StaffId(99))).toBeUndefined();
});

test("on paper the sums that shouldn't be there are there too", () => {
  const day = "2025-03-04" as Day;
  const print = (to: Day): readonly string[] =>
    driverReportPrintout(
      { timezone: "Europe/Warsaw" as TZLabel, now: noon },
      { from: day, to },
      reportOfDriver(data, jan)!,
    ).map(
      (command) =>
        JSON.stringify(command)
          .match(/(?<="Text","contents":")[^"]*/g)
          ?.join(" | ") ?? "",
    );
  expect(print(day)).toEqual([
    "05.03.2025 | 13:00",
    "Jan",
    "04.03.2025",
    "Trips | 1",
    "Deliveries | 1",
    "Failed deliveries | 0",
    ...["Cash", "Card", "Bank transfer", "Overpaid", "Underpaid", "Prepaid", "Total"].map((label) => `${label} | `),
  ]);
  expect(print("2025-03-05" as Day)[2]).toBe("04.03.2025 - 05.03.2025");
});
