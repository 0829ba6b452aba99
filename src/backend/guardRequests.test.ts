/*
 * Checks how user events turn into requests: `guardRequests` must drop surplus ones, and
 * `requestOnEvents` must replace a running one. The tests fire events by hand and hold back
 * answers, so that they can look at the state while a request is pending. Each runs its subject in
 * a cleanup scope and calls `end` when done.
 */
import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import type { Result } from "../core/result.ts";
import type { Task } from "../core/task.ts";
import { replaceReport } from "../core/uncaught.ts";
import { newRootDynamic } from "../fennic/dynamic.ts";
import { newRootEvent } from "../fennic/event.ts";
import { guardRequests, isRequestPending, requestOnEvents, requestSuccess } from "./guardRequests.ts";

type Answer = Result<string, string>;

test("two taps send one request, and a success is the last", async () => {
  const taps = newRootEvent<Task<Answer>>();
  const [state, end] = runCleanupScope(() => guardRequests((answer) => answer.ok, taps.event));
  // Collects the resolvers, so the test decides when and how each login is answered.
  const answers: ((answer: Answer) => void)[] = [];
  const login = vi.fn<Task<Answer>>(() => new Promise((resolve) => answers.push(resolve)));
  const tap = (): void => taps.fire(login);

  tap();
  tap();
  expect(login).toHaveBeenCalledOnce();
  expect(isRequestPending(state.read())).toBe(true);
  answers[0]!({ ok: false, error: "Wrong code" });
  // The answer arrives through a promise, so the state changes a little after it is resolved.
  await vi.waitFor(() => expect(isRequestPending(state.read())).toBe(false));
  expect(requestSuccess(state.read())).toBeUndefined();
  tap();
  answers[1]!({ ok: true, value: "token" });
  await vi.waitFor(() => expect(requestSuccess(state.read())).toBe("token"));
  // After a success the guard stays shut: the count remains two, one for the failed login and one
  // for the good one.
  tap();
  expect(login).toHaveBeenCalledTimes(2);
  end();
});

test("a request that breaks is reported and doesn't block the next one", () => {
  const taps = newRootEvent<Task<Answer>>();
  const report = vi.fn<(error: unknown) => void>();
  // Puts a spy in place of the global report; `restore` must run at the end, or later tests would
  // report to it.
  const restore = replaceReport(report);
  const [state, end] = runCleanupScope(() => guardRequests((answer) => answer.ok, taps.event));
  taps.fire(() => {
    // Thrown before any promise exists. The guard must return to `NotRequested`, or the next
    // request would be dropped as a second tap.
    throw new Error("Broken");
  });
  // This task answers without a promise, so the state can be checked right away.
  taps.fire(() => ({ ok: true, value: "token" }));
  expect(report).toHaveBeenCalledOnce();
  expect(requestSuccess(state.read())).toBe("token");
  end();
  restore();
});

test("a request runs at once and again at each trigger, with what is asked for then", () => {
  const retry = newRootEvent<void>();
  const device = newRootDynamic("a");
  const signals: AbortSignal[] = [];
  const load = vi.fn<(request: string, signal: AbortSignal) => Promise<string>>((_, signal) => {
    signals.push(signal);
    // Never settles, so the first run is still going when the trigger arrives.
    return new Promise(() => {});
  });
  const [state, end] = runCleanupScope(() => requestOnEvents(retry.event, device.dynamic, load));
  // A changed request alone starts nothing; "b" is picked up at the next trigger.
  device.set("b");
  expect(load).toHaveBeenCalledOnce();
  retry.fire();
  expect(load.mock.calls.map(([request]) => request)).toEqual(["a", "b"]);
  // The second run aborted the first one's signal and has a fresh one of its own.
  expect(signals.map(({ aborted }) => aborted)).toEqual([true, false]);
  expect(isRequestPending(state.read())).toBe(true);
  end();
});
