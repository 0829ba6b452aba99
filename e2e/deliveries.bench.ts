import { expect, test } from "vitest";
import { commands } from "../sim/subjects.ts";
import type { World } from "../sim/world.ts";
import { longestTask } from "./longestTask.ts";
import { openTerminals } from "./terminal.ts";

const seconds = 6;
const limit = 50;

/** Ten positions a second, as from many drivers, and now and then another delivery. */
async function drive(world: World): Promise<void> {
  const drivers = world.driverPositions.entries().map(([id]) => id);
  for (let i = 0; i < seconds * 10; i++) {
    const driver = drivers[i % drivers.length]!;
    commands["moveDriver"]!.run(world, { driver, metresNorth: (i % 7) - 3, metresEast: 5 });
    if (i % 20 === 10) commands["addDeliveries"]!.run(world, { count: 1 });
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
}

test(`250 deliveries wait while drivers move: a dispatcher's longest task, to ${limit} ms`, async ({ task }) => {
  const { world, openAs, errors, close } = await openTerminals();
  try {
    commands["addDeliveries"]!.run(world, { count: 250 });
    const page = await openAs("manager", { at: "DeliveryJobs?mode=UnassignedJobs" });
    const rows = page.locator(".delivery-row");
    await expect.poll(() => rows.count(), { timeout: 15_000 }).toBeGreaterThanOrEqual(250);
    await page.waitForTimeout(3000); // the other screens have been fetched
    const before = await rows.count();
    const { count, ms: longest } = await longestTask(page, () => drive(world));
    task.meta.figure = (longest / limit).toFixed(2);
    expect(await rows.count()).toBe(before + (seconds * 10) / 20);
    expect(count).toBeGreaterThan(seconds * 10);
    expect(longest).toBeLessThan(limit);
    expect(errors).toEqual([]);
  } finally {
    await close();
  }
}, 90_000);
