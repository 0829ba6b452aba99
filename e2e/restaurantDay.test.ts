import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { customers } from "../sim/customers.ts";
import type { Device } from "../sim/printers/device.ts";
import { startElzabPrinter } from "../sim/printers/elzab.ts";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { addRule, hold } from "../sim/rules.ts";
import { dishes, drinks, pizzas, sampleRestaurantId } from "../sim/sampleIds.ts";
import { commands } from "../sim/subjects.ts";
import { ring } from "../sim/subjects/phoneCalls.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import type { OrderWishes } from "../sim/subjects/placeOrder.ts";
import { unsafeDecode } from "../src/core/schema.ts";
import { addMilliseconds, UTCTime } from "../src/core/utcTime.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { isAccepted, isInvalidated } from "../src/model/orders/orderQuestions.ts";
import { byId, dialog, go, inputOf } from "./page.ts";
import { clearUp } from "./steps.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";

let terminal: Terminals;
let devices: { readonly [N in "kitchen" | "bar" | "fiscal"]: Device };
let people: { readonly [N in "manager" | "waiter" | "cook" | "dispatcher" | "driver"]: Page };
/** What the manager's terminal has said at its lower edge. */
const told: string[] = [];

const button = (page: Page, name: string) => dialog(page).getByRole("button", { name, exact: true });
const row = (page: Page, name: string) => page.getByRole("row", { name });
const tables = `ServingLocations?mode=${encodeURIComponent('{"tag":"Preview","mServingAreaId":null}')}`;

/** What staff had to close before they could go on. */
const boxes: string[] = [];

// The clock

const minute = 60_000;
const friday = unsafeDecode(UTCTime, "2026-10-15T22:00:00Z"); // midnight in Kraków
const opening = addMilliseconds(friday, 10 * 60 * minute);
let [began, slept] = [0, 0];
const now = (): UTCTime => addMilliseconds(opening, Date.now() - began + slept);
/** It is so many hours after Friday's midnight; the terminals have slept since. */
async function at(hours: number, minutes = 0): Promise<void> {
  const pause = addMilliseconds(friday, (hours * 60 + minutes) * minute) - now();
  slept += pause;
  await Promise.all(Object.values(people).map((page) => page.clock.fastForward(pause)));
}

// The restaurant

async function listen(page: Page): Promise<void> {
  await page.exposeFunction("tell", (text: string) => told.push(text));
  await page.addInitScript(() => {
    const { tell } = window as unknown as { readonly tell: (text: string) => void };
    let last = "";
    const look = (): void => {
      const text = document.querySelector(".mdc-snackbar__label")?.textContent ?? "";
      if (text !== last) tell(text);
      last = text;
    };
    new MutationObserver(look).observe(document, { childList: true, characterData: true, subtree: true });
  });
}

async function connectFiscalPrinter(page: Page): Promise<void> {
  await byId(page, "Settings.Fiscalization.edit").click();
  await dialog(page).getByLabel("ElZab").click();
  await inputOf(page, "FiscalPrinter.host").fill("127.0.0.1");
  await inputOf(page, "FiscalPrinter.port").fill(String(devices.fiscal.port));
  await byId(page, "FiscalPrinter.submit").click();
  await dialog(page).waitFor({ state: "detached" });
  await page.getByText("Automatic receipt printing").click();
}

beforeAll(async () => {
  began = Date.now();
  terminal = await openTerminals({ now });
  const { plugIn, world } = terminal;
  clearUp(world, friday);
  devices = {
    kitchen: plugIn(await startEscPosPrinter(world, "kitchen")),
    bar: plugIn(await startEscPosPrinter(world, "bar")),
    fiscal: plugIn(await startElzabPrinter(world)),
  };
  const logIn = (name: string, route: string, width: number): Promise<Page> =>
    terminal.openAs(name, {
      at: route,
      viewport: { width, height: 800 },
      async prepare(page) {
        await page.clock.install({ time: now() });
        const close = byId(page, "MessageBox.close");
        await page.addLocatorHandler(close, async () => {
          boxes.push(await dialog(page).innerText());
          await close.click();
        });
        if (name === "manager") await listen(page);
      },
    });
  people = {
    manager: await logIn("manager", "Settings", 1280),
    waiter: await logIn("waiter", "Settings", 768),
    cook: await logIn("cook", "Kitchen", 1280),
    dispatcher: await logIn("dispatcher", "DeliveryJobs?mode=UnassignedJobs", 1280),
    driver: await logIn("courier", "Trips?mode=MyTrips", 360),
  };
  for (const page of [people.manager, people.waiter]) await connectFiscalPrinter(page);
}, 120_000);
afterAll(() => terminal.close());

