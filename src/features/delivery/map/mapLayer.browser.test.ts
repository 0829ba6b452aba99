import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { runCleanupScope } from "../../../core/environment.ts";
import { number, record, string } from "../../../core/schema.ts";
import { abortable } from "../../../core/task.ts";
import { hostTimer } from "../../../core/timer.ts";
import { elWithNode } from "../../../fennic/dom/builder.ts";
import { runWidgetInSlot } from "../../../fennic/dom/mount.ts";
import { attr } from "../../../fennic/dom/props.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import type { Event } from "../../../fennic/event.ts";
import type { Feature, MapBounds } from "./geoJson.ts";
import {
  addGeoJsonSource,
  createMap,
  fitMapBounds,
  hitFeature,
  mapClickEvent,
  mapHoverEvent,
  mapLoadedEvent,
  mapRestoredEvent,
  provideMapImages,
  setGeoJsonData,
} from "./mapLayer.ts";
import type { MapSource } from "./mapLayer.ts";

const place = { lat: 50, lon: 20 };
const around = { west: 19.9, south: 49.9, east: 20.1, north: 50.1 };
const names = record({ name: string, size: number });
const pins: MapSource<typeof names.Type> = {
  id: "pins",
  properties: names,
  style: { type: "symbol", layout: { "icon-image": "pin", "text-field": "{name}" } },
};
const pin = (name: string): Feature<typeof names.Type> => ({
  geometry: { tag: "Point", contents: place },
  properties: { name, size: 1 },
});

const styleAddress = (style: object): string =>
  `data:application/json,${encodeURIComponent(JSON.stringify({ version: 8, sources: {}, layers: [], ...style }))}`;
const picture =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

/** Without a graphics card, beside other tests, a map takes its time. */
const patience = { timeout: 10_000 };

/** What the page's hooks for a test driver count. */
function runningTasks(): ReadonlySet<string> {
  const running = new Set<string>();
  vi.stubGlobal("__addTask__", (name: string) => running.add(name));
  vi.stubGlobal("__doneTask__", (name: string) => running.delete(name));
  onTestFinished(() => void vi.unstubAllGlobals());
  return running;
}

function open(style: string) {
  const heard: string[] = [];
  const [map, end] = runWidgetInSlot(document.body, () => {
    const [container] = elWithNode("div", [attr("style", "width: 400px; height: 300px")]);
    const made = createMap({ accessToken: "se/cret", container, style, bounds: around, padding: 20, maxZoom: 18 });
    const hear = (name: string, event: Event<unknown>): void => subscribeEvent(() => void heard.push(name), event);
    hear("loaded", mapLoadedEvent(made));
    hear("restored", mapRestoredEvent(made));
    return made;
  });
  onTestFinished(end);
  return { map, heard, end, isLoaded: () => expect.poll(() => heard, patience).toContain("loaded") };
}

test("features are drawn, found below the pointer and renewed, until the map goes with its memory", async () => {
  const running = runningTasks();
  const { map, end, isLoaded } = open(styleAddress({}));
  expect([...running]).toEqual(["map load"]);
  await isLoaded();
  const hits: (string | undefined)[] = [];
  const [, stop] = runCleanupScope(() => {
    subscribeEvent((hit) => void hits.push(hitFeature(pins, hit)?.name), mapClickEvent(map, [pins.id]));
    subscribeEvent((hit) => void hits.push(hitFeature(pins, hit)?.name), mapHoverEvent(map, [pins.id]));
  });
  onTestFinished(stop);
  provideMapImages(map, (name) => (name === "pin" ? picture : undefined));
  addGeoJsonSource(map, pins);
  await setGeoJsonData(map, pins, [pin("first")]);
  await expect.poll(() => map.queryRenderedFeatures({ layers: [pins.id] }), patience).toHaveLength(1);
  expect(map.hasImage("pin")).toBe(true);

  const canvas = map.getCanvas();
  await userEvent.click(canvas, { position: { x: 200, y: 150 } });
  expect(hits).toEqual(["first", "first"]);
  expect(canvas.style.cursor).toBe("pointer");
  await userEvent.click(canvas, { position: { x: 20, y: 20 } });
  expect(hits.slice(2)).toEqual([undefined, undefined]);
  expect(canvas.style.cursor).toBe("");

  await setGeoJsonData(map, pins, []);
  await expect.poll(() => map.queryRenderedFeatures({ layers: [pins.id] }), patience).toEqual([]);
  end();
  expect(canvas.getContext("webgl2")!.isContextLost()).toBe(true);
  expect(running.size).toBe(0);
  expect(window).not.toHaveProperty("map", map);
});

