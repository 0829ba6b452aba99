/*
 * Measures two kinds of touch on a page with a large menu beside a cart, each as a ratio to a busy
 * wait of 16 ms. The limits therefore read as frames: fewer than 3 for a tap on a dish, fewer than
 * 6 for a change of view and back.
 */
import { beforeEach, expect, test } from "vitest";
import { ratio } from "../../../../scripts/ratio.ts";
import { el } from "../../../fennic/dom/builder.ts";
import { attr } from "../../../fennic/dom/props.ts";
import { build, find } from "../../../ui/testPage.fixture.ts";
import { cartPanel } from "../cartPanel/cartPanel.ts";
import { largeMenu, openTiles } from "./tilesMenu.fixture.ts";
import { tilesMenu } from "./tilesMenu.ts";

/** As long as a screen shows one picture. */
function frame(): void {
  // Waits by spinning, so that the yardstick takes up its time synchronously like the work it is
  // compared with.
  const end = performance.now() + 16;
  while (performance.now() < end);
}

const tile = (place: number): HTMLElement =>
  document.querySelectorAll<HTMLElement>(".tilesmenu__products [title]")[place]!;
/** Touches it and lays the page out again. */
function touch(element: HTMLElement): void {
  element.click();
  // Reading a box forces the pending layout, so its cost falls inside the measured touch.
  document.body.getBoundingClientRect();
}

beforeEach(() =>
  build(() => {
    const { env, panel } = openTiles({ menu: largeMenu });
    el("div", [attr("style", "display: grid; grid-template-columns: 1fr 24rem; height: 600px")], () => {
      // Dishes that would open the item creator go into the cart as well.
      tilesMenu({ ...env, editNewItem: env.addNewItem });
      cartPanel(panel);
    });
  }),
);

test("a tap on one of 1,500 dishes, 20 of them in the cart / a frame", async (measured) => {
  // Tiles further down are built bit by bit; waiting for this one keeps most of that work out of
  // the measurement.
  await expect.poll(() => tile(1400)).toBeDefined();
  const dishes = Array.from({ length: 20 }, (_, i) => tile(i * 7));
  for (const dish of dishes) dish.click();
  expect(document.querySelectorAll(".cart-line")).toHaveLength(20);
  let tapped = 0;
  expect(ratio(measured, () => touch(dishes[tapped++ % 20]!), frame)).toBeLessThan(3);
});

test("all 1,500 dishes in place of a section / a frame", (measured) => {
  const [one, all] = ["Section 7", "All"].map((name) => find(`.tilesmenu__sections [title="${name}"]`));
  const change = (): void => {
    touch(one!);
    touch(all!);
  };
  expect(ratio(measured, change, frame)).toBeLessThan(6);
});
