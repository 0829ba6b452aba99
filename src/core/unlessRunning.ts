import { launch, reportUncaught } from "./task.ts";
import type { Task } from "./task.ts";

/** A handler that starts the task made from its arguments, and ignores further calls until that has ended. */
export function unlessRunning<A extends readonly unknown[]>(
  makeTask: (...args: A) => Task<unknown>,
): (...args: A) => void {
  let running = false;
  return (...args) => {
    if (running) return;
    running = true;
    launch(
      (signal) => makeTask(...args)(signal),
      (outcome) => {
        running = false;
        if (!outcome.ok) reportUncaught(outcome.error);
      },
    );
  };
}
