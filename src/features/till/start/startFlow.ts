import "../till.css";
import { onCleanup } from "../../../core/environment.ts";
import { array, equal } from "../../../core/schema.ts";
import { removeStorageItem } from "../../../core/storage.ts";
import { scopedTasks } from "../../../core/task.ts";
import { delay } from "../../../core/timer.ts";
import { dynWidgetWith, refreshDynOn } from "../../../fennic/dom/dynWidget.ts";
import { forEachDyn, holdUniqDynBy } from "../../../fennic/dynamic.ts";
import type { Dynamic } from "../../../fennic/dynamic.ts";
import { leftmost, newRootEvent, subscribeEvent } from "../../../fennic/event.ts";
import { newRef } from "../../../fennic/ref.ts";
import { tickEvery } from "../../../fennic/tickEvery.ts";
import { translateText, translateWith } from "../../../i18n/texts.ts";
import { StoredCartItem } from "../../../model/checkout/cartState.ts";
import { readDraftItem } from "../../../model/checkout/draftItems.ts";
import type { OrderId, RestaurantId } from "../../../model/ids.ts";
import type { Weights } from "../../../model/menu/crossSelling.ts";
import { filterPromotionsForConsumer, MenuDocument } from "../../../model/menu/menuDocument.ts";
import type { MenuFulfillmentMethod } from "../../../model/menu/vocabulary.ts";
import type { RestaurantPhoneCall } from "../../../model/orders/phoneCall.ts";
import type { DineInLocation } from "../../../model/places.ts";
import type { RestaurantInfo } from "../../../model/staff/staffInfo.ts";
import { orderDraftItems, userItems } from "../../../model/storedItems.ts";
import { isDialogOpen } from "../../../ui/dialogStack.ts";
import { loadingIndicator } from "../../../ui/elements.ts";
import { loadPageData } from "../../../ui/loading.ts";
import { confirmDialog } from "../../../ui/messageBox.ts";
import type { Session } from "../../session.ts";
import { openDraft, readStoredDraft } from "../drafts/orderDraft.ts";
import type { OpenDraft } from "../drafts/orderDraft.ts";
import type { MenuPanelChoice } from "../menu/sections.ts";
import { openEditedOrder } from "../order/editedOrder.ts";
import type { EditedOrder } from "../order/editedOrder.ts";
import type { NewOrderEnv } from "../order/newOrderEnv.ts";
import { newOrderScreen, scrollPositions } from "../order/newOrderView.ts";
import { obstacleTo } from "../obstacle.ts";
import { loadOrderWithDraft } from "../orderWithDraft.ts";
import { outgoingFor } from "../outbox/outgoingSteps.ts";
import { enteredForOthers } from "./enteredFor.ts";
import { newOrderInitPage, newOrderProblemPage, restaurantSelectionPage } from "./restaurantPage.ts";

/** What the till is opened for. */
export type NewOrderInitMode =
  | {
      readonly tag: "InitNewOrder";
      readonly fulfillmentMethod: MenuFulfillmentMethod;
      readonly mRestaurantId: RestaurantId | undefined;
    }
  | { readonly tag: "InitEditOrder"; readonly orderId: OrderId; readonly restaurantId: RestaurantId }
  | {
      readonly tag: "InitNewPhoneOrder";
      readonly fulfillmentMethod: MenuFulfillmentMethod;
      readonly restaurantId: RestaurantId;
    }
  | { readonly tag: "InitNewDineInOrder"; readonly dineInLocation: DineInLocation; readonly restaurantId: RestaurantId }
  | {
      readonly tag: "InitEditDineInOrder";
      readonly dineInLocation: DineInLocation;
      readonly orderId: OrderId;
      readonly restaurantId: RestaurantId;
    };

/** What the start makes by itself. */
type OfVisit =
  | "autoCrossSellingWeights"
  | "draft"
  | "edited"
  | "firstBuild"
  | "isBusy"
  | "lastOrderSummary"
  | "menu"
  | "mInitialDineInLocation"
  | "mInitialFulfillmentMethod"
  | "outgoing"
  | "phone"
  | "recentlyOrderedItems"
  | "renewTime"
  | "restaurant"
  | "selectedSection"
  | "storage"
  | "time"
  | "userName";
type OfSession = "getAutoCrossSellingWeights" | "menuStore" | "userStorage";
interface NewOrderInitEnv extends Omit<NewOrderEnv, OfVisit>, Pick<Session, OfSession> {
  readonly mode: NewOrderInitMode;
  readonly newOrderWithRestaurantId: (id: RestaurantId) => void;
  /** Whether staff have gone on to another screen: this one also ends with a session that starts anew. */
  readonly isLeft: () => boolean;
}

const restaurantIdOf = (mode: NewOrderInitMode): RestaurantId | undefined =>
  mode.tag === "InitNewOrder" ? mode.mRestaurantId : mode.restaurantId;
