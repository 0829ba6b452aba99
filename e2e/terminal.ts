import { chromium } from "playwright";
import type { BrowserContextOptions, Page, ViewportSize } from "playwright";
import { preview } from "vite";
import type { PreviewServer } from "vite";
import * as simulator from "../sim/simulator.ts";
import { connectSimulator } from "../sim/vitePlugin.ts";
import { launchOptions } from "./chromium.ts";

/** The folder that this run built the program into. */
export const builtProgram = (): string => process.env["BUILT_PROGRAM"]!;

interface TerminalOptions {
  /** The route to open after the login; without one the person's own first screen. */
  readonly at?: string;
  /** The simulated host; without one the desktop shell. */
  readonly host?: string;
  readonly viewport?: ViewportSize;
  readonly locale?: string;
  /** Gets the page before anything is loaded. */
  readonly prepare?: (page: Page) => Promise<unknown>;
}

/** The built program in a browser of its own, against a world of its own. */
export async function openTerminal(path = "/") {
  const world = simulator.createWorld();
  const configurePreviewServer = (server: PreviewServer) => connectSimulator(server, world, async () => simulator);
  const server = await preview({
    plugins: [{ name: "simulator", configurePreviewServer }],
    preview: { port: 0 },
    build: { outDir: builtProgram() },
    logLevel: "warn",
  });
  const baseURL = server.resolvedUrls!.local[0]!;
  const configuration = await (await fetch(`${baseURL}simulator/config.js`)).text();
  const browser = await chromium.launch(launchOptions);

  async function newPage(options: BrowserContextOptions = {}): Promise<Page> {
    const context = await browser.newContext({ baseURL, ...options });
    await context.addInitScript({ content: configuration });
    return context.newPage();
  }
  const page = await newPage();
  await page.goto(path);

  /** What has failed unnoticed on the terminals of `openAs`. */
  const errors: string[] = [];
  /** A further person's terminal: a window and a storage of its own, since pages behind others draw once a second. */
  async function openAs(name: string, { at, host, prepare, ...options }: TerminalOptions = {}): Promise<Page> {
    const { loginCode } = world.staff.all().find((member) => member.name === name)!;
    const terminal = await newPage({ viewport: { width: 1280, height: 800 }, ...options });
    terminal.setDefaultTimeout(8000); // else the test ends without a word on what was missing
    terminal.on("pageerror", ({ message }) => errors.push(message));
    await prepare?.(terminal);
    await terminal.goto(`/${host === undefined ? "" : `?host=${host}`}#Login?authCode=${loginCode}`);
    await terminal.locator("#main-content").waitFor();
    if (at !== undefined) await terminal.evaluate((hash) => (window.location.hash = hash), at);
    return terminal;
  }

  const close = async (): Promise<void> => {
    await browser.close();
    await server.close();
  };
  return { world, page, openAs, errors, close };
}
export type Terminal = Awaited<ReturnType<typeof openTerminal>>;
