/*
 * Bounds the cost of the graph by measuring pairs of actions with ratio: writes against the same
 * calls from plain arrays, connecting against writing, and worn nodes against fresh ones. The
 * tests share the functions, the handlers that add to sum, and the counter next, which gives
 * successive writes different values.
 */
import { expect, test } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { ratio } from "../../scripts/ratio.ts";
import { newRootDynamic } from "./dynamic.ts";
import { dynChanges } from "./dynamic.ts";
import { newRootEvent, subscribeEvent } from "./event.ts";
import type { Event } from "./event.ts";

let sum = 0;
const functions: readonly ((x: number) => number)[] = [
  (x) => x + 1,
  (x) => x - 1,
  (x) => x ^ 5,
  (x) => (x * 3) | 0,
  (x) => x & 0xffff,
  (x) => (x > 100 ? x - 100 : x),
  (x) => x >> 1,
];
const handlers: readonly ((x: number) => void)[] = functions.map((f) => (x: number) => void (sum += f(x)));
const thousand = Array.from({ length: 1000 }, (_, i) => i);
const functionAt = thousand.map((i) => functions[i % functions.length]!);
const handlerAt = thousand.map((i) => handlers[i % handlers.length]!);
let next = 0;

/**
 * Must run inside a scope, whose end removes all thousand subscriptions together with their map
 * nodes' connections.
 */
const subscribeAll = (root: Event<number>): void =>
  thousand.forEach((i) => subscribeEvent(handlerAt[i]!, root.map(functionAt[i]!)));

test("write to a root with 1,000 mapped subscriptions / the same calls from an array", (context) => {
  const { event, fire } = newRootEvent<number>();
  const [, end] = runCleanupScope(() => subscribeAll(event));
  const calls = (): void => {
    const value = next++;
    for (let i = 0; i < 1000; i++) handlerAt[i]!(functionAt[i]!(value));
  };
  expect(ratio(context, () => fire(next++), calls)).toBeLessThan(4);
  end();
});

test("write to a chain of 1,000 maps / the same calls from an array", (context) => {
  const { dynamic, set } = newRootDynamic(0);
  // Each map is the only source of the next, so a write passes through a thousand heights with one
  // node at each.
  const last = functionAt.reduce((chain, f) => chain.map(f), dynamic);
  const [, end] = runCleanupScope(() => subscribeEvent(handlerAt[0]!, dynChanges(last)));
  const calls = (): void => {
    let value = next++;
    for (const f of functionAt) value = f(value);
    handlerAt[0]!(value);
  };
  expect(ratio(context, () => set(next++), calls)).toBeLessThan(6);
  end();
});

test("making and ending 1,000 mapped subscriptions / a write to them", (context) => {
  const { event, fire } = newRootEvent<number>();
  const [, end] = runCleanupScope(() => subscribeAll(event));
  // Until it is fired a root event holds none, and applyToFirst then returns without calling its
  // function, which would leave that work out of the measurement.
  const other = newRootEvent<number>();
  other.fire(0); // so that connecting computes
  const makeAndEnd = (): void => runCleanupScope(() => subscribeAll(other.event))[1]();
  expect(ratio(context, makeAndEnd, () => fire(next++))).toBeLessThan(5);
  end();
});

test("last of 100,000 reads of an unobserved dynamic / the first ones", (context) => {
  const fresh = newRootDynamic(0).dynamic.map((x) => x + 1);
  const { dynamic } = newRootDynamic(0);
  const worn = dynamic.map((x) => x + 1);
  // Keeps the source connected, so each read of worn adds a dependent to the same list and removes
  // it again. If entries piled up there, the later reads would slow down.
  const [, end] = runCleanupScope(() => subscribeEvent(handlerAt[0]!, dynChanges(dynamic)));
  for (let i = 0; i < 100_000; i++) worn.read();
  expect(
    ratio(
      context,
      () => worn.read(),
      () => fresh.read(),
    ),
  ).toBeLessThan(2);
  end();
});
