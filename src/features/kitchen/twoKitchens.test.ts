import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { logIn } from "../../../sim/logIn.ts";
import { addRule } from "../../../sim/rules.ts";
import { dishes, pizzas } from "../../../sim/sampleIds.ts";
import { startSimulator } from "../../../sim/startSimulator.ts";
import type { RunningSimulator } from "../../../sim/startSimulator.ts";
import { acceptedIn, decideOrder } from "../../../sim/subjects/orders.ts";
import { placeOrder } from "../../../sim/subjects/placeOrder.ts";
import { staffInfoOf } from "../../../sim/world.ts";
import { onCleanup, runCleanupScope } from "../../core/environment.ts";
import { hostTimer } from "../../core/timer.ts";
import { nowUTCTime } from "../../core/utcTime.ts";
import { idleDevice } from "../../device/mobileDevice.ts";
import { constDyn } from "../../fennic/dynamic.ts";
import type { OrderId } from "../../model/ids.ts";
import { emptyExternalCourierJobsStore } from "../../stores/deliveryStore.ts";
import { newStores } from "../../stores/newStores.ts";
import type { Session } from "../session.ts";
import { testSession } from "../testSession.fixture.ts";
import { kitchenState } from "./board.ts";
import type { KitchenOrderCard } from "./orderCard.ts";

beforeEach(() => {
  vi.spyOn(console, "log").mockReturnValue();
  const { setTimeout: inTime } = hostTimer;
  // A second look at what was reported comes after seconds: the backend has gone by then.
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms < 5000 ? ms : 1e9, task));
});
afterEach(() => vi.restoreAllMocks());

/** A kitchen display on somebody's terminal. */
async function openKitchen({ world, url }: RunningSimulator, name: string) {
  const member = world.staff.all().find((one) => one.name === name)!;
  const staffInfo = staffInfoOf(world, member);
  const backend = await logIn(url, member.loginCode);
  const currentTimeD = constDyn(nowUTCTime());
  const showMessage = vi.fn<Session["showMessage"]>();
  const [board, end] = runCleanupScope(() => {
    const liveQueryClient = backend.initLiveQuery(() => {});
    onCleanup(liveQueryClient.terminate);
    const stores = newStores(
      {
        anyPosEnabled: true,
        backend,
        currentTimeD,
        device: idleDevice,
        isOffline: constDyn(false),
        liveQueryClient,
        logAnalytics() {},
        staffInfo,
      },
      { cmsUrl: `${url}/cms`, alertUrl: `${url}/alert` },
    );
    const externalCourierJobsStore = emptyExternalCourierJobsStore;
    return kitchenState({
      ...testSession({ externalCourierJobsStore, showMessage, staffInfo: { restaurants: staffInfo.restaurants } }),
      ...stores,
      backend,
    });
  });
  const card = (id: OrderId): KitchenOrderCard | undefined =>
    board.orderCardsD.read().find(({ orderId }) => orderId === id);
  return { card, end, showMessage };
}

test("neither a screen that lags nor an answer that comes late undoes what cooks have done", async () => {
  const simulator = await startSimulator();
  const { world, close } = simulator;
  const [stove, pass] = [await openKitchen(simulator, "cook"), await openKitchen(simulator, "manager")];
  const placed = placeOrder(world, {
    fulfillment: "DineIn",
    dishes: [{ dish: [pizzas.margherita] }, { dish: [dishes.tiramisu] }],
  });
  const { id } = decideOrder(world, placed, { status: acceptedIn(world, 20), source: { tag: "PosBistro" } });
  const inTheBackend = (): unknown =>
    world.orders
      .get(id)!
      .items.flat()
      .map(({ itemLifecycle }) => itemLifecycle);
  const states = ({ card }: typeof pass) => card(id)?.cardItems.map(({ itemInfo }) => itemInfo.itemLifecycle);
  const seen = ["Displayed", "Displayed"];
  await expect.poll(() => [stove, pass].map(states)).toEqual([seen, seen]);

  addRule(world, { on: "Orders", delay: 300, staff: "manager", times: 1 });
  stove.card(id)!.cardItems[0]!.selected.write(true);
  await expect.poll(inTheBackend).toEqual(["Cooked", "Displayed"]);
  expect(pass.card(id)!.cardItems[0]!.selected.read()).toBe(false);
  pass.card(id)!.mMarkStarted!();
  await expect.poll(inTheBackend).toEqual(["Cooked", "CookingStarted"]);

  await expect.poll(() => pass.card(id)!.cardItems[0]!.selected.read()).toBe(true);
  const reports = (): number =>
    world.calls.filter(({ name, outcome }) => name === "updateOrderItemsLifecycleRequest" && outcome === "ok").length;
  const before = reports();
  addRule(world, { on: "updateOrderItemsLifecycleRequest", delay: 300, times: 1 });
  pass.card(id)!.mMarkDone!();
  pass.showMessage.mock.calls[0]![1]!.actionHandler();
  await expect.poll(reports).toBe(before + 2);
  expect(inTheBackend()).toEqual(["Cooked", "CookingStarted"]);
  await expect.poll(() => stove.card(id)!.cardItems[0]!.selected.read()).toBe(true);
  for (const { end } of [stove, pass]) end();
  await close();
});
