import { launch, reportUncaught, startKillable } from "../core/task.ts";
import type { Task } from "../core/task.ts";
import { dynChanges, forEachDyn, holdDyn } from "./dynamic.ts";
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
