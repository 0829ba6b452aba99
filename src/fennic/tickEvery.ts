import { onCleanup } from "../core/environment.ts";
import type { Timer, TimerHandle } from "../core/timer.ts";
import { newRootEvent } from "./event.ts";
import type { Event } from "./event.ts";

/** Occurs after each period until the scope ends. The next period starts when everything that a tick causes has run. */
export function tickEvery(timer: Timer, ms: number): Event<void> {
  const { event, fire } = newRootEvent<void>();
  let pending: TimerHandle | undefined;
  let isOver = false;
  onCleanup(() => {
    isOver = true;
    if (pending !== undefined) timer.cancelTimeout(pending);
  });
  const arm = (): void => {
    pending = timer.setTimeout(ms, () => {
      fire();
      if (!isOver) arm();
    });
  };
  arm();
  return event;
}
