import { expect, test } from "vitest";
import { onCleanup } from "../core/environment.ts";
import { text } from "../fennic/dom/builder.ts";
import { newSlot } from "../fennic/dom/slot.ts";
import { newRootEvent } from "../fennic/event.ts";
import type { Event } from "../fennic/event.ts";
import { composePage, runPageUntilResult } from "./pageFlow.ts";
import { build } from "./testPage.fixture.ts";

const never = new AbortController().signal;

test("a flow gets each page's first result; the page stays until the next one", async () => {
  const slot = build(newSlot);
  const ended: string[] = [];
  const { event, fire } = newRootEvent<number>();
  const page = (name: string): (() => Event<number>) =>
    composePage(
      () => {
        onCleanup(() => ended.push(name));
        return { view: { name }, finish: event };
      },
      (view) => text(view.name),
    );
  const first = runPageUntilResult(slot, page("one"), never);
  fire(1);
  fire(2);
  expect(await first).toBe(1);
  expect([document.body.innerText.trim(), ended]).toEqual(["one", []]);
  const second = runPageUntilResult(slot, page("two"), never);
  fire(3);
  expect(await second).toBe(3);
  expect([document.body.innerText.trim(), ended]).toEqual(["two", ["one"]]);
});

test("a flow that is killed gets nothing more", async () => {
  const slot = build(newSlot);
  const control = new AbortController();
  const { event, fire } = newRootEvent<number>();
  const result = runPageUntilResult(slot, () => event, control.signal);
  control.abort(new Error("Cancelled"));
  fire(1);
  await expect(result).rejects.toThrow("Cancelled");
  await expect(runPageUntilResult(slot, () => event, control.signal)).rejects.toThrow("Cancelled");
});
