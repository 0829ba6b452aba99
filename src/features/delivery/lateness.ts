import { enumeration } from "../../core/schema.ts";
import type { TypeOf } from "../../core/schema.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { DeliveryJobInfo, DeliveryStatus } from "../../model/delivery/deliveryJob.ts";
import type { JobInfos } from "./jobs.ts";

export const LatenessLevel = enumeration(["OnTime", "Warning", "Alert"]);
export type LatenessLevel = TypeOf<typeof LatenessLevel>;

interface Limits {
  readonly warning: number;
  readonly alert: number;
}
/** So many minutes before a job is due, or fewer, it is late; below zero, after that time. */
export const latenessLimits = {
  Awaiting: { warning: 30, alert: 15 },
  InDelivery: { warning: 15, alert: -5 },
} as const satisfies { readonly [T in DeliveryStatus["tag"]]?: Limits };

export const minutesUntil = (time: UTCTime, now: UTCTime): number => (time - now) / 60_000;

export function latenessLevel({ tag }: DeliveryStatus, minutesLeft: number): LatenessLevel {
  if (tag === "Cancelled") return "OnTime";
  if (tag === "NotDelivered") return "Alert";
  const { warning, alert } = latenessLimits[tag === "Awaiting" ? tag : "InDelivery"];
  if (minutesLeft > warning) return "OnTime";
  return minutesLeft > alert ? "Warning" : "Alert";
}

/** A job without a time is never late, not even a failed one. */
export const jobLateness = (now: UTCTime, { deliveryJob: { deliveryTime, status } }: DeliveryJobInfo): LatenessLevel =>
  deliveryTime === undefined ? "OnTime" : latenessLevel(status, minutesUntil(deliveryTime, now));

/** The worst of all jobs that are still to be brought. */
export function overallLateness(
  now: UTCTime,
  { deliveryJobInfos }: { readonly deliveryJobInfos: JobInfos },
): LatenessLevel {
  const open = [...deliveryJobInfos.values()].filter(({ deliveryJob: { status } }) => status.tag in latenessLimits);
  const levels = open.map((job) => jobLateness(now, job));
  return levels.includes("Alert") ? "Alert" : levels.includes("Warning") ? "Warning" : "OnTime";
}
