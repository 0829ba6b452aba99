import type { Timer } from "../core/timer.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import { holdDyn, uniqDyn } from "../fennic/dynamic.ts";
import { tickEvery } from "../fennic/tickEvery.ts";
import { loadingIndicator } from "./elements.ts";

/** In place of what isn't there: it may still come, as it was made a moment ago. After that the widget says that it is gone. */
export function loadingThen(timer: Timer, gone: () => void): void {
  const ticks = tickEvery(timer, 5000).map(() => true);
  dynWidgetWith(uniqDyn(holdDyn(false, ticks)), (isLate) => (isLate ? gone() : loadingIndicator("")));
}
