import { chromium } from "playwright";
import { preview } from "vite";
import type { PreviewServer } from "vite";
import * as simulator from "../sim/simulator.ts";
import { connectSimulator } from "../sim/vitePlugin.ts";
import { launchOptions } from "./chromium.ts";

/** The built program in a browser of its own, against a world of its own. */
export async function openTerminal(path = "/") {
  const world = simulator.createWorld();
  const configurePreviewServer = (server: PreviewServer) => connectSimulator(server, world, async () => simulator);
  const server = await preview({
    plugins: [{ name: "simulator", configurePreviewServer }],
    preview: { port: 0 },
    build: { outDir: "node_modules/.cache/e2e" },
    logLevel: "warn",
  });
  const baseURL = server.resolvedUrls!.local[0]!;
  const browser = await chromium.launch(launchOptions);
  const context = await browser.newContext({ baseURL });
  await context.addInitScript({ content: await (await fetch(`${baseURL}simulator/config.js`)).text() });
  const page = await context.newPage();
  await page.goto(path);
  const close = async (): Promise<void> => {
    await browser.close();
    await server.close();
  };
  return { world, page, close };
}
