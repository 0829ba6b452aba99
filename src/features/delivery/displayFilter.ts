import { utcToLocalDateTime } from "../../core/localDateTime.ts";
import type { TZLabel } from "../../core/localDateTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { DeliveryJob, Trip } from "../../model/delivery/deliveryJob.ts";
import type { DeliveryJobFilter } from "../../model/delivery/deliverySettings.ts";
import { isCompletedStatus } from "./jobs.ts";

/** When a trip or job was over, as far as the display filter is concerned. */
interface Completion {
  readonly isCompleted: boolean;
  readonly finishTime: UTCTime | undefined;
}
export const tripCompletion = ({ status, finishedAt }: Trip): Completion => ({
  isCompleted: status === "Finished" || status === "Cancelled",
  finishTime: finishedAt,
});
/** A job counts by the time at which it was due. */
export const jobCompletion = ({ status, deliveryTime }: DeliveryJob): Completion => ({
  isCompleted: isCompletedStatus(status),
  finishTime: deliveryTime,
});

const longestDay = 25 * 3_600_000; // the calendar is slow, and a list may have thousands of old jobs

/** Whether lists still show it: `jobFilterMatches({ now, tz }, filter, tripCompletion(trip))`. */
export function jobFilterMatches(
  { now, tz }: { readonly now: UTCTime; readonly tz: TZLabel },
  filter: DeliveryJobFilter,
  { isCompleted, finishTime }: Completion,
): boolean {
  if (!isCompleted) return true;
  switch (filter.tag) {
    case "HideCompleted":
      return false;
    case "LastHours":
      return finishTime === undefined || now - finishTime <= filter.contents * 3_600_000;
    case "Today": // by the calendar, not the business day
      if (finishTime === undefined) return true;
      if (Math.abs(now - finishTime) > longestDay) return false;
      return utcToLocalDateTime(finishTime, tz).date === utcToLocalDateTime(now, tz).date;
  }
}
