import type { Result } from "../core/result.ts";
import { launch, startKillable } from "../core/task.ts";
import { reportUncaught } from "../core/uncaught.ts";
import type { Task } from "../core/task.ts";
import { dynChanges, forEachDyn, holdDyn, newRootDynamic, sampleDynOnEvent } from "./dynamic.ts";
import type { Dynamic } from "./dynamic.ts";
import { leftmost, newRootEvent, subscribeEvent } from "./event.ts";
import type { Event } from "./event.ts";

export type RequestState<T> =
  | { readonly tag: "NotRequested" }
  | { readonly tag: "RequestPending" }
  | { readonly tag: "RequestDone"; readonly contents: T };

/**
 * Runs the task that the dynamic holds, and kills it when another takes its place. A task that fails stays pending: give
 * one whose result tells of its failures.
 */
export function asyncRequest<T>(requests: Dynamic<Task<T> | undefined>): Dynamic<RequestState<T>> {
  const done = newRootEvent<RequestState<T>>();
  const started = (task: Task<T> | undefined): RequestState<T> => ({ tag: task ? "RequestPending" : "NotRequested" });
  const state = holdDyn(started(requests.read()), leftmost([dynChanges(requests).map(started), done.event]));
  let cancel = (): void => {};
  let turn = 0;
  forEachDyn((task) => {
    const mine = ++turn;
    cancel();
    if (mine !== turn) return; // what the killed task did on its way out made a newer request
    cancel = () => {};
    if (!task) return;
    const kill = launch(task, (outcome) => {
      if (mine !== turn) return; // it changed the request before it ended
      if (outcome.ok) done.fire({ tag: "RequestDone", contents: outcome.value });
      else reportUncaught(outcome.error);
    });
    if (mine === turn) cancel = kill;
    else kill();
  }, requests);
  return state;
}

export const asyncRequestEach = <T>(requests: Dynamic<Task<T>>): Dynamic<RequestState<T>> => asyncRequest(requests);

export const requestResult = <T>(state: RequestState<T>): T | undefined =>
  state.tag === "RequestDone" ? state.contents : undefined;

/** Starts every task that occurs; none is killed, and the results occur as they come. */
export function runAffOnEvent<T>(tasks: Event<Task<T>>): Event<T> {
  const results = newRootEvent<T>();
  subscribeEvent((task) => startKillable(task, results.fire), tasks);
  return results.event;
}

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
