import type { Task } from "../../core/task.ts";
import { hostTimer, withTimeout } from "../../core/timer.ts";

/** Lets one task run at a time. */
export interface PrinterLock {
  /**
   * The task's result, or undefined when another one still runs after so many milliseconds. Without patience that is at once:
   * people shall know that a device is busy.
   */
  readonly tryRun: <T>(
    task: Task<T>,
    signal: AbortSignal,
    patience?: number,
  ) => Promise<{ readonly value: T } | undefined>;
}

export function newPrinterLock(): PrinterLock {
  let isTaken = false;
  const waiting = new Set<() => void>();
  /** Whoever ends hands the lock on, first come, first served. */
  async function comesFree(patience: number, signal: AbortSignal): Promise<boolean> {
    let take!: () => void;
    const turn = new Promise<true>((resolve) => (take = () => resolve(true)));
    waiting.add(take);
    try {
      return (await withTimeout(hostTimer, patience, () => turn, signal)) ?? false;
    } finally {
      waiting.delete(take);
    }
  }
  return {
    async tryRun(task, signal, patience = 0) {
      if (isTaken && (patience === 0 || !(await comesFree(patience, signal)))) return undefined;
      isTaken = true;
      try {
        return { value: await task(signal) };
      } finally {
        const [next] = waiting;
        if (next) {
          waiting.delete(next);
          next();
        } else isTaken = false;
      }
    },
  };
}