// What is on paper

const money = (text: string): number => Number(text.replace(/\D/g, ""));
const total = (sums: Iterable<number>): number => [...sums].reduce((sum, one) => sum + one, 0);

interface PaperTicket {
  readonly id: number;
  readonly total: number;
  readonly isCancellation: boolean;
}
const tickets = (printer: "kitchen" | "bar", since: UTCTime): readonly PaperTicket[] =>
  terminal.world.paper[printer].flatMap(({ isCut, text, time }) => {
    const [, id, sum] = /\nID (\d+)\n[^]*\nTotal: +([\d ,]+) zl/.exec(text) ?? [];
    if (time < since || !isCut || sum === undefined) return [];
    return { id: Number(id), total: money(sum), isCancellation: text.includes("Order cancelled") };
  });
const receipts = (since: UTCTime) =>
  terminal.world.paper.elzab.flatMap((strip) => {
    if (strip.time < since || strip.tag !== "Receipt" || strip.isCancelled) return [];
    return { id: money(strip.footer.join()), total: strip.total };
  });
const invoices = (since: UTCTime): readonly number[] =>
  terminal.world.paper.kitchen.flatMap(({ text, time }) =>
    time >= since && text.startsWith("Faktura") ? money(/Razem(.+)zl/.exec(text)![1]!) : [],
  );
const idsOf = (papers: readonly { readonly id: number }[]): readonly number[] =>
  papers.map(({ id }) => id).sort((a, b) => a - b);

// What staff do

const order = (wishes: OrderWishes): OrderInfo =>
  placeOrder(terminal.world, { restaurantId: sampleRestaurantId, ...wishes });
const ticketIsOut = ({ id }: OrderInfo) => expect.poll(() => idsOf(tickets("kitchen", friday))).toContain(id);

async function openOrder(page: Page, list: "IncomingOrderList" | "CurrentOrders", { id }: OrderInfo): Promise<void> {
  await go(page, list);
  await byId(page, `OrderDetails.${id}`).click();
}
async function promise(page: Page, incoming: OrderInfo): Promise<void> {
  await openOrder(page, "IncomingOrderList", incoming);
  await page.getByRole("button", { name: "Accept" }).click();
  await dialog(page).getByText("45 min.").first().click();
}
async function accept(page: Page, incoming: OrderInfo): Promise<void> {
  await promise(page, incoming);
  const promised = row(page, "Status").filter({ hasText: /\d:\d\d/ });
  await promised.waitFor();
}
async function orderAtTable(page: Page, table: number, names: readonly string[]): Promise<void> {
  await go(page, tables);
  await byId(page, `ServingPoint.${table}`).click();
  for (const name of names) await page.locator(".tilesgrid__tile", { hasText: name }).last().click();
  await byId(page, "NewOrder.accept").click();
  await row(page, "Accepted by").waitFor({ timeout: 20_000 }); // after a lost answer the live data tell
}
async function finish(page: Page, served: OrderInfo, payment?: "Cash" | "Card"): Promise<void> {
  await openOrder(page, "CurrentOrders", served);
  await page.getByText("Finish and fiscalize").click();
  if (payment) {
    await dialog(page).locator(`[data-option-id=${payment}]`).click();
    await button(page, "Confirm").click();
  }
  await dialog(page).getByText("Print receipt?").waitFor();
  await button(page, "OK").click();
}
async function finishAll(page: Page, served: readonly OrderInfo[], ...payments: readonly ("Cash" | "Card")[]) {
  for (const [i, one] of served.entries()) {
    await finish(page, one, payments[i % payments.length]);
    await expect.poll(() => idsOf(receipts(friday))).toContain(one.id);
  }
}

