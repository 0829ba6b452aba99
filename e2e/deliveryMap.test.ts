import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { go } from "./page.ts";

let terminal: Terminals;
beforeAll(async () => {
  terminal = await openTerminals();
});
afterAll(() => terminal.close());

/** The page's map, as far as these tests use it. */
interface ShownMap {
  queryRenderedFeatures(options: { readonly layers: readonly string[] }): readonly {
    readonly properties: { readonly [name: string]: unknown };
    readonly geometry: { readonly type: string; readonly coordinates: [number, number] };
  }[];
  getLayer(name: string): unknown;
  project(at: [number, number]): { readonly x: number; readonly y: number };
}
interface Marker {
  readonly [name: string]: unknown;
  /** A point's place in the window. */
  readonly at: { readonly x: number; readonly y: number } | undefined;
}
/** What the renderer has drawn of a layer. */
const drawn = (page: Page, layer: string): Promise<readonly Marker[]> =>
  page.evaluate((name) => {
    const { map } = globalThis as { readonly map?: ShownMap };
    if (!map?.getLayer(name)) return [];
    const { left, top } = document.querySelector(".delivery-map__canvas")!.getBoundingClientRect();
    return map.queryRenderedFeatures({ layers: [name] }).map(({ properties, geometry }) => {
      const place = geometry.type === "Point" ? map.project(geometry.coordinates) : undefined;
      return { ...properties, at: place && { x: place.x + left, y: place.y + top } };
    });
  }, layer);
/** Without a graphics card, beside other tests, a map takes its time. */
const patience = { timeout: 15_000 };
const driversDrawn = (page: Page) =>
  expect.poll(async () => (await drawn(page, "drivers")).length, patience).toBeGreaterThan(1);

/** A map service on the program's own host. What the page's policy keeps out is an error. */
async function withStreets(page: Page): Promise<void> {
  const style = {
    version: 8,
    sources: { streets: { type: "raster", tiles: ["/dist/markers/restaurant.png?{z}-{x}-{y}"], tileSize: 512 } },
    layers: [{ id: "streets", type: "raster", source: "streets" }],
  };
  await page.route("**/map-style.json", (request) => {
    const { origin } = new URL(request.request().url());
    return request.fulfill({ body: JSON.stringify(style).replace("/dist", `${origin}/dist`) });
  });
  await page.addInitScript(() =>
    document.addEventListener("securitypolicyviolation", ({ blockedURI, violatedDirective }) => {
      throw new Error(`${violatedDirective} keeps out ${blockedURI}`);
    }),
  );
}

test("the map lights up what the page is about, wherever one comes from, and its markers lead on", async () => {
  const { world, openAs } = terminal;
  const trip = world.trips.all().find(({ status }) => status === "InProgress")!;
  const jobs = world.deliveryJobs.all().flatMap(({ deliveryJob: { destination, id, tripRef } }) => {
    const isOfTrip = tripRef?.tag === "TripIdRef" && tripRef.contents === trip.id;
    return isOfTrip && destination.address?.coordinates ? [id] : [];
  });
  const page = await openAs("manager", { hasMap: true, prepare: withStreets });
  await driversDrawn(page);
  await expect.poll(() => page.evaluate("map.areTilesLoaded()"), patience).toBe(true);
  expect((await drawn(page, "deliveryAreas")).length).toBeGreaterThan(1);
  await go(page, "Help");
  await page.locator(".layout-root__content--map.is-hidden").waitFor({ state: "attached" });

  await go(page, `TripDetails?id=${trip.id}`);
  const lit = async () => {
    const shown = (await drawn(page, "deliveryJobs")).filter(({ opacity }) => opacity === 1);
    return new Set(shown.map(({ deliveryJobId }) => deliveryJobId));
  };
  await expect.poll(lit, patience).toEqual(new Set(jobs));
  await expect.poll(async () => (await drawn(page, "currentTrip")).length, patience).toBeGreaterThan(0);

  await expect.poll(() => page.evaluate("map.isMoving()"), patience).toBe(false);
  const driver = (await drawn(page, "drivers")).find(({ tripId }) => tripId === undefined)!;
  await page.mouse.click(driver.at!.x, driver.at!.y);
  await page.getByRole("heading", { name: "Drivers" }).waitFor(patience);

  const clickBeside = () => page.mouse.click(280, 780);
  await clickBeside();
  await page.getByRole("heading", { name: "Dashboard" }).waitFor(patience);
  const pages = await page.evaluate("history.length");
  await clickBeside(); // where one is already, nothing opens anew
  expect(await page.evaluate("history.length")).toBe(pages);
  expect(terminal.errors).toEqual([]);
  await page.close();
}, 60_000);

test("a map that has gone leaves nothing behind, however often it comes back", async () => {
  const countContexts = (): void => {
    const contexts = new Set<WebGL2RenderingContext>();
    Object.assign(globalThis, { openContexts: () => [...contexts].filter((one) => !one.isContextLost()).length });
    const { prototype } = HTMLCanvasElement;
    const getContext = Object.getOwnPropertyDescriptor(prototype, "getContext")!.value as typeof prototype.getContext;
    prototype.getContext = function (this: HTMLCanvasElement, ...options: [string]) {
      const context = getContext.apply(this, options);
      if (context instanceof WebGL2RenderingContext) contexts.add(context);
      return context;
    } as typeof getContext;
  };
  const page = await terminal.openAs("manager", {
    hasMap: true,
    prepare: (opened) => opened.addInitScript(countContexts),
  });
  const openContexts = () => page.evaluate("openContexts()");
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Performance.enable");
  async function listeners(): Promise<number> {
    await devTools.send("HeapProfiler.collectGarbage");
    const { metrics } = await devTools.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "JSEventListeners")!.value;
  }
  async function reopen(times: number): Promise<void> {
    for (let i = 0; i < times; i++) {
      await page.setViewportSize({ width: 800, height: 700 });
      await expect.poll(openContexts, patience).toBe(0);
      await page.setViewportSize({ width: 1200, height: 700 });
      await expect.poll(openContexts, patience).toBe(1);
    }
    await driversDrawn(page);
  }
  await reopen(2);
  const before = await listeners();
  await reopen(20);
  await expect.poll(listeners, patience).toBeLessThan(before + 20);
  expect(terminal.errors).toEqual([]);
  await page.close();
}, 60_000);

test("without a map service pages have the whole window", async () => {
  const prepare = (page: Page) =>
    page.addInitScript(() => {
      const host = globalThis as { configOverride?: object };
      host.configOverride = { ...host.configOverride, mapStyleUrl: "" };
    });
  const page = await terminal.openAs("manager", { hasMap: true, prepare });
  await page.getByRole("heading", { name: "Dashboard" }).waitFor();
  expect(await page.locator("[class*='layout-root__content--map']").count()).toBe(0);
  await page.close();
});
