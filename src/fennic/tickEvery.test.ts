/*
 * Moves the clock by hand, so that ticks and leftover timeouts can be counted exactly.
 */
import { expect, test } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { handClock } from "../core/handClock.fixture.ts";
import { subscribeEvent } from "./event.ts";
import { tickEvery } from "./tickEvery.ts";

test("ticks after each period, and no timeout is left when the scope ends, even if a tick ends it", () => {
  const { timer, advance, pending } = handClock();
  let ticks = 0;
  const [, end] = runCleanupScope(() =>
    subscribeEvent(
      () => {
        // Ends the scope from inside a tick, before the next timeout would be armed.
        if (++ticks === 3) end();
      },
      tickEvery(timer, 100),
    ),
  );
  advance(99);
  expect(ticks).toBe(0);
  // Reaches 200 in total, which covers the ticks at 100 and 200.
  advance(101);
  expect([ticks, pending()]).toEqual([2, 1]);
  advance(1000);
  expect([ticks, pending()]).toEqual([3, 0]);
  runCleanupScope(() => tickEvery(timer, 100))[1]();
  expect(pending()).toBe(0);
});
