import type { UTCTime } from "../core/utcTime.ts";
import { combine, dynChanges, foldDyn, newRootDynamic, uniqDyn, uniqDynBy } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";

/** What the screens show about live data that doesn't come, or can't be read. */
export type LiveDataError =
  | { readonly tag: "WaitingForDataDownload" }
  | { readonly tag: "DownloadedDataIsCorrupted"; readonly contents: string };

/** Shared by the monitors of all stores. */
interface LiveDataSignals {
  /** Refreshed once a minute, which is when a monitor looks at its deadline. */
  readonly currentTimeD: Dynamic<UTCTime>;
  readonly onPause: Event<void>;
  readonly onResume: Event<void>;
  readonly onConnectionClosed: Event<void>;
  /** Nothing can be reached: whoever waits for data needn't wait to say so. */
  readonly noInternet: Dynamic<boolean>;
}

export interface LiveDataMonitor {
  readonly onSubscriptionOk: () => void;
  readonly onDataReceived: () => void;
  readonly onDecodeError: (error: string) => void;
  readonly mErrorD: Dynamic<LiveDataError | undefined>;
}

type LiveDataState =
  | { readonly tag: "AwaitingData" }
  | { readonly tag: "DataReceived" }
  | { readonly tag: "DataCorrupted"; readonly contents: string };

const patience = 60_000;

/** The milliseconds that the program has been awake for. A step over minutes is a clock put right, or a device that slept. */
function timeAwake(currentTimeD: Dynamic<UTCTime>): Dynamic<number> {
  const step = (from: UTCTime, to: UTCTime): number => (to > from && to < from + 5 * patience ? to - from : 0);
  const start = { time: currentTimeD.read(), awake: 0 };
  return foldDyn(
    (time, before) => ({ time, awake: before.awake + step(before.time, time) }),
    start,
    dynChanges(currentTimeD),
  ).map(({ awake }) => awake);
}

/** Watches one subscription until the scope ends. */
export function newLiveQueryMonitor(signals: LiveDataSignals): LiveDataMonitor {
  const awake = timeAwake(signals.currentTimeD);
  const nextDeadline = (): number => awake.read() + patience;
  const state = newRootDynamic<LiveDataState>({ tag: "AwaitingData" });
  const paused = newRootDynamic(false);
  const deadline = newRootDynamic(nextDeadline());
  const isOverdue = (isPaused: boolean, end: number, now: number, isOffline: boolean): boolean =>
    !isPaused && (isOffline || now > end);
  const overdue = uniqDyn(combine(paused.dynamic, deadline.dynamic, awake, signals.noInternet, isOverdue));

  // The deadline moves first: the old one may have passed long ago.
  subscribeEvent(() => paused.set(true), signals.onPause);
  subscribeEvent(() => {
    deadline.set(nextDeadline());
    paused.set(false);
  }, signals.onResume);
  subscribeEvent(() => {
    if (state.read().tag === "AwaitingData") return; // one more try has failed: the data are late since the first
    deadline.set(nextDeadline());
    state.set({ tag: "AwaitingData" });
  }, signals.onConnectionClosed);

  const problemNow = combine(state.dynamic, overdue, (now, isLate) => (before: LiveDataError | undefined) => {
    if (now.tag === "DataReceived") return undefined;
    if (now.tag === "DataCorrupted") return { tag: "DownloadedDataIsCorrupted", contents: now.contents } as const;
    return isLate ? ({ tag: "WaitingForDataDownload" } as const) : before;
  });
  return {
    onSubscriptionOk: () => state.set({ tag: "DataReceived" }),
    onDataReceived: () => state.set({ tag: "DataReceived" }),
    onDecodeError: (contents) => state.set({ tag: "DataCorrupted", contents }),
    mErrorD: uniqDynBy(
      sameError,
      foldDyn((next, before) => next(before), undefined as LiveDataError | undefined, dynChanges(problemNow)),
    ),
  };
}

const sameError = (a: LiveDataError | undefined, b: LiveDataError | undefined): boolean =>
  a?.tag === b?.tag && (a?.tag !== "DownloadedDataIsCorrupted" || a.contents === (b as typeof a).contents);
