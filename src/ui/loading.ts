import type { Result } from "../core/result.ts";
import type { Task } from "../core/task.ts";
import type { Timer } from "../core/timer.ts";
import { asyncRequestEach, requestResult } from "../fennic/asyncRequest.ts";
import { text } from "../fennic/dom/builder.ts";
import { dynWidgetWith } from "../fennic/dom/dynWidget.ts";
import { holdDyn, uniqDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import { tickEvery } from "../fennic/tickEvery.ts";
import { translateText } from "../i18n/texts.ts";
import type { Action } from "./action.ts";
import { loadingIndicator } from "./elements.ts";
import { emptyState } from "./emptyState.ts";

// What a screen shows of data that aren't there yet, or can't be had

/** What is being loaded. */
export interface Loading<T, E = unknown> {
  /** Absent while it is awaited. */
  readonly answer: Dynamic<Result<T, E> | undefined>;
  readonly loadAgain: () => void;
}

/** Loads at once, and again on demand. */
export function loadPageData<T, E>(load: Task<Result<T, E>>): Loading<T, E> {
  const turns = newRef(load);
  return { answer: asyncRequestEach(turns.dynamic).map(requestResult), loadAgain: () => turns.write(load) };
}

/** Stands in place of what couldn't be loaded. */
export const loadingFailed = (again: Action): void =>
  emptyState({ text: translateText("generic.tryAgain"), action: again }, () =>
    text(translateText("generic.loadingFailed")),
  );

/** The content once it is there. Until then, in a frame of its own, staff see that it is coming, or can try again. */
export const whenLoaded = <T>(
  { answer, loadAgain }: Loading<T>,
  content: (value: T) => void,
  frame = (waiting: () => void): void => waiting(),
): void =>
  dynWidgetWith(answer, (loaded) => {
    if (loaded?.ok) content(loaded.value);
    else frame(() => (loaded ? loadingFailed(loadAgain) : loadingIndicator("")));
  });

/** In place of what live data lack: it may still come, as it was made a moment ago. After that the widget says that it is gone. */
export function loadingThen(timer: Timer, gone: () => void): void {
  const ticks = tickEvery(timer, 5000).map(() => true);
  dynWidgetWith(uniqDyn(holdDyn(false, ticks)), (isLate) => (isLate ? gone() : loadingIndicator("")));
}
