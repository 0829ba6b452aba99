import { onCleanup } from "../core/environment.ts";
import { startTask } from "../core/task.ts";
import type { Task } from "../core/task.ts";

/** A function that starts tasks while the scope of the running build lasts. They end with it, and no more start. */
export function scopedTasks(): (task: Task<unknown>) => void {
  const scope = new AbortController();
  const { signal } = scope;
  onCleanup(() => scope.abort());
  return (task) => {
    if (signal.aborted) return;
    startTask(async () => {
      try {
        await task(signal);
      } catch (error) {
        if (!signal.aborted) throw error;
      }
    });
  };
}
