/*
 * Checks which values observers of dynamics and events hear, in what order, and what becomes of
 * failures. A test builds nodes on roots, subscribes through logEvent or logChanges, writes to the
 * roots and compares the log. A write returns only after its effects have run, so the log can be
 * read right after it. Reported errors go to the same log, which shows their place among the
 * values.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { environment, runCleanupScope } from "../core/environment.ts";
import { replaceReport } from "../core/uncaught.ts";
import {
  combine,
  combineAll,
  constDyn,
  dynChanges,
  foldDyn,
  foldDynMaybe,
  forEachDyn,
  holdLastJustDyn,
  holdUniqDynBy,
  newRootDynamic,
  sampleDynOnEvent,
  sampleDynWith,
  subscribeDyn,
  switchEvent,
  uniqDyn,
  uniqDynBy,
  withPrevious,
} from "./dynamic.ts";
import type { Dynamic } from "./dynamic.ts";
import { filterMapEvent, leftmost, newRootEvent, subscribeEvent } from "./event.ts";
import type { Event } from "./event.ts";

let log: unknown[] = [];
let restore = (): void => {};
beforeEach(() => {
  log = [];
  restore = replaceReport((error) => void log.push(`uncaught ${(error as Error).message}`));
});
afterEach(() => restore());
const write = (value: unknown): void => void log.push(value);
/**
 * Subscribing needs a scope for its cleanup, so each call opens one and gives back the function
 * that ends it.
 */
const logEvent = (event: Event<unknown>): (() => void) => runCleanupScope(() => subscribeEvent(write, event))[1];
const logChanges = (dynamic: Dynamic<unknown>): (() => void) => logEvent(dynChanges(dynamic));
/** What was logged since the last look. */
const seen = (): unknown[] => log.splice(0);

test("an equal value is a change, unless a unique dynamic filters it", () => {
  const { dynamic, set, modify } = newRootDynamic<number | undefined>(1);
  logChanges(dynamic);
  logChanges(uniqDyn(dynamic).map((value) => `unique ${value}`));
  set(1);
  expect(seen()).toEqual([1]);
  modify((value) => value! + 1);
  expect(seen()).toEqual([2, "unique 2"]);
  set(undefined);
  expect(seen()).toEqual([undefined, "unique undefined"]);
});

test("a unique dynamic compares its value with the new one, a unique hold the new one with its value", () => {
  const { dynamic, set } = newRootDynamic(5);
  // Not symmetric, so the order of the arguments shows. From 5, uniqDynBy asks 5 > 7 and lets 7
  // through, then 7 > 3 and 7 > 4 hold those back. holdUniqDynBy asks 7 > 5 and stays at 5, then
  // takes 3 because 3 > 5 is false.
  const isGreater = (a: number, b: number): boolean => a > b;
  logChanges(uniqDynBy(isGreater, dynamic).map((value) => `rising ${value}`));
  logChanges(runCleanupScope(() => holdUniqDynBy(isGreater, dynamic))[0].map((value) => `falling ${value}`));
  for (const value of [7, 3, 4, 9]) set(value);
  expect(seen()).toEqual(["rising 7", "falling 3", "rising 9"]);
});

test("folds accumulate unobserved until their scope ends", () => {
  const { event, fire } = newRootEvent<number>();
  const [{ sum, odd }, end] = runCleanupScope(() => ({
    sum: foldDyn((payload: number, value: number) => value - payload, 0, event),
    odd: foldDynMaybe((payload: number, value: number) => (payload % 2 ? value + payload : undefined), 0, event),
  }));
  logChanges(odd);
  fire(5);
  fire(2);
  // The unobserved sum goes 0 - 5 = -5, then -5 - 2 = -7, kept up to date by fold's own
  // subscription. For the even 2 the step of odd gives undefined, so there is only one change.
  expect([sum.read(), odd.read(), seen()]).toEqual([-7, 5, [5]]);
  end();
  fire(1);
  // Reading connects sum again outside a graph phase, where its event doesn't count as changed, so
  // it keeps its value.
  expect(sum.read()).toBe(-7);
});

test("events that occur together", () => {
  const { dynamic, set } = newRootDynamic(1);
  const changes = dynChanges(dynamic);
  logEvent(
    leftmost([filterMapEvent((value) => (value > 2 ? "first" : undefined), changes), changes.map(() => "second")]),
  );
  logEvent(leftmost([]));
  logEvent(
    sampleDynWith(
      (value, payload) => `${value} at ${payload}`,
      dynamic.map((value) => value * 10),
      changes,
    ),
  );
  logEvent(sampleDynOnEvent(constDyn("constant"), changes));
  set(2);
  // Compared as sets because the order between separate subscriptions doesn't matter here. For 2
  // only the second source of leftmost occurs; for 3 both do, and the earlier in the list wins.
  expect(new Set(seen())).toEqual(new Set(["20 at 2", "constant", "second"]));
  set(3);
  expect(new Set(seen())).toEqual(new Set(["30 at 3", "constant", "first"]));
});

