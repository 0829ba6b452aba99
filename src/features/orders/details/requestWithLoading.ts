import { launch, reportUncaught } from "../../../core/task.ts";
import type { Task } from "../../../core/task.ts";
import { uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { newRootEvent, subscribeEvent } from "../../../fennic/event.ts";
import type { Event } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";

interface RequestWithLoading<T> {
  readonly result: Event<T>;
  /** Whether any request is still running. */
  readonly loading: Dynamic<boolean>;
}

/** Starts every request that occurs. None is killed, not even when the page has gone. */
export function requestWithLoading<T>(requests: Event<Task<T>>): RequestWithLoading<T> {
  const running = newRef(0);
  const result = newRootEvent<T>();
  subscribeEvent((request) => {
    running.modify((count) => count + 1);
    launch(request, (outcome) => {
      running.modify((count) => count - 1);
      if (outcome.ok) result.fire(outcome.value);
      else reportUncaught(outcome.error);
    });
  }, requests);
  return { result: result.event, loading: uniqDyn(running.dynamic.map((count) => count > 0)) };
}
