import type { Locator, Page } from "playwright";
import { expect, test } from "vitest";
import { startEscPosPrinter } from "../sim/printers/escPosPrinters.ts";
import { customers } from "../sim/customers.ts";
import { hold } from "../sim/rules.ts";
import { sampleRestaurantId } from "../sim/sampleIds.ts";
import { commands } from "../sim/subjects.ts";
import { ring } from "../sim/subjects/phoneCalls.ts";
import { changeRight } from "../sim/subjects/staff.ts";
import type { World } from "../sim/world.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { orderLines } from "../src/model/orders/orderInfo.ts";
import { withTerminals } from "./terminal.ts";
import { byId, dialog, go, inputOf, programIsOpen, touchPhone } from "./page.ts";
import { tickets } from "./steps.ts";

const newOrder = `NewOrder?fulfillmentMethod=Takeaway&mRestaurantId=${sampleRestaurantId}`;

const accept = (page: Page) => byId(page, "NewOrder.accept");
const tile = (page: Page, name: string) => page.locator(".tilesgrid__tile", { hasText: name }).last();
/** In the tab that is shown. */
const cart = (page: Page) => page.locator(".swipeable__view:not([inert]) .cart");
const dishes = (page: Page) => cart(page).locator(".cart-line__name").allInnerTexts();

const linesOf = (order: OrderInfo): readonly string[] =>
  orderLines(order)
    .filter(({ role }) => role === "Main")
    .map(({ name, quantity }) => `${quantity} ${name}`);
/** What has been ordered since, without what was cancelled. */
const ordersAfter = (world: World, count: number): readonly (readonly string[])[] =>
  world.orders
    .all()
    .slice(count)
    .filter(({ invalidation }) => !invalidation)
    .map(linesOf);

/** Runs in the page: so many presses of the Tab key surely don't lead past the element. */
function stopsBefore(element: Element): number {
  const canStop = (one: HTMLElement): boolean =>
    one.tabIndex >= 0 && !one.matches(":disabled, [inert] *, [type=radio]") && one.getClientRects().length > 0;
  const stops = [...document.querySelectorAll<HTMLElement>("a, button, input, select, textarea, [tabindex]")].filter(
    canStop,
  );
  const isAfter = (one: Node, other: Node): boolean =>
    (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING) !== 0;
  const between = stops.filter((one) => isAfter(one, document.activeElement ?? document) && isAfter(element, one));
  return Math.floor(between.length * 0.8);
}
async function keysTo(page: Page, key: string, target: Locator): Promise<void> {
  await target.first().waitFor();
  // Each look at the page takes as long as a press.
  if (key === "Tab")
    for (let i = await target.first().evaluate(stopsBefore); i > 0; i--) await page.keyboard.press(key);
  const hasFocus = () => target.first().evaluate((element) => element.contains(document.activeElement));
  for (let i = 0; i < 200 && !(await hasFocus()); i++) await page.keyboard.press(key);
  await expect.poll(() => hasFocus()).toBe(true);
}
/** By the Tab key; among the dishes the arrows lead from one to the next. */
async function press(page: Page, target: Locator): Promise<void> {
  const [isDish, isRadio] = await target
    .first()
    .evaluate((element) => [element.matches(".tilesmenu__products .tilesgrid__tile"), element.matches("[type=radio]")]);
  if (isDish) await keysTo(page, "Tab", page.locator(".tilesmenu__products"));
  await keysTo(page, isDish ? "ArrowRight" : "Tab", target);
  await page.keyboard.press(isRadio ? "Space" : "Enter");
}

