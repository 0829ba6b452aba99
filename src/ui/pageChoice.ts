import { onCleanup } from "../core/environment.ts";
import { hostTimer } from "../core/timer.ts";
import type { TimerHandle } from "../core/timer.ts";
import { scheduleTimeout } from "../fennic/dom/later.ts";
import { dynChanges } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { afterPress } from "../form/afterPress.ts";

/**
 * A value that the page's address has: `open` leads to the page with another one, which is built anew. That waits until the
 * press or key that has brought the value is over: a button pressed to leave a field still gets its click, the focus arrives
 * where it goes, and a page that is being left opens no other.
 */
export function newPageChoice<T>(initial: T, open: (value: T) => void): Ref<T> {
  const choice = newRef(initial);
  let opening: TimerHandle | undefined;
  const cancel = (): void => {
    if (opening !== undefined) hostTimer.cancelTimeout(opening);
  };
  subscribeEvent(
    (value) => {
      cancel();
      opening = scheduleTimeout(0, () => open(value));
    },
    dynChanges(afterPress(choice.dynamic)),
  );
  onCleanup(cancel);
  return choice;
}
