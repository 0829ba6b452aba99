/*
 * Plays a user, a backend and live data against one call and compares the order of all that is
 * heard. The helper keeps each started task open until the test answers it, so presses, live data
 * and leaving the page can come in between. Answers go to the oldest open task first, even when
 * its call has ended by other means.
 */
import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import type { Result } from "../core/result.ts";
import { replaceReport } from "../core/uncaught.ts";
import { newCall } from "./call.ts";
import { onceJustDyn } from "./dynamic.ts";
import { newRef } from "./ref.ts";

type Answer = Result<string, string>;
const settled = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

/** A page with one call, which the test answers, and all that it says and does. `isEffect` tells what the live data show. */
function open(isEffect?: (live: string, name: string) => boolean) {
  const heard: string[] = [];
  const answers: ((answer: Answer | Error) => void)[] = [];
  const live = newRef<string | undefined>(undefined);
  const note = (what: string) => (text: string) => void heard.push(`${what} ${text}`);
  const [call, leave] = runCleanupScope(() =>
    newCall(
      (name: string) => {
        heard.push(`start ${name}`);
        return new Promise<Answer>((resolve, reject) =>
          answers.push((answer) => (answer instanceof Error ? reject(answer) : resolve(answer))),
        );
      },
      {
        tell: note("tell"),
        failed: note("failed"),
        done: note("done"),
        follow: note("follow"),
        ...(isEffect && {
          // Without live data there is no effect, whatever the predicate says.
          effect: (name) => live.dynamic.map((now) => (now !== undefined && isEffect(now, name) ? now : undefined)),
        }),
      },
    ),
  );
  // Takes what was heard out of the log, so the next expectation begins with an empty one.
  const answer = async (given: Answer | Error): Promise<readonly string[]> => {
    answers.shift()!(given);
    await settled();
    return heard.splice(0);
  };
  return { call, leave, answer, live, heard };
}
const ok: Answer = { ok: true, value: "paid" };
const lost: Answer = { ok: false, error: "offline" };

test("one at a time, also after a failure or a mistake in the program", async () => {
  const restore = replaceReport(() => {});
  const { call, answer } = open();
  call.run("a");
  call.run("b");
  expect(call.isRunning.read()).toBe(true);
  // "b" came while "a" ran and left no trace: it is dropped, not queued.
  expect(await answer(ok)).toEqual(["start a", "follow paid", "done paid"]);
  call.run("c");
  expect(await answer(lost)).toEqual(["start c", "failed offline"]);
  call.run("d");
  expect(await answer(new Error("mistake"))).toEqual(["start d"]);
  expect(call.isRunning.read()).toBe(false);
  restore();
});

test("a reaction can run it anew, and comes before whatever waits for the end", async () => {
  const heard: string[] = [];
  const [call] = runCleanupScope(() =>
    newCall(async (name: string) => ({ ok: true, value: name }) as const, {
      tell: () => {},
      done(name) {
        heard.push(name);
        if (name === "a") call.run("b");
      },
    }),
  );
  call.run("a");
  // This has to follow the start of "a": before it the call is idle, and the promise would resolve
  // at once.
  const idle = call.isRunning.map((isRunning) => (isRunning ? undefined : true));
  void new Promise((resolve) => onceJustDyn(resolve, idle)).then(() => heard.push("end of a"));
  await settled();
  // The promise resolves when isRunning turns false, but what waits for it runs as a microtask. By
  // then done("a") has run and started "b", whose own answer takes longer.
  expect(heard).toEqual(["a", "end of a", "b"]);
});

test("what was begun goes on when the page has gone, and staff hear of a failure where they are then", async () => {
  const { call, answer, leave } = open();
  leave();
  call.run("a");
  expect(await answer(ok)).toEqual(["start a", "follow paid"]);
  call.run("b");
  expect(await answer(lost)).toEqual(["start b", "tell offline"]);
});

test("the live data count more than a lost answer: what follows comes once, now or later", async () => {
  const { call, answer, live, heard, leave } = open(() => true);
  call.run("a");
  live.write("live");
  // The lost answer finds "live" there already, so the call succeeds with that value and no
  // failure is heard.
  expect(await answer(lost)).toEqual(["start a", "follow live", "done live"]);
  live.write("again");
  live.write(undefined);
  call.run("b");
  expect(await answer(lost)).toEqual(["start b", "failed offline"]);
  // After its failure "b" still waits for the live data. This run ends that wait; otherwise the
  // next write would be heard as the success of "b".
  call.run("c");
  live.write("live");
  expect(await answer(ok)).toEqual(["start c", "follow paid", "done paid"]);
  live.write(undefined);
  call.run("d");
  await answer(lost);
  // The wait of "d" outlasts the page because there is a follow; done stays silent, and "later"
  // finds nothing waiting.
  leave();
  live.write("late");
  live.write("later");
  expect(heard).toEqual(["follow late"]);
});

test("an answer that doesn't come isn't waited for once the live data show the success", async () => {
  vi.useFakeTimers();
  const { call, answer, live, heard } = open(() => true);
  call.run("a");
  live.write("live");
  // One millisecond short of the 10,000 that an answer may take, the live data don't count yet.
  vi.advanceTimersByTime(9_999);
  expect([call.isRunning.read(), heard]).toEqual([true, ["start a"]]);
  vi.advanceTimersByTime(1);
  expect([call.isRunning.read(), heard]).toEqual([false, ["start a", "follow live", "done live"]]);
  live.write(undefined);
  call.run("b");
  // The helper waits with a real timer, which would never fire while the timers are faked.
  vi.useRealTimers();
  expect(await answer(lost)).toEqual(["start a", "follow live", "done live", "start b"]); // it was that of the first
  expect(call.isRunning.read()).toBe(true);
  expect(await answer(ok)).toEqual(["follow paid", "done paid"]);
});

test("a press counts once the live data show what the running call has done, unless it is the same one again", async () => {
  const { call, answer, live, heard } = open((now, name) => now === name);
  call.run("a");
  call.run("b");
  live.write("a");
  // This press first ends the running "a" by its effect. As that effect is also what the press
  // asks for, nothing new starts.
  call.run("a");
  expect([heard.splice(0), call.isRunning.read()]).toEqual([["start a", "follow a", "done a"], false]);
  call.run("c");
  live.write("c");
  // The same press with another argument: "c" ends, and since the live data show "c" and not "d",
  // a new call starts.
  call.run("d");
  expect(heard.splice(0)).toEqual(["start c", "follow c", "done c", "start d"]);
  expect([await answer(ok), await answer(lost), call.isRunning.read()]).toEqual([[], [], true]); // those of "a" and "c"
  expect(await answer(ok)).toEqual(["follow paid", "done paid"]);
});
