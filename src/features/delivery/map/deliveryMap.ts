import "./deliveryMap.css";
import { array, decode, equal, record } from "../../../core/schema.ts";
import type { Schema } from "../../../core/schema.ts";
import { newTimeTrace } from "../../../core/timeTrace.ts";
import type { TimeTrace } from "../../../core/timeTrace.ts";
import { el, elWithNode, text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWithUniq, refreshDynOn } from "../../../fennic/dom/dynWidget.ts";
import { attr, withClass } from "../../../fennic/dom/props.ts";
import { newSlot } from "../../../fennic/dom/slot.ts";
import { combine, constDyn, forEachDyn, uniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import type { PlainKey } from "../../../i18n/keys.ts";
import { translateText } from "../../../i18n/texts.ts";
import type { DeliveryJobId, TripId } from "../../../model/ids.ts";
import { deliveryPart } from "../../../stores/deliveryStore.ts";
import { ariaLabel } from "../../../ui/attributes.ts";
import { plainDiv } from "../../../ui/elements.ts";
import { icon } from "../../../ui/icon.ts";
import { iconLocationOff } from "../../../ui/icons.ts";
import { statusClass } from "../../../ui/status.ts";
import type { Status } from "../../../ui/status.ts";
import type { Session } from "../../session.ts";
import { unlocatedDeliveries } from "../drivers/driverRow.ts";
import { removeJobIds } from "../jobs.ts";
import { featureArray, MapBounds } from "./geoJson.ts";
import type { Feature } from "./geoJson.ts";
import {
  deliveryAreas,
  driverMarkers,
  jobMarkers,
  mapBoundsOf,
  MapImage,
  restaurantMarkers,
  tripLines,
} from "./mapData.ts";
import type { DeliveryJobsProperties, JobMarkers } from "./mapData.ts";
import { MapHighlight } from "./mapHighlight.ts";
import type { MapSource, RenderedMap } from "./mapLayer.ts";
import { areaSource, driverSource, jobSource, restaurantSource, tripSource } from "./mapSources.ts";

/** The operations on the renderer. */
export type MapLayer = typeof import("./mapLayer.ts");

type OfSession = "currentTime" | "deliveryJobsSelection" | "deliveryStore" | "restaurants" | "timer" | "trackEvent";
interface DeliveryMapEnv extends Pick<Session, OfSession> {
  readonly layer: MapLayer;
  /** The address of the map's style. */
  readonly style: string;
  readonly accessToken: string;
  readonly mapMode: Dynamic<MapHighlight>;
  /** The page has a map beside it. While others are shown, the map is hidden and waits. */
  readonly isDisplayed: Dynamic<boolean>;
  readonly openTrip: (id: TripId) => void;
  readonly openUnassignedDeliveryJobs: () => void;
  readonly openDashboard: () => void;
  readonly openDrivers: () => void;
}

/** Milliseconds: after each new picture of the drivers the renderer goes on drawing for a third of a second. */
const betweenPositions = 2000;
const padding = 100;
const mapView = record({ mode: MapHighlight, bounds: MapBounds });
const viewOf = ({ deliveryStore, mapMode, restaurants }: DeliveryMapEnv) =>
  combine(mapMode, deliveryPart("deliveryJobInfos", deliveryStore), (mode, jobs) => ({
    mode,
    bounds: mapBoundsOf(restaurants, mode, jobs),
  }));
const jobMarkersOf = ({ deliveryJobsSelection, deliveryStore, mapMode }: DeliveryMapEnv) =>
  combine(
    mapMode,
    deliveryPart("deliveryJobInfos", deliveryStore),
    deliveryPart("trips", deliveryStore),
    deliveryJobsSelection.dynamic,
    (mode, deliveryJobInfos, trips, selection) => jobMarkers(mode, { deliveryJobInfos, trips }, selection),
  );

interface Kind {
  readonly label: PlainKey;
  readonly status: Status;
  readonly images: readonly MapImage[];
}
const menu = "delivery.navigation.menu";
const kinds: readonly Kind[] = [
  {
    label: `${menu}.unassignedDeliveryJobList`,
    status: "StatusNeutral",
    images: ["delivery-unassigned", "delivery-unassigned-filled"],
  },
  { label: `${menu}.assignedDeliveryJobList`, status: "StatusWaiting", images: ["delivery-awaiting"] },
  { label: `${menu}.inDeliveryDeliveryJobList`, status: "StatusProgress", images: ["delivery-inDelivery"] },
  { label: `${menu}.deliveredDeliveryJobList`, status: "StatusSuccess", images: ["delivery-delivered"] },
  { label: `${menu}.notDeliveredDeliveryJobList`, status: "StatusError", images: ["delivery-notDelivered"] },
  { label: `${menu}.cancelledDeliveryJobList`, status: "StatusMuted", images: ["delivery-cancelled"] },
];

/** Counts the jobs that the page is about, but the map can't show. */
function unlocatedJobs(images: Dynamic<readonly MapImage[]>): void {
  const same = (a: readonly MapImage[], b: readonly MapImage[]): boolean => equal(array(MapImage), a, b);
  dynWidgetWithUniq(same, images, (all) => {
    if (all.length === 0) return;
    const name = translateText("delivery.deliveryJobs.unknownLocation");
    el("section", [withClass("delivery-map__unlocated"), ariaLabel(name)], () => {
      for (const { label, status, images: own } of kinds) {
        const count = all.filter((image) => own.includes(image)).length;
        if (count === 0) continue;
        const title = `${name}, ${translateText(label)}`;
        el("span", [withClass(`status--text-only ${statusClass(status)}`), attr("title", title)], () => {
          icon(iconLocationOff);
          text(`${count}`);
        });
      }
    });
  });
}

const toggled = (chosen: ReadonlySet<DeliveryJobId>, id: DeliveryJobId): ReadonlySet<DeliveryJobId> =>
  chosen.has(id) ? removeJobIds([id], chosen) : new Set([...chosen, id]);

/** Draws the deliveries and follows them; clicks on them lead to their pages. */
function drawDeliveries(env: DeliveryMapEnv, map: RenderedMap, jobs: Dynamic<JobMarkers>): void {
  const { currentTime, deliveryJobsSelection, deliveryStore, isDisplayed, layer, mapMode, restaurants } = env;
  const jobInfos = deliveryPart("deliveryJobInfos", deliveryStore);
  const hoveredTrip = newRef<TripId | undefined>(undefined);

  /** Hands on each new value while the map is seen; what has changed meanwhile comes when it is seen again. */
  function follow<T>(schema: Schema<T>, value: Dynamic<T>, take: (now: T) => void): void {
    let taken: { readonly value: T } | undefined;
    forEachDyn(
      ({ now, isSeen }) => {
        // The value may have changed because the page does: then the map appears or goes in the next step.
        if (!isSeen || !isDisplayed.read() || (taken && equal(schema, taken.value, now))) return;
        taken = { value: now };
        take(now);
      },
      combine(value, isDisplayed, (now, isSeen) => ({ now, isSeen })),
    );
  }
  function draw<P>(source: MapSource<P>, features: Dynamic<readonly Feature<P>[]>, trace?: TimeTrace): void {
    layer.addGeoJsonSource(map, source);
    follow(featureArray(source.properties), features, (now) => {
      trace?.start();
      void layer.setGeoJsonData(map, source, now).then(() => trace?.finish());
    });
  }
  layer.addNavigationControl(map);
  layer.provideMapImages(map, (name) => (decode(MapImage, name).ok ? `dist/markers/${name}.png` : undefined));
  follow(mapView, viewOf(env), ({ bounds }) => layer.fitMapBounds(map, { bounds, padding }, 400));
  draw(areaSource, constDyn(deliveryAreas(restaurants)));
  const located = jobs.map((found) => found.markers);
  draw(jobSource, located, newTimeTrace(env.trackEvent, "map_source_loaded"));
  draw(
    restaurantSource,
    combine(mapMode, jobInfos, (mode, all) => restaurantMarkers(restaurants, mode, all)),
  );
  const lines = combine(mapMode, hoveredTrip.dynamic, jobInfos, (mode, hovered, all) =>
    tripLines(restaurants, [mode.tag === "Trip" ? mode.contents : undefined, hovered], all),
  );
  draw(tripSource, lines);
  const places = uniqDynBy(
    Object.is,
    refreshDynOn(() => deliveryStore.state.read().driverLocations, tickEvery(env.timer, betweenPositions)),
  );
  const drivers = combine(unlocatedDeliveries(deliveryStore), places, (state, driverLocations) => ({
    ...state,
    driverLocations,
  }));
  draw(driverSource, combine(mapMode, drivers, currentTime, driverMarkers));

  const clickable = [restaurantSource.id, jobSource.id, driverSource.id];
  subscribeEvent(
    (hit) => {
      const trip = layer.hitFeature(jobSource, hit)?.tripId;
      if (trip !== hoveredTrip.read()) hoveredTrip.write(trip);
    },
    layer.mapHoverEvent(map, clickable),
  );
  function openJob({ deliveryJobId, tripId }: DeliveryJobsProperties): void {
    if (tripId !== undefined) return env.openTrip(tripId);
    env.openUnassignedDeliveryJobs();
    deliveryJobsSelection.modify((chosen) => toggled(chosen, deliveryJobId));
  }
  subscribeEvent(
    (hit) => {
      const job = layer.hitFeature(jobSource, hit);
      if (job) return openJob(job);
      const driver = layer.hitFeature(driverSource, hit);
      if (!driver) env.openDashboard();
      else if (driver.tripId === undefined) env.openDrivers();
      else env.openTrip(driver.tripId);
    },
    layer.mapClickEvent(map, clickable),
  );
}

function openMap(env: DeliveryMapEnv, restart: () => void): void {
  const { accessToken, layer, style, trackEvent } = env;
  const loading = newTimeTrace(trackEvent, "map_loaded");
  loading.start();
  plainDiv([withClass("delivery-map")], () => {
    const jobs = jobMarkersOf(env);
    unlocatedJobs(jobs.map(({ unlocated }) => unlocated));
    const [container] = elWithNode("div", [withClass("delivery-map__canvas")]);
    const { bounds } = viewOf(env).read();
    const map = layer.createMap({ accessToken, container, style, bounds, padding, maxZoom: 18 });
    const content = newSlot();
    const draw = (): void => {
      content.replace(() => drawDeliveries(env, map, jobs));
      loading.finish();
    };
    subscribeEvent(draw, layer.mapLoadedEvent(map));
    subscribeEvent(restart, layer.mapRestoredEvent(map));
  });
}

/** The map beside the pages of deliveries. */
export function deliveryMap(env: DeliveryMapEnv): void {
  const place = newSlot();
  const start = (): void => place.replace(() => openMap(env, start));
  start();
}
