import { ordNothingLast, sameItems, takeGreatestBy } from "../core/arrays.ts";
import { addDays } from "../core/day.ts";
import type { Day } from "../core/day.ts";
import { businessDate, localDateTimeToUtc, utcToLocalDateTime } from "../core/localDateTime.ts";
import { debugLog } from "../core/log.ts";
import { exposeDebugAction } from "../core/pageHooks.ts";
import { array } from "../core/schema.ts";
import { SortedMap } from "../core/sortedMap.ts";
import { scopedTasks } from "../core/task.ts";
import type { UTCTime } from "../core/utcTime.ts";
import {
  combine,
  constDyn,
  dynChanges,
  forEachDyn,
  holdUniqBy,
  mapUniqDyn,
  newRootDynamic,
  uniqDynBy,
} from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { newRef } from "../fennic/ref.ts";
import type { Ref } from "../fennic/ref.ts";
import { OrderId } from "../model/ids.ts";
import { OrdersUpdate } from "../model/liveData.ts";
import {
  isArchived,
  isAwaitingConfirmation,
  isConfirmed,
  isCurrent,
  isPreorder,
} from "../model/orders/orderQuestions.ts";
import { OrderInfo } from "../model/orders/orderInfo.ts";
import type { StaffInfo } from "../model/staff/staffInfo.ts";
import { liveStore } from "./liveStore.ts";
import type { LiveSource, LiveStore } from "./liveStore.ts";
import { mergeOrders, withOwnCopy, withUpdate } from "./mergeOrders.ts";
import type { OrderStageHistory } from "./orderStages.ts";

type Orders = Dynamic<readonly OrderInfo[]>;

/** The orders of the staff's restaurants since the day before yesterday. Except for `allOrders`, newest first. */
export interface OrderStore extends LiveStore {
  /** Neither confirmed nor invalidated. */
  readonly incomingOrders: Orders;
  /** Confirmed, and cancelled from outside afterwards. */
  readonly externallyInvalidatedOrders: Orders;
  readonly currentOrders: Orders;
  /** Due on a later business day. */
  readonly plannedOrders: Orders;
  /** By ascending id. */
  readonly allOrders: Orders;
  readonly archiveTodayOrders: Orders;
  readonly archiveYesterdayOrders: Orders;
  /** Whether some incoming order is for this terminal to announce. The user's own setting is another one. */
  readonly enableSounds: Dynamic<boolean>;
  /** Asks for live data only when they have begun to tell of what this terminal did. Doesn't wait. */
  readonly shallowSyncNow: () => void;
  readonly orderStageHistory: Ref<OrderStageHistory>;
  /** Whether any live data have come. */
  readonly initialized: Dynamic<boolean>;
  /** Absent for staff who get no orders. */
  readonly order: ((id: OrderId) => Dynamic<OrderInfo | undefined>) | undefined;
  /** Shows the order as the backend's answer to a call has it, until the live data catch up. */
  readonly addOrder: (order: OrderInfo) => void;
}

interface OrderStoreOptions extends LiveSource {
  readonly staffInfo: StaffInfo;
  readonly currentTimeD: Dynamic<UTCTime>;
}

const newHistory = (): Ref<OrderStageHistory> => newRef<OrderStageHistory>(new SortedMap(OrderId));

/** For staff who handle no orders. */
export function emptyOrderStore(): OrderStore {
  const none: Orders = constDyn([]);
  return {
    incomingOrders: none,
    externallyInvalidatedOrders: none,
    currentOrders: none,
    plannedOrders: none,
    allOrders: none,
    archiveTodayOrders: none,
    archiveYesterdayOrders: none,
    enableSounds: constDyn(true),
    syncNow: async () => {},
    shallowSyncNow: () => {},
    orderStageHistory: newHistory(),
    initialized: constDyn(false),
    order: undefined,
    addOrder: () => {},
    mErrorD: constDyn(undefined),
  };
}

const latestFirst = ordNothingLast<UTCTime>((a, b) => b - a);
const newestFirst = (orders: readonly OrderInfo[]): readonly OrderInfo[] =>
  [...orders].sort((a, b) => latestFirst(a.orderedAt, b.orderedAt));
const orderDate = ({ requestedFulfillmentTime, orderedAt }: OrderInfo): UTCTime | undefined =>
  requestedFulfillmentTime ?? orderedAt;

function isExternallyInvalidated(order: OrderInfo): boolean {
  const by = order.invalidation?.originator.tag;
  return isConfirmed(order) && (by === "CancelledByExternalIntegration" || by === "CancelledByAPIIntegration");
}

/** Its guests may still sit there, however old it is. */
const isAtTable = (order: OrderInfo): boolean => isCurrent(order) && order.fulfillmentMethod.tag === "DineIn";

function describeUpdate(orders: readonly OrderInfo[]): string {
  const latest = takeGreatestBy(({ updatedAt }) => updatedAt, 3, orders).map(OrderInfo.show);
  return `Decoded ${orders.length} order(s), including most recent one(s):\n  - ${latest.join("\n  - ")}`;
}

