import { startOfDay, todayUTC } from "../../core/day.ts";
import { formatTimeHM, utcToLocalDateTime } from "../../core/localDateTime.ts";
import type { TZLabel } from "../../core/localDateTime.ts";
import { addMilliseconds } from "../../core/utcTime.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import type { FulfillmentTimeId } from "./orderDraft.ts";
import type { OrderOrigin } from "../orders/origin.ts";

/** When an order is wanted, as one tile of a dialog. */
export interface FulfillmentTimeChoice {
  readonly id: FulfillmentTimeId;
  readonly name: string;
  /** Empty when there is none. */
  readonly secondaryName: string;
}

const minute = 60_000;
const quarter = 15 * minute;
const clockTime = (zone: TZLabel, time: UTCTime): string => formatTimeHM(utcToLocalDateTime(time, zone));
const minutesName = (minutes: number): string => `${minutes} min.`;

const asapMinutes = [5, 10, 15, 30, 45, 60, 75, 90, 120];
const asapChoice = (zone: TZLabel, now: UTCTime, minutes: number): FulfillmentTimeChoice => ({
  id: { tag: "ASAP", minutes },
  name: minutesName(minutes),
  secondaryName: clockTime(zone, addMilliseconds(now, minutes * minute)),
});

/** The quarter hours after now, up to the next midnight but at least for four hours. */
function specificTimes(zone: TZLabel, now: UTCTime): readonly UTCTime[] {
  const today = utcToLocalDateTime(now, zone).date;
  const isOffered = (time: UTCTime): boolean => {
    const local = utcToLocalDateTime(time, zone);
    return time <= now + 16 * quarter || local.date === today || local.time === 0;
  };
  const midnight = startOfDay(todayUTC(now));
  const quarters = Array.from({ length: 193 }, (_, i) => (midnight + i * quarter) as UTCTime);
  const later = quarters.filter((time) => time > now);
  const end = later.findIndex((time) => !isOffered(time));
  return end < 0 ? later : later.slice(0, end);
}

function specificChoice(zone: TZLabel, now: UTCTime, time: UTCTime): FulfillmentTimeChoice {
  const minutes = Math.ceil((time - now) / minute);
  return {
    id: { tag: "SpecificTime", contents: time },
    name: clockTime(zone, time),
    secondaryName: minutes <= 120 ? minutesName(minutes) : "",
  };
}

/** For a new order: in so many minutes, or at a quarter hour. */
export const makeFulfillmentTimeChoices = (zone: TZLabel, now: UTCTime): readonly FulfillmentTimeChoice[] => [
  ...asapMinutes.map((minutes) => asapChoice(zone, now, minutes)),
  ...specificTimes(zone, now).map((time) => specificChoice(zone, now, time)),
];

/** For an order that waits for its answer. One outside portal doesn't take two hours. */
export function acceptFulfillmentTimeChoices(
  zone: TZLabel,
  origin: OrderOrigin,
  now: UTCTime,
): readonly FulfillmentTimeChoice[] {
  const isLimited = origin.tag === "ExternalIntegration" && origin.externalOrderOrigin === "Takeaway";
  const offered = asapMinutes.filter((minutes) => !isLimited || minutes < 120);
  return offered.map((minutes) => asapChoice(zone, now, minutes));
}
