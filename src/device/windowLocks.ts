import { onCleanup } from "../core/environment.ts";
import { abortable, runLoggingFailure, scopedTasks, startKillable } from "../core/task.ts";
import type { Task } from "../core/task.ts";
import { delay } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import { inOwnTurn } from "../core/turns.ts";
import { constDyn, newRootDynamic } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRootEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";

// Several windows of the program may be open on one device, with one storage. A host without locks shows only one.
const hostLocks = (): LockManager | undefined =>
  (globalThis as { readonly navigator?: { readonly locks?: LockManager } }).navigator?.locks;

/** The same as below, but nobody who closes waits for it. */
export async function takeTurn<T>(name: string, task: Task<T>, signal: AbortSignal): Promise<T> {
  const locks = hostLocks();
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

const underWay = new Set<Promise<unknown>>();
/** Whoever logs out or closes the program waits for the end of this turn, too. */
export function beforeClosing<T>(turn: Promise<T>): Promise<T> {
  const end = (): void => void underWay.delete(turn);
  underWay.add(turn);
  turn.then(end, end);
  return turn;
}
/** Runs the task while no other one runs under this name, in any window; they take turns. A kill waits for none. */
export const inWindowTurn = <T>(name: string, task: Task<T>, signal: AbortSignal): Promise<T> =>
  beforeClosing(takeTurn(name, task, signal));
/** For what staff change: one call after the other in this window, and all of them before the page closes. */
export const sendInTurn: typeof inOwnTurn = (subject, task, signal) => beforeClosing(inOwnTurn(subject, task, signal));
/** Waits until nothing is being printed or settled here, and all that staff have changed is sent. */
export async function whenTurnsEnd(signal: AbortSignal): Promise<void> {
  while (underWay.size > 0) await abortable(Promise.allSettled(underWay), signal);
}

/**
 * Whether it is for this window to do what a terminal does by itself, and in one window only. Once it is, it stays so until the
 * running build's scope ends, be it that the window closes; then the next one takes over.
 */
export function newWindowDuty(name: string): Dynamic<boolean> {
  if (!hostLocks()) return constDyn(true);
  const isOurs = newRootDynamic(false);
  const holdUntilKilled: Task<void> = (signal) => {
    isOurs.set(true);
    return new Promise((resolve) => signal.addEventListener("abort", () => resolve()));
  };
  onCleanup(startKillable((signal) => takeTurn(name, holdUntilKilled, signal)));
  return isOurs.dynamic;
}

const openWindow = "open window";
/** Fires some seconds after another window has closed, crashed or been reloaded, while the running build's scope lasts. */
export function otherWindowClosed(timer: Timer): Event<void> {
  const closed = newRootEvent<void>();
  const locks = hostLocks();
  if (!locks) return closed.event;
  const hold: Task<unknown> = (signal) => {
    const end = new Promise<void>((resolve) => signal.addEventListener("abort", () => resolve()));
    return locks.request(openWindow, { mode: "shared" }, () => end);
  };
  const watch: Task<void> = async (signal) => {
    let before: readonly (string | undefined)[] = [];
    for (;;) {
      const all = (await locks.query()).held ?? [];
      const open = all.filter(({ name }) => name === openWindow).map(({ clientId }) => clientId);
      if (before.some((one) => !open.includes(one))) closed.fire();
      before = open;
      await delay(timer, 5000, signal);
    }
  };
  const start = scopedTasks();
  for (const task of [hold, watch]) start((signal) => runLoggingFailure(task, signal)); // blocked storage blocks locks too
  return closed.event;
}