const touchScreen = { viewport: { width: 1024, height: 768 }, hasTouch: true, isMobile: true };
test.each([
  ["keyboard", {}, press],
  ["touch", touchScreen, (_: Page, target: Locator) => target.first().tap()],
] as const)(
  "a call comes in while another order is half done: by %s alone it becomes one order, one ticket, on every terminal",
  (_, screen, use) =>
    withTerminals(async ({ openAs, plugIn, world }) => {
      plugIn(await startEscPosPrinter(world, "kitchen"));
      const manager = await openAs("manager", { ...screen, at: newOrder, prepare: (page) => page.clock.install() });
      const waiter = await openAs("waiter", { at: "CurrentOrders" });
      await use(manager, tile(manager, "Tiramisu"));
      await expect.poll(() => dishes(manager)).toEqual(["Tiramisu"]);

      const { phoneNumber, userFullname = "" } = ring(world, "+48512100201", sampleRestaurantId);
      const before = world.orders.all().length;
      await manager.clock.fastForward(15_000); // that often terminals look for calls
      await use(manager, byId(manager, "PhoneCallBanner.claimDelivery"));
      await use(manager, manager.locator(".section--interactive"));
      await expect.poll(() => dishes(manager)).toEqual(["Lemoniada 0,4 l", "Capricciosa / Wiejska"]);

      await use(manager, accept(manager));
      await dialog(manager).getByText("[Payment method]: Required").waitFor();
      await use(manager, byId(manager, "DiagnosticsDialog.close"));
      await use(manager, manager.getByRole("radio", { name: "Cash payment" }));
      await use(manager, accept(manager));
      await use(manager, dialog(manager).getByText("45 min.").locator("xpath=ancestor::*[@role='button']"));

      await expect.poll(() => ordersAfter(world, before)).toEqual([["2 Lemoniada 0,4 l", "1 Capricciosa / Wiejska"]]);
      const placed = world.orders.all().at(-1)!;
      expect(placed.customer).toMatchObject({ name: userFullname, phone: phoneNumber });
      await manager.getByText(String(placed.id)).waitFor();
      await waiter.locator(".order-row", { hasText: userFullname }).first().waitFor();
      const tickets = () => world.paper.kitchen.filter(({ isCut, text }) => isCut && text.includes(`${placed.id}`));
      await expect.poll(() => tickets().length).toBe(1);

      await go(manager, newOrder);
      await accept(manager).getByText("0,00 zł").waitFor();
      expect(tickets()).toHaveLength(1);
    }),
);

test("on a phone an order is taken with a thumb", () =>
  withTerminals(async ({ openAs, world }) => {
    const page = await openAs("waiter", { ...touchPhone, at: newOrder });
    const before = world.orders.all().length;
    await tile(page, "Pizza").tap();
    await tile(page, "Margherita").tap();
    await page.getByText("42 cm").tap();
    await byId(page, "Order.addProduct").tap();
    await accept(page).waitFor(); // the browser makes a click of a tap only later
    await page.getByRole("button", { name: "Back" }).tap();
    await tile(page, "Desserts").tap();
    await tile(page, "Tiramisu").tap();
    await tile(page, "Tiramisu").tap();
    await page.getByRole("tab").filter({ hasText: "3" }).tap();
    await expect.poll(() => dishes(page)).toEqual(["Tiramisu", "Margherita"]);
    await accept(page).tap();
    await expect.poll(() => ordersAfter(world, before)).toEqual([["2 Tiramisu", "1 Margherita"]]);
    await byId(page, "Order.edit").tap();
    await page.getByRole("tab").first().tap(); // it opens with the cart, where it was accepted
    await tile(page, "Desserts").tap();
    await tile(page, "Panna cotta").tap();
    await accept(page).tap();
    await expect.poll(() => ordersAfter(world, before)).toEqual([["1 Panna cotta", "2 Tiramisu", "1 Margherita"]]);
    await byId(page, "Order.edit").waitFor();
    await page.getByText("42 cm").waitFor();
    await page.goBack(); // to where the order was begun, not to an empty one, nor to this one as it was before
    await expect.poll(() => page.url()).toContain("IncomingOrderList");
  }));