test("a picture that didn't come is asked for again", async () => {
  onTestFinished(() => void vi.restoreAllMocks());
  vi.spyOn(console, "error").mockReturnValue();
  const { map, isLoaded } = open(styleAddress({}));
  await isLoaded();
  vi.spyOn(map, "loadImage").mockRejectedValueOnce(new Error("Failed to fetch"));
  vi.spyOn(hostTimer, "setTimeout").mockImplementationOnce((_, task) => setTimeout(task, 300));
  provideMapImages(map, () => picture);
  const bare: typeof pins = { ...pins, style: { type: "symbol", layout: { "icon-image": "pin" } } };
  addGeoJsonSource(map, bare);
  await setGeoJsonData(map, bare, [pin("first")]);
  await expect.poll(() => map.queryRenderedFeatures({ layers: [pins.id] }), patience).toHaveLength(1);
});

test("the view holds the whole box, on a map of any width", async () => {
  const { map, isLoaded } = open(styleAddress({}));
  await isLoaded();
  const shows = ({ west, south, east, north }: MapBounds): boolean =>
    map.getBounds().contains([west, south]) && map.getBounds().contains([east, north]);
  await expect.poll(() => shows(around), patience).toBe(true);
  map.getContainer().style.width = "120px";
  const further = { ...around, east: 21 };
  fitMapBounds(map, { bounds: further, padding: 100 }, 0);
  expect(shows(further)).toBe(true);
  expect(map.getCanvas().clientWidth).toBe(120);
});

test("no log line holds the access token, whatever can't be loaded", async () => {
  const lines: string[] = [];
  for (const method of ["error", "warn", "log"] as const) {
    vi.spyOn(console, method).mockImplementation((...values) => void lines.push(values.map(String).join(" ")));
  }
  const address = (path: string): string => `http://127.0.0.1:9/${path}?key=TOKEN`;
  const style = styleAddress({
    glyphs: address("{fontstack}/{range}.pbf"),
    sprite: address("sprite"),
    sources: { streets: { type: "raster", tiles: [address("{z}/{x}/{y}.png")] } },
    layers: [{ id: "streets", type: "raster", source: "streets" }],
  });
  const { map, isLoaded } = open(style.replaceAll("TOKEN", "{accessToken}"));
  await isLoaded();
  addGeoJsonSource(map, pins);
  await setGeoJsonData(map, pins, [pin("first")]);
  await expect.poll(() => lines.join("\n"), patience).toMatch(/Unable to load glyph range/);
  await expect.poll(() => lines.join("\n"), patience).toMatch(/Map: .*\(address\)/);
  expect(lines.join("\n")).not.toMatch(/se.{1,3}cret/);
});

test("without a style the map still takes features; the streets come once they can be had", async () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  const fetch = vi.spyOn(window, "fetch").mockRejectedValue(new TypeError("Failed to fetch"));
  const { map, isLoaded } = open("http://127.0.0.1:9/style.json?key={accessToken}");
  await isLoaded();
  addGeoJsonSource(map, pins);
  await setGeoJsonData(map, pins, [pin("first")]);
  await expect.poll(() => map.queryRenderedFeatures({ layers: [pins.id] }), patience).toHaveLength(1);
  expect(error.mock.calls[0]).toEqual([expect.stringMatching(/^Map: .*\(address\)/)]);

  const streets = { version: 8, sources: {}, layers: [{ id: "streets", type: "background" }] };
  error.mockClear();
  const pause = (ms: number) => new Promise((resolve) => void setTimeout(resolve, ms));
  fetch.mockImplementation(async (request) => {
    await abortable(pause(100), (request as Request).signal);
    return new Response(JSON.stringify(streets));
  });
  for (let i = 0; i < 3; i++) {
    map.panBy([1, 1], { animate: false });
    await pause(20);
  }
  await expect.poll(() => map.getLayersOrder(), patience).toEqual(["streets", pins.id]);
  await pause(100); // after so many moves they come twice
  expect(error).not.toHaveBeenCalled();
  await setGeoJsonData(map, pins, [pin("second")]);
  const drawn = () => map.queryRenderedFeatures({ layers: [pins.id] }).map(({ properties }) => properties["name"]);
  await expect.poll(drawn, patience).toEqual(["second"]);
});

test("one hears when the device has given the map's memory back", async () => {
  const { map, heard, isLoaded } = open(styleAddress({}));
  await isLoaded();
  const memory = map.getCanvas().getContext("webgl2")!.getExtension("WEBGL_lose_context")!;
  memory.loseContext();
  await expect.poll(() => map.getCanvas().getContext("webgl2")!.isContextLost(), patience).toBe(true);
  await setGeoJsonData(map, pins, []);
  setTimeout(() => memory.restoreContext(), 50);
  await expect.poll(() => heard, patience).toContain("restored");
});
