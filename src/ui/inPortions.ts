import { onCleanup } from "../core/environment.ts";
import { hostTimer } from "../core/timer.ts";
import type { TimerHandle } from "../core/timer.ts";
import { forEachDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";

/** How many rows are built before the next look at the clock. */
const step = 20;
/** Each portion costs the layout of the whole list: the quicker the device, the fewer there are. */
const portionMs = 30;

/** The keys, but only so many new ones at a time: hundreds of rows built at once would hold the page still. */
export function inPortions<K extends string | number>(keys: Dynamic<readonly K[]>): Dynamic<readonly K[]> {
  const shown = newRef<readonly K[]>([]);
  let timer: TimerHandle | undefined;
  const stop = (): void => {
    if (timer !== undefined) hostTimer.cancelTimeout(timer);
    timer = undefined;
  };
  /** Whether some are still missing. */
  function showMore(): boolean {
    const all = keys.read();
    const known = new Set(shown.read());
    let room = step;
    const now = all.filter((key) => known.has(key) || room-- > 0);
    shown.write(now);
    return now.length < all.length;
  }
  function showPortion(): void {
    const end = performance.now() + portionMs;
    while (showMore()) if (performance.now() > end) return goOn();
  }
  function goOn(): void {
    stop();
    timer = hostTimer.setTimeout(0, showPortion);
  }
  forEachDyn(() => {
    stop();
    if (showMore()) goOn();
  }, keys);
  onCleanup(stop);
  return shown.dynamic;
}
