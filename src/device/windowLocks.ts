import { onCleanup } from "../core/environment.ts";
import { abortable, startKillable, startTask } from "../core/task.ts";
import type { Task } from "../core/task.ts";
import { withTimeout } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import { constDyn, newRootDynamic } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";

// Several windows of the program may be open on one device, with one storage. A host without locks shows only one.
const locks = typeof navigator === "undefined" ? undefined : (navigator as { readonly locks?: LockManager }).locks;

const lastTurns = new Map<string, Promise<unknown>>();
/** The same as below, among the tasks of this window. */
function inOwnTurn<T>(name: string, task: Task<T>, signal: AbortSignal): Promise<T> {
  const turn = (lastTurns.get(name) ?? Promise.resolve()).then(() => {
    signal.throwIfAborted();
    return task(signal);
  });
  const end = turn
    .catch(() => {})
    .then(() => {
      if (lastTurns.get(name) === end) lastTurns.delete(name);
    });
  lastTurns.set(name, end);
  return abortable(turn, signal);
}

/** The tasks of this window that have or want their turn. */
const underWay = new Set<Promise<unknown>>();

async function takeTurn<T>(name: string, task: Task<T>, signal: AbortSignal): Promise<T> {
  if (!locks) return inOwnTurn(name, task, signal);
  const turn = { hasCome: false };
  try {
    const ending = locks.request(name, { signal }, () => {
      turn.hasCome = true;
      return task(signal);
    });
    return await abortable(ending, signal);
  } catch (error) {
    const isBlocked = !turn.hasCome && error instanceof DOMException && error.name === "SecurityError";
    if (!isBlocked) throw error;
    return inOwnTurn(name, task, signal); // a browser that gives the page no storage gives it no locks either
  }
}

/** Runs the task while no other one runs under this name, in any window; they take turns. A kill waits for none. */
export function inWindowTurn<T>(name: string, task: Task<T>, signal: AbortSignal): Promise<T> {
  const turn = takeTurn(name, task, signal);
  const end = (): void => void underWay.delete(turn);
  underWay.add(turn);
  turn.then(end, end);
  return turn;
}
async function whenTurnsEnd(signal: AbortSignal): Promise<void> {
  while (underWay.size > 0) await abortable(Promise.allSettled(underWay), signal);
}

/** Milliseconds that people wait at most for a printer before the page closes. */
export const patienceForPaper = 10_000;
/** Starts what closes the page once nothing is being printed or settled: it would leave torn paper. */
export const afterPrinting = (timer: Timer, leave: Task<unknown>): void =>
  startTask(async (signal) => {
    await withTimeout(timer, patienceForPaper, whenTurnsEnd, signal);
    await leave(signal);
  });

/**
 * Whether it is for this window to do what must happen in one only. Once it is, it stays so until the running build's scope
 * ends, be it that the window closes; then the next one takes over.
 */
export function newWindowDuty(name: string): Dynamic<boolean> {
  if (!locks) return constDyn(true);
  const isOurs = newRootDynamic(false);
  const holdUntilKilled: Task<void> = (signal) => {
    isOurs.set(true);
    return new Promise((resolve) => signal.addEventListener("abort", () => resolve()));
  };
  onCleanup(startKillable((signal) => takeTurn(name, holdUntilKilled, signal)));
  return isOurs.dynamic;
}
