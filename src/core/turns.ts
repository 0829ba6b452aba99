import { abortable } from "./task.ts";
import type { Task } from "./task.ts";

const lastTurns = new Map<unknown, Promise<void>>();

/** Whether a task for this subject runs or waits. */
export const isInUse = (subject: unknown): boolean => lastTurns.has(subject);

/** Waits until the tasks for this subject that have begun so far are over. */
export const turnsOver = (subject: unknown, signal: AbortSignal): Promise<void> =>
  inOwnTurn(subject, async () => {}, signal);

/**
 * Runs the task once those for the same subject that came before it in this window have ended, however they did; at once when
 * there are none. A kill waits for none; without a signal nobody kills it. `inWindowTurn` has all windows take turns.
 */
export function inOwnTurn<T>(subject: unknown, task: Task<T>, signal = new AbortController().signal): Promise<T> {
  const before = lastTurns.get(subject);
  let end = (): void => {};
  const over = new Promise<void>((resolve) => (end = resolve));
  lastTurns.set(subject, over);
  async function run(): Promise<T> {
    try {
      signal.throwIfAborted();
      return await task(signal);
    } finally {
      if (lastTurns.get(subject) === over) lastTurns.delete(subject);
      end();
    }
  }
  return abortable(before ? before.then(run) : run(), signal);
}
