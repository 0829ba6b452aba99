import { expect, test } from "vitest";
import { runBuilder, text } from "../fennic/dom/builder.ts";
import { newRef } from "../fennic/ref.ts";
import { swipeableView } from "./swipeableView.ts";

const tabs = ["a", "b", "c"].map((key) => ({
  key,
  columns: [
    { ratio: 65, scrollable: false, widget: () => text(key) },
    { ratio: 35, minWidth: 280, scrollable: true, widget: () => text("cart") },
  ],
}));

function openView(first: string) {
  const page = document.createElement("div");
  page.style.width = "200px";
  document.body.append(page);
  const current = newRef(first);
  const [, end] = runBuilder(page, () => swipeableView({ same: (a, b) => a === b, current, tabs }));
  const touch = (type: string, x = 0, y = 0): void => {
    const target = page.firstElementChild!;
    const touches = [new Touch({ identifier: 0, target, pageX: 100 + x, pageY: 100 + y })];
    target.dispatchEvent(new TouchEvent(type, { touches }));
  };
  /** Moves the finger by shares of the view's width. */
  const drag = (...places: readonly (readonly [x: number, y: number])[]): void => {
    touch("touchstart");
    for (const [x, y] of places) touch("touchmove", x * 2, y * 2);
  };
  const views = (): readonly HTMLElement[] => [...page.querySelectorAll<HTMLElement>(".swipeable__view")];
  const close = (): void => {
    end();
    page.remove();
  };
  return { current, touch, drag, views, close };
}

test.each([
  [
    "a small move",
    "b",
    [
      [-3, 0],
      [3, 0],
    ],
    "b",
  ],
  [
    "less than a fifth",
    "b",
    [
      [-5, 0],
      [-15, 0],
    ],
    "b",
  ],
  [
    "to the left",
    "b",
    [
      [-5, 0],
      [-25, 0],
    ],
    "c",
  ],
  [
    "far to the left",
    "a",
    [
      [-5, 0],
      [-80, 0],
    ],
    "b",
  ],
  [
    "two tabs",
    "a",
    [
      [-5, 0],
      [-125, 0],
    ],
    "c",
  ],
  [
    "to the right",
    "b",
    [
      [5, 0],
      [25, 0],
    ],
    "a",
  ],
  [
    "beyond the end",
    "c",
    [
      [-5, 0],
      [-60, 0],
    ],
    "c",
  ],
  [
    "beyond the start",
    "a",
    [
      [5, 0],
      [60, 0],
    ],
    "a",
  ],
  [
    "down first",
    "b",
    [
      [-5, 9],
      [-60, 0],
    ],
    "b",
  ],
] as const)("%s from %s", (_, first, places, last) => {
  const { current, touch, drag, views, close } = openView(first);
  drag(...places);
  touch("touchend");
  expect(current.read()).toBe(last);
  expect(views()[0]!.style.transform).toBe(`translateX(${-100 * ["a", "b", "c"].indexOf(last)}%)`);
  close();
});

test("the strip follows the finger until somebody else changes the tab", () => {
  const { current, touch, drag, views, close } = openView("b");
  drag([-5, 0], [-30, 0]);
  expect(views().map((view) => view.style.transform)).toEqual(Array(3).fill("translateX(-130%)"));
  current.write("a");
  expect(views()[0]!.style.transform).toBe("translateX(0%)");
  touch("touchmove", -100);
  touch("touchcancel");
  expect(current.read()).toBe("a");
  close();
});

test("an unknown key shows nothing; columns share the width by their ratio", () => {
  const { current, views, close } = openView("z");
  expect(views()).toEqual([]);
  current.write("c");
  expect(views().map((view) => view.inert)).toEqual([true, true, false]);
  const [first, second] = views()[2]!.children as unknown as HTMLElement[];
  expect([first!.style.flexBasis, first!.style.overflowY, first!.style.minWidth]).toEqual(["65%", "hidden", ""]);
  expect([second!.style.flexBasis, second!.style.overflowY, second!.style.minWidth]).toEqual([
    "35%",
    "scroll",
    "280px",
  ]);
  close();
});
