import { weekdayOf } from "../../core/day.ts";
import type { LocalDateTime } from "../../core/localDateTime.ts";
import { array, int, record, sum } from "../../core/schema.ts";
import type { Schema, SumOf, TypeOf } from "../../core/schema.ts";

const secondsPerDay = 86_400;
const twoDigits = (n: number): string => String(n).padStart(2, "0");

/** Seconds after the midnight that starts the interval's own day; may lie beyond its end. */
const bound: Schema<number> = {
  ...int,
  show(seconds) {
    const [minutes, rest] = [Math.floor(seconds / 60), seconds - Math.floor(seconds / 60) * 60];
    const hours = Math.floor(minutes / 60);
    return `${hours}:${twoDigits(minutes - hours * 60)}${rest === 0 ? "" : `:${twoDigits(rest)}`}`;
  },
};

const availabilityInterval = record({ from: bound, to: bound });
/** Open from `from` until just before `to`; past midnight it runs on into the next day. */
export interface AvailabilityInterval extends TypeOf<typeof availabilityInterval> {}
export const AvailabilityInterval: Schema<AvailabilityInterval> = availabilityInterval;

const intervals = array(AvailabilityInterval);
const weeklyAvailability = record({
  monday: intervals,
  tuesday: intervals,
  wednesday: intervals,
  thursday: intervals,
  friday: intervals,
  saturday: intervals,
  sunday: intervals,
});
export interface WeeklyAvailability extends TypeOf<typeof weeklyAvailability> {}
export const WeeklyAvailability: Schema<WeeklyAvailability> = weeklyAvailability;

const availabilityStatus = sum({ AvailableNow: [], UnavailableToday: [], AvailableAtOtherTimes: [intervals] });
export type AvailabilityStatus = SumOf<typeof availabilityStatus>;
export const AvailabilityStatus: Schema<AvailabilityStatus> = availabilityStatus;

const weekdays = ["monday", "tuesday", "wednesday", "thursday", "friday", "saturday", "sunday"] as const;

/** The intervals of a weekday, 0 for Monday to 6 for Sunday. */
export const availabilityForWeekday = (
  schedule: WeeklyAvailability,
  weekday: number,
): readonly AvailabilityInterval[] => schedule[weekdays[weekday]!];

/** What one day's intervals say about a time, given in seconds after that day's midnight. */
export function dayAvailabilityAt(day: readonly AvailabilityInterval[], seconds: number): AvailabilityStatus {
  if (day.some(({ from, to }) => from <= seconds && seconds < to)) return { tag: "AvailableNow" };
  return day.length === 0 ? { tag: "UnavailableToday" } : { tag: "AvailableAtOtherTimes", contents: day };
}

/** The day before counts only with what it leaves open past midnight. */
export function weeklyAvailabilityAt(
  schedule: WeeklyAvailability,
  weekday: number,
  seconds: number,
): AvailabilityStatus {
  const dayBefore = availabilityForWeekday(schedule, (weekday + 6) % 7);
  const sinceDayBefore = dayAvailabilityAt(dayBefore, seconds + secondsPerDay);
  if (sinceDayBefore.tag === "AvailableNow") return sinceDayBefore;
  return dayAvailabilityAt(availabilityForWeekday(schedule, weekday), seconds);
}

/** Whole seconds of a time of day in milliseconds after midnight. */
export const secondsOfDay = (time: number): number => Math.floor(time / 1000);

export const availabilityAt = (schedule: WeeklyAvailability, { date, time }: LocalDateTime): AvailabilityStatus =>
  weeklyAvailabilityAt(schedule, weekdayOf(date), secondsOfDay(time));

export const isAvailableAt = (schedule: WeeklyAvailability, at: LocalDateTime): boolean =>
  availabilityAt(schedule, at).tag === "AvailableNow";

/** "18:30"; the end of a day and the hour after it keep 24. */
export function timeOfDayText(seconds: number): string {
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor((seconds - hours * 3600) / 60);
  return `${twoDigits(hours === 24 ? 24 : ((hours % 24) + 24) % 24)}:${twoDigits(minutes)}`;
}

/** "10:00-14:00, 18:00-02:00" */
export const availabilityText = (day: readonly AvailabilityInterval[]): string =>
  day.map(({ from, to }) => `${timeOfDayText(from)}-${timeOfDayText(to)}`).join(", ");
