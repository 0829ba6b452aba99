import { onCleanup } from "../core/environment.ts";
import { hostTimer } from "../core/timer.ts";
import type { TimerHandle } from "../core/timer.ts";
import { forEachDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";

/** The keys, but only so many new ones at a time: hundreds of rows built at once would hold the page still. */
export function inPortions<K extends string | number>(keys: Dynamic<readonly K[]>): Dynamic<readonly K[]> {
  const shown = newRef<readonly K[]>([]);
  let timer: TimerHandle | undefined;
  const stop = (): void => {
    if (timer !== undefined) hostTimer.cancelTimeout(timer);
    timer = undefined;
  };
  function update(): void {
    stop();
    const all = keys.read();
    const known = new Set(shown.read());
    let room = 20;
    const now = all.filter((key) => known.has(key) || room-- > 0);
    shown.write(now);
    if (now.length < all.length) timer = hostTimer.setTimeout(0, update);
  }
  forEachDyn(update, keys);
  onCleanup(stop);
  return shown.dynamic;
}
