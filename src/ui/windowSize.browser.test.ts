import { expect, test } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { forEachDyn } from "../fennic/dynamic.ts";
import { windowAtLeast } from "./windowSize.ts";

test("the width counts as wide enough from the limit on, and is told only when that changes", () => {
  const { style } = document.body;
  const resize = (width: number): void => {
    style.width = `${width}px`;
    window.dispatchEvent(new Event("resize"));
  };
  resize(700);
  const told: boolean[] = [];
  const [, end] = runCleanupScope(() => forEachDyn((isWide) => void told.push(isWide), windowAtLeast(768)));
  for (const width of [767, 768, 1200, 500]) resize(width);
  end();
  resize(900);
  style.width = "";
  expect(told).toEqual([false, true, false]);
});
