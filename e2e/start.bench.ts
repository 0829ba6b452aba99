import { readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, expect, test } from "vitest";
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

async function medianSeconds(prepare = async (): Promise<unknown> => undefined): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < 7; i++) {
    await prepare();
    times.push((await start()).milliseconds);
  }
  return times.sort((a, b) => a - b)[3]! / 1000;
}

test("seconds until the first screen shows its orders", async ({ task }) => {
  const median = await medianSeconds();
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

test("seconds on a cheap phone with a slow mobile network, for the first time", async ({ task }) => {
  const session = await terminal.page.context().newCDPSession(terminal.page);
  const bytesPerSecond = { downloadThroughput: 200_000, uploadThroughput: 90_000 };
  await session.send("Network.enable");
  await session.send("Network.emulateNetworkConditions", { offline: false, latency: 150, ...bytesPerSecond });
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  const median = await medianSeconds(() => session.send("Network.clearBrowserCache"));
  task.meta.figure = median.toFixed(2);
  expect(median).toBeLessThan(4);
}, 90_000);
