import { startTask } from "./task.ts";
import type { Task } from "./task.ts";

export type TimerHandle = ReturnType<typeof setTimeout> | number;

/** Starts a task once, after a delay in milliseconds; nobody awaits its result. */
export interface Timer {
  readonly setTimeout: (ms: number, task: Task<unknown>) => TimerHandle;
  readonly cancelTimeout: (handle: TimerHandle) => void;
}

export const hostTimer: Timer = {
  setTimeout: (ms, task) => setTimeout(() => startTask(task), ms),
  cancelTimeout: (handle) => clearTimeout(handle),
};
