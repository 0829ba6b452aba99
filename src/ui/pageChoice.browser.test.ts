import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { Day } from "../core/day.ts";
import { el, text } from "../fennic/dom/builder.ts";
import { newSlot } from "../fennic/dom/slot.ts";
import { onDomClickRun } from "../fennic/dom/props.ts";
import { refLike } from "../form/fieldOperations.ts";
import { mdcDateSelect } from "../form/mdcSelect.ts";
import { newPageChoice } from "./pageChoice.ts";
import { build, find, wait } from "./testPage.fixture.ts";

/** A page that is built anew with each day, as a report is. */
function reportPage() {
  const seen: string[] = [];
  const page = build(newSlot);
  const open = (day: Day): void => {
    seen.push(day);
    page.replace(() => {
      mdcDateSelect({ field: refLike(newPageChoice(day, open)), label: "Day" });
      el("button", [onDomClickRun(() => seen.push("printed"))], () => text("Print"));
    });
  };
  open("2024-03-05" as Day);
  return { seen, leave: () => page.replace(() => {}) };
}

test("a button pressed right after a date was typed gets its click before the page is built anew", async () => {
  const { seen } = reportPage();
  find("input").focus();
  await userEvent.keyboard("04");
  await userEvent.click(find("button"));
  await expect.poll(() => seen).toEqual(["2024-03-05", "printed", "2024-04-05"]);
});

test("a page that is left with half a change opens no other", async () => {
  const { seen, leave } = reportPage();
  find("input").focus();
  await userEvent.keyboard("04");
  leave();
  await wait(50);
  expect(seen).toEqual(["2024-03-05"]);
});
