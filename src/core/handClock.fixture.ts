import { startTask } from "./task.ts";
import type { Task } from "./task.ts";
import type { Timer } from "./timer.ts";
import type { UTCTime } from "./utcTime.ts";

const aWednesdayNoon = Date.UTC(2025, 2, 5, 12) as UTCTime;

const inATask = (): Promise<void> => new Promise((resolve) => void setTimeout(resolve));
/** For tests: a clock that stands still until it is moved by hand, and its timer. `settled` lets started tasks run on. */
export function handClock(start: UTCTime = aWednesdayNoon, settled = inATask) {
  let time: number = start;
  let lastHandle = 0;
  const pending = new Map<number, { readonly at: number; readonly task: Task<unknown> }>();
  const timer: Timer = {
    setTimeout(ms, task) {
      pending.set(++lastHandle, { at: time + Math.max(0, ms), task });
      return lastHandle;
    },
    cancelTimeout: (handle) => void pending.delete(handle as number),
  };
  /** Starts the next task that is due by then; false when there is none. */
  function fireNext(end: number): boolean {
    const [next] = [...pending].filter(([, { at }]) => at <= end).sort(([, a], [, b]) => a.at - b.at);
    if (next === undefined) return false;
    const [handle, { at, task }] = next;
    pending.delete(handle);
    time = at;
    startTask(task);
    return true;
  }
  return {
    now: (): UTCTime => time as UTCTime,
    timer,
    /** The number of timeouts that are still to come. */
    pending: (): number => pending.size,
    /** Moves the clock and starts on the way what is due. */
    advance: (ms: number): void => {
      const end = time + ms;
      while (fireNext(end));
      time = end;
    },
    /** The same, but each started task first runs on as far as it can: for code that waits for promises. */
    pass: async (ms: number): Promise<void> => {
      const end = time + ms;
      do await settled();
      while (fireNext(end));
      time = end;
    },
  };
}