/** The lists that the screens show. */
function orderLists(allOrders: Orders, { staffInfo, currentTimeD }: OrderStoreOptions) {
  const { timezone, startOfDayOffset } = staffInfo;
  const businessDay = (time: UTCTime): Day => businessDate(timezone, startOfDayOffset, time);
  const list = (isIn: (order: OrderInfo) => boolean): Orders =>
    uniqDynBy(
      sameItems,
      allOrders.map((orders) => newestFirst(orders.filter(isIn))),
    );

  // One time a day: the lists change no oftener than they must.
  const timeToday = uniqDynBy((before, now) => businessDay(before) === businessDay(now), currentTimeD);
  const unfinished = list(isCurrent);
  const split = (isPlanned: boolean): Orders =>
    combine(unfinished, timeToday, (orders, now) =>
      orders.filter((order) => isPreorder(staffInfo, now, order) === isPlanned),
    );
  // A shift goes on after midnight: what the counter has finished the kitchen may still be cooking.
  const today = timeToday.map(businessDay);
  const archived = list(isArchived);
  const archivedOn = (daysAgo: number): Orders =>
    combine(archived, today, (orders, date) => {
      const wanted = addDays(-daysAgo, date);
      return orders.filter((order) => {
        const time = orderDate(order);
        return time !== undefined && businessDay(time) === wanted;
      });
    });
  const incomingOrders = list(isAwaitingConfirmation);
  return {
    allOrders,
    incomingOrders,
    externallyInvalidatedOrders: list(isExternallyInvalidated),
    currentOrders: split(false),
    plannedOrders: split(true),
    archiveTodayOrders: archivedOn(0),
    archiveYesterdayOrders: archivedOn(1),
    enableSounds: incomingOrders.map((orders) => orders.some(({ isDispatched }) => isDispatched)),
  };
}

/** Live orders, overlaid with what this terminal's own calls have brought back. */
export function newOrderStore(options: OrderStoreOptions): OrderStore {
  const { staffInfo, currentTimeD } = options;
  const { timezone } = staffInfo;
  const backendOrders = newRootDynamic<readonly OrderInfo[]>([]);
  const frontendOrders = newRootDynamic<readonly OrderInfo[]>([]);
  const startScoped = scopedTasks();

  /** Whether an order belongs to the last three days. They are reckoned once for an update, not for every order. */
  function isRecentAfter(update: readonly OrderInfo[]): (order: OrderInfo) => boolean {
    // The device's clock may be days ahead, but something has changed only just now.
    const [newest] = takeGreatestBy(({ updatedAt }) => updatedAt, 1, update);
    const now = Math.min(currentTimeD.read(), newest?.updatedAt ?? Infinity) as UTCTime;
    const oldest = addDays(-2, utcToLocalDateTime(now, timezone).date);
    const start = localDateTimeToUtc(timezone, { date: oldest, time: 0 });
    return (order) => (orderDate(order) ?? -Infinity) >= start;
  }
  const orderStageHistory = newHistory();
  /** Whatever else is known of orders goes with them: the terminal's own copy would show an order again. */
  function forgetGone(held: readonly OrderInfo[], kept: readonly OrderInfo[]): void {
    const keptIds = new Set(kept.map(({ id }) => id));
    const gone = new Set(held.flatMap(({ id }) => (keptIds.has(id) ? [] : id)));
    if (gone.size === 0) return;
    frontendOrders.modify((own) => own.filter(({ id }) => !gone.has(id)));
    const history = [...orderStageHistory.read()].filter(([id]) => !gone.has(id));
    orderStageHistory.write(new SortedMap(OrderId, history));
  }
  const live = liveStore({
    ...options,
    kind: "Orders",
    value: OrdersUpdate,
    take({ orders }) {
      const held = backendOrders.dynamic.read();
      const isRecent = isRecentAfter(orders);
      const kept = withUpdate(orders, held, (order) => isRecent(order) || isAtTable(order));
      forgetGone(held, kept);
      backendOrders.set(kept);
      return describeUpdate(orders);
    },
    unreadable: (error) => `JSON decode error: ${error}`,
  });
  const hasChanged = dynChanges(backendOrders.dynamic).map(() => true);
  const initialized = holdUniqBy((now, before) => now === before, false, hasChanged);

  const merged = combine(backendOrders.dynamic, frontendOrders.dynamic, mergeOrders);
  forEachDyn((entries) => {
    const own = entries.flatMap(({ tag, order }) => (tag === "FrontendOrder" ? order : []));
    debugLog(`[OrderStore] relevant frontend orders (${own.length}): ${array(OrderInfo).show(own)}`);
  }, merged);
  const lists = orderLists(
    merged.map((entries) => entries.map(({ order }) => order)),
    options,
  );
  const { allOrders, incomingOrders } = lists;

  exposeDebugAction("incomingOrders", () => incomingOrders.read().map(OrderInfo.encode));

  const order = (id: OrderId): Dynamic<OrderInfo | undefined> =>
    mapUniqDyn((orders) => orders.find((one) => one.id === id), allOrders);
  return {
    ...lists,
    ...live,
    shallowSyncNow() {
      if (merged.read().some(({ syncNeeded }) => syncNeeded)) startScoped(live.syncNow);
    },
    orderStageHistory,
    initialized,
    order,
    addOrder: (copy) => frontendOrders.set(withOwnCopy(copy, merged.read())),
  };
}
