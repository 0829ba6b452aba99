import { expect, onTestFinished, test, vi } from "vitest";
import { handClock } from "./handClock.fixture.ts";
import { abortable, launch, runLoggingFailure, startTask } from "./task.ts";
import type { Task } from "./task.ts";
import { delay, keepTrying, withTimeout } from "./timer.ts";
import { replaceReport } from "./uncaught.ts";

const never = (): Promise<never> => new Promise(() => {});
const failing = (): never => {
  throw new Error("Broken");
};
function uncaught() {
  const report = vi.fn<(error: unknown) => void>();
  onTestFinished(replaceReport(report));
  return report;
}

test("a task that doesn't wait is done at once, a killed one never", async () => {
  const { timer, pass } = handClock();
  const [atOnce, late] = [vi.fn<(outcome: unknown) => void>(), vi.fn<(outcome: unknown) => void>()];
  launch(() => 5, atOnce);
  expect(atOnce).toHaveBeenCalledWith({ ok: true, value: 5 });
  const after = vi.fn<() => void>();
  const kill = launch(async (signal) => {
    await delay(timer, 10, signal);
    after();
  }, late);
  kill();
  await pass(20);
  expect(late).not.toHaveBeenCalled();
  expect(after).not.toHaveBeenCalled();
});

test("a wait ends with its signal, and leaves no timeout behind", async () => {
  const clock = handClock();
  const control = new AbortController();
  const waits = [delay(clock.timer, 1000, control.signal), abortable(never(), control.signal)];
  control.abort(new Error("Gone"));
  waits.push(delay(clock.timer, 1000, control.signal), abortable(Promise.reject(new Error("No")), control.signal));
  for (const wait of waits) await expect(wait).rejects.toThrow("Gone");
  expect(clock.pending()).toBe(0);
});

test("a limited task gives its result, its failure, or nothing", async () => {
  const clock = handClock();
  const control = new AbortController();
  let killed = false;
  const endless: Task<never> = (signal) => {
    signal.addEventListener("abort", () => (killed = true));
    return never();
  };
  const limited = <T>(task: Task<T>) => withTimeout(clock.timer, 1000, task, control.signal);
  await expect(limited(() => 5)).resolves.toBe(5);
  await expect(limited(failing)).rejects.toThrow("Broken");
  expect(clock.pending()).toBe(0);
  const slow = limited(endless);
  clock.advance(999);
  expect(killed).toBe(false);
  clock.advance(1);
  expect(killed).toBe(true);
  await expect(slow).resolves.toBe(undefined);
  killed = false;
  const cancelled = limited(endless);
  control.abort(new Error("Gone"));
  expect(killed).toBe(true);
  await expect(cancelled).rejects.toThrow("Gone");
  expect(clock.pending()).toBe(0);
});

test("a failure that nobody awaits is reported", async () => {
  const report = uncaught();
  startTask(failing);
  expect(report).toHaveBeenCalledWith(new Error("Broken"));
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  await runLoggingFailure(failing, new AbortController().signal);
  expect(logged).toHaveBeenCalledWith(new Error("Broken"));
  await expect(runLoggingFailure(failing, AbortSignal.abort())).rejects.toThrow("Broken");
});

test("a task that is tried until it succeeds has ever more time in between, and ends with its signal", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { timer, pass, pending } = handClock();
  const [task, control] = [vi.fn<Task<string>>(failing), new AbortController()];
  const result = keepTrying(timer, task, control.signal);
  await pass(1499);
  expect(task).toHaveBeenCalledTimes(2);
  task.mockReturnValueOnce("here");
  await pass(1);
  expect(await result).toBe("here");
  const never = keepTrying(timer, task, control.signal);
  await pass(0);
  control.abort(new Error("Gone"));
  await expect(never).rejects.toThrow("Gone");
  expect(pending()).toBe(0);
  log.mockRestore();
});
