import type { Backend } from "../../backend/backend.ts";
import { sameItems } from "../../core/arrays.ts";
import { equal, optional } from "../../core/schema.ts";
import { scopedTasks, startTask } from "../../core/task.ts";
import type { Task } from "../../core/task.ts";
import type { UTCTime } from "../../core/utcTime.ts";
import { combine, dynChanges, foldDynMaybe, forEachDyn, uniqDynBy, withPrevious } from "../../fennic/dynamic.ts";
import type { Dynamic } from "../../fennic/dynamic.ts";
import { persistentRef } from "../../fennic/persistent.ts";
import type { Ref } from "../../fennic/ref.ts";
import { currentLocale } from "../../i18n/locale.ts";
import type { ExternalCourierJob } from "../../model/delivery/externalCourier.ts";
import type { OrderId, RestaurantId } from "../../model/ids.ts";
import type { KdsTimerSettings, OrderSortBy } from "../../model/kitchen/boardSettings.ts";
import { defaultDisplaySettings } from "../../model/kitchen/displayConfig.ts";
import type { DisplayConfig, DisplaySettings } from "../../model/kitchen/displayConfig.ts";
import { isForKitchen } from "../../model/kitchen/kitchenOrders.ts";
import {
  kdsProductSelectionSource,
  partitionAdditionalProducts,
  partitionSelectedItems,
  runCatalogueQuery,
} from "../../model/kitchen/selectItems.ts";
import type { MenuDocument } from "../../model/menu/menuDocument.ts";
import type { ItemInfo } from "../../model/orders/item.ts";
import { OrderInfo, orderLines } from "../../model/orders/orderInfo.ts";
import { isAccepted } from "../../model/orders/orderQuestions.ts";
import { withDishesFromMenu } from "../../model/orders/typedInDishes.ts";
import { userItems } from "../../model/storedItems.ts";
import type { ExternalCourierJobsStore } from "../../stores/deliveryStore.ts";
import type { KdsSettingsStore } from "../../stores/kdsSettingsStore.ts";
import type { MenuStore } from "../../stores/menuStore.ts";
import type { OrderStore } from "../../stores/orderStore.ts";
import type { Session } from "../session.ts";
import { sortKitchenCards } from "./cardSorting.ts";
import { itemReports, settledLine } from "./itemLifecycle.ts";
import type { ItemReports, KitchenLifecycleChange, Presses } from "./itemLifecycle.ts";
import { KitchenCourierPickup, KitchenItemSplit, makeKitchenOrderCard } from "./orderCard.ts";
import type { KitchenCardItem, KitchenOrderCard } from "./orderCard.ts";

type OfSession = "currentTime" | "globalInfo" | "networkError" | "restaurants" | "showMessage" | "tz" | "userStorage";
type OfOrderStore = "archiveTodayOrders" | "archiveYesterdayOrders" | "currentOrders" | "initialized" | "syncNow";
export interface KitchenPageEnv extends Pick<Session, OfSession> {
  readonly backend: Pick<Backend, "updateOrderItemsLifecycleRequest">;
  readonly externalCourierJobsStore: Pick<ExternalCourierJobsStore, "externalCourierJobs">;
  readonly kdsSettingsStore: Pick<KdsSettingsStore, "displayConfigD" | "initialized">;
  readonly menuStore: Pick<MenuStore, "menusFull">;
  readonly orderStore: Pick<OrderStore, OfOrderStore>;
}

/** What the kitchen's page shows. */
export interface KitchenBoard extends Pick<KitchenPageEnv, "globalInfo" | "tz"> {
  readonly currentUTCTime: Dynamic<UTCTime>;
  readonly orderSortByRef: Ref<OrderSortBy>;
  readonly kdsTimerSettingsRef: Ref<KdsTimerSettings>;
  readonly displaySettingsD: Dynamic<DisplaySettings>;
  /** In the order in which they stand on the board. */
  readonly orderCardsD: Dynamic<readonly KitchenOrderCard[]>;
  /** The orders that have just been started, and whose cards have moved with that. */
  readonly recentlyStartedD: Dynamic<readonly OrderId[]>;
  /** Whether something is missing that the cards are made from: an empty board doesn't mean that all is done. */
  readonly isLoading: Dynamic<boolean>;
}

const noLines: KitchenItemSplit = { items: [], deletedItems: [], additionalItems: [] };

