import { expect, test } from "vitest";
import { inOwnTurn, isInUse } from "./turns.ts";

test("tasks for one subject run in the order of their calls, whatever becomes of those before", async () => {
  const heard: string[] = [];
  const ends: (() => void)[] = [];
  const run = (subject: string, name: string, signal?: AbortSignal): Promise<void> =>
    inOwnTurn(
      subject,
      async () => {
        heard.push(name);
        await new Promise<void>((resolve) => ends.push(resolve));
        if (name === "a") throw new Error(name);
      },
      signal,
    );
  const control = new AbortController();
  const [a, b, c, d] = [
    run("oven", "a"),
    run("oven", "b", control.signal),
    run("oven", "c", control.signal),
    run("oven", "d"),
  ];
  const other = run("till", "other");
  await Promise.resolve();
  expect(heard.splice(0)).toEqual(["a", "other"]);
  ends.shift()!();
  await expect(a).rejects.toThrow("a");
  expect(heard.splice(0)).toEqual(["b"]);
  control.abort(new Error("Cancelled"));
  await expect(b).rejects.toThrow("Cancelled");
  await expect(c).rejects.toThrow("Cancelled");
  expect([heard, isInUse("oven")]).toEqual([[], true]); // the killed one hasn't ended yet
  for (const end of ends.splice(0)) end();
  await other;
  await expect.poll(() => heard).toEqual(["d"]);
  ends.shift()!();
  await d;
  expect([isInUse("oven"), isInUse("till")]).toEqual([false, false]);
});