/** The sum of all sums on a report's screen. */
async function expectReport(screen: "SalesReport" | "CategoryReport" | "StaffReport", sum: number): Promise<void> {
  const { manager } = people;
  await go(manager, screen);
  const last = manager.locator("tfoot td:not(:empty), tfoot th:not(:empty)").last();
  await expect.poll(async () => money(await last.innerText())).toBe(sum);
}

/** The sales of the business day: by the orders, and by everything that tells of them. */
async function closeDay(since: UTCTime): Promise<void> {
  const { orders, paper } = terminal.world;
  const { manager } = people;
  await go(manager, "Settings");
  await byId(manager, "Settings.Fiscalization.printDailyReport").click();
  await expect.poll(() => paper.elzab.at(-1)?.tag).toBe("DailyReport");
  const report = paper.elzab.at(-1)!;

  const sold = orders
    .all()
    .filter((one) => one.orderedAt !== undefined && one.orderedAt >= since && isAccepted(one) && !isInvalidated(one));
  const turnover = total(sold.map((one) => one.total));
  const ordered = new Map<number, number>();
  for (const ticket of [...tickets("kitchen", since), ...tickets("bar", since)]) {
    ordered.set(ticket.id, ticket.isCancellation ? 0 : ticket.total);
  }
  const fiscal = total(receipts(since).map((one) => one.total));
  expect({
    tickets: total(ordered.values()),
    bills: fiscal + total(invoices(since)),
    fiscalReport: report.tag === "DailyReport" ? total(Object.values(report.sums)) : 0,
  }).toEqual({ tickets: turnover, bills: turnover, fiscalReport: fiscal });
  await expectReport("SalesReport", turnover);
  await expectReport("CategoryReport", turnover);
}

