import { afterEach, beforeEach, expect, test } from "vitest";
import { environment, onCleanup, runCleanupScope, within } from "./environment.ts";
import { replaceReport } from "./uncaught.ts";

let log: string[] = [];
let restore = (): void => {};
beforeEach(() => {
  log = [];
  restore = replaceReport((error) => void log.push(`uncaught ${String(error)}`));
});
afterEach(() => restore());
const logged = (text: string) => (): void => void log.push(text);

test("a scope ends in the order of its registrations, nested scopes at their place, late ones included, each time again", () => {
  const [{ cleanups }, end] = runCleanupScope(() => {
    onCleanup(logged("a"));
    const [result, endInner] = runCleanupScope(() => {
      onCleanup(logged("b1"));
      onCleanup(logged("b2"));
      return "inner";
    });
    expect(result).toBe("inner");
    onCleanup(endInner);
    onCleanup(logged("c"));
    return environment();
  });
  cleanups.push(logged("late"));
  expect(log).toEqual([]);
  end();
  end();
  expect(log.join(" ")).toBe("a b1 b2 c late a b1 b2 c late");
});

test("a cleanup that fails is reported and the others run; in cleanups nothing can be built", () => {
  const [, end] = runCleanupScope(() => {
    onCleanup(() => onCleanup(logged("never")));
    onCleanup(logged("next"));
  });
  runCleanupScope(end);
  expect(log).toEqual([
    "uncaught Error: Nothing is being built here: take a slot while building and fill it now",
    "next",
  ]);
});

test("a body that throws leaves nothing behind, and the environment around it stands again", () => {
  const failing = (): void => {
    onCleanup(logged("released"));
    throw new Error("broken");
  };
  runCleanupScope(() => {
    const around = environment();
    expect(() => runCleanupScope(failing)).toThrow("broken");
    expect(environment()).toBe(around);
  });
  expect(log).toEqual(["released"]);
});

test("nothing can be built outside a build or while computing", () => {
  expect(() => onCleanup(logged("never"))).toThrow("Nothing is being built here");
  within("computing", () => expect(() => runCleanupScope(() => {})).toThrow("Nothing is being built here"));
});
