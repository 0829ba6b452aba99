import type { Task } from "../core/task.ts";
import { inOwnTurn, isInUse } from "../core/turns.ts";

/** Lets one task run at a time and refuses others instead of queueing them: people shall know that a device is busy. */
export interface PrinterLock {
  /** The task's result, or undefined at once while another task runs. */
  readonly tryRun: <T>(task: Task<T>, signal: AbortSignal) => Promise<{ readonly value: T } | undefined>;
}

export function newPrinterLock(): PrinterLock {
  const device = {};
  return {
    tryRun: async (task, signal) => (isInUse(device) ? undefined : { value: await inOwnTurn(device, task, signal) }),
  };
}
