/*
 * Runs a schedule on a clock moved by hand, so minutes pass without waiting. The action notes its
 * configuration and starting second, and the tests compare these notes with the times expected
 * from a pause of 60 seconds after each run of 5. Console lines are collected too, as they show
 * the order of steps that the notes can't.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { handClock } from "./handClock.fixture.ts";
import { startSchedule } from "./schedule.ts";
import { delay } from "./timer.ts";

const minute = 60_000;
let lines: string[];
beforeEach(() => {
  lines = [];
  for (const level of ["log", "error"] as const)
    vi.spyOn(console, level).mockImplementation((line) => lines.push(line));
});
afterEach(() => vi.restoreAllMocks());

/** A schedule whose runs take five seconds; gives the seconds at which they started, with their configuration. */
function slowSchedule(run: () => void = () => {}) {
  const clock = handClock();
  const start = clock.now();
  const runs: string[] = [];
  let running = 0;
  const schedule = startSchedule({
    name: "Jobs",
    timer: clock.timer,
    interval: minute,
    configuration: "a",
    async action(configuration, signal) {
      expect(++running).toBe(1);
      runs.push(`${configuration}${(clock.now() - start) / 1000}`);
      await delay(clock.timer, 5000, signal);
      // Counts down before `run` may throw, or the next run after a failure would look like an
      // overlap.
      running -= 1;
      run();
    },
  });
  return { ...clock, schedule, runs };
}

test("pauses from the end of a run to the start of the next, also after a failure", async () => {
  const { schedule, runs, pass } = slowSchedule(() => {
    throw new Error("Broken");
  });
  await pass(minute);
  expect(runs).toEqual([]);
  schedule.rush();
  await pass(6000);
  schedule.reconfigure("b");
  await pass(2 * minute);
  // The rush at 60 ends at 65, and 60 seconds later the next run gets "b", set at 66.
  expect(runs).toEqual(["a60", "b125"]);
  expect(lines[2]).toMatch(/^\[Timer\] Schedule 'Jobs' failed to execute action with an error: Error: Broken\n/);
});

test("rushes follow each other and leave one chain", async () => {
  const { schedule, runs, pass } = slowSchedule();
  schedule.rush();
  schedule.rush();
  await pass(3 * minute);
  // The first rush arms a timeout for 65, but the second has begun a new generation by then, so
  // only the one for 70 runs.
  expect(runs).toEqual(["a0", "a5", "a70", "a135"]);
});

test("a stop waits for the run; the armed timeout then ends without one", async () => {
  const { schedule, runs, pass, pending } = slowSchedule();
  schedule.rush();
  await pass(1000);
  schedule.stop();
  await pass(2 * minute);
  expect(runs).toEqual(["a0"]);
  expect(pending()).toBe(0);
  expect(lines.map((line) => line.replace("[DEBUG] [Timer] Schedule 'Jobs' ", ""))).toEqual([
    "rushing",
    "executing action",
    "stopping",
    "succeeded to execute action",
    "rushed",
    "stopped",
    "time interval reached, waiting for running action to complete",
    "time interval reached, no action running",
  ]);
  schedule.rush();
  await pass(minute);
  // A stop isn't final: a rush at 121 runs at once.
  expect(runs).toEqual(["a0", "a121"]);
});
