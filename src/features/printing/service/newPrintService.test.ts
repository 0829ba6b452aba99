import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { NodeSocket } from "../../../../sim/hosts/nodeSocket.ts";
import { logIn } from "../../../../sim/logIn.ts";
import { startEscPosPrinter } from "../../../../sim/printers/escPosPrinters.ts";
import { startPosnetPrinter } from "../../../../sim/printers/posnet.ts";
import { drinks, pizzas, sampleRestaurantId } from "../../../../sim/sampleIds.ts";
import { startSimulator } from "../../../../sim/startSimulator.ts";
import type { RunningSimulator } from "../../../../sim/startSimulator.ts";
import { acceptedIn, changeOrder, decideOrder } from "../../../../sim/subjects/orders.ts";
import { placeOrder } from "../../../../sim/subjects/placeOrder.ts";
import type { Backend } from "../../../backend/backend.ts";
import { runCleanupScope } from "../../../core/environment.ts";
import { memoryStorage } from "../../../core/storage.ts";
import { hostTimer } from "../../../core/timer.ts";
import { addMilliseconds, nowUTCTime } from "../../../core/utcTime.ts";
import { hostGlobals } from "../../../device/hostGlobals.ts";
import { idleDevice } from "../../../device/mobileDevice.ts";
import type { BluetoothSerial, MobileDevice } from "../../../device/mobileDevice.ts";
import { memoryTexts } from "../../../device/sharedTexts.ts";
import { constDyn, newRootDynamic } from "../../../fennic/dynamic.ts";
import { IntegrationId, PrinterId, StaffId, TerminalId } from "../../../model/ids.ts";
import type { RestaurantId } from "../../../model/ids.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import type { MenuDocument } from "../../../model/menu/menuDocument.ts";
import type { OrderInfo } from "../../../model/orders/orderInfo.ts";
import { defaultStyle, textLines } from "../../../model/printing/printCommand.ts";
import { inBluetoothTurn } from "../../../printers/escPos/escPosPrinter.ts";
import { openOwedWork } from "../../../stores/owedWork.ts";
import type { Note, Parts } from "../../../stores/owedWork.ts";
import { loadFiscalizationSettings } from "../../fiscal/fiscalSettings.ts";
import type { OrderChange } from "../order/changedItems.ts";
import { newPrintService } from "./newPrintService.ts";

// Two terminals of one restaurant with a printer each, the real protocols between them all.

const { signal } = new AbortController();
const cleanups: (() => unknown)[] = [];
let simulator: RunningSimulator;
beforeEach(async () => {
  for (const level of ["log", "info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  hostGlobals.Socket = NodeSocket;
  simulator = await startSimulator();
  const { world } = simulator;
  const devices = [await startEscPosPrinter(world, "kitchen"), await startEscPosPrinter(world, "bar")];
  cleanups.push(simulator.close, ...devices.map((device) => () => device.close()));
});
afterEach(async () => {
  for (const clean of cleanups.splice(0).reverse()) await clean();
  delete hostGlobals.Socket;
  delete (globalThis as { VEK?: unknown }).VEK;
  vi.restoreAllMocks();
});

/** Seconds are long in a test. */
function hurry(): void {
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms < 1000 ? ms : ms / 10, task));
}

