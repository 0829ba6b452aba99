import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import type { TcpDevice } from "../sim/printers/tcpDevice.ts";
import { acceptedIn, decideOrder } from "../sim/subjects/orders.ts";
import { changeRight } from "../sim/subjects/staff.ts";
import { addMilliseconds } from "../src/core/utcTime.ts";
import { IntegrationId } from "../src/model/ids.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { programIsOpen, runDebugAction } from "./page.ts";
import { acceptOrder, logInByCode, logOut, placePizzaAndCola, tickets } from "./steps.ts";

// What a restaurant's day brings: windows, clocks, storages and networks that aren't as they should be.

let terminal: Terminals;
let manager: Page;
let bar: TcpDevice;
beforeAll(async () => {
  terminal = await openTerminals();
  const { plugIn, world } = terminal;
  plugIn(await startEscPosPrinter(world, "kitchen"));
  bar = plugIn(await startEscPosPrinter(world, "bar"));
  manager = await terminal.openAs("manager");
});
afterAll(() => terminal.close());

const newOrder = (name?: string): OrderInfo => placePizzaAndCola(terminal.world, name);
const confirmByIntegration = (order: OrderInfo): OrderInfo =>
  decideOrder(terminal.world, order, {
    status: acceptedIn(terminal.world, 45),
    source: { tag: "APIIntegration", integration: IntegrationId(12) },
  });
const printed = (printer: "kitchen" | "bar"): readonly number[] =>
  [...tickets(terminal.world, printer)].sort((a, b) => a - b);
const idsOf = (orders: readonly OrderInfo[]): readonly number[] => orders.map(({ id }) => id);
const inList = (page: Page, name: string) => page.locator("#main-content").getByText(name);
async function accept(page: Page, name: string): Promise<void> {
  await acceptOrder(page, name);
  await page.getByRole("row", { name: "Accepted by Anna Nowak" }).waitFor();
}
const lookForJobs = (page: Page) => runDebugAction(page, "syncPrintJobs");
const settled = () => new Promise((resolve) => setTimeout(resolve, 1000));

test("in two windows of one terminal, a dozen orders that an integration confirms come out once; then the other prints", async () => {
  const second = await manager.context().newPage();
  await second.goto("/");
  await programIsOpen(second);
  await settled(); // both have their orders
  const rush = Array.from({ length: 12 }, () => confirmByIntegration(newOrder()));
  await expect.poll(() => printed("kitchen"), { timeout: 10_000 }).toEqual(idsOf(rush));
  await settled();
  await manager.close();
  const last = confirmByIntegration(newOrder());
  await expect.poll(() => printed("kitchen"), { timeout: 5000 }).toEqual(idsOf([...rush, last]));
  manager = second;
});

test("a job for another terminal that the browser sends again comes out once, in one of two windows", async () => {
  await settled(); // else the bar gets the last order, too, which has just been confirmed
  const cook = await terminal.openAs("cook");
  const second = await cook.context().newPage();
  await second.goto("/");
  await programIsOpen(second);
  const { world } = terminal;
  // What the browser does when the first answer is lost on a connection that was open already.
  await manager.route(/EnqueuePrintJob/i, async (route) => {
    await route.fetch();
    await route.continue();
  });
  const order = newOrder("Ewa Dwa Razy");
  await accept(manager, "Ewa Dwa Razy");
  await expect.poll(() => world.calls.filter(({ name }) => name === "enqueuePrintJob").length).toBe(2);
  await Promise.all([cook, second].map(lookForJobs));
  await expect.poll(() => printed("bar")).toEqual([order.id]);
  await expect.poll(() => world.printJobs.all()).toEqual([]);
  await settled();
  expect([printed("bar"), printed("kitchen").filter((id) => id === order.id)]).toEqual([[order.id], [order.id]]);
  await cook.context().close();
});

test("the windows of a device log out together, and in again", async () => {
  const first = await terminal.openAs("waiter");
  const second = await first.context().newPage();
  await second.goto("/");
  await programIsOpen(second);
  await logOut(first);
  for (const page of [first, second]) await page.getByText("I have a code").waitFor();
  await logInByCode(second, "1003");
  for (const page of [second, first]) await page.locator("main.kitchen").waitFor();
  expect(terminal.errors).toEqual([]);
  await first.context().close();
});

