import type { Result } from "../core/result.ts";
import { launch, reportUncaught } from "../core/task.ts";
import type { Task } from "../core/task.ts";
import { asyncRequestEach } from "../fennic/asyncRequest.ts";
import type { RequestState } from "../fennic/asyncRequest.ts";
import { holdDyn, newRootDynamic, sampleDynOnEvent } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { subscribeEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";

/** Starts a request only while none is running and the last one didn't succeed: two taps, one request. */
export function guardRequests<T>(
  succeeded: (result: T) => boolean,
  requests: Event<Task<T>>,
): Dynamic<RequestState<T>> {
  const state = newRootDynamic<RequestState<T>>({ tag: "NotRequested" });
  subscribeEvent((request) => {
    const last = state.read();
    if (last.tag === "RequestPending" || (last.tag === "RequestDone" && succeeded(last.contents))) return;
    state.set({ tag: "RequestPending" });
    launch(request, (outcome) => {
      state.set(outcome.ok ? { tag: "RequestDone", contents: outcome.value } : { tag: "NotRequested" });
      if (!outcome.ok) reportUncaught(outcome.error);
    });
  }, requests);
  return state.dynamic;
}

/** Runs the action for the present request at once, and again at each trigger; a new run ends a running one. */
export function requestOnEvents<Q, R>(
  trigger: Event<unknown>,
  request: Dynamic<Q>,
  action: (request: Q, signal: AbortSignal) => R | Promise<R>,
): Dynamic<RequestState<R>> {
  const current = holdDyn(request.read(), sampleDynOnEvent(request, trigger));
  return asyncRequestEach(current.map((held) => (signal: AbortSignal) => action(held, signal)));
}

export const isRequestPending = ({ tag }: RequestState<unknown>): boolean => tag === "RequestPending";

/** What a finished request gave, unless that was an error. */
export const requestSuccess = <T>(state: RequestState<Result<T, unknown>>): T | undefined =>
  state.tag === "RequestDone" && state.contents.ok ? state.contents.value : undefined;
