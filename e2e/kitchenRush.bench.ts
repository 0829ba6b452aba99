import type { Page } from "playwright";
import { expect, test } from "vitest";
import { acceptedIn, changeOrder, decideOrder } from "../sim/subjects/orders.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import type { World } from "../sim/world.ts";
import type { ItemInfo, ItemLifecycle } from "../src/model/orders/item.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { longestTask } from "./longestTask.ts";
import { openTerminals } from "./terminal.ts";

const seconds = Number(process.env["RUSH_SECONDS"] ?? 30);
const limit = 50;

const acceptedOrder = (world: World): OrderInfo =>
  decideOrder(world, placeOrder(world, {}), { status: acceptedIn(world, 45), source: { tag: "PosBistro" } });

/** An order is started, ticked dish by dish, finished, and brought back; each step is one change. */
const steps: readonly ((line: ItemInfo, i: number) => ItemLifecycle)[] = [
  () => "CookingStarted",
  (_, i) => (i === 0 ? "Cooked" : "CookingStarted"),
  () => "Cooked",
  () => "ReadyToBeServed",
  () => "Displayed",
];
async function cook(world: World, orders: readonly OrderInfo[]): Promise<void> {
  for (let i = 0; i < seconds * 10; i++) {
    const { id, items } = orders[(i * 7) % orders.length]!;
    const state = steps[Math.floor(i / orders.length) % steps.length]!;
    let place = 0;
    const change = (line: ItemInfo): ItemInfo => ({ ...line, itemLifecycle: state(line, place++) });
    changeOrder(world, id, { items: items.map((group) => group.map(change)) });
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
}

interface Watched {
  /** The numbers of the orders whose cards have been built anew, even in part. */
  readonly rebuilt: () => readonly string[];
}
const watchCards = (page: Page): Promise<void> =>
  page.evaluate(() => {
    const numberOf = (card: Element): string => card.querySelector(".kitchen--card-header--number")!.textContent;
    const cards = [...document.querySelectorAll(".kitchen--card")].map((card) => [card, numberOf(card)] as const);
    const changed = new Set<string>();
    for (const [card, number] of cards) {
      const observer = new MutationObserver(() => changed.add(number));
      observer.observe(card, { characterData: true, childList: true, subtree: true });
    }
    const rebuilt = () => [...changed, ...cards.flatMap(([card, number]) => (card.isConnected ? [] : number))];
    Object.assign(window, { rebuilt } satisfies Watched);
  });
const rebuiltCards = (page: Page): Promise<readonly string[]> =>
  page.evaluate(() => (window as unknown as Watched).rebuilt());

test(
  `100 kitchen cards, ten changes a second: the longest task, to ${limit} ms`,
  async ({ task }) => {
    const { world, openAs, errors, close } = await openTerminals();
    try {
      for (const { id } of world.orders.all()) changeOrder(world, id, { items: [] });
      const orders = Array.from({ length: 100 }, () => acceptedOrder(world));
      const page = await openAs("cook", { at: "Kitchen", viewport: { width: 1920, height: 1080 } });
      await expect.poll(() => page.locator(".kitchen--card").count()).toBe(orders.length);
      await page.waitForTimeout(1000); // other screens are loaded behind it
      const changing = orders.filter((_, i) => i % 2 === 0);
      await watchCards(page);
      const { ms, count } = await longestTask(page, () => cook(world, changing));
      expect(count).toBeGreaterThan(seconds * 10);
      expect(new Set(await rebuiltCards(page))).toEqual(new Set(changing.map(({ shortId }) => `No. ${shortId}`)));
      task.meta.figure = (ms / limit).toFixed(2);
      expect(ms).toBeLessThan(limit);
      expect(errors).toEqual([]);
    } finally {
      await close();
    }
  },
  60_000 + seconds * 3000,
);
