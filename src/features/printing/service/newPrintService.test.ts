import { expect, test, vi } from "vitest";
import { startPosnetPrinter } from "../../../../sim/printers/posnet.ts";
import { sampleRestaurantId } from "../../../../sim/sampleIds.ts";
import { changeOrder } from "../../../../sim/subjects/orders.ts";
import { placeOrder } from "../../../../sim/subjects/placeOrder.ts";
import type { Backend } from "../../../backend/backend.ts";
import { hostTimer } from "../../../core/timer.ts";
import { idleDevice } from "../../../device/mobileDevice.ts";
import type { BluetoothSerial, MobileDevice } from "../../../device/mobileDevice.ts";
import { PrinterId, StaffId, TerminalId } from "../../../model/ids.ts";
import { emptyMenu } from "../../../model/menu/menuDocument.ts";
import { defaultStyle, textLines } from "../../../model/printing/printCommand.ts";
import { inBluetoothTurn } from "../../../printers/escPos/escPosPrinter.ts";
import {
  cleanups,
  confirmed,
  hurry,
  meal,
  newOrder,
  openRestaurant,
  request,
  signal,
  simulator,
  terminal,
  tickets,
} from "./printingTerminals.fixture.ts";

openRestaurant();

test("a silent printer holds up no other", async () => {
  const { world } = simulator;
  world.printers.update(PrinterId(2), () => ({ terminalId: TerminalId(901) }));
  const { orders, initialized, seen } = await terminal("1001");
  initialized.set(true);
  await world.hardware.devices.get("kitchen")!.setFaults({ late: 60_000 });
  const placed = meal.map((line) =>
    placeOrder(world, { restaurantId: sampleRestaurantId, fulfillment: "Takeaway", dishes: [line] }),
  );
  const [food, drinksOnly] = placed.map(confirmed);
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms < 3000 ? ms : 2 * ms, task));
  orders.set([food!, drinksOnly!]);
  await expect.poll(() => tickets("bar")).toEqual([drinksOnly!.id]);
  expect(seen).toEqual([]); // the kitchen's hasn't been given up yet
});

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

test("each printer that takes no tickets of other terminals is told of in one box, though they are tried on and others print", async () => {
  const posnet = await startPosnetPrinter(simulator.world);
  cleanups.push(() => posnet.close());
  await posnet.setFaults({ refuse: { command: "formstart", code: 2000 } });
  const info = { tag: "FiscalNetworkPrinter", host: "127.0.0.1", port: posnet.port, protocol: "Posnet" } as const;
  const { printers } = simulator.world;
  const bar = { ...printers.get(PrinterId(2))!, info };
  printers.set(bar.id, bar);
  printers.set(PrinterId(3), { ...bar, id: PrinterId(3), name: "Garden" });
  printers.update(PrinterId(1), () => ({ terminalId: bar.terminalId }));
  const [manager, cook] = [await terminal("1001"), await terminal("1003")];
  await expect.poll(() => manager.print.lookupPrinter(PrinterId(3)).read()).toBeDefined();
  const send = (id: number, text: string) =>
    manager.print.printOnPrinter(PrinterId(id), { title: "Ticket", document: textLines(defaultStyle, text) }, signal);
  await send(2, "Cola");
  await send(3, "Cola");
  const notices = (name: string) =>
    cook.seen.filter((text) => text.startsWith(`Printer error: ${name}: `) && text.endsWith("(Ticket)"));
  for (const tries of [1, 2, 3]) {
    await send(1, `Pizza ${tries}`);
    cook.print.performPrintJobsSync();
    for (const name of ["Bar", "Garden"]) await expect.poll(() => notices(name).length).toBeGreaterThanOrEqual(tries);
    await expect.poll(() => simulator.world.printJobs.all().length).toBe(2); // the kitchen's has come out
  }
  const titles = cook.boxes.map(({ title }) => title);
  expect(new Set(titles)).toEqual(new Set(["Printer error: Bar", "Printer error: Garden"]));
  expect(titles).toHaveLength(2);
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
  await manager.print.printOrder(early, { ...order, invalidation }, signal); // nobody shall cook it
  expect(simulator.world.paper.kitchen[2]?.text).toMatch(/Removed[^]*Margherita[^]*Cola/);
});

test("at noon a dozen tickets wait for one printer, and all come out", async () => {
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms / 2, task)); // pauses and limits alike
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

test("a ticket that staff have asked for ends as soon as they are told that it has failed: they may ask again", async () => {
  const { setTimeout: inTime } = hostTimer;
  vi.spyOn(hostTimer, "setTimeout").mockImplementation((ms, task) => inTime(ms < 5000 ? ms / 10 : ms, task));
  const enqueuePrintJob: Backend["enqueuePrintJob"] = async () => ({ ok: false, error: "Offline" });
  const manager = await terminal("1001", { enqueuePrintJob });
  await simulator.world.hardware.devices.get("kitchen")!.setFaults({ off: true });
  await manager.print.printOrder(request(), newOrder(), signal);
  expect(manager.seen.join()).toMatch(/Bar: Offline.*Kitchen: Connection timeout/);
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
  expect(seen.splice(0)).toEqual([expect.stringMatching(/^Printing failed: Out of reach \(Order number/)]);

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
