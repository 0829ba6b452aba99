import { translateWith } from "./texts.ts";

const units = [
  { key: "_common.generic.duration.days.short", minutes: 1440 },
  { key: "_common.generic.duration.hours.short", minutes: 60 },
  { key: "_common.generic.duration.minutes.short", minutes: 1 },
] as const;

/** "1 d 2 h 15 min", without the parts that are zero; a started minute doesn't count. */
export function shortDurationText(minutes: number): string {
  const whole = Math.trunc(minutes);
  let rest = Math.abs(whole);
  const parts = units.flatMap((unit) => {
    const count = Math.floor(rest / unit.minutes);
    rest -= count * unit.minutes;
    return count === 0 ? [] : translateWith(unit.key, { count: String(count) });
  });
  if (parts.length === 0) return translateWith("_common.generic.duration.minutes.short", { count: "0" });
  return (whole < 0 ? "-" : "") + parts.join(" ");
}