test("a delivery is accepted straight from its address, while that is still looked up", () =>
  withTerminals(async ({ openAs, world }) => {
    const page = await openAs("manager", { at: newOrder.replace("Takeaway", "Delivery") });
    await tile(page, "Tiramisu").click();
    await byId(page, "NewOrder.tab").getByText("Customer").click();
    const [{ address, phone: number }] = customers as [(typeof customers)[0] & {}];
    const enter = (field: string, text: string) => inputOf(page, `NewOrder.${field}`).fill(text);
    await enter("customer.phone", number);
    await page.getByText("Cash payment").click();
    await enter("deliveryAddress.street", address.street);
    await enter("deliveryAddress.streetNumber", address.streetNumber);
    const answer = hold(world, { on: "getAddressInfo" });
    const before = world.orders.all().length;
    await accept(page).click();
    await page.locator(".order-progress [role=progressbar]").waitFor();
    answer();
    await dialog(page).getByText("45 min.").first().click();
    await expect.poll(() => ordersAfter(world, before)).toEqual([["1 Tiramisu"]]);
    const { fulfillmentMethod } = world.orders.all().at(-1)!;
    expect(fulfillmentMethod).toMatchObject({ deliveryAddress: { coordinates: address.coordinates } });
  }));

test("all dishes that can't be had in another way leave the cart together", () =>
  withTerminals(async ({ openAs }) => {
    const page = await openAs("waiter", { at: newOrder.replace("Takeaway", "DineIn") });
    await tile(page, "Piwo").click();
    await cart(page).getByText("Piwo").click();
    await page.locator("textarea").fill("bez piany");
    await byId(page, "Order.addProduct").click();
    for (const name of ["Piwo", "Tiramisu"]) await tile(page, name).click();
    await expect.poll(() => dishes(page)).toHaveLength(3);
    await byId(page, "NewOrder.tab").getByText("Customer").click();
    await page.locator(".till-form").getByText("Pick up").click();
    await byId(page, "UnavailableInChosenFulfillmentMethod.change").click();
    await dialog(page).waitFor({ state: "detached" });
    await expect.poll(() => dishes(page)).toEqual(["Tiramisu"]);
    await page.getByRole("radio", { name: "Pick up", checked: true }).waitFor();
  }));

test("a half-done order outlives everything but its end", () =>
  withTerminals(async ({ openAs, world }) => {
    const page = await openAs("manager", { at: newOrder });
    await tile(page, "Tiramisu").click();
    await byId(page, "NewOrder.tab").getByText("Customer").click();
    const note = byId(page, "NewOrder.userNote").locator("textarea");
    await note.fill("bez cukru"); // and away, with the focus still in the field
    await go(page, "CurrentOrders");
    await page.locator(".order-row").first().waitFor();
    await go(page, newOrder);
    await expect.poll(() => note.inputValue()).toBe("bez cukru");
    await page.reload();
    await expect.poll(() => note.inputValue()).toBe("bez cukru");
    await expect.poll(() => dishes(page)).toEqual(["Tiramisu"]);

    await byId(page, "NewOrder.tab").getByText("Menu").click();
    await tile(page, "Margherita").click();
    await page.getByText("42 cm").click();
    commands["publishMenu"]!.run(world, { restaurant: sampleRestaurantId, without: "Salami" });
    await new Promise((resolve) => setTimeout(resolve, 700)); // time enough to take the pizza away
    await byId(page, "Order.addProduct").click();
    await tile(page, "Salami").waitFor({ state: "detached" });
    await cart(page).getByText("23,10 zł").waitFor();
    await expect.poll(() => dishes(page)).toEqual(["Margherita", "Tiramisu"]);

    await byId(page, "NewOrder.tab").getByText("Customer").click();
    await page.locator("footer").getByText("Reject").click();
    await byId(page, "ClearOrderConfirmation.confirmClear").click();
    await go(page, newOrder);
    await accept(page).getByText("0,00 zł").waitFor();
    await expect.poll(() => note.inputValue()).toBe("");
  }));

