import "maplibre-gl/dist/maplibre-gl.css";
import { addProtocol, Map as RenderedMap, NavigationControl, setWorkerUrl } from "maplibre-gl";
import type {
  FillLayerSpecification,
  GeoJSONSource,
  LineLayerSpecification,
  MapMouseEvent,
  SymbolLayerSpecification,
  TransformStyleFunction,
} from "maplibre-gl";
import workerUrl from "maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url";
import { onCleanup } from "../../../core/environment.ts";
import { errorText } from "../../../core/errorText.ts";
import { decodeJsonValue } from "../../../core/jsonText.ts";
import { taskDone, taskStarted } from "../../../core/pageHooks.ts";
import type { Json, Schema } from "../../../core/schema.ts";
import { hostTimer } from "../../../core/timer.ts";
import { newRootEvent } from "../../../fennic/event.ts";
import type { Event } from "../../../fennic/event.ts";
import { translateText } from "../../../i18n/texts.ts";
import { featureCollection } from "./geoJson.ts";
import type { Feature, MapBounds } from "./geoJson.ts";

// The only file that knows the renderer. It is loaded when a map opens.

export type { RenderedMap };

type Style<L> = Omit<L, "id" | "source">;
/** Data on the map and the layer that draws them, which have the same name. */
export interface MapSource<P> {
  readonly id: string;
  readonly properties: Schema<P>;
  /** In the renderer's own format. */
  readonly style: Style<FillLayerSpecification> | Style<LineLayerSpecification> | Style<SymbolLayerSpecification>;
}

setWorkerUrl(workerUrl);

/**
 * A failed request for letters is told on the console with its address, which may hold the access token, and no event comes
 * before it. So the address goes beside a protocol of our own, whose failures name none.
 */
addProtocol("letters", async ({ headers }, { signal }) => {
  const response = await fetch((headers as { readonly address: string }).address, { signal });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return { data: await response.arrayBuffer() };
});

/** What the map shows. */
export interface MapView {
  readonly bounds: MapBounds;
  /** So many pixels around the box. */
  readonly padding: number;
}
interface MapOptions extends MapView {
  readonly accessToken: string;
  readonly container: HTMLElement;
  /** The address of the map's style, where `{accessToken}` stands for the token. */
  readonly style: string;
  /** How close the map may come. */
  readonly maxZoom: number;
}

const corners = ({ west, south, east, north }: MapBounds): [number, number, number, number] => [
  west,
  south,
  east,
  north,
];
/** Leaves room for the box also on a narrow map, which else wouldn't move at all. */
const paddingIn = ({ clientWidth, clientHeight }: HTMLElement, padding: number): number =>
  Math.min(padding, clientWidth / 4, clientHeight / 4);

/** Tells an outside test driver of the time until the map has loaded, and of each time that it draws. */
function reportTasks(map: RenderedMap): void {
  const running = new Set<string>();
  const start = (name: string) => (): void => {
    if (!running.has(name)) taskStarted(name);
    running.add(name);
  };
  const end = (name: string) => (): void => {
    if (running.delete(name)) taskDone(name);
  };
  start("map load")();
  map.once("load", end("map load"));
  map.on("render", start("map render"));
  map.on("idle", end("map render"));
  onCleanup(() => [...running].forEach((name) => end(name)()));
}

/** Draws a map in the container until the scope ends. */
export function createMap({ accessToken, container, style, maxZoom, ...view }: MapOptions): RenderedMap {
  const address = style.replaceAll("{accessToken}", () => encodeURIComponent(accessToken));
  const map = new RenderedMap({
    container,
    style: address,
    doubleClickZoom: false,
    maxZoom,
    attributionControl: { compact: true },
    transformRequest: (address, kind) =>
      kind === "Glyphs" ? { url: "letters://", headers: { address } } : { url: address },
    locale: {
      "Map.Title": translateText("views.incomingOrderDetails.map"),
      "NavigationControl.ZoomIn": translateText("views.servingLocations.zoomIn"),
      "NavigationControl.ZoomOut": translateText("views.servingLocations.zoomOut"),
      "NavigationControl.ResetBearing": translateText("views.servingLocations.zoomReset"),
    },
  });
  const page = globalThis as { map?: RenderedMap | undefined };
  page.map = map;
  onCleanup(() => {
    map.remove(); // a browser allows about sixteen graphics contexts
    if (page.map === map) page.map = undefined;
  });
  reportTasks(map);
  // The container, still being built, has no size yet.
  const timer = hostTimer.setTimeout(0, () => fitMapBounds(map, view, 0));
  onCleanup(() => hostTimer.cancelTimeout(timer));

  let hasStyle = false;
  let lacksStreets = false;
  map.once("style.load", () => void (hasStyle = true));
  map.on("error", ({ error }) => {
    // Addresses may hold the access token.
    console.error(`Map: ${errorText(error).replaceAll(/\w+:\/\/\S+/g, "(address)")}`);
    if (hasStyle) return;
    // Without streets it still shows who is where.
    lacksStreets = true;
    map.setStyle({ version: 8, sources: {}, layers: [] });
  });
  /** Below what has been drawn meanwhile. */
  const addStreets: TransformStyleFunction = (drawn, streets) => {
    lacksStreets = false;
    const { sources = {}, layers = [] } = drawn ?? {};
    const above = layers.filter(({ id }) => !streets.layers.some((one) => one.id === id)); // they may come twice
    return { ...streets, sources: { ...streets.sources, ...sources }, layers: [...streets.layers, ...above] };
  };
  map.on("moveend", () => {
    if (hasStyle && lacksStreets) map.setStyle(address, { transformStyle: addStreets });
  });
  return map;
}

