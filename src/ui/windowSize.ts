import { domEvent } from "../fennic/dom/builder.ts";
import { refreshDynOn } from "../fennic/dom/dynWidget.ts";
import { holdUniqDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";

interface WindowSize {
  readonly width: number;
  readonly height: number;
}

/** The room that the page has, without scrollbars; followed until the scope ends. */
const windowSize = (): Dynamic<WindowSize> =>
  refreshDynOn(
    () => ({ width: document.body.clientWidth, height: document.body.clientHeight }),
    domEvent(() => undefined, "resize", window),
  );

/** Whether people point with a mouse here, not with a finger. */
export const hasFinePointer = (): boolean => window.matchMedia("(pointer: fine)").matches;

/** Whether the page has at least this many pixels across. */
export const windowAtLeast = (width: number): Dynamic<boolean> =>
  holdUniqDyn(windowSize().map((size) => size.width >= width));