/** Finds an order's lines for this kitchen. What it has found it knows: with each change in a kitchen most orders stay. */
function itemSplitter(
  menus: ReadonlyMap<RestaurantId, MenuDocument>,
  selection: DisplayConfig,
): (order: OrderInfo) => KitchenItemSplit {
  const locale = currentLocale();
  const found = new WeakMap<OrderInfo, KitchenItemSplit>();
  const catalogues = new Map(
    [...menus].map(([restaurantId, { catalogue }]) => [
      restaurantId,
      runCatalogueQuery({ restaurantId, locale, catalogue }, (tables) => tables), // shared by all orders
    ]),
  );
  function split(order: OrderInfo): KitchenItemSplit {
    const tables = catalogues.get(order.restaurantId);
    if (!tables) return noLines;
    const applied = { source: kdsProductSelectionSource, selection, fulfillment: order.fulfillmentMethod };
    const { yes: items, no: others } = partitionSelectedItems(applied, orderLines(order))(tables);
    return {
      items,
      deletedItems: partitionSelectedItems(applied, order.deletedItems ?? [])(tables).yes,
      additionalItems: partitionAdditionalProducts(applied, others)(tables).yes,
    };
  }
  return (order) => {
    const lines = found.get(order) ?? split(order);
    found.set(order, lines);
    return lines;
  };
}

/** The couriers who have taken an order; of several jobs for one the first. */
const courierPickups = (jobs: ReadonlyMap<number, ExternalCourierJob>): ReadonlyMap<OrderId, KitchenCourierPickup> =>
  new Map(
    [...jobs.values()]
      .filter(({ isAccepted: isTaken }) => isTaken)
      .reverse()
      .map(({ orderId, courier }) => [orderId, { provider: courier.tag, mEstimate: courier.info.etaUTC }]),
  );

/** What a card is made from. */
interface CardSource {
  readonly order: OrderInfo;
  readonly split: KitchenItemSplit;
  readonly courierPickup: KitchenCourierPickup | undefined;
}
const sameSource = (a: CardSource, b: CardSource): boolean =>
  equal(OrderInfo, a.order, b.order) &&
  equal(KitchenItemSplit, a.split, b.split) &&
  equal(optional(KitchenCourierPickup), a.courierPickup, b.courierPickup);

/** What the counter has put away the kitchen may still have to make, also when a new day begins meanwhile. */
function kitchenOrders({ currentTime, orderStore, ...staff }: KitchenPageEnv): Dynamic<readonly OrderInfo[]> {
  const { archiveTodayOrders, archiveYesterdayOrders, currentOrders } = orderStore;
  const ofLastHours = combine(archiveYesterdayOrders, currentTime, (orders, now) =>
    orders.filter(({ orderedAt = 0, requestedFulfillmentTime: due = orderedAt }) => now - due < 3 * 3_600_000),
  );
  return combine(currentOrders, archiveTodayOrders, ofLastHours, (current, ...archived) =>
    [...current, ...archived.flat().filter(isAccepted)].filter(isForKitchen(staff)).map(withDishesFromMenu),
  );
}

/** Changes only when something in it has; what hasn't stays the same object. */
function cardSources(env: KitchenPageEnv, orders: Dynamic<readonly OrderInfo[]>): Dynamic<readonly CardSource[]> {
  const { kdsSettingsStore, menuStore, externalCourierJobsStore } = env;
  const { displayConfigD, initialized } = kdsSettingsStore;
  // Before the kitchen's choice of dishes is known it would get all of them.
  const splitter = combine(menuStore.menusFull, displayConfigD, initialized, (menus, config, isKnown) =>
    isKnown ? itemSplitter(menus, config) : () => noLines,
  );
  const pickups = externalCourierJobsStore.externalCourierJobs.map(courierPickups);
  const sources = combine(orders, splitter, pickups, (all, split, couriers) =>
    all.map((order): CardSource => ({ order, split: split(order), courierPickup: couriers.get(order.id) })),
  );
  return foldDynMaybe(
    (now, before: readonly CardSource[]) => {
      const known = new Map(before.map((source) => [source.order.id, source]));
      const kept = now.map((source) => {
        const old = known.get(source.order.id);
        return old && sameSource(old, source) ? old : source;
      });
      return sameItems(kept, before) ? undefined : kept;
    },
    sources.read(),
    dynChanges(sources),
  );
}

const isSeen = ({ itemInfo }: KitchenCardItem): boolean => itemInfo.itemLifecycle !== undefined;

