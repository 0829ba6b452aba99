import { expect, test, vi } from "vitest";
import { logIn } from "../../../../sim/logIn.ts";
import { startPosnetPrinter } from "../../../../sim/printers/posnet.ts";
import { invalidateOrder } from "../../../../sim/subjects/orders.ts";
import type { Backend } from "../../../backend/backend.ts";
import { backendClock } from "../../../backend/backendClock.ts";
import { hostTimer } from "../../../core/timer.ts";
import { addMilliseconds, nowUTCTime } from "../../../core/utcTime.ts";
import { idleDevice } from "../../../device/mobileDevice.ts";
import type { BluetoothSerial } from "../../../device/mobileDevice.ts";
import { whenTurnsEnd } from "../../../device/windowLocks.ts";
import { AdminUserId, IntegrationId, PrinterId } from "../../../model/ids.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import type { OrderChange } from "../../../model/owedKinds.ts";
import { openOwedWork } from "../../../stores/owedWork.ts";
import type { Note, Parts } from "../../../stores/owedWork.ts";
import {
  cleanups,
  confirmed,
  hurry,
  newDeviceStorage,
  newOrder,
  openRestaurant,
  request,
  signal,
  simulator,
  terminal,
  tick,
  tickets,
} from "./printingTerminals.fixture.ts";

openRestaurant();

function newParts() {
  const over = new Set<string>();
  const note: Parts["note"] = async (part, isOver) => {
    if (isOver) over.add(part);
    else over.delete(part);
  };
  return { isOver: (part: string) => over.has(part), note, over };
}

test("a queued job is tried until it is printed, and only once, even when it can't be deleted", async () => {
  const refusal = { ok: false, error: "No" } as const;
  const deletePrintJobs = vi.fn<Backend["deletePrintJobs"]>(async () => refusal);
  const [manager, cook] = [await terminal("1001"), await terminal("1003", { deletePrintJobs })];
  const bar = simulator.world.hardware.devices.get("bar")!;
  await bar.setFaults({ breakAfter: 100 });
  const order = newOrder();
  await manager.print.printOrder(request(), order, signal);
  cook.print.performPrintJobsSync();
  const problem = `The printer broke off the connection (Order number ${order.shortId})`;
  await expect.poll(() => cook.seen).toContain(`Printer error: Bar: ${problem}`);
  expect(deletePrintJobs).not.toHaveBeenCalled();

  await bar.setFaults({});
  for (const calls of [1, 2, 3]) {
    cook.print.performPrintJobsSync();
    await expect.poll(() => deletePrintJobs.mock.calls.length).toBeGreaterThanOrEqual(calls);
  }
  expect(tickets("bar")).toEqual([order.id]);
});

test("a ticket that was being sent when the program ended may be out: staff are told, and it isn't printed again", async () => {
  hurry();
  const order = newOrder();
  const parts = newParts();
  const session = new AbortController();
  async function noteAndEnd(part: string, isOver: boolean): Promise<void> {
    await parts.note(part, isOver);
    if (part === "1 asked") session.abort();
  }
  const { print, seen } = await terminal("1001");
  const ended = print.printOrder({ ...request(), parts: { ...parts, note: noteAndEnd } }, order, session.signal);
  await expect(ended).rejects.toThrow("aborted");
  await print.printOrder({ ...request(), parts }, order, signal);
  expect(tickets("kitchen")).toEqual([]);
  expect(seen.join()).toContain(`Kitchen: No answer (Order number ${order.shortId})`);
});

test("a ticket that can wait is tried again where the printer is off; staff read once of what isn't, and once it is urgent", async () => {
  hurry();
  await simulator.world.hardware.devices.get("kitchen")!.setFaults({ off: true });
  const enqueuePrintJob: Backend["enqueuePrintJob"] = async () => ({ ok: false, error: "Offline" });
  const { print, boxes, seen } = await terminal("1001", { enqueuePrintJob });
  const leave = vi.fn<() => void>();
  const parts = { ...newParts(), leave };
  const order = newOrder();
  for (const _ of ["the first minute", "the next one"]) await print.printOrder({ ...request(), parts }, order, signal);
  expect([boxes.length, leave.mock.calls.length]).toEqual([1, 2]);
  expect(seen.filter((text) => !text.includes("Bar: Offline"))).toEqual([]);

  const urgent = confirmed(order);
  for (const last of [parts, parts, { ...parts, leave: undefined }])
    await print.printOrder({ ...request(), parts: last }, urgent, signal);
  const failure = `Printing failed: Kitchen: Connection timeout (Order number ${order.shortId})`;
  expect([boxes.slice(1).map(({ message }) => message), leave.mock.calls.length]).toEqual([[failure], 4]);
});

