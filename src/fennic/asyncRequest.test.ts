import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import type { Result } from "../core/result.ts";
import { abortable } from "../core/task.ts";
import type { Task } from "../core/task.ts";
import { replaceReport } from "../core/uncaught.ts";
import {
  asyncRequest,
  asyncRequestEach,
  guardRequests,
  isRequestPending,
  requestOnEvents,
  requestResult,
  requestSuccess,
  runAffOnEvent,
} from "./asyncRequest.ts";
import { dynChanges, newRootDynamic } from "./dynamic.ts";
import { newRootEvent, subscribeEventUnscoped } from "./event.ts";

const settled = (): Promise<void> => new Promise((resolve) => void setTimeout(resolve));

/** A task that waits for its answer, and the end that it met. */
function answered<T>(): { task: Task<T>; answer: (value: T) => void; killedBy: () => unknown } {
  let answer: (value: T) => void;
  let killedBy: unknown;
  const given = new Promise<T>((resolve) => (answer = resolve));
  return {
    async task(signal) {
      signal.addEventListener("abort", () => (killedBy = signal.reason));
      return abortable(given, signal);
    },
    answer: (value) => answer(value),
    killedBy: () => killedBy,
  };
}

test("a request is pending, then done; a new one kills it, and none ends it", async () => {
  const { dynamic, set } = newRootDynamic<Task<string> | undefined>(undefined);
  const [state] = runCleanupScope(() => asyncRequest(dynamic));
  const states: string[] = [];
  subscribeEventUnscoped((now) => void states.push(requestResult(now) ?? now.tag), dynChanges(state));
  const [first, second, third] = [answered<string>(), answered<string>(), answered<string>()];
  expect(state.read().tag).toBe("NotRequested");
  set(first.task);
  set(second.task);
  first.answer("first");
  second.answer("second");
  await settled();
  set(third.task);
  set(undefined);
  third.answer("third");
  await settled();
  expect(states).toEqual(["RequestPending", "RequestPending", "second", "RequestPending", "NotRequested"]);
  expect([first, third].map(({ killedBy }) => (killedBy() as Error).message)).toEqual(["Cancelled", "Cancelled"]);
});

test("a task that doesn't wait is done at once; one that changes the request meanwhile doesn't count", () => {
  const { dynamic, set } = newRootDynamic<Task<string>>(() => "at once");
  const [state] = runCleanupScope(() => asyncRequestEach(dynamic));
  expect(requestResult(state.read())).toBe("at once");
  const next = answered<string>();
  set(() => {
    set(next.task);
    return "outdated";
  });
  expect(state.read().tag).toBe("RequestPending");
  set(() => "last");
  expect((next.killedBy() as Error).message).toBe("Cancelled");
  expect(requestResult(state.read())).toBe("last");
});

test("a failed request is reported and stays pending; the end of the scope kills nothing", async () => {
  const reported: unknown[] = [];
  const restore = replaceReport((error) => void reported.push(error));
  const { dynamic, set } = newRootDynamic<Task<string>>(() => Promise.reject(new Error("offline")));
  const [state, end] = runCleanupScope(() => asyncRequestEach(dynamic));
  await settled();
  expect([state.read().tag, reported]).toEqual(["RequestPending", [new Error("offline")]]);
  const running = answered<string>();
  set(running.task);
  end();
  expect(running.killedBy()).toBeUndefined();
  restore();
});

test("results of occurring tasks come as the tasks end", async () => {
  const { event, fire } = newRootEvent<Task<string>>();
  const results: string[] = [];
  runCleanupScope(() => subscribeEventUnscoped((result) => void results.push(result), runAffOnEvent(event)));
  const [first, second] = [answered<string>(), answered<string>()];
  fire(first.task);
  fire(second.task);
  second.answer("second");
  await settled();
  first.answer("first");
  await settled();
  expect(results).toEqual(["second", "first"]);
});

type Answer = Result<string, string>;

test("two taps send one request, and a success is the last", async () => {
  const taps = newRootEvent<Task<Answer>>();
  const [state, end] = runCleanupScope(() => guardRequests((answer) => answer.ok, taps.event));
  const answers: ((answer: Answer) => void)[] = [];
  const login = vi.fn<Task<Answer>>(() => new Promise((resolve) => answers.push(resolve)));
  const tap = (): void => taps.fire(login);

  tap();
  tap();
  expect(login).toHaveBeenCalledOnce();
  expect(isRequestPending(state.read())).toBe(true);
  answers[0]!({ ok: false, error: "Wrong code" });
  await expect.poll(() => isRequestPending(state.read())).toBe(false);
  expect(requestSuccess(state.read())).toBeUndefined();
  tap();
  answers[1]!({ ok: true, value: "token" });
  await expect.poll(() => requestSuccess(state.read())).toBe("token");
  tap();
  expect(login).toHaveBeenCalledTimes(2);
  end();
});

test("a request that breaks is reported and doesn't block the next one", () => {
  const taps = newRootEvent<Task<Answer>>();
  const report = vi.fn<(error: unknown) => void>();
  const restore = replaceReport(report);
  const [state, end] = runCleanupScope(() => guardRequests((answer) => answer.ok, taps.event));
  taps.fire(() => {
    throw new Error("Broken");
  });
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
    return new Promise(() => {});
  });
  const [state, end] = runCleanupScope(() => requestOnEvents(retry.event, device.dynamic, load));
  device.set("b");
  expect(load).toHaveBeenCalledOnce();
  retry.fire();
  expect(load.mock.calls.map(([request]) => request)).toEqual(["a", "b"]);
  expect(signals.map(({ aborted }) => aborted)).toEqual([true, false]);
  expect(isRequestPending(state.read())).toBe(true);
  end();
});
