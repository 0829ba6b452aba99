import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Backend } from "../../backend/backend.ts";
import { hostTimer } from "../../core/timer.ts";
import { firstScreenFirst } from "./firstScreen.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start() {
  const calls: string[] = [];
  const call = (name: string) => async () => void calls.push(name);
  const names = ["confirmOrder", "getPrintersForAccount", "subscribe"];
  const given = Object.fromEntries(names.map((name) => [name, call(name)])) as unknown as Backend;
  const { backend, firstScreenStands } = firstScreenFirst(given, hostTimer);
  const control = new AbortController();
  const subscribed = backend.subscribe({} as never, control.signal).catch(() => {});
  void backend.getPrintersForAccount({} as never, new AbortController().signal);
  void backend.confirmOrder({} as never, control.signal);
  return { calls, control, firstScreenStands, subscribed };
}

test("what nobody sees yet is asked for once the first screen stands, each call once", async () => {
  const { calls, firstScreenStands } = start();
  await vi.advanceTimersByTimeAsync(1000);
  expect(calls).toEqual(["confirmOrder"]);
  firstScreenStands();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(calls).toEqual(["confirmOrder", "subscribe", "getPrintersForAccount"]);
});

test("it is asked for also where no first screen ever stands, but not by a session that has ended", async () => {
  const { calls, control, subscribed } = start();
  control.abort();
  await subscribed;
  await vi.advanceTimersByTimeAsync(5000);
  expect(calls).toEqual(["confirmOrder", "getPrintersForAccount"]);
});
