import { expect, test } from "vitest";
import { runBuilder, text } from "../fennic/dom/builder.ts";
import { withClass } from "../fennic/dom/props.ts";
import { newRef } from "../fennic/ref.ts";
import { makeTile, selectableTilesGrid, tilesGrid, tilesHeading } from "./tiles.ts";
import type { TilesGridItem, TileValue } from "./tiles.ts";

const tile = <V>(name: string, value: V) => makeTile({ widget: () => text(name), value, tooltip: name, testId: name });
const marked = (page: Element): readonly string[] =>
  [...page.querySelectorAll(".tilesgrid__tile--selected")].map((element) => element.textContent);

test("the tiles whose value is chosen are marked; others act or do nothing", () => {
  const page = document.createElement("div");
  const selection = newRef<{ readonly minutes: number } | undefined>(undefined);
  let opened = 0;
  const minutes = (count: number) =>
    tile<TileValue<{ readonly minutes: number }>>(`${count}`, { tag: "Select", value: { minutes: count } });
  const [, end] = runBuilder(page, () =>
    selectableTilesGrid({
      same: (a, b) => a.minutes === b.minutes,
      selection,
      items: [
        minutes(10),
        minutes(20),
        minutes(20),
        tilesHeading(() => text("more")),
        tile("other", { tag: "Action", run: () => void (opened += 1) }),
      ],
    }),
  );
  const click = (i: number): void => (page.firstElementChild!.children[i] as HTMLElement).click();
  expect(marked(page)).toEqual([]);
  click(1);
  expect(marked(page)).toEqual(["20", "20"]);
  click(3);
  click(4);
  expect([marked(page), opened]).toEqual([["20", "20"], 1]);
  const other = page.querySelector<HTMLElement>("[data-field-id=other]")!;
  other.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
  expect(opened).toBe(2);
  selection.write(undefined);
  expect(marked(page)).toEqual([]);
  end();
});

test("a plain grid follows its items and keeps the last value touched", () => {
  const page = document.createElement("div");
  const target = newRef<string | undefined>(undefined);
  const items = newRef<readonly TilesGridItem<string>[]>([
    tile("Soup", "soup"),
    makeTile({ widget: () => {}, value: "x", tooltip: "" }),
  ]);
  const [, end] = runBuilder(page, () => tilesGrid(items.dynamic, target, [withClass("tilesgrid--wide_columns")]));
  const bare = page.querySelectorAll(".tilesgrid__tile")[1]!;
  expect(page.firstElementChild!.className).toContain("tilesgrid--wide_columns");
  expect([bare.hasAttribute("data-field-id"), bare.hasAttribute("style")]).toEqual([false, false]);
  page.querySelector<HTMLElement>("[data-field-id=Soup]")!.click();
  items.write([tilesHeading(() => text("Pizza"))]);
  expect([target.read(), page.textContent, page.querySelectorAll(".tilesgrid__separator").length]).toEqual([
    "soup",
    "Pizza",
    1,
  ]);
  end();
});