test("a phone's own printer gets a ticket once, also when the program is closed right after it", async () => {
  hurry();
  const write = vi.fn<BluetoothSerial["write"]>(async () => {});
  const phone = {
    printBackend: () => [{ tag: "BluetoothPrinter" }] as const,
    bluetooth: { ...idleDevice.bluetooth, write },
  };
  const { print } = await terminal("1007", {}, phone);
  print.legacyPrintSettings.selectedBluetoothPrinter.write({ address: "00:11", name: undefined });
  const parts = newParts();
  const printOrder = () => print.printOrder({ ...request(), parts }, order, signal);
  const order = newOrder();
  const printing = printOrder();
  await expect.poll(() => parts.over.size).toBe(2);
  await printOrder(); // as the next start does
  await printing;
  expect(write).toHaveBeenCalledTimes(1);
});

test("a job that the browser has sent twice is printed once, also when the first one fails", async () => {
  const [manager, cook] = [await terminal("1001"), await terminal("1003")];
  const { hardware, printJobs } = simulator.world;
  const bar = hardware.devices.get("bar")!;
  const orders = [newOrder(), newOrder()];
  for (const [index, order] of orders.entries()) {
    await manager.print.printOrder(request(), order, signal);
    const job = printJobs.all()[0]!;
    const repeated = { ...job, id: job.id + 1000, createdAt: addMilliseconds(job.createdAt, 1500) };
    printJobs.set(repeated.id, repeated);
    if (index === 1) await bar.setFaults({ breakAfter: 100, times: 1 });
    cook.print.performPrintJobsSync();
    cook.print.performPrintJobsSync();
    await expect.poll(() => printJobs.all()).toEqual([]);
  }
  expect(tickets("bar")).toEqual(orders.map(({ id }) => id));
});

test("a restart in the middle repeats neither the ticket that is out nor the one that may be queued", async () => {
  hurry();
  const [order, storage] = [newOrder(), newDeviceStorage()];
  const backend = await logIn(simulator.url, "1001");
  const enqueuePrintJob = vi.fn<Backend["enqueuePrintJob"]>(() => new Promise<never>(() => {}));
  async function start() {
    const { print, seen } = await terminal("1001", { ...backend, enqueuePrintJob }, {}, storage);
    const { orderChanges } = await openOwedWork(storage.texts, nowUTCTime);
    const printNow = (parts: Parts) => print.printOrder({ ...request(), parts }, order, signal);
    return { orderChanges, printNow, seen };
  }
  const before = await start();
  const begin = async (note: Note<OrderChange>): Promise<void> => {
    await note.write({ order, mPreviousOrder: undefined });
    void before.printNow(note.parts);
    await expect.poll(() => note.parts.isOver("1")).toBe(true);
  };
  await before.orderChanges.inTurn("7", begin, signal);
  const { orderChanges, printNow, seen } = await start();
  await orderChanges.settle("7", (_, _running, parts) => printNow(parts), signal);
  expect([tickets("kitchen"), enqueuePrintJob.mock.calls.length]).toEqual([[order.id], 1]);
  expect(seen.join()).toContain(`Bar: No answer (Order number ${order.shortId})`);
});

test("a job that the browser has sent twice is printed once, also when the program starts again in between", async () => {
  const { printJobs } = simulator.world;
  const storage = newDeviceStorage();
  const order = newOrder();
  await (await terminal("1001")).print.printOrder(request(), order, signal);
  const job = printJobs.all()[0]!;
  printJobs.set(job.id + 1000, { ...job, id: job.id + 1000, createdAt: addMilliseconds(job.createdAt, 1500) });
  const deletePrintJobs: Backend["deletePrintJobs"] = async () => ({ ok: false, error: "Offline" });
  const backend = await logIn(simulator.url, "1003");
  for (const _ of ["the first run", "the next one"]) {
    const cook = await terminal("1003", { ...backend, deletePrintJobs }, {}, storage);
    cook.print.performPrintJobsSync();
    await expect.poll(() => tickets("bar")).toEqual([order.id]);
    await tick(100);
    cook.end();
  }
  expect(tickets("bar")).toEqual([order.id]);
});

/** As it would be if the integration had confirmed it an hour ago, to be ready in so many hours. */
function confirmedEarlier(hours: number | undefined): OrderInfo {
  const order = confirmed(newOrder());
  const inHours = (count: number) => addMilliseconds(order.updatedAt, count * 3_600_000);
  return {
    ...order,
    confirmation: { ...order.confirmation!, confirmedAt: inHours(-1) },
    requestedFulfillmentTime: hours === undefined ? undefined : inHours(hours),
  };
}

