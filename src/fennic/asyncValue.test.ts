/*
 * Checks which state wins when values that may be pending, failed or loaded are combined, and what
 * becomes of an error inside a loaded one. The two sources made at the top, one that never ends
 * and one that throws, are shared by the later tests. Only the first test has to wait for
 * promises.
 */
import { expect, test } from "vitest";
import type { Result } from "../core/result.ts";
import {
  applyAsyncDyn,
  applyAsyncEither,
  bimapAsyncEither,
  bindAsyncEither,
  chainEitherAsync,
  failAsyncEither,
  loadedAsyncDyn,
  loadedAsyncEither,
  mapAsyncEither,
  runAsyncValue,
} from "./asyncValue.ts";
import type { AsyncDyn, AsyncEither } from "./asyncValue.ts";

const show = (source: AsyncDyn<unknown>): string => {
  const state = source.read();
  return state.tag === "AsyncPending" ? "pending" : `${state.tag} ${JSON.stringify(state.contents)}`;
};
const pending = runAsyncValue<never>(() => new Promise(() => {}));
const failed = runAsyncValue<never>(() => {
  throw "broken";
});

test("a task's value or failure shows as soon as it is there", async () => {
  const later = runAsyncValue(() => Promise.resolve(1));
  const doomed = runAsyncValue(() => Promise.reject(new Error("offline")));
  expect([runAsyncValue(() => 1), later, doomed].map(show)).toEqual(["AsyncLoaded 1", "pending", "pending"]);
  // A timer comes after the promise callbacks that are already queued, so both outcomes are in by
  // then.
  await new Promise((resolve) => void setTimeout(resolve));
  expect(show(later)).toBe("AsyncLoaded 1");
  // JSON makes {} of an Error, so the state itself is compared and the message counts.
  expect(doomed.read()).toEqual({ tag: "AsyncFailed", contents: new Error("offline") });
});

test("the function's state comes before the value's", () => {
  const double = loadedAsyncDyn((value: number) => value * 2);
  const results = [
    applyAsyncDyn(double, loadedAsyncDyn(4)),
    applyAsyncDyn(pending, failed),
    applyAsyncDyn(double, failed),
  ];
  // The pending function hides the failed value, which shows once the function is loaded.
  expect(results.map(show)).toEqual(["AsyncLoaded 8", "pending", 'AsyncFailed "broken"']);
});

test("errors as results pass by what follows a success", () => {
  type Number = AsyncEither<string, number>;
  const good: Number = loadedAsyncEither(4);
  const bad: Number = failAsyncEither("refused");
  const half = (value: number): Result<number, string> =>
    value % 2 ? { ok: false, error: "odd" } : { ok: true, value: value / 2 };
  const operations: readonly ((source: Number) => AsyncDyn<Result<unknown, unknown>>)[] = [
    (source) => mapAsyncEither((value) => value + 1, source),
    (source) =>
      bimapAsyncEither(
        (error) => error.length,
        (value) => -value,
        source,
      ),
    (source) => chainEitherAsync(half, source),
    (source) => bindAsyncEither(source, (value) => loadedAsyncDyn(half(value + 1))),
    (source) =>
      applyAsyncEither(
        loadedAsyncEither((value: number) => [value]),
        source,
      ),
    (source) => applyAsyncEither(failAsyncEither("first") as AsyncEither<string, (value: number) => number>, source),
  ];
  const outcome = (source: AsyncDyn<Result<unknown, unknown>>): unknown => {
    const state = source.read();
    if (state.tag !== "AsyncLoaded") return state.tag;
    return state.contents.ok ? state.contents.value : [state.contents.error];
  };
  // The columns are good, bad and pending. From 4, bind gets half(5), which is odd; 7 is the
  // length of "refused". In the last row the function's error replaces 4 and "refused", but a
  // pending value stays pending, because that error is brought in by a map over loaded values.
  expect(operations.map((operation) => [good, bad, pending].map((source) => outcome(operation(source))))).toEqual([
    [5, ["refused"], "AsyncPending"],
    [-4, [7], "AsyncPending"],
    [2, ["refused"], "AsyncPending"],
    [["odd"], ["refused"], "AsyncPending"],
    [[4], ["refused"], "AsyncPending"],
    [["first"], ["first"], "AsyncPending"],
  ]);
});
