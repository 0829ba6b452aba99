import { within } from "./environment.ts";
import type { Result } from "./result.ts";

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
