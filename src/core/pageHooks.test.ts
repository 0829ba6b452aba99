/*
 * Checks the helpers that reach the outside through globals, and the time trace, which gets its
 * clock and its tracker as arguments. The globals are looked up at each call, so a test can stub
 * them after the import. Each test that stubs also registers the undoing, or its stubs would leak
 * into the next.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { handClock } from "./handClock.fixture.ts";
import { isNativeMobilePlatform } from "./nativePlatform.ts";
import { exposeDebugAction, taskStarted, traceJsonValue, trackTask } from "./pageHooks.ts";
import { newTimeTrace } from "./timeTrace.ts";
import type { TrackEvent } from "./timeTrace.ts";

test("the page's hooks are called where it has them", async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  // Without the hooks these two calls do nothing, so "before" is missing from the expected calls.
  taskStarted("before");
  traceJsonValue("before", null);
  const calls: unknown[] = [];
  for (const hook of ["__addTask__", "__doneTask__", "__traceValue__"]) {
    vi.stubGlobal(hook, (...args: unknown[]) => calls.push([hook, ...args]));
  }
  const { signal } = new AbortController();
  const failing = trackTask("reload", () => Promise.reject(new Error("Broken")), signal);
  await expect(failing).rejects.toThrow("Broken");
  traceJsonValue("state", [1]);
  expect(calls).toEqual([
    ["__addTask__", "reload"],
    ["__doneTask__", "reload"],
    ["__traceValue__", "state", [1]],
  ]);
});

test("developers find the actions on one object", () => {
  // Starting from undefined makes the first call create the object; the second must add to it, not
  // replace it.
  vi.stubGlobal("VEK", undefined);
  onTestFinished(() => void vi.unstubAllGlobals());
  const [flush, sync] = [() => {}, () => {}];
  exposeDebugAction("flushEventLog", flush);
  exposeDebugAction("syncNow", sync);
  expect((globalThis as { VEK?: unknown }).VEK).toEqual({ flushEventLog: flush, syncNow: sync });
});

test("only the phone apps are native", () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(isNativeMobilePlatform()).toBe(false);
  const native = ["Android", "IOS", "Web", 5].filter((platform) => {
    vi.stubGlobal("config", { platform });
    return isNativeMobilePlatform();
  });
  expect(native).toEqual(["Android", "IOS"]);
});

test("a time trace measures from its last start", () => {
  const clock = handClock();
  const track = vi.fn<TrackEvent>();
  const trace = newTimeTrace(track, "new_order", clock.now);
  trace.finish();
  trace.start();
  clock.advance(5);
  trace.start();
  clock.advance(7);
  trace.finish();
  clock.advance(1);
  trace.finish();
  // The first `finish` has no start and reports nothing. The second start, at 5, replaces the
  // first, so finishing at 12 gives 7. A finish doesn't clear the start: at 13 it gives 8.
  expect(track.mock.calls).toEqual([
    ["vek:timetrace.new_order", [["elapsed_ms", 7]]],
    ["vek:timetrace.new_order", [["elapsed_ms", 8]]],
  ]);
});
