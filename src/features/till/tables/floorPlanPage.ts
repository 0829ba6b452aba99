import "../till.css";
import { equal } from "../../../core/schema.ts";
import { SortedMap } from "../../../core/sortedMap.ts";
import { el, text } from "../../../fennic/dom/builder.ts";
import { dynWidgetWith, whenDyn, whenJustDyn } from "../../../fennic/dom/dynWidget.ts";
import { attr, dynAttr, dynAttrWhen, dynClassWhen, onDomClickRun, withClass } from "../../../fennic/dom/props.ts";
import { combine, constDyn, forEachDyn, holdUniqDynBy, uniqDyn } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { persistentRef } from "../../../fennic/persistent.ts";
import type { Ref } from "../../../fennic/ref.ts";
import { selectChoices, selectOption } from "../../../form/fieldOperations.ts";
import { deferredScope } from "../../../form/form.ts";
import { mdcTabBarField } from "../../../form/mdcTabs.ts";
import { translateText } from "../../../i18n/texts.ts";
import { isUnderWay } from "../../../model/checkout/outgoingOrder.ts";
import { ServingAreaId } from "../../../model/ids.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { isFiscalized } from "../../../model/orders/orderQuestions.ts";
import type { ServingArea, ServingPoint } from "../../../model/orders/servingArea.ts";
import type { DineInLocation } from "../../../model/places.ts";
import { userItems } from "../../../model/storedItems.ts";
import type { OrderStore } from "../../../stores/orderStore.ts";
import type { ServingLocationsStore } from "../../../stores/servingLocationsStore.ts";
import { dataFieldId, pressable, scrollable } from "../../../ui/attributes.ts";
import { bannersHeight } from "../../../ui/banners.ts";
import { mainContent } from "../../../ui/elements.ts";
import { emptyMessageWithIcon } from "../../../ui/emptyState.ts";
import { iconWith, titledIcon } from "../../../ui/icon.ts";
import { iconAutorenew, iconError, iconMoreVert, iconReceiptLong, iconZoomIn, iconZoomOut } from "../../../ui/icons.ts";
import { illustrationNoServingPoints } from "../../../ui/illustrations.ts";
import { defaultToolbar, pageWithToolbar } from "../../../ui/pageLayout.ts";
import type { PageLayout } from "../../../ui/pageLayout.ts";
import { toolbarIconButton } from "../../../ui/toolbar.ts";
import { toolbarMenu, toolbarMenuAction } from "../../../ui/toolbarMenu.ts";
import type { Session } from "../../session.ts";
import { outgoingAt } from "../outbox/outgoingSteps.ts";
import {
  areaLabel,
  clampZoom,
  defaultArea,
  fittingZoom,
  hasLocation,
  locationOf,
  ordersAt,
  placement,
  shownAreas,
  topLeft,
  usualZoom,
  zoomStep,
} from "./areas.ts";
import { pinchZoom } from "./pinchZoom.ts";
import { selectReceiptDialog } from "./receiptDialog.ts";
import type { TakenTable } from "./receiptDialog.ts";
import type { ServingLocationsMode } from "./servingLocationsMode.ts";

interface OrderPlace {
  readonly restaurantId: RestaurantId;
  readonly dineInLocation: DineInLocation;
}
interface FloorPlanPageEnv extends Pick<Session, "globalInfo" | "outbox" | "userStorage"> {
  readonly staffInfo: Pick<Session["staffInfo"], "restaurants">;
  readonly servingLocationsStore: Pick<ServingLocationsStore, "servingLocations">;
  readonly orderStore: Pick<OrderStore, "currentOrders">;
  readonly mode: ServingLocationsMode;
  /** What it opens depends on the mode. */
  readonly newDineInOrder: (place: OrderPlace) => void;
  readonly viewOrder: (order: OrderInfo) => void;
}

const areaTabItem = userItems["ServingLocations.Screen.areaTab"];
const sceneId = "zoomable-scene";
const sameArea = (a: ServingArea | undefined, b: ServingArea | undefined): boolean => equal(areaTabItem.schema, a, b);

