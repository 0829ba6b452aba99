import { chromium } from "playwright";
import type { Browser, BrowserContext, BrowserContextOptions, Page, ViewportSize } from "playwright";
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

/**
 * One for all tests of this process, with which it ends. A browser for each test would take longer than many of them, and in
 * one for all processes they would wait for each other.
 */
let ownBrowser: Promise<Browser> | undefined;

interface TerminalOptions {
  /** The route to open after the login; without one the person's own first screen. */
  readonly at?: string;
  /** The simulated host; without one the desktop shell. */
  readonly host?: string;
  readonly viewport?: ViewportSize;
  readonly locale?: string;
  /** Has the deliveries' map: without a graphics card it takes more work than the rest of the program. */
  readonly hasMap?: boolean;
  /** Gets the page before anything is loaded. */
  readonly prepare?: (page: Page) => Promise<unknown>;
}

interface Closable {
  readonly close: () => Promise<unknown>;
}

/** The built program against a world of its own, for as many people's terminals as it takes. */
export async function openTerminals(worldOptions: WorldOptions = {}) {
  const world = simulator.createWorld(worldOptions);
  const configurePreviewServer = (server: PreviewServer) => connectSimulator(server, world, async () => simulator);
  const server = await preview({
    configFile: false,
    plugins: [{ name: "simulator", configurePreviewServer }],
    preview: { port: 0 },
    build: { outDir: builtProgram() },
    logLevel: "warn",
  });
  const baseURL = server.resolvedUrls!.local[0]!;
  const configuration = await (await fetch(`${baseURL}simulator/config.js`)).text();
  const browser = await (ownBrowser ??= chromium.launch(launchOptions));
  const contexts: BrowserContext[] = [];

  /** What has failed unnoticed on any of the pages. */
  const errors: string[] = [];
  async function newPage(options: BrowserContextOptions = {}, hasMap = false): Promise<Page> {
    const context = await browser.newContext({ baseURL, ...options });
    contexts.push(context);
    const map = hasMap ? "" : 'window.configOverride = { mapStyleUrl: "" };';
    await context.addInitScript({ content: map + configuration });
    const page = await context.newPage();
    page.setDefaultTimeout(8000); // else the test ends without a word on what was missing
    page.on("pageerror", ({ message }) => errors.push(message));
    return page;
  }
  /** A further person's terminal: a window and a storage of its own, since pages behind others draw once a second. */
  async function openAs(name: string, { at, hasMap, host, prepare, ...options }: TerminalOptions = {}): Promise<Page> {
    const { loginCode } = world.staff.all().find((member) => member.name === name)!;
    const terminal = await newPage({ viewport: { width: 1280, height: 800 }, ...options }, hasMap);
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
    await Promise.all(contexts.map((context) => context.close()));
    await server.close();
    for (const device of devices) await device.close();
  };
  return { world, url: baseURL, newPage, openAs, plugIn, errors, close };
}
export type Terminals = Awaited<ReturnType<typeof openTerminals>>;

/** The same with a first page. */
export async function openTerminal(path = "/", worldOptions: WorldOptions = {}) {
  const terminals = await openTerminals(worldOptions);
  const page = await terminals.newPage();
  await page.goto(path);
  return { ...terminals, page };
}
export type Terminal = Awaited<ReturnType<typeof openTerminal>>;

/** Runs the steps with a world of their own, in which nothing may fail unnoticed. */
async function withWorld<W extends Terminals, T>(opened: W, steps: (opened: W) => Promise<T>): Promise<T> {
  try {
    const result = await steps(opened);
    expect(opened.errors).toEqual([]);
    return result;
  } finally {
    await opened.close();
  }
}
export const onTerminal = async <T>(path: string, steps: (terminal: Terminal) => Promise<T>): Promise<T> =>
  withWorld(await openTerminal(path), steps);
/** For steps that open the terminals themselves. */
export const withTerminals = async <T>(steps: (terminals: Terminals) => Promise<T>): Promise<T> =>
  withWorld(await openTerminals(), steps);
