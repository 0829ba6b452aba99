import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { runCleanupScope } from "../core/environment.ts";
import { TZLabel, utcTimeZone } from "../core/localDateTime.ts";
import { UTCTime } from "../core/utcTime.ts";
import { newRootDynamic } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { OrderId } from "../model/ids.ts";
import { OrdersUpdate } from "../model/liveData.ts";
import type { OrderInfo } from "../model/orders/orderInfo.ts";
import { testStaff } from "../model/staff/testStaff.fixture.ts";
import type { StaffChanges } from "../model/staff/testStaff.fixture.ts";
import { recordOrderStages } from "./orderStages.ts";
import { newOrderStore } from "./orderStore.ts";
import { decided, scriptedLiveData, testOrder } from "./scriptedLiveData.fixture.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

function start(now: string, staff: StaffChanges = {}) {
  const live = scriptedLiveData();
  const time = newRootDynamic(UTCTime(now));
  const [store, end] = runCleanupScope(() =>
    newOrderStore({
      ...live.source,
      staffInfo: testStaff({ timezone: utcTimeZone, ...staff }),
      currentTimeD: time.dynamic,
    }),
  );
  const update = (...orders: readonly OrderInfo[]) => live.send("Orders", OrdersUpdate.encode({ orders }));
  return { store, end, update, live, time };
}
const idsOf = (orders: Dynamic<readonly OrderInfo[]>): readonly number[] => orders.read().map(({ id }) => id);
const at = (requested: string | undefined, ordered: string | undefined): Partial<OrderInfo> => ({
  requestedFulfillmentTime: requested === undefined ? undefined : UTCTime(requested),
  orderedAt: ordered === undefined ? undefined : UTCTime(ordered),
});

test("orders of the last three days outlast updates that don't mention them", () => {
  const { store, update, end } = start("2025-03-10T10:00Z");
  expect(store.initialized.read()).toBe(false);
  update(
    testOrder(1, at("2025-03-08T00:30Z", "2025-03-01T00:00Z")),
    testOrder(2, at(undefined, "2025-03-07T23:30Z")),
    testOrder(3, at(undefined, undefined)),
  );
  expect(idsOf(store.allOrders)).toEqual([1, 2, 3]);
  update();
  expect(idsOf(store.allOrders)).toEqual([1]);
  end();
});

test("an order that guests still sit over stays, however old, until it is closed", () => {
  const { store, update, end } = start("2025-03-10T10:00Z");
  const accepted = { state: "Completed", lifecycle: "Current", ...at(undefined, "2025-03-04T20:00Z") } as const;
  const open = testOrder(1, { ...accepted, fulfillmentMethod: { tag: "DineIn", location: undefined } });
  update(open, testOrder(3, { ...accepted, fulfillmentMethod: { tag: "Takeaway", pickupCode: undefined } })); // fetched, and never finished
  update(testOrder(2, { updatedAt: UTCTime("2025-03-10T10:00Z") }));
  expect(idsOf(store.currentOrders)).toEqual([1]);
  update({ ...open, lifecycle: "Archived" });
  update();
  expect(idsOf(store.allOrders)).toEqual([]);
  end();
});

test("the day of finished orders ends with the shift, not at midnight", () => {
  const { store, update, time, end } = start("2025-03-10T23:50Z", { startOfDayOffset: 4 });
  update(testOrder(1, { lifecycle: "Archived", ...at(undefined, "2025-03-10T23:30Z") }));
  const days = () => [idsOf(store.archiveTodayOrders), idsOf(store.archiveYesterdayOrders)];
  time.set(UTCTime("2025-03-11T00:10Z"));
  expect(days()).toEqual([[1], []]);
  time.set(UTCTime("2025-03-11T04:00Z"));
  expect(days()).toEqual([[], [1]]);
  end();
});

test("a clock three days ahead makes no waiting order vanish when another one comes", () => {
  const { store, update, end } = start("2025-03-13T10:00Z");
  const placed = (id: number, time: string): OrderInfo =>
    testOrder(id, { ...at(undefined, time), updatedAt: UTCTime(time) });
  update(placed(1, "2025-03-10T09:55Z"), placed(2, "2025-03-07T23:30Z"));
  update(placed(3, "2025-03-10T10:00Z"));
  expect(idsOf(store.incomingOrders)).toEqual([3, 1]);
  end();
});

test("an empty first update counts; one that doesn't read changes nothing", () => {
  const { store, update, live, end } = start("2025-03-10T10:00Z");
  expect(live.send("Orders", { orders: [{}] })).toMatch(/^JSON decode error: /);
  expect([store.initialized.read(), store.mErrorD.read()?.tag]).toEqual([false, "DownloadedDataIsCorrupted"]);
  expect(update()).toMatch(/^Decoded 0 order/);
  expect([store.initialized.read(), store.mErrorD.read()]).toEqual([true, undefined]);
  end();
  expect(live.followed()).toEqual([]);
});

