import { onCleanup } from "../../core/environment.ts";
import { equal } from "../../core/schema.ts";
import { launch } from "../../core/task.ts";
import { reportUncaught } from "../../core/uncaught.ts";
import { reloadIfReachable } from "../../device/reloadPage.ts";
import type { MapHighlight } from "../../features/delivery/map/mapHighlight.ts";
import { whenDyn } from "../../fennic/dom/dynWidget.ts";
import { dynClassUnless, withClass } from "../../fennic/dom/props.ts";
import { newSlot } from "../../fennic/dom/slot.ts";
import { combine, dynChanges, foldDyn } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { hasPermission } from "../../model/staff/permissions.ts";
import { layoutRootContent } from "../../ui/elements.ts";
import { loadingFailed } from "../../ui/loading.ts";
import { windowAtLeast } from "../../ui/windowSize.ts";
import { Route } from "../routes/route.ts";
import type { RouteName, RouteOf } from "../routes/route.ts";
import { canAccessRoute } from "../routes/routeRules.ts";
import type { Main } from "./main.ts";

/** What the map lights up beside these pages. Beside all others nothing is dimmed. */
const highlights: { readonly [N in RouteName]?: (route: RouteOf<N>) => MapHighlight } = {
  AssignDeliveryJobsToTrip: ({ deliveryJobs }) => ({ tag: "Jobs", contents: deliveryJobs }),
  DeliveryJobDetails: ({ id }) => ({ tag: "Jobs", contents: [id] }),
  DeliveryJobs: ({ mode }) => ({ tag: mode === "UnassignedJobs" || mode === "AssignedJobs" ? mode : "All" }),
  Drivers: () => ({ tag: "None" }),
  TripDetails: ({ id }) => ({ tag: "Trip", contents: id }),
  Trips({ mode }) {
    if (mode === "AssignedTrips") return { tag: "TripsWithDriver" };
    return { tag: mode === "UnassignedTrips" ? "TripsWithoutDriver" : "All" };
  },
};
export function mapHighlightOf(route: Route): MapHighlight {
  const highlight = highlights[route.tag] as ((route: Route) => MapHighlight) | undefined;
  return highlight?.(route) ?? { tag: "All" };
}

/** Old machines lack the graphics that a map needs. */
let hasGraphics: boolean | undefined;
function lookForGraphics(): boolean {
  const context = document.createElement("canvas").getContext("webgl2");
  context?.getExtension("WEBGL_lose_context")?.loseContext(); // a page may have only a few
  return context !== null;
}

/** Whether pages of deliveries have a map beside them. */
export const isDeliveryMapAvailable = ({ config, staffInfo: staff }: Pick<Main, "config" | "staffInfo">): boolean =>
  config.mapStyleUrl !== "" &&
  staff.restaurants.some(({ vekDeliveryEnabled }) => vekDeliveryEnabled) &&
  (staff.isDispatcher ||
    hasPermission(staff, "Driver_DeliveryJobsAssignSelf") ||
    hasPermission(staff, "Driver_TripsAssignSelf")) &&
  (hasGraphics ??= lookForGraphics());

const loadMap = () =>
  Promise.all([
    import("../../features/delivery/map/deliveryMap.ts"),
    import("../../features/delivery/map/mapLayer.ts"),
  ]);

function loadedMap(main: Main): void {
  const { config, isMapDisplayed, router, staffInfo } = main;
  /** Not anew where one is already: whoever picks jobs on the map has their list beside it. */
  const open = (route: Route): void => {
    const isThere = equal(Route, route, router.currentRoute.read());
    if (!isThere && canAccessRoute(staffInfo, route)) router.navigateForward(route);
  };
  const place = newSlot();
  const stop = launch(loadMap, (loaded) => {
    if (!loaded.ok) {
      reportUncaught(loaded.error);
      return place.replace(() => loadingFailed(() => reloadIfReachable(main.timer, main.showMessage)));
    }
    const [{ deliveryMap }, layer] = loaded.value;
    place.replace(() =>
      deliveryMap({
        ...main,
        layer,
        style: config.mapStyleUrl,
        accessToken: config.mapboxAccessToken,
        mapMode: router.currentRoute.map(mapHighlightOf),
        isDisplayed: isMapDisplayed.dynamic,
        openTrip: (id) => open({ tag: "TripDetails", id, via: undefined }),
        openUnassignedDeliveryJobs: () => open({ tag: "DeliveryJobs", mode: "UnassignedJobs" }),
        openDashboard: () => open({ tag: "Dashboard" }),
        openDrivers: () => open({ tag: "Drivers" }),
      }),
    );
  });
  onCleanup(stop);
}

/**
 * The place of the map, beside that of the page. The map opens with the first page that has one and stays, if only hidden,
 * while the window is wide enough. Returns whether it is seen.
 */
export function deliveryMapPlace(main: Main): Dynamic<boolean> {
  const isDisplayed = main.isMapDisplayed.dynamic;
  const isSeen = combine(windowAtLeast(840), isDisplayed, (isWide, isWanted) => ({ isWide, isWanted }));
  const isOpen = foldDyn(
    ({ isWide, isWanted }, wasOpen: boolean) => isWide && (isWanted || wasOpen),
    false,
    dynChanges(isSeen),
  );
  whenDyn(isOpen, () =>
    layoutRootContent([withClass("layout-root__content--map"), dynClassUnless(isDisplayed, "is-hidden")], () =>
      loadedMap(main),
    ),
  );
  return isSeen.map(({ isWide, isWanted }) => isWide && isWanted);
}
