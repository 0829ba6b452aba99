import { expect, test } from "vitest";
import { runCleanupScope } from "../../../core/environment.ts";
import type { Task } from "../../../core/task.ts";
import { newRootEvent, subscribeEvent } from "../../../fennic/event.ts";
import { requestWithLoading } from "./requestWithLoading.ts";

test("loading lasts until the last request has ended, and a page that has gone stops none", async () => {
  const requests = newRootEvent<Task<string>>();
  const heard: string[] = [];
  const [loading, leave] = runCleanupScope(() => {
    const made = requestWithLoading(requests.event);
    subscribeEvent((value) => void heard.push(value), made.result);
    return made.loading;
  });
  const answers: ((value: string) => void)[] = [];
  const answer = async (i: number): Promise<boolean> => {
    answers[i]!(`answer ${i}`);
    await new Promise((done) => setTimeout(done));
    return loading.read();
  };
  const signals: AbortSignal[] = [];
  for (let i = 0; i < 3; i++) {
    requests.fire((signal) => {
      signals.push(signal);
      return new Promise((resolve) => answers.push(resolve));
    });
  }
  expect([loading.read(), await answer(1), await answer(0)]).toEqual([true, true, true]);
  leave();
  expect([await answer(2), heard, signals.some(({ aborted }) => aborted)]).toEqual([
    false,
    ["answer 1", "answer 0"],
    false,
  ]);
});