const minute = 60_000;
const threeDaysAhead = (page: Page) => page.clock.install({ time: new Date(Date.now() + 3 * 24 * 60 * minute) });
test("a device three days ahead shows its orders, and promises a time that counts from now", async () => {
  const page = await terminal.openAs("manager", { at: "IncomingOrderList", prepare: threeDaysAhead });
  const waiting = newOrder("Ola Czeka");
  await inList(page, "Ola Czeka").waitFor();
  newOrder("Piotr Następny");
  await inList(page, "Piotr Następny").waitFor();
  await accept(page, "Ola Czeka");
  const status = terminal.world.orders.get(waiting.id)?.confirmation?.status;
  const promised = status?.tag === "Accepted" ? status.deliveryTime : NaN;
  expect(Math.abs(promised - Date.now() - 30 * minute)).toBeLessThan(2 * minute);
  await page.context().close();
});

test("a device three days ahead prints at the next start what was held up, and what came meanwhile", async () => {
  const page = await terminal.openAs("cook", { prepare: threeDaysAhead });
  const shown = decideOrder(terminal.world, newOrder(), {
    status: acceptedIn(terminal.world, 45),
    source: { tag: "PosBistro" },
  });
  await page.getByText(`${shown.shortId}`).first().waitFor(); // its orders have come
  await bar.setFaults({ late: 10 * minute, times: 1 });
  const heldUp = confirmByIntegration(newOrder());
  await expect.poll(() => bar.faults.late, { timeout: 8000 }).toBe(0);
  await page.close();
  const due = idsOf([heldUp, confirmByIntegration(newOrder())]);
  await (await page.context().newPage()).goto("/");
  await expect.poll(() => printed("bar").filter((id) => due.includes(id)), { timeout: 8000 }).toEqual(due);
  await page.context().close();
});

test("a lost network is told of at once, a lost backend within two minutes, however often the program tries anew", async () => {
  const page = await terminal.openAs("manager", { prepare: (one) => one.clock.install() });
  for (const isOffline of [true, false]) {
    await page.context().setOffline(isOffline);
    await page.getByText("No internet connection").waitFor({ state: isOffline ? "visible" : "detached" });
  }
  const { world } = terminal;
  world.offlineUntil = Infinity;
  for (const { socket } of world.connections) socket.terminate();
  const complaint = page.getByText(/Waiting for data download|No internet connection/);
  const { now } = world;
  let passed = 0;
  Object.assign(world, { now: () => addMilliseconds(now(), passed) });
  while (!(await complaint.isVisible())) {
    passed += 4000;
    await page.clock.runFor(4000);
    expect(passed).toBeLessThan(2 * minute + 5000);
  }
  Object.assign(world, { now, offlineUntil: 0 });
  await page.context().close();
});

test("a full storage keeps no right that was taken away, and stops nobody", async () => {
  const page = await terminal.openAs("manager", { at: "IncomingOrderList" });
  await page.evaluate(() => {
    for (let size = 1_000_000; size >= 1; size = Math.floor(size / 2)) {
      try {
        for (let i = 0; ; i++) localStorage.setItem(`rubbish ${size} ${i}`, "x".repeat(size));
      } catch {
        // no room for one more of this size
      }
    }
  });
  const { staff } = terminal.world;
  const { info } = staff.all().find(({ name }) => name === "manager")!;
  const { staffId } = info;
  const manages = page.getByText("For acceptance").first();
  await manages.waitFor();
  staff.update(staffId, () => ({ info: { ...info, fullName: `${info.fullName} ${"z d. ".repeat(20)}` } }));
  changeRight(terminal.world, staffId, "isOrderManager", false);
  await page.reload();
  await programIsOpen(page);
  await expect.poll(() => manages.count()).toBe(0);
  staff.update(staffId, () => ({ info }));
  await page.reload();
  await manages.waitFor();
  await page.context().close();
});

test("a browser that blocks the page's storage lets people work all the same", async () => {
  const page = await terminal.openAs("manager", {
    at: "IncomingOrderList",
    prepare: (one) =>
      one.addInitScript(() => {
        const deny = (): never => {
          throw new DOMException("Access is denied for this document", "SecurityError");
        };
        for (const name of ["localStorage", "sessionStorage", "indexedDB"]) {
          Object.defineProperty(window, name, { get: deny });
        }
        navigator.locks.request = () => Promise.resolve().then(deny);
      }),
  });
  newOrder("Iza Bez Pamięci");
  await accept(page, "Iza Bez Pamięci");
  // The library for analytics complains on the page that was offline in a test before.
  const isOwn = (error: string): boolean => !error.includes("installations/app-offline");
  await expect.poll(() => terminal.errors.filter(isOwn)).toEqual([]);
  await logOut(page);
  await page.getByText("I have a code").waitFor();
});