const newDeviceStorage = () => ({ texts: memoryTexts(), userStorage: memoryStorage() });
/** The printing of a terminal, and what its staff have seen of it. */
async function terminal(
  code: string,
  changes: Partial<Backend> = {},
  host: Partial<MobileDevice> = {},
  { texts, userStorage } = newDeviceStorage(),
) {
  const backend = { ...(await logIn(simulator.url, code)), ...changes };
  const staffInfo = await backend.getStaffInfo({ deviceInfo: undefined }, signal);
  if (!staffInfo.ok) throw new Error("Not logged in");
  const seen: string[] = [];
  const orders = newRootDynamic<readonly OrderInfo[]>([]);
  const initialized = newRootDynamic(false);
  const menus = newRootDynamic<ReadonlyMap<RestaurantId, MenuDocument>>(new Map());
  const fiscalizationSettings = runCleanupScope(() => loadFiscalizationSettings(userStorage))[0];
  const owedWork = await openOwedWork(texts, nowUTCTime);
  const [print, end] = runCleanupScope(() =>
    newPrintService({
      backend,
      userStorage,
      owedWork,
      staffInfo: staffInfo.value,
      device: {
        ...idleDevice,
        ...host,
        scheduleNotification: ({ title, text }) => void seen.push(`${title}: ${text}`),
      },
      orderStore: { currentOrders: orders.dynamic, initialized: initialized.dynamic },
      menuStore: {
        menusFull: menus.dynamic,
        syncNow: async () => menus.set(new Map(simulator.world.menus.entries())),
      },
      servingLocationsStore: { servingLocations: constDyn(new Map()) },
      timer: hostTimer,
      trackEvent: () => {},
      fiscalizationSettings,
      showFailure: (text, titles) => void seen.push([text, ...titles.map((title) => `(${title})`)].join(" ")),
      openMessageBox: ({ title, message }) => void seen.push(`${title}: ${message}`),
    }),
  );
  cleanups.push(end);
  return { print, seen, end, backend, orders, initialized, fiscalizationSettings };
}

const meal = [{ dish: [pizzas.margherita] }, { dish: [drinks.cola] }] as const;
const newOrder = (): OrderInfo =>
  placeOrder(simulator.world, { restaurantId: sampleRestaurantId, fulfillment: "Takeaway", dishes: meal });
const request = () => ({
  restaurantId: sampleRestaurantId,
  catalogue: simulator.world.menus.get(sampleRestaurantId)!.catalogue,
  siteUrl: undefined,
});
/** The numbers of the orders whose tickets have come out whole, the lowest first. */
const tickets = (printer: "kitchen" | "bar") =>
  simulator.world.paper[printer]
    .filter(({ isCut }) => isCut)
    .map(({ text }) => Number(/ID (\d+)/.exec(text)?.[1]))
    .sort((a, b) => a - b);
const tick = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

test("a document for one printer comes out there, whichever terminal operates it", async () => {
  const [manager, cook] = [await terminal("1001"), await terminal("1003")];
  const printers = manager.print.filterPrinters(() => true);
  await expect.poll(() => printers.read().length).toBe(2);
  for (const { printer } of printers.read()) {
    const document = textLines(defaultStyle, `For ${printer.name}`);
    await manager.print.printOnPrinter(printer.id, { title: "Preview", document }, signal);
  }
  cook.print.performPrintJobsSync();
  const { paper } = simulator.world;
  await expect.poll(() => paper.bar.map(({ text }) => text.trim())).toEqual(["For Bar"]);
  expect(paper.kitchen.map(({ text }) => text.trim())).toEqual(["For Kitchen"]);
});

test("two orders at the same moment come out once at each printer, with the dishes that it is there for", async () => {
  const [manager, cook] = [await terminal("1001"), await terminal("1003")];
  const [first, second] = [newOrder(), newOrder()];
  await Promise.all([first, second].map((order) => manager.print.printOrder(request(), order, signal)));
  expect(tickets("kitchen")).toEqual([first.id, second.id]);
  expect(simulator.world.paper.kitchen[0]!.text).toContain("Margherita");
  expect(simulator.world.paper.kitchen[0]!.text).not.toContain("Cola");

  cook.print.performPrintJobsSync();
  await expect.poll(() => tickets("bar")).toEqual([first.id, second.id]);
  await expect.poll(() => simulator.world.printJobs.all()).toEqual([]);
  expect(simulator.world.paper.bar[0]!.text).toContain("Cola");
  expect(manager.seen).toEqual([]);

  const eaten = changeOrder(simulator.world, first.id, { items: first.items.slice(1) });
  await manager.print.printOrderChange({ ...request(), new: eaten, old: first }, signal);
  expect([tickets("kitchen").length, simulator.world.printJobs.all().length]).toEqual([3, 0]);
});