test("Friday, from the first login to the last settlement: all that tells of its orders agrees", async () => {
  const { errors, world } = terminal;
  const { manager, waiter, cook, dispatcher, driver } = people;

  await at(11, 40);
  const online = order({
    customer: customers[0],
    fulfillment: "Delivery",
    dishes: [{ dish: [pizzas.margherita] }, { dish: [drinks.cola], quantity: 2 }],
  });
  await accept(manager, online);
  await ticketIsOut(online);
  const card = cook.locator(".kitchen--card").filter({ hasText: `No. ${online.shortId}` });
  // By keyboard: what has only just come to its place takes no tap.
  for (const step of ["Start", "Finish"]) await card.getByRole("button", { name: step }).press("Enter");
  await card.waitFor({ state: "detached" });
  await go(manager, "CurrentOrders");
  await byId(manager, `OrderDetails.${online.id}`).getByTitle("Done").waitFor();

  await at(12, 10);
  const portal = order({
    customer: customers[5],
    origin: { tag: "ExternalIntegration", externalOrderOrigin: "Glovo", integratorName: "Hub" },
    fulfillment: "CourierPickup",
    dishes: [{ dish: [dishes.carbonara] }, { dish: [dishes.tiramisu] }],
  });
  await accept(manager, portal);
  await ticketIsOut(portal);

  ring(world, customers[0]!.phone, sampleRestaurantId);
  await at(12, 20);
  await byId(manager, "PhoneCallBanner.claimDelivery").click();
  await manager.locator(".section--interactive").click(); // the same once more
  await byId(manager, "NewOrder.tab").getByText("Customer").click();
  await manager.getByText("Cash payment").click();
  await byId(manager, "NewOrder.accept").click();
  await dialog(manager).getByText("45 min.").first().click();
  await row(manager, "Accepted by").waitFor();
  const byPhone = world.orders.all().at(-1)!;
  await ticketIsOut(byPhone);

  await at(12, 50);
  const jobs = world.deliveryJobs.all().map(({ deliveryJob }) => deliveryJob);
  for (const { id } of jobs) await byId(dispatcher, `DeliveryJobs.unassigned.${id}.select`).click();
  await byId(dispatcher, "DeliveryJobs.openDriverDialog").click();
  await dialog(dispatcher).locator("li", { hasText: "Kasia Lewandowska" }).click();
  await byId(dispatcher, "ChooseDriverDialog.submit").click();
  await row(dispatcher, "Driver Kasia Lewandowska").waitFor();
  await at(12, 55);
  await driver.getByText("Trip 1", { exact: true }).click();
  await driver.getByText("Start trip").click();
  for (const { id } of jobs) {
    await byId(driver, `TripDetails.openJobDetails.${id}`).click();
    await driver.getByText("Mark as done").click();
    await button(driver, "Confirm").click();
    await driver.waitForURL(/#TripDetails/);
  }
  await button(driver, "Confirm").click();
  await driver.getByText("has been finished.").waitFor();

  await at(13);
  await orderAtTable(waiter, 4, ["Tiramisu", "Tiramisu", "Carbonara", "Cola 0,5 l"]);
  await ticketIsOut(world.orders.all().at(-1)!);
  await waiter.getByText("Split").click();
  await byId(waiter, "Order.addSubOrder").click();
  await byId(waiter, "SourceOrder.0").click();
  await byId(waiter, "Move.DestinationOrder.0").click();
  await byId(waiter, "Order.splitOrder").click();
  await waiter.waitForURL(/#ServingLocations/); // where the order was begun
  await finishAll(waiter, world.orders.all().slice(-2), "Cash", "Card");

  await at(14);
  const cancelled = order({ customer: customers[6], fulfillment: "Takeaway", dishes: [{ dish: [pizzas.salami] }] });
  await accept(manager, cancelled);
  await manager.getByText("More").click();
  await manager.getByText("Cancel order").click();
  await dialog(manager).getByLabel("Reason").fill("Gość zrezygnował");
  await button(manager, "Confirm").click();
  await row(manager, "Cancelled: by staff").waitFor();
  await expect.poll(() => tickets("kitchen", friday).at(-1)).toMatchObject({ id: cancelled.id, isCancellation: true });

  await at(15);
  await finishAll(manager, [online, byPhone]);
  await openOrder(manager, "CurrentOrders", portal);
  await manager.getByText("More").click();
  await manager.getByText("Issue invoice").click();
  await inputOf(manager, "nip").fill("1234563218");
  await manager.locator(".invoice-buyer__summary").getByText("Złota Kaczka").waitFor();
  await byId(manager, "EditInvoice.accept").click();
  await manager.getByText("Finish", { exact: true }).click();
  await expect.poll(() => invoices(friday)).toEqual([portal.total]);

  await at(24, 20); // still Friday's business
  const late = order({ customer: customers[7], fulfillment: "Takeaway", dishes: [{ dish: [pizzas.hawaii] }] });
  await accept(manager, late);
  await ticketIsOut(late);
  await finishAll(manager, [late]);

  await at(24, 40);
  await closeDay(friday);
  await expectReport("StaffReport", online.total + byPhone.total);
  const kasia = world.drivers.all().find(({ name }) => name.startsWith("Kasia"))!;
  await go(manager, `DriverSettlements?driverId=${kasia.staffId}`);
  await byId(manager, "DriverSettlements.add").click();
  await dialog(manager).locator("li", { hasText: "Settlement" }).click();
  await dialog(manager).getByText("Next").click();
  const due = await dialog(manager).getByText("Kierowca ma wpłacić").innerText();
  expect(money(due)).toBe(byPhone.total); // the other delivery was paid online
  await dialog(manager)
    .getByLabel("Wpłacono")
    .fill((byPhone.total / 100).toFixed(2));
  await dialog(manager).getByText("Add", { exact: true }).click();
  await expect.poll(() => world.driverAccounts.get(kasia.staffId)!.balance).toBe(0);
  expect([errors, boxes]).toEqual([[], []]);
}, 240_000);

test("Saturday's rush: two dozen orders at once, and everything fails that can; each has its papers once", async () => {
  const { errors, world } = terminal;
  const { manager, waiter, dispatcher } = people;
  await at(24 + 19);
  const evening = now();
  await devices.kitchen.setFaults({ off: true });
  await devices.fiscal.setFaults({ noPaper: true });
  const online = Array.from({ length: 16 }, (_, i) =>
    order({ customer: customers[i % 12], fulfillment: "Takeaway", dishes: [{ dish: [dishes.tiramisu] }] }),
  );
  const [forManager, forDispatcher] = [online.slice(0, 8), online.slice(8)];

  /** The program starts anew while the restaurant's answer is on its way. */
  async function reloadMeanwhile(one: OrderInfo): Promise<void> {
    const arrive = hold(world, { on: "confirmOrder", times: 1, staff: "manager" });
    await promise(manager, one);
    await expect.poll(() => world.rules.some(({ on }) => on === "confirmOrder")).toBe(false); // else it may go with the page
    await manager.reload();
    arrive();
  }
  async function acceptWithReload(): Promise<void> {
    for (const [i, one] of forManager.entries()) {
      if (i === 5) await devices.kitchen.setFaults({});
      if (i !== 3) await accept(manager, one);
      else await reloadMeanwhile(one);
    }
  }
  async function acceptWithoutNetwork(): Promise<void> {
    for (const [i, one] of forDispatcher.entries()) {
      if (i === 3) {
        await openOrder(dispatcher, "IncomingOrderList", one);
        await dispatcher.context().setOffline(true);
        await promise(dispatcher, one);
        await dialog(dispatcher).getByText("The order taking was unsuccessful. Try again.").waitFor();
        await dialog(dispatcher).getByText("Close").click();
        await dispatcher.context().setOffline(false);
      }
      await accept(dispatcher, one);
    }
  }
  async function serveTables(): Promise<void> {
    for (let table = 1; table <= 8; table++) {
      if (table === 4) addRule(world, { on: "placePhoneOrder", times: 1, fail: "answerLost" });
      await orderAtTable(waiter, table, ["Tiramisu", "Cola 0,5 l"]);
    }
  }
  for (const page of [manager, dispatcher]) {
    await go(page, "IncomingOrderList");
    for (const { id } of online) await byId(page, `OrderDetails.${id}`).waitFor();
  }
  commands["cutConnections"]!.run(world, { seconds: 1 }); // terminals come back after five to ten
  await Promise.all([acceptWithReload(), acceptWithoutNetwork(), serveTables()]);
  // An order that a browser has sent twice is cancelled once.
  const taken = () =>
    world.orders.all().filter((one) => one.orderedAt !== undefined && one.orderedAt >= evening && !isInvalidated(one));
  await expect.poll(() => taken().length).toBe(24);
  const all = taken();
  const atTables = all.slice(online.length);
  const isOut = ({ id }: OrderInfo): boolean => idsOf(tickets("kitchen", evening)).includes(id);
  const isTold = ({ shortId }: OrderInfo): boolean =>
    told.some((text) => new RegExp(`Order number ${shortId}\\b`).test(text));
  await expect.poll(() => forManager.every((one) => isOut(one) || isTold(one)), { timeout: 20_000 }).toBe(true);
  for (const lost of forManager.filter((one) => !isOut(one))) {
    await openOrder(manager, "CurrentOrders", lost);
    await manager.getByText("Ticket").click();
    await ticketIsOut(lost);
  }

  await finish(manager, online[0]!);
  await button(manager, "Try again").waitFor();
  await devices.fiscal.setFaults({});
  await button(manager, "Try again").click();
  await dialog(manager).waitFor({ state: "detached" });
  await Promise.all([finishAll(manager, online.slice(1)), finishAll(waiter, atTables, "Card")]);
  const papers = () => [receipts(evening), tickets("kitchen", evening), tickets("bar", evening)].map(idsOf);
  // A terminal looks every quarter of a minute for tickets that its printer didn't take before.
  await expect.poll(papers, { timeout: 20_000 }).toEqual([idsOf(all), idsOf(all), idsOf(atTables)]);
  await closeDay(evening);
  expect([errors, boxes]).toEqual([[], []]);
}, 240_000);