test("an order that an integration confirms is printed once, unless it was there before the program", async () => {
  const { orders, initialized } = await terminal("1001");
  const [old, unconfirmed, fresh] = [confirmedEarlier(undefined), newOrder(), confirmed(newOrder())];
  const duringStart = confirmed(newOrder());
  orders.set([duringStart, old]);
  initialized.set(true);
  orders.set([unconfirmed, duringStart, old]);
  orders.set([fresh, unconfirmed, duringStart, old]);
  orders.set([{ ...fresh }, unconfirmed, duringStart, old]);
  await expect.poll(() => tickets("kitchen")).toEqual([fresh.id, duringStart.id]);
  await tick(100);
  expect(tickets("kitchen")).toEqual([fresh.id, duringStart.id]);
});

test.each([
  ["an integration", { tag: "CancelledByAPIIntegration", contents: IntegrationId(12) }],
  ["support", { tag: "KorvaneAdmin", contents: AdminUserId(1) }],
] as const)("the kitchen learns on paper that %s has cancelled an order", async (_, originator) => {
  const { cancelled, orders, initialized } = await terminal("1001");
  initialized.set(true);
  const order = confirmed(newOrder());
  orders.set([order]);
  await expect.poll(() => tickets("kitchen")).toEqual([order.id]);
  cancelled.set([invalidateOrder(simulator.world, order, { originator, message: undefined })]);
  orders.set([]);
  await expect.poll(() => simulator.world.paper.kitchen.length).toBe(2);
  expect(simulator.world.paper.kitchen[1]!.text).toMatch(/Order cancelled[^]*Margherita/);
  await tick(100);
  expect(simulator.world.paper.kitchen).toHaveLength(2);
});

test("an order that is moved to another day gets its ticket on that day, too", async () => {
  const { orders, initialized, planned } = await terminal("1001");
  initialized.set(true);
  const order = confirmed(newOrder());
  orders.set([order]);
  await expect.poll(() => tickets("kitchen")).toEqual([order.id]);
  const moved = { ...order, requestedFulfillmentTime: addMilliseconds(nowUTCTime(), 30 * 3_600_000) };
  planned.set([moved]);
  orders.set([]);
  await tick(50);
  planned.set([]);
  orders.set([moved]);
  await expect.poll(() => tickets("kitchen")).toEqual([order.id, order.id]);
});

/** A terminal that has printed an order confirmed outside, and is closed. */
async function closedAfterTicket() {
  const storage = newDeviceStorage();
  const { backend, end, initialized, orders } = await terminal("1001", {}, {}, storage);
  initialized.set(true);
  const printed = confirmed(newOrder());
  orders.set([printed]);
  await expect.poll(() => tickets("kitchen")).toEqual([printed.id]);
  end();
  return { backend, printed, storage };
}

test("so does one that is moved while the program is closed", async () => {
  const { backend, printed: order, storage } = await closedAfterTicket();
  const next = await terminal("1001", backend, {}, storage);
  const moved = { ...order, requestedFulfillmentTime: addMilliseconds(nowUTCTime(), 30 * 3_600_000) };
  next.planned.set([moved]);
  next.initialized.set(true);
  await tick(50);
  next.planned.set([]);
  next.orders.set([moved]);
  await expect.poll(() => tickets("kitchen")).toEqual([order.id, order.id]);
});

test("what an integration confirms while the program is closed is printed at its next start, if it isn't cooked yet", async () => {
  const storage = newDeviceStorage();
  const { texts } = storage;
  const slow = { ...storage, texts: { ...texts, all: () => tick(50).then(texts.all) } }; // the orders come meanwhile
  const before = await terminal("1001", {}, {}, slow);
  before.initialized.set(true);
  const [old, fresh] = [confirmed(newOrder()), confirmed(newOrder())];
  before.orders.set([old]);
  await expect.poll(() => tickets("kitchen")).toEqual([old.id]);
  await whenTurnsEnd(signal);
  before.end();
  const [later, cooked] = [confirmedEarlier(2), confirmedEarlier(undefined)];
  const printed = [old.id, fresh.id, later.id].sort((a, b) => a - b);
  for (const _ of ["the next run", "one more"]) {
    const next = await terminal("1001", before.backend, {}, storage);
    next.orders.set([cooked, later, fresh, old]);
    next.initialized.set(true);
    await expect.poll(() => tickets("kitchen")).toEqual(printed);
    await whenTurnsEnd(signal);
    next.end();
  }
  expect(tickets("kitchen")).toEqual(printed);
});