test("an order whose answer is lost is placed once", () =>
  withTerminals(async ({ openAs, world }) => {
    const page = await openAs("manager", { at: newOrder });
    await tile(page, "Tiramisu").click();
    const before = world.orders.all().length;
    const arrive = hold(world, { on: "placePhoneOrder", times: 1, fail: "answerLost" });
    await accept(page).click();
    arrive();
    await page.getByRole("heading", { name: "Order", exact: true }).waitFor();
    await expect.poll(() => ordersAfter(world, before)).toEqual([["1 Tiramisu"]]); // the browser may have sent it twice
    await go(page, newOrder);
    await accept(page).getByText("0,00 zł").waitFor();
  }));

test("an order that takes long is placed once, with its ticket, also when the program is started anew meanwhile", () =>
  withTerminals(async ({ openAs, plugIn, world }) => {
    plugIn(await startEscPosPrinter(world, "kitchen"));
    const page = await openAs("manager", { at: newOrder });
    await tile(page, "Tiramisu").click();
    const before = world.orders.all().length;
    const arrive = hold(world, { on: "placePhoneOrder", times: 1 });
    await accept(page).click();
    await expect.poll(() => world.calls.some(({ name }) => name === "placePhoneOrder")).toBe(true);
    await tile(page, "Panna cotta").click({ force: true }); // too late for this order
    await expect.poll(() => dishes(page)).toEqual(["Tiramisu"]);
    await page.reload();
    await accept(page).getByText("0,00 zł").waitFor(); // the till is free for the next one
    arrive();
    await expect.poll(() => tickets(world, "kitchen")).toHaveLength(1);
    expect(ordersAfter(world, before)).toEqual([["1 Tiramisu"]]);
  }));

test("two windows that accept the same half-done order place one, with one ticket", () =>
  withTerminals(async ({ openAs, plugIn, world }) => {
    plugIn(await startEscPosPrinter(world, "kitchen"));
    const first = await openAs("manager", { at: newOrder });
    await tile(first, "Tiramisu").click();
    const second = await first.context().newPage();
    await second.goto("/");
    await programIsOpen(second);
    await go(second, newOrder);
    const windows = [first, second];
    for (const page of windows) await expect.poll(() => dishes(page)).toEqual(["Tiramisu"]);

    const before = world.orders.all().length;
    const arrive = hold(world, { on: "placePhoneOrder" });
    await Promise.all(windows.map((page) => accept(page).click()));
    arrive();
    for (const page of windows) await page.getByRole("heading", { name: "Order", exact: true }).waitFor();
    expect(ordersAfter(world, before)).toEqual([["1 Tiramisu"]]);
    const { id } = world.orders.all().at(-1)!;
    await expect.poll(() => tickets(world, "kitchen")).toEqual([id]);
  }));

test("what staff are adding to an order outlives a change of their rights, and goes when they leave it", () =>
  withTerminals(async ({ openAs, world }) => {
    const { id, restaurantId } = world.orders.all().find(({ editable, invoiceInfo }) => editable && invoiceInfo)!;
    const order = `EditOrder?orderId=${id}&restaurantId=${restaurantId}`;
    const page = await openAs("manager", { at: order });
    await tile(page, "Kompot").waitFor();
    const before = await dishes(page);
    await tile(page, "Kompot").click();
    await expect.poll(() => dishes(page)).toHaveLength(before.length + 1);
    const changed = await dishes(page);

    const answer = hold(world, { on: "getStaffInfo" });
    const { info } = world.staff.all().find(({ name }) => name === "manager")!;
    changeRight(world, info.staffId, "isDriver", true);
    await page.reload();
    await expect.poll(() => dishes(page)).toEqual(changed);
    answer();
    await byId(page, "Navigation.MyTrips").waitFor({ state: "attached" });
    await expect.poll(() => dishes(page)).toEqual(changed);
    await page.getByRole("button", { name: "Back" }).click();
    await byId(page, "ClearOrderConfirmation.close").click();
    await expect.poll(() => dishes(page)).toEqual(changed);

    await go(page, "CurrentOrders");
    await page.locator(".order-row").first().waitFor();
    await go(page, order);
    await expect.poll(() => dishes(page)).toEqual(before);
  }));
