import { isDeepStrictEqual } from "node:util";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import type { ClientOptions } from "ws";
import type { BackendHost } from "../src/backend/backend.ts";
import type { LiveQuerySocket } from "../src/backend/liveQueryConnection.ts";
import { onCleanup, runCleanupScope } from "../src/core/environment.ts";
import { handClock } from "../src/core/handClock.fixture.ts";
import { addMilliseconds } from "../src/core/utcTime.ts";
import { constDyn, forEachDyn } from "../src/fennic/dynamic.ts";
import { neverEvent } from "../src/fennic/event.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { newLiveQueryMonitor } from "../src/stores/liveDataMonitor.ts";
import { newOrderStore } from "../src/stores/orderStore.ts";
import { logIn } from "./logIn.ts";
import { openNetwork } from "./network.ts";
import { addRule } from "./rules.ts";
import type { Rule } from "./rules.ts";
import { startSimulator } from "./startSimulator.ts";
import { live } from "./subjects.ts";
import { changeOrder } from "./subjects/orders.ts";
import { placeOrder } from "./subjects/placeOrder.ts";
import { callerOfToken } from "./tokens.ts";

const lines: string[] = [];
beforeEach(() => {
  lines.length = 0;
  const keep = (...values: readonly unknown[]): void => void lines.push(values.map(String).join(" "));
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockImplementation(keep);
});
afterEach(() => vi.restoreAllMocks());

const { signal } = new AbortController();
const realTime = (ms: number): Promise<void> => new Promise((resolve) => void setTimeout(resolve, ms));
/** Lets the real sockets get on. On a busy machine the time is over before they have had more than one turn. */
async function turnsForSockets(): Promise<void> {
  await realTime(3);
  for (let turns = 0; turns < 60; turns++) await new Promise((resolve) => void setImmediate(resolve));
}

/** A restaurant with two terminals: one shows its orders over a network that can break, the other one has a good one. */
async function start() {
  const clock = handClock();
  let simulator = await startSimulator({ now: clock.now });
  const { world } = simulator;
  const [network, goodNetwork] = [await openNetwork(simulator.url), await openNetwork(simulator.url)];
  const sockets: WebSocket[] = [];
  const host: BackendHost = {
    fetch,
    timer: clock.timer,
    now: clock.now,
    random: Math.random,
    openSocket(address) {
      expect(sockets.filter(({ readyState }) => readyState <= WebSocket.OPEN)).toEqual([]); // a dead one may close late
      const socket = new WebSocket(address, { closeTimeout: 20 } as ClientOptions); // as browsers, which wait little
      sockets.push(socket);
      return socket as unknown as LiveQuerySocket;
    },
  };
  const backend = await logIn(network.url, "1001", host);
  const other = await logIn(goodNetwork.url, "1002", host);
  const staff = await backend.getStaffInfo({ deviceInfo: undefined }, signal);
  if (!staff.ok) throw new Error("Nobody is logged in");

  const [store, end] = runCleanupScope(() => {
    const client = backend.initLiveQuery(() => {});
    onCleanup(client.terminate);
    const currentTimeD = constDyn(clock.now());
    const signals = {
      currentTimeD,
      onPause: neverEvent,
      onResume: neverEvent,
      onConnectionClosed: client.onClosed,
      noInternet: constDyn(false),
    };
    const monitorInit = () => newLiveQueryMonitor(signals);
    return newOrderStore({ staffInfo: staff.value, currentTimeD, liveQueryClient: client, monitorInit });
  });
  const oldest = addMilliseconds(clock.now(), -2 * 86_400_000); // of older ones the terminal may keep fewer
  const recent = (orders: readonly OrderInfo[]): readonly string[] =>
    orders
      .filter(({ orderedAt = 0 }) => orderedAt > oldest)
      .map(({ id, state, updatedAt }) => `${id} ${state} ${updatedAt}`);
  const held = () => recent(store.allOrders.read());
  function inTheBackend() {
    const { orders } = live.Orders!(callerOfToken(world, backend.authToken)!, undefined)!;
    return recent([...orders].sort((a, b) => a.id - b.id));
  }
  /** Lets time pass, with breaks for the real sockets. */
  async function pass(ms: number, isEnough = () => false): Promise<void> {
    for (let passed = 0; passed < ms && !isEnough(); passed += 2500) {
      await clock.pass(2500);
      await turnsForSockets();
    }
  }
  return {
    world,
    network,
    backend,
    other,
    store,
    pass,
    restart: async () => {
      await simulator.close();
      simulator = await startSimulator({}, { ...world, run: "later", connections: new Set() });
      for (const way of [network, goodNetwork]) way.leadTo(simulator.url);
      // Node's fetch may first try a connection that the old server has just closed.
      await expect.poll(async () => (await other.getMyPIN(undefined, signal)).ok).toBe(true);
    },
    /** Both sides have the same orders, each of them once. */
    async expectSameOrders() {
      await pass(120_000, () => isDeepStrictEqual(held(), inTheBackend()));
      expect(held()).toEqual(inTheBackend());
    },
    async finish() {
      expect(world.rules).toEqual([]); // each wanted fault has happened
      end();
      await clock.pass(0);
      expect(clock.pending()).toBe(0);
      await expect.poll(() => sockets.every(({ readyState }) => readyState === WebSocket.CLOSED)).toBe(true);
      const count = sockets.length;
      await pass(60_000);
      expect(sockets).toHaveLength(count);
      for (const way of [network, goodNetwork]) await way.close();
      await simulator.close();
      expect(lines.join("\n")).not.toContain(backend.authToken);
    },
  };
}
type Setting = Awaited<ReturnType<typeof start>>;