/** Tells the backend which lines the kitchen sees for the first time. Neighbouring orders of a restaurant share a call. */
function reportUnseen({ report }: ItemReports, cards: readonly KitchenOrderCard[]): void {
  const calls: { readonly restaurantId: RestaurantId; readonly changes: KitchenLifecycleChange[] }[] = [];
  for (const { orderId, restaurantId, cardItems } of cards) {
    const items = cardItems.flatMap((item) => (isSeen(item) ? [] : item.itemInfo));
    if (items.length === 0) continue;
    const change = { orderId, items, itemLifecycle: cardItems.some(isSeen) ? "Added" : "Displayed" } as const;
    const last = calls.at(-1);
    if (last?.restaurantId === restaurantId) last.changes.push(change);
    else calls.push({ restaurantId, changes: [change] });
  }
  for (const { restaurantId, changes } of calls) report(restaurantId, changes);
}

interface MadeCard {
  readonly source: CardSource;
  /** Those of the order's lines, as staff see them. */
  readonly states: readonly ItemInfo["itemLifecycle"][];
  readonly card: KitchenOrderCard | undefined;
}
/** The cards of the orders, with what has been pressed on them. One for which nothing has changed stays the same. */
function orderCards(
  env: KitchenPageEnv,
  reports: ItemReports,
  sources: Dynamic<readonly CardSource[]>,
): Dynamic<readonly KitchenOrderCard[]> {
  let made: ReadonlyMap<OrderId, MadeCard> = new Map();
  function makeCard(source: CardSource, presses: Presses): MadeCard {
    const { courierPickup, order, split } = source;
    const before = made.get(order.id);
    const seen = (lines: readonly ItemInfo[]): readonly ItemInfo[] => lines.map(settledLine(order.id, presses));
    const states = seen([...orderLines(order), ...split.deletedItems]).map(({ itemLifecycle }) => itemLifecycle);
    if (before?.source === source && sameItems(before.states, states)) return before;
    const now = { ...order, items: order.items.map(seen) };
    const lines = { ...split, items: seen(split.items), deletedItems: seen(split.deletedItems) };
    return {
      source,
      states,
      card: makeKitchenOrderCard({ ...env, ...reports }, now, courierPickup, lines, before?.card),
    };
  }
  const pressed = combine(sources, reports.presses, (all, presses) => {
    made = new Map(all.map((source) => [source.order.id, makeCard(source, presses)]));
    return [...made.values()].flatMap(({ card }) => card ?? []);
  });
  const cards = uniqDynBy(sameItems, pressed);

  const startScoped = scopedTasks();
  // On a display that lags the newest order may be one that a colleague has finished: first it catches up.
  const reportNew: Task<void> = async (signal) => {
    await env.orderStore.syncNow(signal);
    reportUnseen(reports, cards.read());
  };
  forEachDyn(() => {
    if (cards.read().some(({ cardItems }) => !cardItems.every(isSeen))) startScoped(reportNew);
  }, sources);
  return cards;
}

/** What was started since the list before, and stands elsewhere now. */
function justStarted(previous: readonly KitchenOrderCard[], current: readonly KitchenOrderCard[]): readonly OrderId[] {
  const waiting = new Map(previous.flatMap((card, i) => (card.isStartedCooking ? [] : [[card.orderId, i]])));
  return current.flatMap(({ orderId, isStartedCooking }, i) => {
    const place = waiting.get(orderId);
    return isStartedCooking && place !== undefined && place !== i ? orderId : [];
  });
}

export function kitchenState(env: KitchenPageEnv): KitchenBoard {
  const { globalInfo, tz, currentTime, userStorage, orderStore, kdsSettingsStore, menuStore } = env;
  startTask(orderStore.syncNow);
  const orderSortByRef = persistentRef(userItems.orderSortBy, userStorage);
  const orders = kitchenOrders(env);
  const orderCardsD = sortKitchenCards(
    orderSortByRef,
    orderCards(env, itemReports(env, orders), cardSources(env, orders)),
  );
  return {
    globalInfo,
    tz,
    currentUTCTime: currentTime,
    orderSortByRef,
    kdsTimerSettingsRef: persistentRef(userItems.kdsTimerSettings, userStorage),
    displaySettingsD: kdsSettingsStore.displayConfigD.map(
      ({ displaySettings }) => displaySettings ?? defaultDisplaySettings,
    ),
    orderCardsD,
    recentlyStartedD: withPrevious(orderCardsD).map(({ previous = [], current }) => justStarted(previous, current)),
    isLoading: combine(
      orderStore.initialized,
      kdsSettingsStore.initialized,
      orders,
      menuStore.menusFull,
      // Menus come all at once; one that can't be read never does.
      (hasOrders, hasSettings, all, menus) => !hasOrders || !hasSettings || (all.length > 0 && menus.size === 0),
    ),
  };
}
