import { dayOf, dayParts, instants, isInstant, startOfDay } from "./day.ts";
import type { Day } from "./day.ts";
import type { Branded } from "./schema.ts";
import { textValue } from "./textValue.ts";
import { showTimeOfDay, showUTCTime } from "./utcTime.ts";
import type { UTCTime } from "./utcTime.ts";

/** A wall clock's reading, in no zone: the date and the milliseconds after midnight. */
export interface LocalDateTime {
  readonly date: Day;
  readonly time: number;
}

/** The name of a time zone that the platform knows, such as Europe/Warsaw. */
export type TZLabel = Branded<string, "TZLabel">;

const formatters = new Map<string, Intl.DateTimeFormat>(); // making one costs as much as hundreds of conversions
function formatterOf(zone: string): Intl.DateTimeFormat | undefined {
  const known = formatters.get(zone);
  if (known) return known;
  const [numeric, twoDigits] = ["numeric", "2-digit"] as const;
  const date = { year: numeric, month: twoDigits, day: twoDigits } as const;
  const time = { hour: twoDigits, minute: twoDigits, second: twoDigits, hourCycle: "h23" } as const;
  try {
    const made = new Intl.DateTimeFormat("en-US", { ...date, ...time, timeZone: zone });
    formatters.set(zone, made);
    return made;
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw new Error("Time zones are not available in this environment", { cause: error });
  }
}

export const TZLabel = textValue<TZLabel>({
  parse: (text) => (formatterOf(text) ? (text as TZLabel) : undefined),
  print: (zone) => zone,
  failure: (text) => `Invalid time zone: ${JSON.stringify(text)}`,
  wrongConstant: (text) => `unsafeParseTZLabel: Invalid TZLabel: ${text}`,
});
export const utcTimeZone = "UTC" as TZLabel;

const oldest = Date.UTC(1000, 0); // before it zones don't change, and the formatter would count years backwards
/** By zone and minute, within which none has changed for decades: lists ask for the same times over and over. */
const offsets = new Map<TZLabel, Map<number, number>>();
/** How far the zone's wall clock is ahead of UTC at an instant, in milliseconds. */
function offsetAt(instant: number, zone: TZLabel): number {
  if (zone === utcTimeZone) return 0;
  const minute = Math.floor(Math.min(Math.max(instant, oldest), instants.last) / 60_000) * 60_000;
  const known = offsets.get(zone) ?? new Map<number, number>();
  offsets.set(zone, known);
  let offset = known.get(minute);
  if (offset === undefined) {
    const reading = formatterOf(zone)!.format(minute).match(/\d+/g)!.map(Number); // 03/05/2024, 10:00:00
    const [month, day, year, hours, minutes, seconds] = reading as [number, number, number, number, number, number];
    offset = Date.UTC(year, month - 1, day, hours, minutes, seconds) - minute;
    known.set(minute, offset);
  }
  return offset;
}

function checked(instant: number, operation: () => string): UTCTime {
  if (isInstant(instant)) return instant as UTCTime;
  throw new Error(`${operation()}: returned invalid datetime: ${showUTCTime(instant as UTCTime)}`);
}

export function utcToLocalDateTime(instant: UTCTime, zone: TZLabel): LocalDateTime {
  const wall = checked(instant, () => `utcToLocalDateTime(${showUTCTime(instant)}, ${zone})`) + offsetAt(instant, zone);
  const shown = Math.min(Math.max(wall, instants.first), instants.last); // a placeholder time has a reading everywhere
  const date = dayOf(shown);
  return { date, time: shown - startOfDay(date) };
}

export function localDateTimeToUtc(zone: TZLabel, reading: LocalDateTime): UTCTime {
  const wall = startOfDay(reading.date) + reading.time;
  const near = wall - offsetAt(wall, zone);
  return checked(wall - offsetAt(near, zone), () => `localDateTimeToUtc(${showLocalDateTime(reading)}, ${zone})`);
}

/** The restaurant's business day: instants before its start of the day, in hours, belong to the day before. */
export function businessDate(zone: TZLabel, startHours: number, instant: UTCTime): Day {
  const moved = instant - startHours * 3_600_000;
  return utcToLocalDateTime(isInstant(moved) ? (moved as UTCTime) : instant, zone).date;
}

/** 2024-03-05 10:00:00.000 */
export const showLocalDateTime = ({ date, time }: LocalDateTime): string => `${date} ${showTimeOfDay(time)}`;

/** 14:05 */
export const formatTimeHM = ({ time }: LocalDateTime): string => showTimeOfDay(time).slice(0, 5);
/** 05.03.2025 */
export function formatDateDMY(day: Day): string {
  return `${day.slice(-2)}.${day.slice(-5, -3)}.${dayParts(day)[0]}`;
}
export const formatDateTimeDMY = ({ date }: LocalDateTime): string => formatDateDMY(date);
/** 05.03.2025 14:05 */
export const formatDateTimeDMYHM = (reading: LocalDateTime): string =>
  `${formatDateDMY(reading.date)} ${formatTimeHM(reading)}`;