test("a switch passes on what the present event brings, and of a new one only what had been connected", () => {
  const [a, b] = [newRootEvent<string>(), newRootEvent<string>()];
  const which = newRootDynamic(a.event);
  logEvent(switchEvent(which.dynamic));
  a.fire("a1");
  b.fire("b1");
  which.set(b.event);
  a.fire("a2");
  b.fire("b2");
  expect(seen()).toEqual(["a1", "b2"]);

  const { dynamic, set } = newRootDynamic(0);
  const changes = dynChanges(dynamic);
  const fresh = changes.map(() => "fresh");
  logEvent(switchEvent(dynamic.map((value): Event<unknown> => (value % 2 ? changes : fresh))));
  set(1);
  expect(seen()).toEqual([1]);
  // Nothing kept fresh connected after the switch left it, so being connected now is no
  // occurrence. At 4 it is followed already and comes through.
  set(2);
  expect(seen()).toEqual([]);
  set(4);
  expect(seen()).toEqual(["fresh"]);
});

test("a bind that was read, ended and subscribed again follows its inner dynamic", () => {
  const [outer, inner] = [newRootDynamic(1), newRootDynamic(10)];
  const bound = outer.dynamic.bind((a) => inner.dynamic.map((b) => a + b));
  expect(bound.read()).toBe(11);
  logChanges(bound)();
  logChanges(bound);
  inner.set(20);
  outer.set(2);
  expect(seen()).toEqual([21, 22]);
  expect(bound.read()).toBe(22);
});

test("what stands further behind a switch waits too when that turns to a higher source", () => {
  const { dynamic, set } = newRootDynamic(0);
  const high = [1, 2, 3, 4, 5, 6].reduce((source) => source.map((value) => value), dynamic);
  const bound = dynamic.bind((value) => (value === 0 ? constDyn(0) : high));
  const behind = bound.map((value) => value);
  logChanges(combine(dynamic, behind, (now, followed) => `${followed} ${now}`));
  // combine has the root as a direct source and is queued by the write itself, while bound must
  // now wait for the sixth map. If only bound moved up, combine would run too early and log "0 1"
  // first.
  set(1);
  expect(seen()).toEqual(["1 1"]);
});

test("combining several", () => {
  const [a, b] = [newRootDynamic(1), newRootDynamic("x")];
  const all = combine(a.dynamic, b.dynamic, constDyn(true), (...values) => values.join());
  logChanges(all);
  a.set(2);
  expect([seen(), combineAll([a.dynamic, a.dynamic.map((value) => -value)]).read()]).toEqual([["2,x,true"], [2, -2]]);
  expect(combineAll([]).read()).toEqual([]);
});

test("what was there last", () => {
  const { dynamic, set } = newRootDynamic<string | undefined>(undefined);
  const [{ just, both }] = runCleanupScope(() => ({ just: holdLastJustDyn(dynamic), both: withPrevious(dynamic) }));
  const state = (): unknown[] => [just.read(), both.read().previous, both.read().current];
  expect(state()).toEqual([undefined, undefined, undefined]);
  set("a");
  set(undefined);
  // withPrevious takes undefined like any value and moves "a" to previous; holdLastJustDyn turns
  // it into none and stays at "a".
  expect(state()).toEqual(["a", "a", undefined]);
});

test("a handler runs at once and hears of the change that it causes; ended, it only finishes what is queued", () => {
  const { dynamic, set } = newRootDynamic(0);
  const [, end] = runCleanupScope(() =>
    forEachDyn((value) => {
      write(value);
      if (value === 0) set(1);
    }, dynamic),
  );
  expect(seen()).toEqual([0, 1]);
  const endFirst = logChanges(dynamic.map(() => "queued"));
  // Deeper nodes come later, so this handler runs before the one that it ends.
  const [, endLater] = runCleanupScope(() => subscribeEvent(endFirst, dynChanges(dynamic)));
  // The effect queue holds the handler itself, so endFirst can't withdraw "queued" for this write;
  // for 3 it is no longer queued.
  set(2);
  set(3);
  expect(seen()).toEqual([2, "queued", 3]);
  end();
  endLater();
  set(4);
  expect(seen()).toEqual([]);
});

test("results of a subscription: a change caused by a call wins over that call's result", () => {
  const { dynamic, set } = newRootDynamic(0);
  const [results] = runCleanupScope(() =>
    subscribeDyn((value) => {
      if (value % 2 === 0) set(value + 1);
      return `result ${value}`;
    }, dynamic),
  );
  // The call for 0 sets 1, whose handler writes "result 1" before the outer call returns. As
  // results then holds a value, "result 0" is dropped.
  expect(results.read()).toBe("result 1");
  logChanges(results);
  set(2);
  set(5);
  expect(seen()).toEqual(["result 3", "result 5"]);
});