const accept = ({ world, other }: Setting, { id: orderId, restaurantId }: OrderInfo, by = other) => {
  const deliveryTime = addMilliseconds(world.now(), 2_700_000);
  const confirmationStatus = { tag: "Accepted", deliveryTime } as const;
  return by.confirmOrder({ orderId, restaurantId, confirmationStatus, message: undefined }, signal);
};

test("what one terminal does shows on the other within a tenth of a second", async () => {
  const setting = await start();
  const { world, store } = setting;
  await setting.expectSameOrders();
  const times: number[] = [];
  for (let i = 0; i < 5; i++) {
    const order = placeOrder(world);
    await expect.poll(() => store.order!(order.id).read()).toBeDefined();
    const begin = performance.now();
    const [shown, end] = runCleanupScope(
      () =>
        new Promise<number>((resolve) => {
          forEachDyn((now) => {
            if (now?.state === "Completed") resolve(performance.now() - begin);
          }, store.order!(order.id));
        }),
    );
    expect(await accept(setting, order)).toMatchObject({ ok: true });
    times.push(await shown);
    end();
  }
  expect(times.sort((a, b) => a - b)[2]).toBeLessThan(100); // the machine may be busy with other things for a moment
  await setting.finish();
});

const calls: readonly (readonly [name: string, rule: Partial<Rule>, isTold: boolean, isDone: boolean])[] = [
  ["can't be sent", { fail: "unreachable" }, false, false],
  ["gets no answer", { fail: "answerLost" }, false, true],
  ["gets a late answer", { delay: 50 }, true, true],
  ["is refused by the server", { fail: 503 }, false, false],
  ["is refused by the backend", { fail: { code: 9, message: "No" } }, false, false],
  ["gets an unreadable answer", { answer: { json: [] } }, false, false],
];
test.for(calls)("both sides know what became of a call that %s, and a second one changes nothing", async (row) => {
  const [, fault, isTold, isDone] = row;
  const setting = await start();
  const { world, backend } = setting;
  const order = placeOrder(world);
  addRule(world, { on: "confirmOrder", times: 1, ...fault });
  expect((await accept(setting, order, backend)).ok).toBe(isTold);
  expect(world.orders.get(order.id)!.confirmation !== undefined).toBe(isDone);
  await setting.expectSameOrders();
  const again = { value: { result: { tag: isDone ? "AlreadyConfirmed" : "Confirmed" } } };
  expect(await accept(setting, order, backend)).toMatchObject(again);
  await setting.expectSameOrders();
  await setting.finish();
});

