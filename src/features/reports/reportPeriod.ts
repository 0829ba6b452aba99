import "./reports.css";
import { Day } from "../../core/day.ts";
import { focusRef } from "../../fennic/ref.ts";
import type { Lens, Ref } from "../../fennic/ref.ts";
import { refLike } from "../../form/fieldOperations.ts";
import { elementMaker } from "../../form/formLayout.ts";
import { mdcDateSelect } from "../../form/mdcSelect.ts";

/** The first and the last day of a report; without a last one it covers the first alone. */
export interface ReportDays {
  readonly from: Day;
  readonly to: Day | undefined;
}
const firstDay: Lens<ReportDays, Day> = { get: ({ from }) => from, set: (days, from) => ({ ...days, from }) };
const lastDay: Lens<ReportDays, Day> = { get: ({ from, to }) => to ?? from, set: (days, to) => ({ ...days, to }) };

/** The block of fields that say what a report covers. */
export const reportFields = elementMaker("div", "u-base-margin-y report-period");

/** Both days as fields of that block. They are a choice of the page: `newPageChoice<ReportDays>({ from, to }, open)`. */
export function reportPeriodFields(days: Ref<ReportDays>, labels: { readonly [K in keyof ReportDays]: string }): void {
  const valid = days.dynamic.map(({ from, to }) => Day.compare(from, to ?? from) <= 0);
  mdcDateSelect({ field: refLike(focusRef(firstDay, days)), label: labels.from, outlined: true });
  mdcDateSelect({ field: refLike(focusRef(lastDay, days)), label: labels.to, outlined: true, valid });
}
