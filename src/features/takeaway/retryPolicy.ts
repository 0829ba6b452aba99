import type { Result } from "../../core/result.ts";
import type { Task } from "../../core/task.ts";
import { delay } from "../../core/timer.ts";
import type { Timer } from "../../core/timer.ts";

const waits = [5000, 10_000, 20_000, 40_000];

/** Gives the first success, else the fifth failure. The first attempt happens before the call returns. */
async function retryWhileFailing<T, E>(
  timer: Timer,
  attempt: Task<Result<T, E>>,
  signal: AbortSignal,
): Promise<Result<T, E>> {
  for (const wait of waits) {
    const outcome = await attempt(signal);
    if (outcome.ok) return outcome;
    await delay(timer, wait, signal);
  }
  return attempt(signal);
}

/** The same for what nobody waits for; the last failure goes to the error console. */
export async function retryOrLogError(
  timer: Timer,
  attempt: Task<Result<unknown, string>>,
  signal: AbortSignal,
): Promise<void> {
  const outcome = await retryWhileFailing(timer, attempt, signal);
  if (!outcome.ok) console.error(outcome.error);
}
