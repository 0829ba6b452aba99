import type { Json } from "./schema.ts";
import { nowUTCTime } from "./utcTime.ts";

/** An attribute of a recorded event: its name, and its value as JSON. */
export type Attr = readonly [name: string, value: Json];
/** Records an event in the background. */
export type TrackEvent = (name: string, attributes: readonly Attr[]) => void;

/** Measures how long something takes, as an event. */
export interface TimeTrace {
  readonly start: () => void;
  /** Records the milliseconds since the last start; nothing when there was none. */
  readonly finish: () => void;
}

export function newTimeTrace(track: TrackEvent, name: string, now = nowUTCTime): TimeTrace {
  let started: number | undefined;
  return {
    start: () => void (started = now()),
    finish() {
      if (started !== undefined) track(`vek:timetrace.${name}`, [["elapsed_ms", now() - started]]);
    },
  };
}