export const addNavigationControl = (map: RenderedMap): void =>
  void map.addControl(new NavigationControl(), "bottom-right");

/** Occurs once, when the map takes sources and layers. Those needn't wait for its streets. */
export function mapLoadedEvent(map: RenderedMap): Event<void> {
  const { event, fire } = newRootEvent<void>();
  map.once("style.load", () => fire());
  return event;
}

/** Occurs when the device has taken the map's memory and given it back. What has changed in between is missing. */
export function mapRestoredEvent(map: RenderedMap): Event<void> {
  const { event, fire } = newRootEvent<void>();
  map.on("webglcontextrestored", () => fire());
  return event;
}

type GeoJson = Parameters<GeoJSONSource["setData"]>[0];
const geoJson = <P>({ properties }: MapSource<P>, features: readonly Feature<P>[]): GeoJson =>
  featureCollection(properties, features) as unknown as GeoJson;

/** Puts the source, still empty, on the map, with its layer above those that are there. */
export function addGeoJsonSource<P>(map: RenderedMap, source: MapSource<P>): void {
  const { id, style } = source;
  map.addSource(id, { type: "geojson", data: geoJson(source, []) });
  map.addLayer({ id, source: id, ...style });
}

/** Replaces all features of the source. Resolves when the map has taken them. */
export async function setGeoJsonData<P>(
  map: RenderedMap,
  source: MapSource<P>,
  features: readonly Feature<P>[],
): Promise<void> {
  await map.getSource<GeoJSONSource>(source.id)?.setData(geoJson(source, features));
}

/** What lies on top at some point. */
export interface MapHit {
  readonly layer: string;
  readonly properties: Json;
}
function topFeature(map: RenderedMap, { point }: MapMouseEvent, layers: readonly string[]): MapHit | undefined {
  const [top] = map.queryRenderedFeatures(point, { layers: [...layers] });
  return top && { layer: top.layer.id, properties: top.properties as Json };
}

/** Each click on the map, with the topmost feature of these layers there. */
export function mapClickEvent(map: RenderedMap, layers: readonly string[]): Event<MapHit | undefined> {
  const { event, fire } = newRootEvent<MapHit | undefined>();
  map.on("click", (click) => fire(topFeature(map, click, layers)));
  return event;
}

/** The topmost feature of these layers below the pointer, which shows that one can click there. */
export function mapHoverEvent(map: RenderedMap, layers: readonly string[]): Event<MapHit | undefined> {
  const { event, fire } = newRootEvent<MapHit | undefined>();
  map.on("mousemove", (move) => {
    const hit = topFeature(map, move, layers);
    map.getCanvas().style.cursor = hit ? "pointer" : "";
    fire(hit);
  });
  map.on("mouseout", () => fire(undefined));
  return event;
}

/** The properties of what was hit, if it is one of this source's features. */
export function hitFeature<P>({ id, properties }: MapSource<P>, hit: MapHit | undefined): P | undefined {
  if (hit?.layer !== id) return undefined;
  const decoded = decodeJsonValue(properties, hit.properties);
  if (decoded.ok) return decoded.value;
  console.error(decoded.error);
  return undefined;
}

/** Moves the view, within so many milliseconds, until the whole box is there. */
export function fitMapBounds(map: RenderedMap, { bounds, padding }: MapView, duration: number): void {
  map.resize(); // it may have been hidden until now
  map.fitBounds(corners(bounds), { padding: paddingIn(map.getContainer(), padding), linear: true, duration });
}

/** Takes pictures, which have twice the pixels of their drawn size, from these addresses when something needs them. */
export function provideMapImages(map: RenderedMap, addressOf: (name: string) => string | undefined): void {
  const isWaiting = new Set<string>();
  let isGone = false;
  map.once("remove", () => void (isGone = true));
  async function provide(name: string): Promise<void> {
    const address = addressOf(name);
    if (address === undefined) return;
    try {
      const { data } = await map.loadImage(address);
      if (!isGone && !map.hasImage(name)) map.addImage(name, data, { pixelRatio: 2 });
    } catch (error) {
      if (isGone || isWaiting.has(name)) return;
      console.error("Could not load image", error);
      // The map itself asks again only when what it shows there changes.
      isWaiting.add(name);
      hostTimer.setTimeout(5000, () => {
        isWaiting.delete(name);
        return provide(name);
      });
    }
  }
  map.setMissingStyleImageResolver(provide);
}
