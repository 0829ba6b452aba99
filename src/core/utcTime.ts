import { dayLength, dayOf, instants, padded, startOfDate } from "./day.ts";
import type { Branded } from "./schema.ts";
import { textValue } from "./textValue.ts";

/** An instant in milliseconds since 1970. */
export type UTCTime = Branded<number, "UTCTime">;

/** The ends of the range; the first also stands where a record has no real time yet. */
export const earliestUTCTime = instants.first as UTCTime;
export const latestUTCTime = instants.last as UTCTime;

/** The time of day 10:15:30.500 of so many milliseconds after midnight. */
export function showTimeOfDay(time: number): string {
  const [hours, minutes, seconds] = [
    Math.floor(time / 3_600_000),
    Math.floor(time / 60_000) % 60,
    Math.floor(time / 1000) % 60,
  ];
  return `${padded(hours, 2)}:${padded(minutes, 2)}:${padded(seconds, 2)}.${padded(time % 1000, 3)}`;
}

export function showUTCTime(instant: UTCTime): string {
  const time = ((instant % dayLength) + dayLength) % dayLength;
  return `${dayOf(instant)}T${showTimeOfDay(time)}Z`;
}

const form = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d{0,3}\.?\d*)?)?(Z|\+0000)?$/;

function parse(text: string): UTCTime | undefined {
  if (!form.test(text)) return undefined;
  // Taken apart by position: an order has some thirteen times, and a regular expression's groups are slow.
  const digits = (start: number): number => (text.charCodeAt(start) - 48) * 10 + text.charCodeAt(start + 1) - 48;
  const start = startOfDate(digits(0) * 100 + digits(2), digits(5), digits(8));
  const [hours, minutes] = [digits(11), digits(14)];
  const seconds = text[16] === ":" ? digits(17) : 0;
  if (start === undefined || hours > 23 || minutes > 59 || seconds > 59) return undefined;
  let milliseconds = 0;
  if (text[19] === ".") {
    for (let i = 20, unit = 100; i < 23; i++, unit /= 10) {
      const digit = text.charCodeAt(i) - 48;
      if (!(digit >= 0 && digit <= 9)) break;
      milliseconds += digit * unit;
    }
  }
  return (start + hours * 3_600_000 + minutes * 60_000 + seconds * 1000 + milliseconds) as UTCTime;
}

export const UTCTime = textValue<UTCTime>({
  parse,
  print: showUTCTime,
  failure: (text) => `Invalid ISO8601 datetime: ${JSON.stringify(text)}`,
  wrongConstant: () => "invalid datetime",
});

export const nowUTCTime = (): UTCTime => Date.now() as UTCTime;
export const addMilliseconds = (instant: UTCTime, milliseconds: number): UTCTime =>
  Math.round(instant + milliseconds) as UTCTime;
/** A backend may keep times without their milliseconds, or seconds. */
export const isSameMinute = (a = 0, b = 0): boolean => Math.abs(a - b) < 60_000;