test("an order that is accepted before the menu has come is printed whole rather than not at all", async () => {
  const manager = await terminal("1001");
  const order = newOrder();
  const early = { ...request(), catalogue: emptyMenu.catalogue };
  await manager.print.printOrder(early, order, signal);
  expect(simulator.world.paper.kitchen[0]?.text).toMatch(/Margherita[^]*Cola/);
  await manager.print.printOrderChange({ ...early, new: { ...order, isDispatched: true }, old: order }, signal);
  expect([tickets("kitchen"), simulator.world.printJobs.all().length]).toEqual([[order.id], 1]);

  const originator = { tag: "RestaurantStaff", contents: StaffId(5) } as const;
  const invalidation = { invalidatedAt: order.updatedAt, message: "Closed", originator, refunded: undefined };
  await manager.print.printOrderChange({ ...early, new: { ...order, invalidation }, old: order }, signal);
  expect(simulator.world.paper.kitchen[1]?.text).toMatch(/Removed[^]*Margherita[^]*Cola/);
});

test("at noon a dozen tickets wait for one printer, and all come out", async () => {
  const manager = await terminal("1001");
  const orders = Array.from({ length: 12 }, newOrder);
  await Promise.all(orders.map((order) => manager.print.printOrder(request(), order, signal)));
  expect([tickets("kitchen"), manager.seen]).toEqual([orders.map(({ id }) => id), []]);
});

test.each([
  ["is off", { off: true }, "Connection timeout"],
  ["answers too late", { late: 400 }, "Connection timeout"],
  ["breaks off in the middle", { breakAfter: 200 }, "The printer broke off the connection"],
])("staff are told when a printer %s, and the next order comes out", async (_, fault, reason) => {
  hurry();
  const manager = await terminal("1001");
  const kitchen = simulator.world.hardware.devices.get("kitchen")!;
  await kitchen.setFaults(fault);
  const lost = newOrder();
  await manager.print.printOrder(request(), lost, signal);
  expect(tickets("kitchen")).toEqual([]);
  const problem = `Kitchen: ${reason} (Order number ${lost.shortId})`;
  expect(manager.seen).toEqual([`Printer error: ${problem}`, `Printing failed: ${problem}`]);
  await kitchen.setFaults({});
  const next = newOrder();
  await manager.print.printOrder(request(), next, signal);
  expect(tickets("kitchen")).toEqual([next.id]);
});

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
  const { print, seen } = await terminal("1001");
  const parts: Parts = { isOver: (part) => part === "1 asked", note: async () => {} };
  await print.printOrder({ ...request(), parts }, order, signal);
  expect(tickets("kitchen")).toEqual([]);
  expect(seen.join()).toContain(`Kitchen: No answer (Order number ${order.shortId})`);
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

