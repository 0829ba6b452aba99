import type { CDPSession } from "playwright";
import { expect, test } from "vitest";
import { changeOrder, decideOrder } from "../sim/subjects/orders.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import type { World } from "../sim/world.ts";
import { addMilliseconds } from "../src/core/utcTime.ts";
import type { ItemInfo, ItemLifecycle } from "../src/model/orders/item.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { longestTask } from "./longestTask.ts";
import { go, phone, programIsOpen } from "./page.ts";
import { openTerminal } from "./terminal.ts";

/** `RUSH_SECONDS=60` makes it the whole minute that counts. */
const seconds = Number(process.env["RUSH_SECONDS"] ?? 6);
const limit = 50;
const arrivalLimit = 100;
const states: readonly ItemLifecycle[] = ["CookingStarted", "Cooked", "ReadyToBeServed", "Displayed"];

function acceptedOrder(world: World): OrderInfo {
  const deliveryTime = addMilliseconds(world.now(), 2_700_000);
  return decideOrder(world, placeOrder(world, {}), {
    status: { tag: "Accepted", deliveryTime },
    source: { tag: "PosBistro" },
  });
}
/** The kitchen goes on with one order after the other. */
async function cook(world: World, orders: readonly OrderInfo[], changes: number, pause: number): Promise<void> {
  for (let i = 0; i < changes; i++) {
    const { id, items } = orders[(i * 37) % orders.length]!;
    const itemLifecycle = states[Math.floor(i / 10) % states.length];
    const change = (line: ItemInfo): ItemInfo => ({ ...line, itemLifecycle });
    changeOrder(world, id, { items: items.map((group) => group.map(change)) });
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
}

/** Orders come in one after the other, already accepted. */
async function arrive(world: World, count: number, pause: number): Promise<void> {
  for (let i = 0; i < count; i++) {
    acceptedOrder(world);
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
}

async function usedHeap(session: CDPSession): Promise<number> {
  await session.send("Runtime.discardConsoleEntries"); // else they stay in the heap of a page that is being watched
  await session.send("HeapProfiler.collectGarbage");
  return (await session.send("Runtime.getHeapUsage")).usedSize;
}

test(
  `500 current orders, ten changes a second, then ten new ones: the longest task, to ${limit} and ${arrivalLimit} ms`,
  async ({ task }) => {
    const { world, page, close } = await openTerminal("/#Login?authCode=1001");
    try {
      await page.setViewportSize(phone.viewport);
      await programIsOpen(page);
      await go(page, "CurrentOrders");
      const orders = Array.from({ length: 500 }, () => acceptedOrder(world));
      await expect.poll(() => page.locator(".order-row").count()).toBeGreaterThanOrEqual(orders.length);
      await cook(world, orders, orders.length, 10); // an order that came by itself takes more room than one of many
      const session = await page.context().newCDPSession(page);
      const before = await usedHeap(session);
      const { ms: longest, count } = await longestTask(page, () => cook(world, orders, seconds * 10, 100));
      expect(count).toBeGreaterThan(seconds * 10);
      const growth = (await usedHeap(session)) / before;
      const { ms: longestArrival } = await longestTask(page, () => arrive(world, seconds * 10, 100));
      task.meta.figure = Math.max(longest / limit, longestArrival / arrivalLimit).toFixed(2);
      expect(longest).toBeLessThan(limit);
      expect(longestArrival).toBeLessThan(arrivalLimit);
      expect(growth).toBeLessThan(1.03);
    } finally {
      await close();
    }
  },
  60_000 + seconds * 3000,
);
