import type { Result } from "../core/result.ts";
import type { Task } from "../core/task.ts";
import { withTimeout } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";

/**
 * A call's answer, or its failure after half a minute: on a connection that has died a browser waits for many. As after any
 * lost answer, the call may have taken effect.
 */
export const answerInTime = async <T>(
  timer: Timer,
  call: Task<Result<T, string>>,
  signal: AbortSignal,
): Promise<Result<T, string>> =>
  (await withTimeout(timer, 30_000, call, signal)) ?? { ok: false, error: "NetworkError: No answer" };
