import { subscribeEventUnscoped } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import type { Slot } from "../fennic/dom/slot.ts";

/** A widget whose event tells its result. What occurs while it is still being built isn't seen. */
export type Page<T> = () => Event<T>;

/**
 * Shows the page in the slot and gives its first result. The page then stays until something else is shown there: a flow is
 * an async function that shows one page after another.
 */
export function runPageUntilResult<T>(slot: Slot, page: Page<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted();
    const result = slot.replace(page);
    const abort = (): void => settle(() => reject(signal.reason as Error));
    const unsubscribe = subscribeEventUnscoped((value) => settle(() => resolve(value)), result);
    signal.addEventListener("abort", abort);
    function settle(how: () => void): void {
      unsubscribe();
      signal.removeEventListener("abort", abort);
      how();
    }
  });
}

export interface PageLogic<V, T> {
  readonly view: V;
  readonly finish: Event<T>;
}
/** Puts a page together from its logic, which owns all state, and the view that shows it. */
export const composePage =
  <V, T>(logic: () => PageLogic<V, T>, view: (shown: V) => void): Page<T> =>
  () => {
    const { view: shown, finish } = logic();
    view(shown);
    return finish;
  };
