import { compareValues } from "./schema.ts";
import type { Branded } from "./schema.ts";
import { textValue } from "./textValue.ts";

/** A calendar date, held as its text 2024-03-05. Years may have five digits: order days with `Day.compare`. */
export type Day = Branded<string, "Day">;

export const dayLength = 86_400_000;
/** The instants that have a date, from year -271820 to 275759, in milliseconds since 1970. */
export const instants = { first: -8_639_977_881_600_000, last: 8_639_977_881_599_999 };
export const isInstant = (time: number): boolean => time >= instants.first && time <= instants.last;

export const padded = (value: number, width: number): string => String(value).padStart(width, "0");

/** Midnight UTC of a date in milliseconds since 1970; a day beyond the month's end carries into the next month. */
export function startOfDate(year: number, month: number, day: number): number | undefined {
  const valid = month >= 1 && month <= 12 && day >= 1 && day <= 31 && year >= -271820 && year <= 275759;
  // Date.UTC would take the years 0 to 99 for 1900 to 1999.
  return valid ? new Date(0).setUTCFullYear(year, month - 1, day) : undefined;
}

/** The UTC date of an instant in milliseconds since 1970. */
export function dayOf(milliseconds: number): Day {
  const date = new Date(milliseconds);
  return `${padded(date.getUTCFullYear(), 4)}-${padded(date.getUTCMonth() + 1, 2)}-${padded(date.getUTCDate(), 2)}` as Day;
}

/** Year, month (1 to 12) and day of the month. */
export function dayParts(day: Day): readonly [year: number, month: number, day: number] {
  return [Number(day.slice(0, -6)), Number(day.slice(-5, -3)), Number(day.slice(-2))];
}

/** Midnight UTC of the day, in milliseconds since 1970. */
export const startOfDay = (day: Day): number => startOfDate(...dayParts(day))!;

const months = "January February March April May June July August September October November December".split(" ");

export const Day = textValue<Day>({
  parse(text) {
    if (!/^\d{4,}-\d\d-\d\d$/.test(text)) return undefined;
    const start = startOfDate(...dayParts(text as Day));
    return start === undefined ? undefined : dayOf(start);
  },
  print: (day) => day,
  failure: () => "Invalid date",
  compare: (a, b) => (a === b ? 0 : compareValues(startOfDay(a), startOfDay(b))),
  show(day) {
    const [year, month, date] = dayParts(day);
    return `(Date (Year ${year}) ${months[month - 1]} (Day ${date}))`;
  },
});

export function addDays(count: number, day: Day): Day {
  const moved = startOfDay(day) + count * dayLength;
  if (isInstant(moved)) return dayOf(moved);
  throw new Error(`addDays(${count}, ${day}): returned invalid datetime: ${moved}`);
}

/** 0 for Monday to 6 for Sunday. */
export const weekdayOf = (day: Day): number => (new Date(startOfDay(day)).getUTCDay() + 6) % 7;

/** The UTC date of an instant, by default the current one. */
export const todayUTC = (now: number = Date.now()): Day => dayOf(now);