interface FloorPlan extends FloorPlanPageEnv {
  readonly areas: Dynamic<readonly ServingArea[]>;
  /** Absent while no area is shown. */
  readonly selected: Dynamic<ServingArea | undefined>;
  readonly areaTab: Ref<ServingArea | undefined>;
  readonly zooms: Ref<ReadonlyMap<ServingAreaId, number>>;
}

function newFloorPlan(env: FloorPlanPageEnv): FloorPlan {
  const { mode, servingLocationsStore, userStorage } = env;
  const areas = servingLocationsStore.servingLocations.map((locations) => shownAreas(mode, locations));
  const areaTab = persistentRef(areaTabItem, userStorage);
  forEachDyn((shown) => {
    // Until the areas have come, nothing speaks against the stored one.
    if (shown.length === 0 || shown.some((area) => sameArea(area, areaTab.read()))) return;
    areaTab.write(defaultArea(mode, shown));
  }, areas);
  const selected = combine(areas, areaTab.dynamic, (shown, chosen) => shown.find((area) => sameArea(area, chosen)));
  return {
    ...env,
    areas,
    areaTab,
    selected: holdUniqDynBy(sameArea, selected),
    zooms: persistentRef(userItems.servingLocationsZoom, userStorage),
  };
}

// Zoom

const zoomOf = ({ zooms }: FloorPlan, { id }: ServingArea): number => zooms.read().get(id) ?? usualZoom;
const setZoom = ({ zooms }: FloorPlan, { id }: ServingArea, factor: number): void =>
  zooms.modify((all) => new SortedMap(ServingAreaId, [...all, [id, clampZoom(factor)]]));
function fitToScreen(plan: FloorPlan, area: ServingArea): void {
  const scene = document.getElementById(sceneId);
  // Banners go again, the zoom is kept.
  const factor = scene && fittingZoom(area, { width: scene.offsetWidth, height: scene.offsetHeight + bannersHeight() });
  if (factor) setZoom(plan, area, factor);
}

function zoomButtons(plan: FloorPlan, area: Dynamic<ServingArea>): void {
  const zoomBy = (step: number) => (): void => setZoom(plan, area.read(), zoomOf(plan, area.read()) + step);
  toolbarIconButton({
    title: translateText("views.servingLocations.zoomOut"),
    icon: iconZoomOut,
    testId: "zoomOut",
    action: zoomBy(-zoomStep),
  });
  toolbarIconButton({
    title: translateText("views.servingLocations.zoomIn"),
    icon: iconZoomIn,
    testId: "zoomIn",
    action: zoomBy(zoomStep),
  });
  toolbarMenu({ testId: "servingLocationsZoomAuto", icon: iconMoreVert }, () => {
    toolbarMenuAction("autoZoom", translateText("views.servingLocations.zoomAuto"), () =>
      fitToScreen(plan, area.read()),
    );
    toolbarMenuAction("resetZoom", translateText("views.servingLocations.zoomReset"), () =>
      setZoom(plan, area.read(), usualZoom),
    );
  });
}

// Tables

interface Scene extends FloorPlan {
  readonly area: ServingArea;
  readonly openReceipts: (table: TakenTable) => void;
}

const pointClass = "serving-area__serving-point";
const pointClasses = withClass(`${pointClass} mdc-ripple-surface mdc-ripple-surface--primary`);

