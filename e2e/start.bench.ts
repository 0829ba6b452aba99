import { readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import type { CDPSession } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openCountedWay } from "./countedWay.ts";
import { builtProgram, openTerminal } from "./terminal.ts";

let terminal: Awaited<ReturnType<typeof openTerminal>>;
beforeAll(async () => {
  terminal = await openTerminal("/#Login?authCode=1002");
  await terminal.page.locator("#main-content .list__item").first().waitFor();
});
afterAll(() => terminal.close());

/** Opens the program as somebody who has logged in before, up to the first screen with its orders. */
async function start(): Promise<{ readonly milliseconds: number; readonly scripts: readonly string[] }> {
  const { page } = terminal;
  await page.goto("about:blank");
  await page.goto("/");
  const found = await page.waitForFunction(() => {
    if (document.querySelector("#main-content .list__item") === null) return undefined;
    const scripts = performance.getEntriesByType("resource").map(({ name }) => new URL(name).pathname);
    return { milliseconds: performance.now(), scripts: scripts.filter((path) => path.endsWith(".js")) };
  });
  return (await found.jsonValue())!;
}

test("seconds until the first screen shows its orders", async ({ task }) => {
  const times: number[] = [];
  for (let i = 0; i < 7; i++) times.push((await start()).milliseconds);
  const median = times.sort((a, b) => a - b)[3]! / 1000;
  task.meta.figure = median.toFixed(2);
  expect(median).toBeLessThan(1);
});

test("compressed kB of script before the first screen", async ({ task }) => {
  const { scripts } = await start();
  const sizes = scripts.map((path) => gzipSync(readFileSync(`${builtProgram()}${path}`)).length);
  const total = sizes.reduce((sum, size) => sum + size, 0) / 1000;
  task.meta.figure = total.toFixed(0);
  expect(total).toBeLessThan(300);
});

/** A phone four times slower than this machine, on a slow 4G network. */
async function slowPhone(): Promise<CDPSession> {
  const session = await terminal.page.context().newCDPSession(terminal.page);
  const network = { latency: 562, downloadThroughput: 180_000, uploadThroughput: 84_000 };
  const matchedNetworkConditions = [
    // The browser would count live data as if they came uncompressed.
    { ...network, urlPattern: "ws://*:*/*", downloadThroughput: -1 },
    { ...network, urlPattern: "" },
  ];
  await session.send("Network.enable");
  await session.send("Network.emulateNetworkConditionsByRule", { matchedNetworkConditions });
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  return session;
}

const firstVisit = "for the first time";

// What else the machine does only adds to a time, so the best of some counts.
test.for<[visit: string, limit: number]>([
  [firstVisit, 3],
  ["with everything cached", 2],
])(
  "seconds until the first orders on a slow phone and network %s, to %s",
  { timeout: 90_000 },
  async ([visit, limit], { task }) => {
    const session = await slowPhone();
    const times: number[] = [];
    for (let i = 0; i < 8; i++) {
      if (visit === firstVisit) await session.send("Network.clearBrowserCache");
      times.push((await start()).milliseconds / 1000);
    }
    await session.detach();
    const best = Math.min(...times);
    task.meta.figure = best.toFixed(2);
    expect(best).toBeLessThan(limit);
  },
);

test.for<[visit: string, limit: number]>([
  [firstVisit, 270],
  ["with everything cached", 30],
])(
  "compressed kB, in five round trips, before the first orders %s, to %s",
  { timeout: 90_000 },
  async ([visit, limit], { task }) => {
    const way = await openCountedWay(terminal.url);
    const page = await terminal.newPage({ baseURL: way.url });
    page.setDefaultTimeout(20_000);
    const firstOrder = page.locator("#main-content .list__item").first();
    try {
      await page.goto("/#Login?authCode=1002");
      await firstOrder.waitFor();
      await page.goto("about:blank");
      const session = await page.context().newCDPSession(page);
      if (visit === firstVisit) await session.send("Network.clearBrowserCache");
      way.takeCount();
      await page.goto("/", { waitUntil: "commit" });
      await firstOrder.waitFor();
      const { roundTrips, bytes } = way.takeCount();
      task.meta.figure = (bytes / 1000).toFixed(0);
      expect(roundTrips).toBeLessThanOrEqual(5);
      expect(bytes / 1000).toBeLessThan(limit);
    } finally {
      await page.close();
      await way.close();
    }
  },
);
