import type { Json } from "./schema.ts";
import type { Task } from "./task.ts";

// An outside test driver defines the first three to learn what is still under way; the fourth is for developers.
interface Hooks {
  readonly __addTask__?: (name: string) => void;
  readonly __doneTask__?: (name: string) => void;
  readonly __traceValue__?: (name: string, value: Json) => void;
  VEK?: { [name: string]: () => unknown };
}
const page = globalThis as Hooks;

export const taskStarted = (name: string): void => page.__addTask__?.(name);
export const taskDone = (name: string): void => page.__doneTask__?.(name);
export const traceJsonValue = (name: string, json: Json): void => page.__traceValue__?.(name, json);

/** Runs the task and reports its start and its end, also after a failure. */
export async function trackTask<T>(name: string, task: Task<T>, signal: AbortSignal): Promise<T> {
  taskStarted(name);
  try {
    return await task(signal);
  } finally {
    taskDone(name);
  }
}

/** Lets tests and developers trigger the action by its name on the page's object `VEK`. */
export function exposeDebugAction(name: string, action: () => unknown): void {
  page.VEK ??= {};
  page.VEK[name] = action;
}
