import type { TZLabel } from "../../core/localDateTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { DeliveryJobInfo } from "../../model/delivery/deliveryJob.ts";
import type { DeliveryJobFilter } from "../../model/delivery/deliverySettings.ts";
import type { DeliveryState } from "../../stores/deliveryStore.ts";
import { jobCompletion, jobFilterMatches } from "./displayFilter.ts";
import { isInTrip, isUnassignedAwaiting } from "./jobs.ts";
import { jobLateness } from "./lateness.ts";
import { driversOnDuty } from "./trips.ts";

interface SummaryEnv {
  readonly now: UTCTime;
  readonly timezone: TZLabel;
  readonly filter: DeliveryJobFilter;
}
/** What the dashboard counts. A job that an outside courier takes is neither unassigned nor awaiting. */
export function deliverySummary({ now, timezone: tz, filter }: SummaryEnv, state: DeliveryState) {
  const jobs = [...state.deliveryJobInfos.values()];
  const trips = [...state.trips.values()];
  /** A late job counts once, by how late it is. */
  function counter(isCounted: (job: DeliveryJobInfo) => boolean) {
    const levels = jobs.filter(isCounted).map((job) => jobLateness(now, job));
    return {
      all: levels.length,
      withWarning: levels.filter((level) => level === "Warning").length,
      withAlert: levels.filter((level) => level === "Alert").length,
    };
  }
  const isShown = ({ deliveryJob }: DeliveryJobInfo): boolean =>
    jobFilterMatches({ now, tz }, filter, jobCompletion(deliveryJob));
  const withDriver = trips.filter(({ driverId }) => driverId !== undefined);
  return {
    deliveryJobs: {
      unassigned: counter(isUnassignedAwaiting),
      awaiting: counter(({ deliveryJob }) => deliveryJob.status.tag === "Awaiting" && isInTrip(deliveryJob)),
      inDelivery: counter(({ deliveryJob }) => deliveryJob.status.tag === "InDelivery"),
      failed: jobs.filter((job) => job.deliveryJob.status.tag === "NotDelivered" && isShown(job)).length,
    },
    trips: {
      unassigned: trips.filter(({ driverId, status }) => driverId === undefined && status !== "Cancelled").length,
      awaiting: withDriver.filter(({ status }) => status === "New").length,
      inProgress: withDriver.filter(({ status }) => status === "InProgress").length,
    },
    drivers: { onDuty: driversOnDuty(state) },
  };
}
export type DeliverySummary = ReturnType<typeof deliverySummary>;
