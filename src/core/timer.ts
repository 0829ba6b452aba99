import { abortable, launch, startTask } from "./task.ts";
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

export function delay(timer: Timer, ms: number, signal: AbortSignal): Promise<void> {
  let handle: TimerHandle | undefined;
  const elapsed = new Promise<void>((resolve) => {
    if (!signal.aborted) handle = timer.setTimeout(ms, () => resolve());
  });
  return abortable(elapsed, signal).catch((error: unknown) => {
    if (handle !== undefined) timer.cancelTimeout(handle);
    throw error;
  });
}

/** The task's result, or undefined when the delay ends first; the task is then killed. */
export function withTimeout<T>(timer: Timer, ms: number, task: Task<T>, signal: AbortSignal): Promise<T | undefined> {
  return new Promise((resolve, reject) => {
    const abort = (): void => lose(() => reject(signal.reason as Error));
    if (signal.aborted) return reject(signal.reason as Error);
    let kill = (): void => {};
    const limit = timer.setTimeout(ms, () => lose(() => resolve(undefined)));
    const end = (): void => {
      timer.cancelTimeout(limit);
      signal.removeEventListener("abort", abort);
    };
    function lose(settle: () => void): void {
      end();
      kill();
      settle();
    }
    signal.addEventListener("abort", abort);
    kill = launch(task, (outcome) => {
      end();
      if (outcome.ok) resolve(outcome.value);
      else reject(outcome.error as Error);
    });
  });
}

/** What the task gives; while it fails, it runs again. For parts of the program that a bad network keeps from coming. */
export async function keepTrying<T>(timer: Timer, task: Task<T>, signal: AbortSignal): Promise<T> {
  for (let wait = 500; ; wait = Math.min(2 * wait, 60_000)) {
    try {
      return await task(signal);
    } catch (error) {
      signal.throwIfAborted();
      console.error(error);
    }
    await delay(timer, wait, signal);
  }
}
