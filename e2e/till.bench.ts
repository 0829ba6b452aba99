import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import { largeMenu } from "../src/features/till/menu/tilesMenu.fixture.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { go } from "./page.ts";

let terminal: Terminals;
let page: Page;
beforeAll(async () => {
  terminal = await openTerminals();
  terminal.world.menus.set(sampleRestaurantId, largeMenu);
  page = await terminal.openAs("manager");
  await go(page, "CurrentOrders");
}, 60_000);
afterAll(() => terminal.close());

interface Step {
  readonly prepare: () => Promise<void>;
  /** Scripts for the page. */
  readonly act: string;
  readonly isDone: string;
  readonly undo: string;
}
/** The milliseconds until the page shows what comes of the act: the middle one of nine runs. */
async function timeOf({ act, isDone, undo }: Step): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < 9; i++) {
    const time = await page.evaluate<number>(`(async () => {
      const start = performance.now();
      ${act};
      while (!(${isDone})) await new Promise((done) => setTimeout(done));
      await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
      return performance.now() - start;
    })()`);
    times.push(time);
    await page.evaluate(undo);
    await page.waitForTimeout(400);
  }
  return times.sort((a, b) => a - b)[4]!;
}

const all = (selector: string) => `document.querySelectorAll(${JSON.stringify(selector)})`;
const route = `NewOrder?fulfillmentMethod=Takeaway&mRestaurantId=${sampleRestaurantId}`;
const dishes = all(".tilesmenu__products [role=button]");
const units = `[...${all(".cart-line__quantity")}].reduce((sum, { textContent }) => sum + parseInt(textContent), 0)`;
const tapOnSection = (name: string) => `document.querySelector('.tilesmenu__sections [title="${name}"]').click()`;

const enter = `location.hash = "${route}"`;
const leave = 'location.hash = "CurrentOrders"';
/** The till with all its dishes. */
const open = async (): Promise<void> => {
  await page.evaluate(enter);
  await expect.poll(() => page.evaluate(`${dishes}.length`)).toBe(1500);
};

const steps: readonly (readonly [name: string, limit: number, step: Step])[] = [
  ["the till opens", 300, { prepare: async () => {}, act: enter, isDone: `${dishes}.length > 50`, undo: leave }],
  [
    "another section is there",
    100,
    { prepare: open, act: tapOnSection("Section 7"), isDone: `${dishes}.length === 75`, undo: tapOnSection("All") },
  ],
  [
    "a tapped dish is in the cart",
    50,
    {
      prepare: open,
      act: `window.before = ${units}; [...${dishes}].find(({ title }) => title.startsWith("Tiramisu")).click()`,
      isDone: `${units} > window.before`,
      undo: "undefined",
    },
  ],
];
for (const [name, limit, step] of steps) {
  test(`1,500 dishes: ${name}, to ${limit} ms`, { timeout: 60_000 }, async ({ task }) => {
    await step.prepare();
    const time = await timeOf(step);
    task.meta.figure = (time / limit).toFixed(2);
    expect(time).toBeLessThan(limit);
  });
}
