/*
 * Checks the backend clock against a simulated device and server that share one hand-moved time.
 * `device` shifts that time for the clock under test and stamps the answers with the unshifted
 * one, so `error` tells how far the corrected time is still off. Storage can be passed in to play
 * several starts of one device.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { handClock } from "../core/handClock.fixture.ts";
import { memoryStorage } from "../core/storage.ts";
import { addMilliseconds } from "../core/utcTime.ts";
import type { UTCTime } from "../core/utcTime.ts";
import { subscribeEventUnscoped } from "../fennic/event.ts";
import { newBackendClock } from "./backendClock.ts";

// A correction writes a warning, which would clutter the test output.
beforeEach(() => void vi.spyOn(console, "warn").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const [second, hour] = [1000, 3_600_000];

/** A device whose clock is ahead by so much, and a backend whose answers take three seconds. */
function device(ahead: number, storage = memoryStorage()) {
  const world = handClock();
  const clock = newBackendClock(() => addMilliseconds(world.now(), ahead), storage);
  let corrections = 0;
  subscribeEventUnscoped(() => (corrections += 1), clock.onCorrection);
  async function call(init: RequestInit, answer: { readonly status?: number; readonly date?: string } = {}) {
    await clock.watching(async () => {
      // One second passes on the way there and two on the way back. The header has whole seconds,
      // so a correction can be off by up to three, which is the bound the tests use.
      world.advance(second);
      const { status = 200, date = new Date(world.now()).toUTCString() } = answer;
      world.advance(2 * second);
      return new Response("{}", { status, headers: date === "" ? {} : { Date: date } });
    })("/rpc", init);
  }
  /** In whole seconds. */
  const error = (): number => Math.round((clock.now() - world.now()) / second);
  return { world, clock, call, error, corrections: () => corrections };
}
const post = { method: "POST" };

test.each([72 * hour, 90 * second, -2 * hour])("an answer puts right a clock that is %i ms ahead", async (ahead) => {
  const { call, error, corrections } = device(ahead);
  expect(error()).toBe(ahead / second);
  await call(post);
  await call(post);
  // The first answer corrects the clock; the second finds the estimate within tolerance, hence one
  // correction.
  expect([Math.abs(error()) <= 3, corrections()]).toEqual([true, 1]);
});

test("a clock that is ahead is right from the next start on, and again once somebody has set it", async () => {
  const storage = memoryStorage();
  const errors: number[] = [];
  // Each round is a new start with the same storage. The saved 72 hours make the second start
  // right and the third, after the clock was set, 72 hours late. The lag of the fifth is saved as
  // 0, so the sixth starts right.
  for (const ahead of [72 * hour, 72 * hour, 0, 0, -72 * hour, 0]) {
    const { call, error } = device(ahead, storage);
    errors.push(Math.round((error() * second) / hour));
    await call(post);
    expect(Math.abs(error())).toBeLessThanOrEqual(3);
  }
  // Compared as text, because a small negative error rounds to -0, which prints as 0.
  expect(errors.join(" ")).toBe("72 0 -72 0 -72 0");
});

test("a clock that is right stays as it is, whatever a cache, a refusal or a silent server say", async () => {
  const { call, error, corrections } = device(2 * second);
  const old = "Wed, 01 Jan 2020 00:00:00 GMT";
  await call(post);
  // In turn: a GET, a refused POST, a missing header and an unreadable date. None may teach the
  // clock anything.
  await call({}, { date: old });
  await call(post, { status: 502, date: old });
  await call(post, { date: "" });
  await call(post, { date: "soon" });
  expect([error(), corrections()]).toEqual([2, 0]);
});

test("what the backend has noted can't be still to come", () => {
  const { world, clock, error } = device(-2 * hour);
  // The device is two hours behind, and a time one hour ago proves just one of them, so an hour of
  // error remains.
  clock.notBefore(addMilliseconds(world.now(), -hour));
  expect(error()).toBe(-3600);
  clock.notBefore(0 as UTCTime);
  expect(error()).toBe(-3600);
});
