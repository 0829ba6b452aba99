import { onCleanup } from "../core/environment.ts";
import type { Result } from "../core/result.ts";
import { startKillable } from "../core/task.ts";
import { hostTimer } from "../core/timer.ts";
import { onceJustDyn } from "./dynamic.ts";
import type { Dynamic } from "./dynamic.ts";
import { newRef } from "./ref.ts";

/** What a button or a dialog starts and that takes a while, such as a call to the backend. */
export interface Call<A = void> {
  /** Starts it, unless it is running and its effect isn't to be seen yet. */
  readonly run: (argument: A) => void;
  /**
   * False again before anything reacts to the outcome, so that a reaction can run it anew. All have reacted before a promise
   * that waits for this goes on.
   */
  readonly isRunning: Dynamic<boolean>;
}

interface CallEnding<A, T, E> {
  /** Tells staff of a failure, wherever they are by then. */
  readonly tell: (error: E) => void;
  /** Shows the failure in the page instead, as long as that is there. */
  readonly failed?: (error: E) => void;
  /** Goes on with the page, as long as that is there: only here may it lead to another one. */
  readonly done?: (value: T) => void;
  /**
   * The value of the success as the live data show it, once they do. They count more than an answer: that may get lost, or
   * say that the call was made before, because a browser has repeated it, or not come for minutes.
   */
  readonly effect?: (argument: A) => Dynamic<(T & {}) | undefined>;
  /** What must follow from the success, whether or not the page is there. */
  readonly follow?: (value: T) => void;
}

/** Milliseconds that an answer may take before the live data speak for it: a connection can hang without breaking. */
const patience = 10_000;

/**
 * Made with the page whose button runs it. What has begun goes on when the page has gone. An expected failure is the result's
 * error; whatever else is thrown is a mistake in the program.
 */
export function newCall<A, T, E>(
  task: (argument: A, signal: AbortSignal) => Promise<Result<T, E>>,
  { tell, failed = tell, done, effect, follow }: CallEnding<A, T, E>,
): Call<A> {
  let isLeft = false;
  let stopWaiting = (): void => {};
  onCleanup(() => {
    isLeft = true;
    if (!follow) stopWaiting(); // nobody wants to know any more
  });
  const running = newRef(false);
  /** Ends the running call if the live data show its success. */
  let endIfShown = (): void => {};
  const shownEffect = (argument: A): (T & {}) | undefined => effect?.(argument).read();

  function succeed(value: T): void {
    follow?.(value);
    if (!isLeft) done?.(value);
  }
  function fail(error: E, shown: Dynamic<(T & {}) | undefined> | undefined): void {
    const value = shown?.read();
    if (value !== undefined) return succeed(value);
    (isLeft ? tell : failed)(error);
    if (shown && (follow || !isLeft)) stopWaiting = onceJustDyn(succeed, shown);
  }

  return {
    isRunning: running.dynamic,
    run(argument) {
      if (running.read()) {
        endIfShown();
        // The second of two touches asks for what is there already.
        if (running.read() || shownEffect(argument) !== undefined) return;
      }
      stopWaiting(); // this run looks for the same
      running.write(true);
      let isOver = false;
      const end = (finish = (): void => {}): void => {
        if (isOver) return;
        isOver = true;
        hostTimer.cancelTimeout(late);
        stopWaiting();
        running.write(false);
        finish();
      };
      endIfShown = () => {
        const value = shownEffect(argument);
        if (value !== undefined) end(() => succeed(value));
      };
      const late = hostTimer.setTimeout(patience, () => {
        if (effect && (follow || !isLeft)) {
          stopWaiting = onceJustDyn((value) => end(() => succeed(value)), effect(argument));
        }
      });
      startKillable(
        (signal) => task(argument, signal),
        (result) => end(() => (result.ok ? succeed(result.value) : fail(result.error, effect?.(argument)))),
        end,
      );
    },
  };
}
