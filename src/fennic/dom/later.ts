import type { Task } from "../../core/task.ts";
import { hostTimer } from "../../core/timer.ts";
import type { TimerHandle } from "../../core/timer.ts";

/** Runs the action once after the delay; the end of a scope doesn't stop it. */
export const scheduleTimeout = (ms: number, action: Task<unknown>): TimerHandle => hostTimer.setTimeout(ms, action);

/** Focuses an element that is still being built. */
export function focusElementLater(selector: string): void {
  scheduleTimeout(0, () => {
    const element = document.querySelector<HTMLElement>(selector);
    if (!element) throw new Error(`Can't set focus on element with selector '${selector}', element not found`);
    element.focus();
  });
}