test("what an integration confirms while the program waits for a connection is printed once that is there", async () => {
  const { backend, printed: old, storage } = await closedAfterTicket();
  let passed = 0;
  vi.spyOn(backendClock, "now").mockImplementation(() => addMilliseconds(nowUTCTime(), passed));
  const next = await terminal("1001", backend, {}, storage);
  const fresh = confirmed(newOrder());
  passed = 30 * 60_000;
  next.orders.set([fresh, old]);
  next.initialized.set(true);
  await expect.poll(() => tickets("kitchen")).toEqual([old.id, fresh.id]);
});

test("one box waits for staff that names all orders confirmed outside whose tickets didn't come out", async () => {
  hurry();
  const { hardware, printers } = simulator.world;
  const posnet = await startPosnetPrinter(simulator.world);
  cleanups.push(() => posnet.close());
  await posnet.setFaults({ refuse: { command: "formstart", code: 2000 } });
  await hardware.devices.get("kitchen")!.setFaults({ off: true });
  const info = { tag: "FiscalNetworkPrinter", host: "127.0.0.1", port: posnet.port, protocol: "Posnet" } as const;
  printers.update(PrinterId(2), () => ({ info, terminalId: printers.get(PrinterId(1))!.terminalId }));
  const { boxes, orders, initialized } = await terminal("1001");
  const preorders = [confirmed(newOrder()), confirmed(newOrder())];
  initialized.set(true);
  orders.set(preorders);
  const missing = preorders.flatMap(({ shortId }) =>
    ["Kitchen", "Bar"].map((printer) => expect.stringMatching(`: ${printer}.*\\(Order number ${shortId}\\)$`)),
  );
  await expect.poll(() => boxes.map(({ message }) => message)).toEqual(expect.arrayContaining(missing));
  await tick(100);
  expect(boxes.every(({ joins }) => joins)).toBe(true);
});

test("a new day's tickets come out once the printer is on, except for orders that are over by then", async () => {
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms < 1000 ? ms : ms / 100, task));
  const kitchen = simulator.world.hardware.devices.get("kitchen")!;
  await kitchen.setFaults({ off: true });
  const { boxes, initialized, orders } = await terminal("1001");
  const inHours = (hours: number) => addMilliseconds(nowUTCTime(), hours * 3_600_000);
  const accepted = { status: { tag: "Accepted", deliveryTime: inHours(2) }, confirmedAt: inHours(-24) } as const;
  const [order, finished] = [newOrder(), newOrder()].map(confirmed).map(({ confirmation, ...others }) => {
    return { ...others, confirmation: { ...confirmation!, ...accepted }, requestedFulfillmentTime: inHours(2) };
  });
  initialized.set(true);
  orders.set([order!, finished!]);
  await tick(1000);
  orders.set([order!]);
  await kitchen.setFaults({});
  await expect.poll(() => tickets("kitchen"), { timeout: 5000 }).toEqual([order!.id]);
  await tick(1000);
  expect([tickets("kitchen"), boxes]).toEqual([[order!.id], []]);
});

test("orders confirmed outside are named though nobody knows the printers for their tickets", async () => {
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms / 100, task));
  const { boxes, orders, initialized } = await terminal("1001", {
    getPrintersForAccount: async () => ({ ok: false, error: "Offline" }),
  });
  const preorders = [confirmed(newOrder()), confirmed(newOrder())];
  initialized.set(true);
  orders.set(preorders);
  const missing = preorders.map(({ shortId }) => expect.stringMatching(`: Offline \\(Order number ${shortId}\\)$`));
  await expect.poll(() => boxes.map(({ message }) => message)).toEqual(missing);
});

test("whoever takes over with older data doesn't print again what has gone since", async () => {
  const storage = newDeviceStorage();
  const [gone, fresh] = [confirmed(newOrder()), confirmed(newOrder())];
  const first = await terminal("1001", {}, {}, storage);
  first.initialized.set(true);
  first.orders.set([gone]);
  await expect.poll(() => tickets("kitchen")).toEqual([gone.id]);
  first.orders.set([]);
  await tick(100);
  first.end();
  const next = await terminal("1001", first.backend, {}, storage);
  next.initialized.set(true);
  for (const list of [[gone], [fresh, gone]]) next.orders.set(list);
  await expect.poll(() => tickets("kitchen")).toEqual([gone.id, fresh.id]);
});

test("a ticket that has failed is owed while staff can read of it: a restart meanwhile would hide that", async () => {
  hurry();
  const { print, seen } = await terminal("1001");
  await simulator.world.hardware.devices.get("kitchen")!.setFaults({ off: true });
  const parts: Parts = { isOver: () => false, note: async () => {} };
  let isOwed = true;
  const printing = print.printOrder({ ...request(), parts }, newOrder(), signal).then(() => (isOwed = false));
  await expect.poll(() => seen.join()).toContain("Printing failed: Kitchen");
  expect(isOwed).toBe(true);
  await printing;
});
