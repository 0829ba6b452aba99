import { afterEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { hostTimer } from "../core/timer.ts";
import type { Timer } from "../core/timer.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { inWindowTurn, newWindowDuty, otherWindowClosed } from "./windowLocks.ts";

afterEach(() => vi.restoreAllMocks());
const { signal } = new AbortController();

test("a duty is one window's, and the next one takes over when that closes", async () => {
  const windows = [1, 2, 3].map(() => runCleanupScope(() => newWindowDuty("print")));
  const [other, endOther] = runCleanupScope(() => newWindowDuty("something else"));
  const onDuty = (): readonly boolean[] => [...windows, [other] as const].map(([isOurs]) => isOurs.read());
  await expect.poll(onDuty).toEqual([true, false, false, true]);
  windows[1]![1]();
  windows[0]![1]();
  await expect.poll(() => windows[2]![0].read()).toBe(true);
  expect(windows[1]![0].read()).toBe(false);
  windows[2]![1]();
  endOther();
  const names = ["print", "something else"]; // the windows of other tests hold locks of their own
  const held = async () => (await navigator.locks.query()).held!.filter(({ name }) => names.includes(name!));
  await expect.poll(held).toEqual([]);
});

test("the windows that stay open hear of one that has closed", async () => {
  const frame = document.createElement("iframe");
  document.body.append(frame);
  const hasCome = new Promise<void>((resolve) => {
    const other = frame.contentWindow!.navigator.locks;
    void other.request("open window", { mode: "shared" }, () => {
      resolve();
      return new Promise(() => {});
    });
  });
  await hasCome;
  const heard = vi.fn<() => void>();
  const often: Timer = { ...hostTimer, setTimeout: (_, task) => hostTimer.setTimeout(10, task) };
  const [, end] = runCleanupScope(() => subscribeEvent(heard, otherWindowClosed(often)));
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(heard).not.toHaveBeenCalled();
  frame.remove();
  await expect.poll(() => heard.mock.calls.length).toBe(1);
  end();
});

test("where the browser blocks the page's storage, and locks with it, the work is done all the same", async () => {
  const denied = new DOMException("Access to the Locks API is denied in this context", "SecurityError");
  vi.spyOn(navigator.locks, "request").mockRejectedValue(denied);
  expect(await inWindowTurn("print", () => "printed", signal)).toBe("printed");
  const [isOurs, end] = runCleanupScope(() => newWindowDuty("print"));
  await expect.poll(() => isOurs.read()).toBe(true);
  end();
});

test("a task's own failure stands", async () => {
  const failure = new DOMException("Not this file", "SecurityError");
  const task = vi.fn<() => Promise<void>>().mockRejectedValue(failure);
  await expect(inWindowTurn("print", task, signal)).rejects.toBe(failure);
  expect(task).toHaveBeenCalledOnce();
});