const rule = (wanted: Partial<Rule>) => (setting: Setting) => void addRule(setting.world, { on: "Orders", ...wanted });
const faults: readonly (readonly [name: string, lasts: number, begin: (setting: Setting) => unknown])[] = [
  ["no connection for three seconds", 3_000, ({ network }) => network.become("refusing")],
  ["no connection for ten minutes", 600_000, ({ network }) => network.become("refusing")],
  ["a socket that falls silent", 60_000, ({ network }) => network.become("silent")],
  ["sockets that open and fall silent", 120_000, ({ network }) => network.become("mute")],
  ["a restart of the backend", 0, ({ restart }) => restart()],
  ["lost updates", 20_000, rule({ fail: "unreachable", times: 2 })],
  ["updates after which the connection breaks", 20_000, rule({ fail: "answerLost", times: 2 })],
  ["late updates", 0, rule({ delay: 50, times: 1 })],
  ["refused updates", 0, rule({ fail: 500, times: 3 })],
];
test.for(faults)("the orders are the same again after %s", async ([, lasts, begin]) => {
  const setting = await start();
  const { world, network } = setting;
  const [first, second] = [placeOrder(world), placeOrder(world)];
  await setting.expectSameOrders();
  await begin(setting);
  expect(await accept(setting, first)).toMatchObject({ ok: true });
  await setting.pass(lasts / 2);
  expect(await accept(setting, second)).toMatchObject({ ok: true });
  placeOrder(world);
  await setting.pass(lasts / 2);
  network.become("good");
  await setting.expectSameOrders();
  while (world.rules.length > 0) {
    placeOrder(world); // a busy machine may have sent two changes in one update
    await setting.expectSameOrders();
  }
  expect(setting.store.order!(first.id).read()!.state).toBe("Completed");
  await setting.finish();
});

test("an order of last week that was closed while the terminal was cut off doesn't stay open there", async () => {
  const setting = await start();
  const { world, network, other, store } = setting;
  const lastWeek = { orderedAt: addMilliseconds(world.now(), -7 * 86_400_000), requestedFulfillmentTime: undefined };
  const order = placeOrder(world, { fulfillment: "Delivery" });
  await accept(setting, order);
  changeOrder(world, order.id, lastWeek);
  const isCurrent = () => store.currentOrders.read().some(({ id }) => id === order.id);
  await setting.pass(60_000, isCurrent);
  network.become("refusing");
  const { id: orderId, restaurantId } = order;
  expect(await other.archiveOrder({ orderId, restaurantId, staffPIN: undefined }, signal)).toMatchObject({ ok: true });
  await setting.restart();
  network.become("good");
  await setting.pass(60_000, () => !isCurrent());
  expect(isCurrent()).toBe(false);
  await setting.finish();
});

test("an update that can't be read isn't asked for again: it shows as a problem, and the order's next change mends it", async () => {
  const setting = await start();
  const { world, store } = setting;
  const order = placeOrder(world);
  await setting.expectSameOrders();
  addRule(world, { on: "Orders", answer: { json: { orders: [{}] } }, times: 1 });
  await accept(setting, order);
  await expect.poll(() => store.mErrorD.read()?.tag).toBe("DownloadedDataIsCorrupted");
  changeOrder(world, order.id, {});
  await setting.expectSameOrders();
  expect(store.mErrorD.read()).toBeUndefined();
  await setting.finish();
});
