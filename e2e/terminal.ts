import { chromium } from "playwright";
import type { BrowserContextOptions, Page, ViewportSize } from "playwright";
import { preview } from "vite";
import type { PreviewServer } from "vite";
import * as simulator from "../sim/simulator.ts";
import { connectSimulator } from "../sim/vitePlugin.ts";
import type { WorldOptions } from "../sim/world.ts";
import { expect } from "vitest";
import { launchOptions } from "./chromium.ts";
import { go, programIsOpen } from "./page.ts";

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

interface Closable {
  readonly close: () => Promise<unknown>;
}

/** The built program in a browser of its own, against a world of its own. */
export async function openTerminal(path = "/", worldOptions: WorldOptions = {}) {
  const world = simulator.createWorld(worldOptions);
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

  /** What has failed unnoticed on any of the pages. */
  const errors: string[] = [];
  async function newPage(options: BrowserContextOptions = {}): Promise<Page> {
    const context = await browser.newContext({ baseURL, ...options });
    await context.addInitScript({ content: configuration });
    const page = await context.newPage();
    page.setDefaultTimeout(8000); // else the test ends without a word on what was missing
    page.on("pageerror", ({ message }) => errors.push(message));
    return page;
  }
  const page = await newPage();
  await page.goto(path);

  /** A further person's terminal: a window and a storage of its own, since pages behind others draw once a second. */
  async function openAs(name: string, { at, host, prepare, ...options }: TerminalOptions = {}): Promise<Page> {
    const { loginCode } = world.staff.all().find((member) => member.name === name)!;
    const terminal = await newPage({ viewport: { width: 1280, height: 800 }, ...options });
    await prepare?.(terminal);
    await terminal.goto(`/${host === undefined ? "" : `?host=${host}`}#Login?authCode=${loginCode}`);
    await programIsOpen(terminal);
    if (at !== undefined) await go(terminal, at);
    return terminal;
  }

  const devices: Closable[] = [];
  /** A printer or the like that ends with the terminal. */
  function plugIn<D extends Closable>(device: D): D {
    devices.push(device);
    return device;
  }
  const close = async (): Promise<void> => {
    await browser.close();
    await server.close();
    for (const device of devices) await device.close();
  };
  return { world, page, openAs, plugIn, errors, close };
}
export type Terminal = Awaited<ReturnType<typeof openTerminal>>;

/** Runs the steps on a terminal with a world of their own, in which nothing may fail unnoticed. */
export async function onTerminal<T>(path: string, steps: (terminal: Terminal) => Promise<T>): Promise<T> {
  const terminal = await openTerminal(path);
  try {
    const result = await steps(terminal);
    expect(terminal.errors).toEqual([]);
    return result;
  } finally {
    await terminal.close();
  }
}
/** The same for steps that open the terminals themselves. */
export const withTerminals = <T>(steps: (terminal: Terminal) => Promise<T>): Promise<T> =>
  onTerminal("/simulator", steps);
