import { abortable } from "./task.ts";
import type { Task } from "./task.ts";

const lastTurns = new Map<unknown, Promise<void>>();

/** Whether a task for this subject runs or waits. */
export const isInUse = (subject: unknown): boolean => lastTurns.has(subject);

/**
 * Runs the task once those for the same subject that came before it in this window have ended, however they did. A kill waits
 * for none; without a signal nobody kills it.
 */
export function inOwnTurn<T>(subject: unknown, task: Task<T>, signal = new AbortController().signal): Promise<T> {
  const turn = (lastTurns.get(subject) ?? Promise.resolve()).then(() => {
    signal.throwIfAborted();
    return task(signal);
  });
  const end = (): void => {
    if (lastTurns.get(subject) === over) lastTurns.delete(subject);
  };
  const over = turn.then(end, end);
  lastTurns.set(subject, over);
  return abortable(turn, signal);
}