test("what can't be queued for another terminal is told, and printed here all the same", async () => {
  hurry();
  const enqueuePrintJob: Backend["enqueuePrintJob"] = async () => ({ ok: false, error: "Offline" });
  const manager = await terminal("1001", { enqueuePrintJob });
  const order = newOrder();
  await manager.print.printOrder(request(), order, signal);
  const problem = `Error while enqueueing print job in the backend: Bar: Offline (Order number ${order.shortId})`;
  expect(manager.seen).toEqual([`Internal error: ${problem}`, `Printing failed: ${problem}`]);
  expect(tickets("kitchen")).toEqual([order.id]);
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

test("a ticket that was being sent when the program ended may be out: staff are told, and it isn't printed again", async () => {
  hurry();
  const order = newOrder();
  const { print, seen } = await terminal("1001");
  const parts: Parts = { isOver: (part) => part === "1 asked", note: async () => {} };
  await print.printOrder({ ...request(), parts }, order, signal);
  expect(tickets("kitchen")).toEqual([]);
  expect(seen.join()).toContain(`Kitchen: No answer (Order number ${order.shortId})`);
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

const confirmed = (order: OrderInfo) =>
  decideOrder(simulator.world, order, {
    status: acceptedIn(simulator.world, 45),
    source: { tag: "APIIntegration", integration: IntegrationId(12) },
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

test("what an integration confirms while the program is closed is printed at its next start, if it isn't cooked yet", async () => {
  const storage = newDeviceStorage();
  const before = await terminal("1001", {}, {}, storage);
  before.initialized.set(true);
  const [old, fresh] = [confirmed(newOrder()), confirmed(newOrder())];
  before.orders.set([old]);
  await expect.poll(() => tickets("kitchen")).toEqual([old.id]);
  before.end();
  const [later, cooked] = [confirmedEarlier(2), confirmedEarlier(undefined)];
  const printed = [old.id, fresh.id, later.id].sort((a, b) => a - b);
  for (const _ of ["the next run", "one more"]) {
    const next = await terminal("1001", before.backend, {}, storage);
    next.orders.set([cooked, later, fresh, old]);
    next.initialized.set(true);
    await expect.poll(() => tickets("kitchen")).toEqual(printed);
    await tick(100);
    next.end();
  }
  expect(tickets("kitchen")).toEqual(printed);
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

test("a silent printer holds up no other", async () => {
  const { world } = simulator;
  world.printers.update(PrinterId(2), () => ({ terminalId: TerminalId(901) }));
  const { orders, initialized } = await terminal("1001");
  initialized.set(true);
  await world.hardware.devices.get("kitchen")!.setFaults({ late: 60_000 });
  const placed = meal.map((line) =>
    placeOrder(world, { restaurantId: sampleRestaurantId, fulfillment: "Takeaway", dishes: [line] }),
  );
  const [food, drinksOnly] = placed.map(confirmed);
  const start = performance.now();
  orders.set([food!, drinksOnly!]);
  await expect.poll(() => tickets("bar")).toEqual([drinksOnly!.id]);
  expect(performance.now() - start).toBeLessThan(2500); // the kitchen's is given up after three seconds
});

test("a ticket that has failed is owed while staff can read of it: a restart meanwhile would hide that", async () => {
  hurry();
  const { print, seen } = await terminal("1001");
  await simulator.world.hardware.devices.get("kitchen")!.setFaults({ off: true });
  let isOwed = true;
  const printing = print.printOrder(request(), newOrder(), signal).then(() => (isOwed = false));
  await expect.poll(() => seen.join()).toContain("Printing failed: Kitchen");
  expect(isOwed).toBe(true);
  await printing;
});

test("reports need a printer that is there for them, be it one that also prints receipts", async () => {
  simulator.world.printers.update(PrinterId(1), ({ printables }) => ({
    printables: { ...printables, printsSalesReports: false },
  }));
  const { print, seen } = await terminal("1001");
  const document = textLines(defaultStyle, "Sold: 12");
  const sales = { kind: "SalesReports", title: "Sales", restaurants: [sampleRestaurantId], document } as const;
  await print.printReport(sales, signal);
  expect(seen.splice(0)).toEqual([expect.stringContaining("No printers have been configured to print reports")]);
  const trip = { kind: "DriverAndTripReports", title: "Trip 1", restaurants: undefined, document } as const;
  await print.printReport(trip, signal);
  expect(simulator.world.paper.kitchen.map(({ text }) => text.trim())).toEqual(["Sold: 12"]);

  const posnet = await startPosnetPrinter(simulator.world);
  cleanups.push(() => posnet.close());
  const info = { tag: "FiscalNetworkPrinter", host: "127.0.0.1", port: posnet.port, protocol: "Posnet" } as const;
  const changed = await print.changePrinter(PrinterId(1), async (printer) => {
    simulator.world.printers.set(PrinterId(1), { ...printer!, info });
    return { ok: true, value: "saved" };
  });
  expect(changed).toEqual({ ok: true, value: "saved" });
  expect(print.lookupPrinter(PrinterId(1)).read()?.info).toEqual(info);
  await print.printReport({ ...trip, title: "Trip 2" }, signal);
  expect(simulator.world.paper.posnet).toMatchObject([{ tag: "Text", lines: ["Sold: 12"] }]);
  expect(seen).toEqual([]);
});

test("a device with a printer of its own prints every ticket in turn, and staff are told of a report that it doesn't print", async () => {
  hurry();
  const getPrintersForAccount = vi.fn<Backend["getPrintersForAccount"]>();
  const write = vi.fn<BluetoothSerial["write"]>(async () => {});
  const phone: Partial<MobileDevice> = {
    printBackend: () => [{ tag: "BluetoothPrinter" }, { tag: "FiscalPrinter" }],
    bluetooth: { ...idleDevice.bluetooth, write },
  };
  const { print, seen } = await terminal("1007", { getPrintersForAccount }, phone);
  const { printBackend, selectedBluetoothPrinter, numCopies, invoicesNumCopies, printInvoices } =
    print.legacyPrintSettings;
  const printOrder = () => print.printOrder(request(), newOrder(), signal);
  expect(print.autoPrint.read()).toBe(false);
  await expect(printOrder()).rejects.toThrow("No printer connected");
  expect(seen.splice(0)).toEqual(["Configuration error: No printer connected"]);

  selectedBluetoothPrinter.write({ address: "00:11", name: undefined });
  numCopies.write(2);
  expect(print.autoPrint.read()).toBe(true);
  const document = textLines(defaultStyle, "Trip 1");
  const printReport = () =>
    print.printReport({ kind: "DriverAndTripReports", title: "Trip 1", restaurants: undefined, document }, signal);
  await Promise.all([printOrder(), printReport(), printReport(), printOrder()]);
  expect(seen.splice(0)).toEqual(["Printer error: The device is printing"]);
  expect(write).toHaveBeenCalledTimes(6);

  write.mockRejectedValueOnce(new Error("Out of reach"));
  await expect(printOrder()).rejects.toThrow("Out of reach");
  expect(seen.splice(0)).toEqual(["Printing failed: Out of reach"]);

  printBackend.write({ tag: "FiscalPrinter" });
  await expect(printOrder()).rejects.toThrow("No fiscal printer configured");
  expect(seen.splice(0)).toEqual([expect.stringMatching(/^Configuration error: No fiscal printer/)]);
  printBackend.write({ tag: "BluetoothPrinter" });

  const invoice = print.mPrintInvoiceD(sampleRestaurantId);
  expect(invoice.read()).toBeUndefined();
  printInvoices.write(true);
  invoicesNumCopies.write(3);
  write.mockClear();
  invoice.read()?.({ title: "Invoice 1", document: [] });
  await expect.poll(() => write.mock.calls.length).toBe(3);
  expect(getPrintersForAccount).not.toHaveBeenCalled();
  await inBluetoothTurn(async () => {}, signal); // the last copy's would go on under the next test file's clock
});

test("tickets for a fiscal printer of the device wait until it is free", async () => {
  const posnet = await startPosnetPrinter(simulator.world);
  cleanups.push(() => posnet.close());
  const { print, seen, fiscalizationSettings } = await terminal(
    "1007",
    {},
    { printBackend: () => [{ tag: "FiscalPrinter" }] },
  );
  const connection = { tag: "POSNET", host: "127.0.0.1", port: posnet.port, cashDrawerEnabled: undefined } as const;
  fiscalizationSettings.connection.write(connection);
  await Promise.all([newOrder(), newOrder()].map((order) => print.printOrder(request(), order, signal)));
  expect([simulator.world.paper.posnet.length, seen]).toEqual([2, []]);
});
