import { onCleanup, within } from "./environment.ts";
import type { Result } from "./result.ts";
import { reportUncaught } from "./uncaught.ts";

export type Task<T> = (signal: AbortSignal) => T | Promise<T>;

/** Starts a task; `done` gets its outcome, at once when it didn't wait, never after a kill. Returns the kill. */
export function launch<T>(task: Task<T>, done: (outcome: Result<T, unknown>) => void): () => void {
  const control = new AbortController();
  const settle = (outcome: Result<T, unknown>): void => {
    if (!control.signal.aborted) done(outcome);
  };
  const kill = (): void => control.abort(new Error("Cancelled"));
  let started: T | Promise<T>;
  try {
    started = within(undefined, () => task(control.signal)); // not part of the build that starts it
  } catch (error) {
    settle({ ok: false, error });
    return kill;
  }
  if (!(started instanceof Promise)) settle({ ok: true, value: started });
  else
    void started.then(
      (value) => settle({ ok: true, value }),
      (error: unknown) => settle({ ok: false, error }),
    );
  return kill;
}

const nothing = (): void => {};
/**
 * Starts a task whose value `done` gets. A failure is a mistake in the program, and reported as such after `broken`. Returns
 * the kill.
 */
export const startKillable = <T>(
  task: Task<T>,
  done: (value: T) => void = nothing,
  broken: () => void = nothing,
): (() => void) =>
  launch(task, (outcome) => {
    if (outcome.ok) return done(outcome.value);
    broken();
    reportUncaught(outcome.error);
  });

/** Starts a task that outlives whoever started it. */
export const startTask = (task: Task<unknown>): void => void startKillable(task);

/** The promise, except that it rejects as soon as the signal aborts. */
export function abortable<T>(promise: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const abort = (): void => reject(signal.reason as Error);
    if (signal.aborted) abort();
    else signal.addEventListener("abort", abort);
    const settle =
      <A>(settled: (argument: A) => void) =>
      (argument: A): void => {
        signal.removeEventListener("abort", abort);
        settled(argument);
      };
    promise.then(settle(resolve), settle(reject));
  });
}

/** What the task gives that ends first. The others are killed then. */
export function firstOf<T>(tasks: readonly Task<T>[], signal: AbortSignal): Promise<T> {
  const own = new AbortController();
  return abortable(Promise.race(tasks.map((task) => task(own.signal))), signal).finally(() => own.abort());
}

/** Runs the task; its failure is logged and goes no further. Only a kill of the caller passes. */
export async function runLoggingFailure(task: Task<unknown>, signal: AbortSignal): Promise<void> {
  try {
    await task(signal);
  } catch (error) {
    if (signal.aborted) throw error;
    console.error(error);
  }
}

/** Starts a task whose failure is only logged, since staff have been told of it or needn't know. */
export const startInBackground = (task: Task<unknown>): void => startTask((signal) => runLoggingFailure(task, signal));

/** A function that starts tasks while the scope of the running build lasts. They end with it, and no more start. */
export function scopedTasks(): (task: Task<unknown>) => void {
  const scope = new AbortController();
  const { signal } = scope;
  onCleanup(() => scope.abort());
  return (task) => {
    if (signal.aborted) return;
    startTask(async () => {
      try {
        await task(signal);
      } catch (error) {
        if (!signal.aborted) throw error;
      }
    });
  };
}
