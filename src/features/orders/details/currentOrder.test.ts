import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Backend } from "../../../backend/backend.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { standIn } from "../../../core/standIn.fixture.ts";
import { UTCTime } from "../../../core/utcTime.ts";
import { constDyn } from "../../../fennic/dynamic.ts";
import { OrdersUpdate } from "../../../model/liveData.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { testStaff } from "../../../model/staff/testStaff.fixture.ts";
import { emptyOrderStore, newOrderStore } from "../../../stores/orderStore.ts";
import type { OrderStore } from "../../../stores/orderStore.ts";
import { orderPlaced, scriptedLiveData } from "../../../stores/scriptedLiveData.fixture.ts";
import { currentOrder } from "./currentOrder.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const order = (changes: Partial<OrderInfo> = {}): OrderInfo => orderPlaced(1, 0, { userBadge: undefined, ...changes });
const settled = (): Promise<void> => new Promise((resolve) => void setTimeout(resolve));

function follow(orderStore: OrderStore) {
  const getOrderDetails = vi.fn<Backend["getOrderDetails"]>(async () => ({ ok: true, value: { order: order() } }));
  const backend = standIn<Backend>("backend", { getOrderDetails });
  const { id: orderId, restaurantId } = order();
  const [current, end] = runCleanupScope(() => currentOrder({ backend, orderStore }, { orderId, restaurantId }));
  return { ...current, getOrderDetails, end };
}

function liveStore() {
  const live = scriptedLiveData();
  const [orderStore] = runCleanupScope(() =>
    newOrderStore({
      ...live.source,
      backend: standIn<Backend>("backend", {}),
      staffInfo: testStaff(),
      currentTimeD: constDyn(UTCTime("2025-03-10T12:00Z")),
    }),
  );
  const update = (...orders: readonly OrderInfo[]) => live.send("Orders", OrdersUpdate.encode({ orders }));
  return { orderStore, update };
}

test("what was changed here stays until the live data tell something new of this order", () => {
  const { orderStore, update } = liveStore();
  update(order());
  const { order: shown, getOrderDetails, reload, end } = follow(orderStore);
  const page = shown.read()!;
  page.write(order({ userBadge: "Hash" }));
  update(order(), orderPlaced(2, 1));
  expect(page.read().userBadge).toBe("Hash");
  update(order({ userBadge: "Bang" }));
  expect(page.read().userBadge).toBe("Bang");
  reload();
  expect(getOrderDetails).not.toHaveBeenCalled();
  end();
});

test("an order that the live data lack is asked for, again after each change, until they have it", async () => {
  const { orderStore, update } = liveStore();
  const { order: shown, getOrderDetails, reload, end } = follow(orderStore);
  await settled();
  const page = shown.read()!;
  getOrderDetails.mockResolvedValueOnce({ ok: true, value: { order: order({ userBadge: "Hash" }) } });
  reload();
  await settled();
  expect(page.read().userBadge).toBe("Hash");
  reload();
  update(order({ userBadge: "Bang" }));
  await settled();
  expect([shown.read(), page.read().userBadge]).toEqual([page, "Bang"]);
  end();
});

test("staff who get no live orders see the backend's, and keep it when a reload fails", async () => {
  const { order: shown, hasFailed, getOrderDetails, reload, end } = follow(emptyOrderStore());
  getOrderDetails.mockResolvedValue({ ok: false, error: "offline" });
  reload();
  expect(hasFailed.read()).toBe(false);
  await settled();
  expect(hasFailed.read()).toBe(true);
  expect(getOrderDetails).toHaveBeenCalledTimes(2);
  expect(shown.read()?.read()).toEqual(order());
  end();
});
