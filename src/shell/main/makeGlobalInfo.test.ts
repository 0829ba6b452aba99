import { expect, test, vi } from "vitest";
import { runCleanupScope } from "../../core/environment.ts";
import { standIn, unexpected } from "../../core/standIn.fixture.ts";
import { memoryStorage } from "../../core/storage.ts";
import { addMilliseconds, UTCTime } from "../../core/utcTime.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import { newRootEvent } from "../../fennic/event.ts";
import { newRef } from "../../fennic/ref.ts";
import { RestaurantId } from "../../model/ids.ts";
import type { OrderInfo } from "../../model/orders/orderInfo.ts";
import type { RestaurantPhoneCall } from "../../model/orders/phoneCall.ts";
import { emptyOrderStore } from "../../stores/orderStore.ts";
import { testOrder } from "../../stores/scriptedLiveData.fixture.ts";
import { emptyGlobalInfo } from "../../ui/globalInfo.ts";
import type { Route } from "../routes/route.ts";
import { makeGlobalInfo } from "./makeGlobalInfo.ts";
import type { GlobalInfoEnv } from "./makeGlobalInfo.ts";

const noon = UTCTime("2024-03-05T12:00Z");
const hour = 3_600_000;
const order = (id: number, age = 0): OrderInfo => testOrder(id, { updatedAt: addMilliseconds(noon, -age * hour) });
const idsOf = (orders: readonly OrderInfo[]): readonly number[] => orders.map(({ id }) => id);

function start(userStorage = memoryStorage(), tillLoaded = Promise.resolve(), isOrderManager = true) {
  const incoming = newRef<readonly OrderInfo[]>([]);
  const cancelled = newRef<readonly OrderInfo[]>([]);
  const currentTime = newRef(noon);
  const arrival = newRootEvent<readonly OrderInfo[]>();
  const visited: Route[] = [];
  const openMessageBox = vi.fn<GlobalInfoEnv["openMessageBox"]>();
  const route = newRef<Route>({ tag: "IncomingOrderList" });
  const go = (route: Route): void => void visited.push(route);
  const env: GlobalInfoEnv = {
    staffInfo: { isOrderManager },
    stores: standIn<GlobalInfoEnv["stores"]>("stores", {
      mErrorD: constDyn(undefined),
      orderStore: {
        ...emptyOrderStore(),
        incomingOrders: incoming.dynamic,
        externallyInvalidatedOrders: cancelled.dynamic,
      },
      phoneCallsStore: {
        ...emptyGlobalInfo.phoneCallsStore,
        claimPhoneCall: (_, effect) => effect(),
        syncNow: unexpected("syncNow"),
      },
    }),
    router: standIn<GlobalInfoEnv["router"]>("router", {
      currentRoute: route.dynamic,
      navigateForward: go,
      shouldDisplayBackButton: constDyn(true),
    }),
    newIncomingOrders: arrival.event,
    ledAway: newRootEvent(),
    openMessageBox,
    userStorage,
    currentTime: currentTime.dynamic,
    drawerOpened: constDyn(false),
    openMenu() {},
    loadTill: () => tillLoaded,
  };
  const [info] = runCleanupScope(() => makeGlobalInfo(env));
  return { info, openMessageBox, incoming, cancelled, currentTime, arrive: arrival.fire, route, visited, userStorage };
}

test("new orders show until somebody puts them off, and again with the next one", () => {
  const { info, incoming, arrive, visited } = start();
  const isShown = (): boolean => info.incomingOrdersNotification.read();
  expect(isShown()).toBe(false);
  incoming.write([order(1)]);
  arrive([order(1)]);
  expect(isShown()).toBe(true);
  info.goToIncomingOrders();
  info.dismissIncomingOrderNotification();
  expect(isShown()).toBe(false);
  incoming.write([order(2), order(1)]);
  expect(isShown()).toBe(false);
  arrive([order(2)]);
  expect(isShown()).toBe(true);
  info.goToIncomingOrders();
  expect(visited).toEqual([
    { tag: "IncomingOrderDetails", orderId: 1, restaurantId: 42 },
    { tag: "IncomingOrderList" },
  ]);
});

test("an order cancelled from outside shows for a day, or until it has been seen, also after a restart", () => {
  const { info, cancelled, currentTime, userStorage, visited } = start();
  const shown = (): readonly number[] => idsOf(info.externallyInvalidatedOrders.read());
  cancelled.write([order(1, 25), order(2, 1), order(3, 23)]);
  expect(shown()).toEqual([2, 3]);
  currentTime.write(addMilliseconds(noon, 2 * hour));
  expect(shown()).toEqual([2]);
  info.goToExternallyRejectedOrders!();
  cancelled.write([order(2, 1), order(5)]);
  info.goToExternallyRejectedOrders!();
  expect(visited).toEqual([{ tag: "IncomingOrderDetails", orderId: 2, restaurantId: 42 }, { tag: "CancelledOrders" }]);
  info.dismissExternallyRejectedOrderNotification();
  expect(shown()).toEqual([]);
  cancelled.write([order(2, 1), order(4)]);
  expect(shown()).toEqual([4]);
  const next = start(userStorage);
  next.cancelled.write([order(2, 1), order(4)]);
  expect(idsOf(next.info.externallyInvalidatedOrders.read())).toEqual([4]);
});

test("a cook is told of cancelled orders, and not led where only order managers may go", () => {
  const { info, cancelled } = start(memoryStorage(), Promise.resolve(), false);
  cancelled.write([order(1)]);
  expect([idsOf(info.externallyInvalidatedOrders.read()), info.goToExternallyRejectedOrders]).toEqual([[1], undefined]);
});

test("a call is taken once the till's script is there: the till knows the caller only in that moment", async () => {
  let finish = (): void => {};
  const { info } = start(memoryStorage(), new Promise((resolve) => void (finish = resolve)));
  const opened = vi.fn<() => void>();
  info.phoneCallsStore.claimPhoneCall(unexpected("the call"), opened);
  await Promise.resolve();
  expect(opened).not.toHaveBeenCalled();
  finish();
  await expect.poll(() => opened).toHaveBeenCalledOnce();
});

test("a call that is taken late doesn't open over the order that staff have begun meanwhile, and names the caller", async () => {
  const { info, openMessageBox, route } = start();
  const opened = vi.fn<() => void>();
  const call = { phoneNumber: "512100201", userFullname: "Ela" } as RestaurantPhoneCall;
  info.phoneCallsStore.claimPhoneCall(call, opened);
  route.write({ tag: "NewPhoneOrder", mode: "Delivery", restaurantId: RestaurantId(42) });
  await expect.poll(() => openMessageBox.mock.calls).toMatchObject([[{ title: "Ela", message: "512100201" }]]);
  expect(opened).not.toHaveBeenCalled();
});