const onlyPosRestaurant = (restaurants: readonly RestaurantInfo[]): RestaurantInfo | undefined =>
  restaurants.length === 1 ? restaurants[0] : undefined;

/** How staff go from the till: for good, to choose a table and come back, or led away by a banner, a call or a notification. */
type Leaving = "ForGood" | "ForTable" | "LedAway";
interface Stay extends Pick<NewOrderEnv, "outgoing"> {
  readonly leaving: () => Leaving;
  readonly chooseTable: () => void;
}
/** Until staff open another screen, whatever is loaded anew meanwhile. */
function beginStay({ globalInfo, isLeft, mode, outbox }: NewOrderInitEnv, isForCaller: boolean): Stay {
  const { opened, orders } = outbox;
  const outgoing = newRef(isForCaller ? undefined : outgoingFor(mode, orders.read(), opened.read()));
  opened.write(outgoing.read());
  let leaving: Leaving = "ForGood";
  subscribeEvent(() => (leaving = "LedAway"), globalInfo.ledAway);
  onCleanup(() => {
    const isOpened = opened.read() === outgoing.read(); // unless staff go back to another one
    if (isLeft() && leaving !== "ForTable" && isOpened) opened.write(undefined);
  });
  return { outgoing, leaving: () => leaving, chooseTable: () => (leaving = "ForTable") };
}

/** Chooses the restaurant, loads what there is of the order, and shows the till. */
export function newOrderInitFlow(env: NewOrderInitEnv): () => void {
  // The call that staff have taken is there only while they are being led here.
  const phoneCall = env.globalInfo.phoneCallsStore.claimedPhoneCallD.read();
  const restaurants = env.staffInfo.restaurants.filter(({ posEnabled }) => posEnabled);
  const wanted = restaurantIdOf(env.mode);
  const restaurant =
    wanted === undefined ? onlyPosRestaurant(restaurants) : restaurants.find(({ id }) => id === wanted);
  const stay = beginStay(env, phoneCall !== undefined);
  const { outbox } = env;
  return () => {
    if (!restaurant) {
      return env.mode.tag === "InitNewOrder" && restaurants.length > 0
        ? restaurantSelectionPage(env, restaurants, env.newOrderWithRestaurantId)
        : newOrderProblemPage(env, translateText("_common.generic.errors.unauthorized"));
    }
    const orderId = "orderId" in env.mode ? env.mode.orderId : undefined;
    if (orderId === undefined) {
      const visit = newRef({ restaurant, phoneCall, edited: undefined });
      return dynWidgetWith(visit.dynamic, (begun) => orderVisit(env, stay, begun, () => visit.write({ ...begun })));
    }
    const ids = { orderId, restaurantId: restaurant.id };
    const isTimeKept = newRef(true); // what staff want outlives a load after a colleague's change
    const { answer, loadAgain: loadAnew } = loadPageData((signal) => loadOrderWithDraft(env, ids, signal));
    dynWidgetWith(answer, (edited) => {
      if (!edited) return newOrderInitPage(env, () => loadingIndicator(""));
      const obstacle = edited.ok && obstacleTo("edit", env, edited.value.orderInfo);
      if (obstacle) {
        outbox.opened.write(undefined); // whoever has added something reads that it can't be sent
        return newOrderProblemPage(env, translateText(obstacle));
      }
      if (edited.ok)
        return orderVisit(env, stay, { restaurant, phoneCall, edited: { ...edited.value, isTimeKept, loadAnew } });
      console.error(edited.error);
      newOrderProblemPage(env, edited.error, loadAnew);
    });
  };
}

/** How the order screen is opened for each mode. */
function initialOrder(
  mode: NewOrderInitMode,
): Pick<NewOrderEnv, "mInitialDineInLocation" | "mInitialFulfillmentMethod"> {
  return {
    mInitialDineInLocation: "dineInLocation" in mode ? mode.dineInLocation : undefined,
    mInitialFulfillmentMethod:
      "fulfillmentMethod" in mode ? mode.fulfillmentMethod : "dineInLocation" in mode ? "DineIn" : undefined,
  };
}

const longestWait = 120_000;
/** Follows the menu, but not while staff are in the middle of something: another menu builds the screen anew. */
function menuInQuietMoments(
  { timer }: NewOrderInitEnv,
  latest: Dynamic<MenuDocument | undefined>,
  isBusy: Dynamic<boolean>,
): Dynamic<MenuDocument | undefined> {
  const shown = newRef(latest.read());
  const start = scopedTasks();
  let isWaiting = false;
  const isTyping = (): boolean => document.activeElement?.matches("input, select, textarea") ?? false;
  forEachDyn((menu) => {
    if (menu === shown.read() || isWaiting) return;
    isWaiting = true;
    start(async (signal) => {
      // Somebody may have left the terminal with a field open.
      for (let waited = 0; isBusy.read() || isDialogOpen() || (isTyping() && waited < longestWait); waited += 250) {
        await delay(timer, 250, signal);
      }
      isWaiting = false;
      const scroll = scrollPositions(document);
      shown.write(latest.read());
      for (let i = 0; i < 20 && !scroll(); i++) await delay(timer, 25, signal); // a long menu is built bit by bit
    });
  }, latest);
  return shown.dynamic;
}