function table(
  { area, areas, mode, newDineInOrder, openReceipts, orderStore, outbox, zooms }: Scene,
  point: ServingPoint,
): void {
  const dineInLocation = locationOf(area, point);
  const orders = orderStore.currentOrders.map((all) => ordersAt(dineInLocation, all));
  const isOccupied = uniqDyn(orders.map(({ length }) => length > 0));
  const isBilled = uniqDyn(orders.map((all) => all.length > 0 && all.every(isFiscalized)));
  const outgoing = outbox.orders.map((all) => outgoingAt(dineInLocation, all.values()));
  const isSent = uniqDyn(outgoing.map((order) => order && isUnderWay(order)));
  const hasDialog = isOccupied.map((occupied) => occupied && mode.tag === "Preview");
  const isGone = areas.map((shown) => !hasLocation(shown, dineInLocation));
  const addOrder = (): void => newDineInOrder({ restaurantId: area.restaurantId, dineInLocation });
  const use = (): void => (hasDialog.read() ? openReceipts({ orders, isGone, addOrder }) : addOrder());

  const corner = topLeft(area);
  const place = zooms.dynamic.map((all) => placement(corner, point, all.get(area.id) ?? usualZoom));
  const own = [
    pointClasses,
    dynClassWhen(
      combine(isOccupied, isSent, (occupied, sent) => occupied || sent !== undefined),
      `${pointClass}__occupied`,
    ),
    dataFieldId(`ServingPoint.${point.name}`),
    dynAttr("style", place),
    pressable,
    dynAttrWhen(hasDialog, "aria-haspopup", "dialog"),
    onDomClickRun(use),
  ];
  el("div", own, () => {
    whenDyn(isBilled, () =>
      el("div", [withClass(`${pointClass}__icons`)], () => iconWith([withClass("md-18")], iconReceiptLong)),
    );
    dynWidgetWith(isSent, (sent) => {
      if (sent === undefined) return;
      const [shown, title] = sent
        ? ([iconAutorenew, "views.newOrder.beingSent"] as const)
        : ([iconError, "views.newOrder.notSent"] as const);
      el("div", [withClass(`${pointClass}__icons`)], () => titledIcon(shown, translateText(title)));
    });
    const letters = Math.max(1, ...point.name.split(/\s+/).map(({ length }) => length)); // of the longest word
    el("div", [withClass(`${pointClass}__name`), attr("style", `--letters: ${letters}`)], () => text(point.name));
    el("div", [withClass(`${pointClass}__description`)], () => text(point.description));
  });
}

function scene(plan: Scene): void {
  const { area, zooms } = plan;
  const zoom = pinchZoom({ read: () => zoomOf(plan, area), write: (factor) => setZoom(plan, area, factor) });
  el("div", [attr("id", sceneId), withClass("serving-area"), zoom, scrollable], () => {
    for (const point of area.points) table(plan, point);
    if (area.points.length > 0) return;
    emptyMessageWithIcon({
      icon: illustrationNoServingPoints,
      primaryText: translateText("views.servingLocations.message.noServingPointsPrimary"),
      secondaryText: translateText("views.servingLocations.message.noServingPointsSecondary"),
    });
  });
  // Measured once it stands in the page, and before anybody sees it.
  if (!zooms.read().has(area.id)) deferredScope(() => fitToScreen(plan, area));
}

/** The restaurant's rooms with their tables, where orders start and are found again. */
export function servingLocationsPage(env: FloorPlanPageEnv): PageLayout {
  const plan = newFloorPlan(env);
  const { areas, areaTab, globalInfo, selected, viewOrder } = plan;
  return pageWithToolbar({
    toolbar: {
      ...defaultToolbar(globalInfo),
      title: constDyn(translateText("views.servingLocations.tablesTitle")),
      extraButtons: () => whenJustDyn(selected, (area) => zoomButtons(plan, area)),
    },
    body: () =>
      mainContent([withClass("serving-areas")], () => {
        const openReceipts = selectReceiptDialog(viewOrder);
        const options = areas.map((shown) =>
          shown.map((area) =>
            selectOption<ServingArea | undefined>(areaLabel(area, shown, env.staffInfo.restaurants), area),
          ),
        );
        whenDyn(
          areas.map(({ length }) => length > 1),
          () =>
            mdcTabBarField({
              field: selectChoices(areaTab, areaTabItem.schema, options),
              fieldId: areaTabItem.key,
              showOptionId: (area) => String(area?.id),
            }),
        );
        dynWidgetWith(selected, (area) => area && scene({ ...plan, area, openReceipts }));
      }),
  });
}
