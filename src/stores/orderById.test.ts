import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Backend } from "../backend/backend.ts";
import { runCleanupScope } from "../core/environment.ts";
import { standIn } from "../core/standIn.fixture.ts";
import { addMilliseconds, UTCTime } from "../core/utcTime.ts";
import { constDyn } from "../fennic/dynamic.ts";
import { OrdersUpdate } from "../model/liveData.ts";
import type { OrderInfo } from "../model/orders/orderInfo.ts";
import { testStaff } from "../model/staff/testStaff.fixture.ts";
import { emptyOrderStore, newOrderStore } from "./orderStore.ts";
import type { OrderStore } from "./orderStore.ts";
import { orderPlaced, scriptedLiveData } from "./scriptedLiveData.fixture.ts";
import { latestOrder, orderWithFallback } from "./orderById.ts";

beforeEach(() => void vi.spyOn(console, "log").mockReturnValue());
afterEach(() => vi.restoreAllMocks());

const order = (changes: Partial<OrderInfo> = {}): OrderInfo => orderPlaced(1, 0, { userBadge: undefined, ...changes });
const settled = (): Promise<void> => new Promise((resolve) => void setTimeout(resolve));

const noon = (second: number): UTCTime => addMilliseconds(UTCTime("2025-03-10T12:00Z"), second * 1000);

type Answer = Awaited<ReturnType<Backend["getOrderDetails"]>>;
function follow(orderStore: OrderStore, first: Answer = { ok: true, value: { order: order() } }) {
  const getOrderDetails = vi.fn<Backend["getOrderDetails"]>(async () => first);
  const backend = standIn<Backend>("backend", { getOrderDetails });
  const { id: orderId, restaurantId } = order();
  const [followed, end] = runCleanupScope(() => orderWithFallback({ backend, orderStore }, { orderId, restaurantId }));
  const found = () => {
    const answer = followed.answer.read();
    return answer?.ok ? answer.value : undefined;
  };
  return { ...followed, found, getOrderDetails, end };
}

function liveStore() {
  const live = scriptedLiveData();
  const [orderStore] = runCleanupScope(() =>
    newOrderStore({
      ...live.source,
      staffInfo: testStaff(),
      currentTimeD: constDyn(UTCTime("2025-03-10T12:00Z")),
    }),
  );
  const update = (...orders: readonly OrderInfo[]) => live.send("Orders", OrdersUpdate.encode({ orders }));
  return { orderStore, update };
}

test.each<readonly [string, Partial<OrderInfo> | undefined, Partial<OrderInfo>]>([
  ["newer", { updatedAt: noon(1), paymentMethod: "Cash" }, { userBadge: "Hash", paymentMethod: "Cash" }],
  ["as old, but for a payment changed here", { paymentMethod: "Cash" }, { userBadge: "Hash", paymentMethod: "Card" }],
  ["older", { updatedAt: noon(-1) }, { userBadge: undefined }],
  ["not to be had", undefined, { userBadge: undefined }],
])("the latest order, where the backend's is %s", async (_, stored, latest) => {
  const known = order({ updatedAt: noon(0), paymentMethod: "Card" });
  const getOrderDetails: Backend["getOrderDetails"] = async () =>
    stored ? { ok: true, value: { order: { ...known, userBadge: "Hash", ...stored } } } : { ok: false, error: "down" };
  const found = await latestOrder({ backend: { getOrderDetails } }, () => known, new AbortController().signal);
  expect(found).toMatchObject(latest);
});

test("the latest order is what the live data have brought while the backend couldn't be asked", async () => {
  let known = order();
  async function getOrderDetails() {
    known = order({ updatedAt: noon(1) });
    return { ok: false, error: "down" } as const;
  }
  const found = await latestOrder({ backend: { getOrderDetails } }, () => known, new AbortController().signal);
  expect(found.updatedAt).toBe(noon(1));
});

test("what was changed here stays until the live data tell something new of this order", () => {
  const { orderStore, update } = liveStore();
  update(order());
  const { found, getOrderDetails, loadAgain, end } = follow(orderStore);
  const page = found()!;
  page.write(order({ userBadge: "Hash" }));
  update(order(), orderPlaced(2, 1));
  expect(page.read().userBadge).toBe("Hash");
  update(order({ userBadge: "Bang" }));
  expect(page.read().userBadge).toBe("Bang");
  loadAgain();
  expect(getOrderDetails).not.toHaveBeenCalled();
  end();
});

test("an order that the live data lack is asked for, again after each change, until they have it", async () => {
  const { orderStore, update } = liveStore();
  const { found, getOrderDetails, loadAgain, end } = follow(orderStore);
  await settled();
  const page = found()!;
  getOrderDetails.mockResolvedValueOnce({ ok: true, value: { order: order({ userBadge: "Hash" }) } });
  loadAgain();
  await settled();
  expect(page.read().userBadge).toBe("Hash");
  loadAgain();
  update(order({ userBadge: "Bang" }));
  await settled();
  expect([found(), page.read().userBadge]).toEqual([page, "Bang"]);
  end();
});

test("staff who get no live orders see the backend's, and keep it when a reload fails", async () => {
  const { found, getOrderDetails, loadAgain, end } = follow(emptyOrderStore());
  getOrderDetails.mockResolvedValue({ ok: false, error: "offline" });
  loadAgain();
  await settled();
  expect(getOrderDetails).toHaveBeenCalledTimes(2);
  expect(found()?.read()).toEqual(order());
  end();
});

test("a failure is told until the order comes; nobody waits for it beyond their scope", async () => {
  const { orderStore, update } = liveStore();
  const { answer, found, getOrderDetails, loadAgain, end } = follow(orderStore, { ok: false, error: "offline" });
  await settled();
  expect(answer.read()).toEqual({ ok: false, error: "offline" });
  loadAgain();
  expect(answer.read()).toBeUndefined();
  update(order());
  await settled();
  expect(found()?.read()).toEqual(order());
  end();
  expect(getOrderDetails.mock.lastCall![1].aborted).toBe(true);
});