interface Visit {
  readonly restaurant: RestaurantInfo;
  readonly phoneCall: RestaurantPhoneCall | undefined;
  readonly edited: EditedOrder | undefined;
}

/** Dishes that were entered for others come along only if staff want them to. */
function askForOthersDishes(
  { mode }: NewOrderInitEnv,
  draft: OpenDraft,
  isBusy: Dynamic<boolean>,
  beginAnew: () => void,
): void {
  const place = enteredForOthers(draft.read(), initialOrder(mode));
  if (place === undefined) return;
  // The till notes at once whom it is open for. Whoever goes without an answer has tapped the wrong table.
  const { dineInLocation, fulfillmentMethod, origin } = orderDraftItems;
  const places = [dineInLocation, fulfillmentMethod, origin].map(({ key }) => {
    const before = draft.storage.getRawItem(key);
    return (): void =>
      before === undefined ? draft.storage.removeRawItem(key) : draft.storage.setRawItem(key, before);
  });
  const dishes = (): readonly StoredCartItem[] => readDraftItem(draft.read(), "cartState")?.items ?? [];
  const asked = dishes();
  let isAnswered = false;
  onCleanup(() => {
    const hasGoneOn = isAnswered || isBusy.read() || !equal(array(StoredCartItem), asked, dishes());
    if (!hasGoneOn) for (const putBack of places) putBack();
  });
  confirmDialog()({
    header: translateWith("views.newOrder.enteredFor.question", { place }),
    accept: translateText("views.newOrder.enteredFor.keep"),
    cancel: translateText("views.newOrder.enteredFor.drop"),
    testId: "EnteredForOthers",
    yes: () => void (isAnswered = true),
    no() {
      isAnswered = true;
      draft.close();
      beginAnew();
    },
  });
}

/** One stay on the order screen, however often a new menu builds it anew. */
function orderVisit(
  env: NewOrderInitEnv,
  { chooseTable, leaving, outgoing }: Stay,
  { edited, phoneCall, restaurant }: Visit,
  beginAnew = (): void => {},
): void {
  const { getAutoCrossSellingWeights, menuStore, now, outbox, timer, userStorage } = env;
  const autoCrossSellingWeights = newRef<Weights>(new Map());
  scopedTasks()(async (signal) =>
    autoCrossSellingWeights.write(await getAutoCrossSellingWeights(restaurant.id, signal)),
  );
  const id = outgoing.read();
  const opened = edited && openEditedOrder(env, edited, id);
  const storage = opened?.storage ?? userStorage;
  if (outbox.holds(readStoredDraft(userStorage))) removeStorageItem(userItems.draftOrder, userStorage);
  const draft = openDraft(opened || id === undefined ? storage : outbox.draftStorage(id));
  onCleanup(() => (env.isLeft() && leaving() === "ForGood" ? opened?.leave : opened?.pause)?.());
  const isBusy = newRef(false);
  if (!edited && !phoneCall && id === undefined) askForOthersDishes(env, draft, isBusy.dynamic, beginAnew);
  const selectedSection = newRef<MenuPanelChoice | undefined>(undefined);
  const renewal = newRootEvent<void>();
  const time = refreshDynOn(now, leftmost([tickEvery(timer, 60_000), renewal.event]));
  const isSameMenu = (a: MenuDocument | undefined, b: MenuDocument | undefined): boolean =>
    a === b || (a !== undefined && b !== undefined && equal(MenuDocument, a, b));
  const latest = holdUniqDynBy(
    isSameMenu,
    menuStore.menusVek.map((menus) => menus.get(restaurant.id)),
  );
  let firstBuild = true;
  dynWidgetWith(menuInQuietMoments(env, latest, isBusy.dynamic), (menu) => {
    if (!menu) return;
    const isFirst = firstBuild;
    firstBuild = false;
    newOrderScreen({
      ...env,
      ...initialOrder(env.mode),
      autoCrossSellingWeights: autoCrossSellingWeights.dynamic,
      changeDineInLocation(restaurantId) {
        chooseTable();
        env.changeDineInLocation(restaurantId);
      },
      draft,
      edited,
      firstBuild: isFirst,
      isBusy,
      lastOrderSummary: phoneCall?.lastOrder,
      menu: filterPromotionsForConsumer("FilterForVek", menu),
      outgoing,
      phone: phoneCall?.phoneNumber,
      recentlyOrderedItems: phoneCall?.recentlyOrderedItems.length ? phoneCall.recentlyOrderedItems : undefined,
      renewTime: renewal.fire,
      restaurant,
      selectedSection,
      storage,
      time,
      userName: phoneCall?.userFullname,
    });
  });
}