test("which list an order is in", () => {
  const { store, update, time, end } = start("2025-03-10T10:00Z");
  const { confirmation, invalidation } = decided;
  const [completed, finished] = [{ state: "Completed" } as const, { lifecycle: "Archived" } as const];
  update(
    testOrder(1, at(undefined, undefined)),
    testOrder(2, { ...at(undefined, "2025-03-10T08:00Z"), isDispatched: true }),
    testOrder(3, { ...at(undefined, "2025-03-10T09:00Z"), ...completed }),
    testOrder(4, { ...completed, confirmation }),
    testOrder(5, { confirmation, invalidation }),
    testOrder(6, { invalidation }),
    testOrder(7, { confirmation, ...finished, ...at("2025-03-10T01:00Z", "2025-03-09T01:00Z") }),
    testOrder(8, { confirmation, ...finished, ...at(undefined, "2025-03-09T23:00Z") }),
  );
  const { incomingOrders, currentOrders, externallyInvalidatedOrders } = store;
  expect(idsOf(incomingOrders)).toEqual([3, 2, 1]);
  expect(idsOf(currentOrders)).toEqual([3, 4]);
  expect(idsOf(externallyInvalidatedOrders)).toEqual([5]);
  expect([idsOf(store.archiveTodayOrders), idsOf(store.archiveYesterdayOrders)]).toEqual([[7], [8]]);
  expect(store.enableSounds.read()).toBe(true);
  time.set(UTCTime("2025-03-11T00:01Z"));
  expect([idsOf(store.archiveTodayOrders), idsOf(store.archiveYesterdayOrders)]).toEqual([[], [7]]);
  end();
});

const preorder = ["Preorder"] as const;
const warsaw = TZLabel("Europe/Warsaw");
test.each<readonly [requested: string, staff: StaffChanges, isPlanned: boolean]>([
  ["2025-03-11T12:00Z", { developmentFeatures: preorder }, true],
  ["2025-03-11T12:00Z", {}, false],
  ["2025-03-11T02:00Z", { developmentFeatures: preorder, startOfDayOffset: 4 }, false],
  ["2025-03-11T04:00Z", { developmentFeatures: preorder, startOfDayOffset: 4 }, true],
  ["2025-03-10T23:30Z", { developmentFeatures: preorder, timezone: warsaw }, true],
])("an order for %s, now being the 10th, for staff with %o", (requested, staff, isPlanned) => {
  const { store, update, time, end } = start("2025-03-10T15:00Z", staff);
  update(testOrder(1, { state: "Completed", ...at(requested, undefined) }));
  expect([idsOf(store.plannedOrders), idsOf(store.currentOrders)]).toEqual(isPlanned ? [[1], []] : [[], [1]]);
  time.set(UTCTime("2025-03-11T13:00Z"));
  expect(idsOf(store.currentOrders)).toEqual([1]);
  end();
});

test("what this terminal did shows at once, and the live data are asked for more once they tell of it", () => {
  const { store, update, live, end } = start("2025-03-10T10:00Z");
  const { confirmation } = decided;
  const [waiting, accepted] = [testOrder(1), testOrder(1, { confirmation })];
  update(waiting);
  store.addOrder(accepted);
  store.addOrder(testOrder(1, { confirmation, lifecycle: "Archived" }));
  expect([idsOf(store.incomingOrders), store.allOrders.read()[0]!.lifecycle]).toEqual([[], "Archived"]);
  store.shallowSyncNow();
  expect(live.synced).toEqual([]);
  update(testOrder(1, { confirmation, lifecycle: "Archived", userNote: "live" }));
  expect(store.order!(OrderId(1)).read()!.userNote).toBe("live");
  store.shallowSyncNow();
  expect(live.synced).toEqual(["Orders"]);
  end();
  store.shallowSyncNow();
  expect(live.synced).toEqual(["Orders"]);
});

test("an order accepted here goes for its age like any other, with all that is known of it", () => {
  const { store, update, time, end } = start("2025-03-10T10:00Z");
  const accepted = testOrder(1, { confirmation: decided.confirmation, ...at(undefined, "2025-03-10T09:00Z") });
  update({ ...accepted, confirmation: undefined });
  store.addOrder(accepted);
  recordOrderStages({ now: () => time.dynamic.read(), orderStore: store }, [accepted], "Confirmed");
  update(accepted);
  time.set(UTCTime("2025-03-13T10:00Z"));
  update();
  expect([idsOf(store.allOrders), store.orderStageHistory.read().size]).toEqual([[], 0]);
  end();
});
