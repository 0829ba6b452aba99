import type { Task } from "../core/task.ts";

// Several windows of the program may be open on one device, with one storage. A host without locks shows only one.
const locks = typeof navigator === "undefined" ? undefined : (navigator as { readonly locks?: LockManager }).locks;

/** Runs the task while no other window runs one under this name; they take turns. */
export async function inWindowTurn<T>(name: string, task: Task<T>, signal: AbortSignal): Promise<T> {
  if (!locks) return task(signal);
  return locks.request(name, { signal }, () => task(signal));
}
