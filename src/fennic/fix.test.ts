/*
 * Checks that outputs fed back through root events return as inputs, for a single loop and for a
 * nested record of loops.
 */
import { expect, test } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { filterEvent, leftmost, newRootEvent, subscribeEvent } from "./event.ts";
import { fixFRP, fixRecord } from "./fix.ts";

test("an output comes back as the input, step by step, until the scope ends", () => {
  const outside = newRootEvent<number>();
  const seen: unknown[] = [];
  const [result, end] = runCleanupScope(() =>
    fixFRP<number, string>((input) => {
      subscribeEvent((value) => void seen.push(value), input);
      // Firing 0 sends 0 into the input, which yields 1, then 2, then 3, where the filter stops
      // the loop. Without that bound each round would cause another.
      return [leftmost([outside.event, filterEvent((value) => value < 3, input).map((value) => value + 1)]), "result"];
    }),
  );
  outside.fire(0);
  end();
  outside.fire(0);
  expect([result, seen]).toEqual(["result", [0, 1, 2, 3]]);
});

test("several loops in a record", () => {
  const outside = newRootEvent<number>();
  const seen: string[] = [];
  const loops = { number: newRootEvent<number>(), inner: { text: newRootEvent<string>() } };
  runCleanupScope(() =>
    fixRecord(loops, ({ number, inner }) => {
      subscribeEvent((value) => void seen.push(`number ${value}`), number);
      subscribeEvent((value) => void seen.push(`text ${value}`), inner.text);
      // The outputs mirror the shape of loops, since close looks each one up by its label. The 7
      // comes back as number before text is computed from it.
      return [{ number: outside.event, inner: { text: number.map((value) => `<${value}>`) } }, undefined];
    }),
  );
  outside.fire(7);
  expect(seen).toEqual(["number 7", "text <7>"]);
});
