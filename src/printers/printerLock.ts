import type { Task } from "../core/task.ts";

/** Lets one task run at a time and refuses others instead of queueing them: people shall know that a device is busy. */
export interface PrinterLock {
  /** The task's result, or undefined at once while another task runs. */
  readonly tryRun: <T>(task: Task<T>, signal: AbortSignal) => Promise<{ readonly value: T } | undefined>;
}

export function newPrinterLock(): PrinterLock {
  let isTaken = false;
  return {
    async tryRun(task, signal) {
      if (isTaken) return undefined;
      isTaken = true;
      try {
        return { value: await task(signal) };
      } finally {
        isTaken = false;
      }
    },
  };
}