test("effects run in the order they were queued, also those of a write inside an effect", () => {
  const [outer, inner] = [newRootDynamic(0), newRootDynamic(0)];
  runCleanupScope(() => {
    subscribeEvent((value) => {
      // This nested write puts "inner" behind the waiting "outer" and runs both before it returns,
      // so "written" comes last.
      inner.set(value);
      write("written");
    }, dynChanges(outer.dynamic));
    subscribeEvent(() => write("outer"), dynChanges(outer.dynamic));
    subscribeEvent(() => write("inner"), dynChanges(inner.dynamic));
  });
  outer.set(1);
  expect(seen()).toEqual(["outer", "inner", "written"]);
});

test("computations can't read, write or build", () => {
  const { dynamic, read, set } = newRootDynamic(1);
  const forbidden = [read, () => set(2), () => newRootEvent<void>().fire(), environment, () => logChanges(dynamic)];
  for (const call of forbidden) {
    // At 1 the node connects without failing. set(3) makes it fail when recomputed, and read()
    // after end() makes it fail while connecting, so each forbidden call is reported twice.
    const failing = dynamic.map((value) => (value === 1 ? 0 : call()));
    const end = logChanges(failing);
    set(3);
    end();
    expect(() => failing.read()).toThrow("Optional.fromSome: none");
    set(1);
  }
  const messages = [
    "read() isn't followed here",
    "set() has no place",
    "fire() has no place",
    "Nothing is being built",
  ];
  expect(seen().map(String)).toEqual(
    [...messages, "Nothing is being built"].flatMap(
      (text) => Array(2).fill(expect.stringContaining(text)) as unknown[],
    ),
  );
});

test("a failure is reported and everything else goes on", () => {
  const { dynamic, set } = newRootDynamic(1);
  const failing = dynamic.map((value) => {
    if (value === 2) throw new Error("computation");
    return value;
  });
  logChanges(failing);
  runCleanupScope(() =>
    subscribeEvent(() => {
      throw new Error("effect");
    }, dynChanges(dynamic)),
  );
  logChanges(dynamic.map((value) => `next ${value}`));
  set(2);
  // The graph phase ends before effects run, so the failed computation is reported first. Its node
  // keeps 1 because recompute returns without a change.
  expect([failing.read(), ...seen()]).toEqual([1, "uncaught computation", "uncaught effect", "next 2"]);
  set(3);
  expect(seen()).toEqual(["uncaught effect", "next 3", 3]);
});

test("a computation that fails on a source's old value, being new itself, is made again with the new one", () => {
  const { dynamic, set } = newRootDynamic({ names: ["a"], chosen: 0 });
  const names = dynamic.map((state) => state.names).map((all) => [...all]);
  logChanges(names.map(() => "names"));
  logChanges(dynamic.map(({ chosen }) => chosen).bind((i) => names.map((all) => all[i]!.toUpperCase())));
  // The map made for index 1 can be connected while names still holds only "a", where all[1] is
  // undefined and the call throws. During a graph phase connect queues such a node again instead
  // of reporting it, and the second attempt finds "b".
  set({ names: ["a", "b"], chosen: 1 });
  expect(seen()).toEqual(["names", "B"]);
});

test("a source that never changes keeps nothing of those who have left", () => {
  const { dynamic } = newRootDynamic(1);
  const mapped = dynamic.map((value) => value + 1);
  logChanges(dynamic.map(() => {}));
  for (let i = 0; i < 1000; i++) {
    mapped.read();
    const ends = [1, 2, 3].map(() => logChanges(dynamic.map(() => {})));
    for (const at of [1, 0, 2]) ends[at]!();
  }
  // Some 4,000 dependents have come and gone, ended out of order and without a write to the
  // source; only the first subscription's map may still count.
  expect(dynamic.node.references).toBe(1);
  expect(dynamic.node.dependents!.entries.length).toBeLessThan(10);
});

test("a deep chain is reported once", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { dynamic, set } = newRootDynamic(0);
  const chain = (length: number): Dynamic<number> =>
    Array.from({ length }).reduce<Dynamic<number>>((last) => last.map((value) => value + 1), dynamic);
  // The last map stands at the height of the chain's length, and queueing at height h needs h + 1
  // entries: 248 makes 249, while 249 makes 250 and warns. The queue never shrinks, so 300 passes
  // that mark without a second warning.
  for (const length of [248, 249, 300]) {
    logChanges(chain(length));
    set(0);
    expect(warn).toHaveBeenCalledTimes(length < 249 ? 0 : 1);
  }
  expect(warn).toHaveBeenCalledWith("Fennic: Node height reached 250");
  warn.mockRestore();
});
