/*
 * Dispatches "online" once before and once after the cleanup scope ends, and expects a count of 1,
 * so a listener left behind would show.
 */
import { expect, test } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { subscribeEvent } from "../fennic/event.ts";
import { networkReturn } from "./networkReturn.ts";

test("a page hears when there is a network again, until the session ends", () => {
  let times = 0;
  const [, end] = runCleanupScope(() => subscribeEvent(() => times++, networkReturn()));
  window.dispatchEvent(new Event("online"));
  end();
  window.dispatchEvent(new Event("online"));
  expect(times).toBe(1);
});
