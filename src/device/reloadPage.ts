import { startTask } from "../core/task.ts";
import type { Task } from "../core/task.ts";
import { withTimeout } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import { whenTurnsEnd } from "./windowLocks.ts";

/** Milliseconds that people wait at most for a printer before the page closes. */
export const patienceForPaper = 10_000;
/** Starts what closes the page once nothing is being printed or settled: it would leave torn paper. */
export const afterPrinting = (timer: Timer, leave: Task<unknown>): void =>
  startTask(async (signal) => {
    await withTimeout(timer, patienceForPaper, whenTurnsEnd, signal);
    await leave(signal);
  });

/**
 * Loads the page anew, as after a newer version has taken its place. While the page's server doesn't answer the program
 * stays, since it would be gone as long as the network; then the result is false.
 */
export async function reloadIfReachable(timer: Timer, signal: AbortSignal): Promise<boolean> {
  const ask: Task<Response | undefined> = (own) =>
    fetch(window.location.href, { cache: "no-store", signal: own }).catch(() => undefined);
  const answer = await withTimeout(timer, 10_000, ask, signal);
  if (!answer?.ok) return false;
  window.location.reload();
  return true;
}
