import type { Locator, Page } from "playwright";
import { pick } from "../sim/world.ts";
import type { World } from "../sim/world.ts";
import { equal } from "../src/core/schema.ts";
import type { DeliveryJob, Trip } from "../src/model/delivery/deliveryJob.ts";
import type { DeliveryJobId, StaffId } from "../src/model/ids.ts";
import type { ItemInfo, ItemLifecycle } from "../src/model/orders/item.ts";
import { OrderInfoFulfillment, orderLines } from "../src/model/orders/orderInfo.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import { byId, dialog, go, inputOf, runDebugAction } from "./page.ts";

// What staff do in a random evening where a screen offers it, and what they believe once they have pressed.

/** A window of somebody's terminal. */
export interface Person {
  /** The one-word name, with a number for a second window. */
  readonly name: string;
  readonly page: Page;
  /** What nobody else adds to an order: it tells whose additions have arrived. */
  readonly dish: string;
}
export type Dice = Pick<World, "random">;
interface Moment extends Person {
  readonly world: World;
  readonly dice: Dice;
  /** What is offered. */
  readonly button: Locator;
}
/** Of a dish for the same guests, in however many orders. */
export interface Portions {
  readonly served: () => number;
  readonly before: number;
  readonly added: number;
}
/** What somebody has decided. */
export interface Decision {
  /** Of two who decide the same thing one has his way. */
  readonly about: string;
  readonly what: string;
  readonly isSo: () => boolean;
  /** Only of what the till has taken over: it arrives, or staff reject it, whatever they have read meanwhile. */
  readonly portions?: Portions;
}
export interface Deed extends Decision {
  /** The last press. */
  readonly press: Locator;
  /** Presses it by keyboard: what has only just come to its place takes no tap. */
  readonly key?: "Space";
  /** What the terminal asks after it; `decide` is told of what that decides besides. */
  readonly answer?: (decide: (decision: Decision) => void) => Promise<void>;
}
interface Action<T> {
  readonly offer: (page: Page, thing: T) => Locator;
  /** Goes up to the last press, so that two can press at the same moment. */
  readonly start: (moment: Moment, thing: T) => Promise<() => Deed>;
}
/** A screen, and what can be done there with an order, a delivery and the like. */
export interface Workplace<T> {
  readonly open: (page: Page, thing: T) => Promise<unknown>;
  readonly actions: { readonly [name: string]: Action<T> };
}

const testId = (id: string) => (page: Page) => page.locator(`[testid="${id}"]`);
const fieldId = (id: string) => (page: Page) => byId(page, id).first();
export const dishTile = (page: Page, dish: string) => page.locator(".tilesgrid__tile", { hasText: dish }).last();
const confirm = (page: Page) => dialog(page).getByRole("button", { name: /^(Confirm|OK|Add|Assign)$/ });
const menuId = "Order.orderDetailsContextMenu";
async function chooseInMenu({ button, page }: Moment): Promise<void> {
  await byId(page, menuId).click();
  await button.click();
}
async function choosePayment({ button, dice, page }: Moment): Promise<"Card" | "Cash"> {
  await button.click();
  const method = pick(dice, ["Cash", "Card"] as const);
  await dialog(page).locator(`[data-option-id=${method}]`).click();
  return method;
}
/** How an order is paid, and whether a receipt is wanted: the terminal asks only what it doesn't know. */
async function answerQuestions(page: Page, payByCard = (): void => {}): Promise<void> {
  for (let quiet = 0; quiet < 4; quiet++) {
    const payment = dialog(page).locator("[data-option-id=Card]");
    if (await payment.isVisible()) {
      await payment.click();
      payByCard();
    }
    if (await confirm(page).isVisible()) {
      await confirm(page).click();
      quiet = 0;
    }
    await page.waitForTimeout(150);
  }
}

// Orders

const orderNow = ({ orders }: World, { id }: OrderInfo): OrderInfo => orders.get(id)!;
function paymentOfOrder(world: World, order: OrderInfo, what: "Card" | "Cash"): Decision {
  const isSo = (): boolean => orderNow(world, order).paymentMethod === what;
  const wasSo = isSo(); // whoever confirms what is there decides nothing
  return { about: `payment of ${order.id}`, what, isSo: () => wasSo || isSo() };
}
const reasonOf = (name: string): string => `Gość (${name})`;
/** All that the guests of a table have, however it is divided; without what a terminal has cancelled because it was there twice. */
function ordersBeside({ orders }: World, { fulfillmentMethod: method, id }: OrderInfo): readonly OrderInfo[] {
  const isBeside = (other: OrderInfo): boolean =>
    method.tag === "DineIn" ? equal(OrderInfoFulfillment, method, other.fulfillmentMethod) : other.id === id;
  return orders
    .all()
    .filter((other) => isBeside(other) && (!other.invalidation || other.invalidation.message?.startsWith("Gość")));
}
const placeOf = ({ fulfillmentMethod: method, id }: OrderInfo): string =>
  method.tag === "DineIn" && method.location?.tag === "Table" ? `table ${method.location.number}` : `order ${id}`;

/** At the till. */
async function addDish({ dish, page, world }: Moment, order: OrderInfo): Promise<() => Deed> {
  const drop = dialog(page).getByText("Drop them"); // what was left in the cart, entered for another table
  if (await drop.isVisible()) await drop.click();
  await dishTile(page, dish).click();
  const served = (): number =>
    ordersBeside(world, order)
      .flatMap(orderLines)
      .reduce((sum, { name, quantity }) => (name === dish ? sum + quantity : sum), 0);
  return () => {
    const before = served();
    const isSo = (): boolean => served() > before;
    const about = `${dish} at ${placeOf(order)}`;
    return { press: byId(page, "NewOrder.accept"), about, what: "one", isSo, portions: { served, before, added: 1 } };
  };
}
export const till: Workplace<OrderInfo> = {
  async open(page, { fulfillmentMethod: method, restaurantId }) {
    const location = encodeURIComponent(JSON.stringify(method.tag === "DineIn" && method.location));
    await go(page, `NewDineInOrder?dineInLocation=${location}&restaurantId=${restaurantId}`);
    await page.locator(".tilesgrid__tile").last().waitFor();
  },
  actions: { order: { offer: fieldId("NewOrder.accept"), start: addDish } },
};

export const orderPage: Workplace<OrderInfo> = {
  async open(page, { id, restaurantId }) {
    await go(page, `IncomingOrderDetails?orderId=${id}&restaurantId=${restaurantId}`);
    await page.getByRole("row", { name: String(id) }).waitFor();
  },
  actions: {
    accept: {
      offer: testId("accept"),
      async start({ button, dice, name, page, world }, order) {
        await button.click();
        const minutes = pick(dice, [15, 30, 45]);
        const press = dialog(page).getByText(`${minutes} min.`).first();
        await press.waitFor();
        const isSo = (): boolean => {
          const { confirmedAt = 0, status } = orderNow(world, order).confirmation ?? {};
          const promised = status?.tag === "Accepted" ? (status.deliveryTime - confirmedAt) / 60_000 : 0;
          return isAnsweredBy(name, world, order) && Math.abs(promised - minutes) < 2;
        };
        return () => ({ press, about: `answer to ${order.id}`, what: `in ${minutes} min.`, isSo });
      },
    },
    reject: {
      offer: testId("reject"),
      async start({ button, name, page, world }, order) {
        await button.click();
        await dialog(page).locator("li").first().click();
        const isSo = (): boolean =>
          isAnsweredBy(name, world, order) && orderNow(world, order).confirmation!.status.tag === "Rejected";
        return () => ({ press: confirm(page), about: `answer to ${order.id}`, what: "rejected", isSo });
      },
    },
    pay: {
      offer: fieldId("OrderDetails.changePaymentMethod"),
      async start(moment, order) {
        const payment = paymentOfOrder(moment.world, order, await choosePayment(moment));
        return () => ({ press: confirm(moment.page), ...payment });
      },
    },
    change: {
      offer: fieldId("Order.edit"),
      async start(moment, order) {
        await moment.button.click();
        return addDish(moment, order);
      },
    },
    split: {
      offer: testId("Order.split"),
      async start({ button, page, world }, order) {
        await button.click();
        for (const id of ["Order.addSubOrder", "SourceOrder.0", "Move.DestinationOrder.0"])
          await byId(page, id).click();
        return () => {
          const before = ordersBeside(world, order).length;
          const isSo = (): boolean => ordersBeside(world, order).length > before;
          return { press: byId(page, "Order.splitOrder"), about: `receipts of ${order.id}`, what: "split", isSo };
        };
      },
    },
    cancel: {
      offer: fieldId(`${menuId}.invalidate`),
      async start(moment, order) {
        const { name, page, world } = moment;
        await chooseInMenu(moment);
        await dialog(page).getByLabel("Reason").fill(reasonOf(name));
        const isSo = (): boolean => orderNow(world, order).invalidation?.message === reasonOf(name);
        return () => ({ press: confirm(page), about: `cancellation of ${order.id}`, what: reasonOf(name), isSo });
      },
    },
    invoice: {
      offer: fieldId(`${menuId}.issueInvoice`),
      async start(moment, order) {
        const { page, world } = moment;
        await chooseInMenu(moment);
        await answerQuestions(page);
        await inputOf(page, "nip").fill("1234563218");
        await page.locator(".invoice-buyer__summary").waitFor();
        const isSo = (): boolean => orderNow(world, order).invoiceInfo !== undefined;
        return () => ({
          press: byId(page, "EditInvoice.accept"),
          about: `invoice of ${order.id}`,
          what: "issued",
          isSo,
        });
      },
    },
    finish: {
      offer: (page) => page.locator(".order-finish"),
      async start({ button, page, world }, order) {
        const payment = paymentOfOrder(world, order, "Card");
        const isSo = (): boolean => orderNow(world, order).lifecycle === "Archived";
        return () => ({
          press: button,
          key: "Space",
          answer: (decide) => answerQuestions(page, () => decide(payment)),
          about: `end of ${order.id}`,
          what: "finished",
          isSo,
        });
      },
    },
  },
};
function isAnsweredBy(name: string, world: World, order: OrderInfo): boolean {
  const source = orderNow(world, order).confirmation?.source;
  return source?.tag === "VEK" && name.startsWith(world.staff.get(source.staffId)!.name);
}

// The kitchen

const stages: readonly (ItemLifecycle | undefined)[] = ["CookingStarted", "Cooked", "ReadyToBeServed"];
const lineText = ({ name, quantity, total }: ItemInfo): string => `${quantity} ${name} ${total}`;
/** Brings dishes so far; what has become another dish by now isn't asked for. */
function cook(
  { press, world }: Pick<Moment, "world"> & Pick<Deed, "press">,
  order: OrderInfo,
  stage: ItemLifecycle,
  isMeant = (line: ItemInfo): boolean => line.role === "Main",
): () => Deed {
  /** The same dish may be added once more. */
  const idOf = (line: ItemInfo): string => `${lineText(line)} ${JSON.stringify(line.itemInfoId)}`;
  const meant = orderLines(order).filter(isMeant);
  const dishes = meant.map(idOf);
  const isThere = ({ itemLifecycle }: ItemInfo): boolean => stages.indexOf(itemLifecycle) >= stages.indexOf(stage);
  const isSo = (): boolean => {
    const lines = orderLines(orderNow(world, order));
    if (stage === "CookingStarted" && lines.some(isThere)) return true; // a card has begun with its first dish
    return lines.every((line) => !dishes.includes(idOf(line)) || isThere(line));
  };
  return () => ({ press, key: "Space", about: `${meant.map(lineText).join()} of ${order.id}`, what: stage, isSo });
}
const card = (page: Page, { shortId }: OrderInfo) => page.locator(".kitchen--card", { hasText: `No. ${shortId}` });
const cardButton = (name: string, stage: ItemLifecycle): Action<OrderInfo> => ({
  offer: (page, order) => card(page, order).getByRole("button", { name }),
  start: async ({ button, world }, order) => cook({ press: button, world }, order, stage),
});
export const kitchen: Workplace<OrderInfo> = {
  open: (page) => go(page, "Kitchen"),
  actions: {
    start: cardButton("Start", "CookingStarted"),
    tick: {
      offer: (page, order) => card(page, order).getByRole("checkbox", { checked: false }).first(),
      async start({ button, page, world }, order) {
        const name = (await button.getAttribute("aria-label"))!;
        const press = card(page, order).getByRole("checkbox", { name, checked: false }).first();
        return cook({ press, world }, order, "Cooked", (line) => line.name === name);
      },
    },
    finish: cardButton("Finish", "ReadyToBeServed"),
  },
};

// Deliveries

const jobNow = ({ deliveryJobs }: World, id: DeliveryJobId): DeliveryJob => deliveryJobs.get(id)!.deliveryJob;
export function tripOf({ trips }: World, { tripRef }: DeliveryJob): Trip | undefined {
  return tripRef?.tag === "TripIdRef" ? trips.get(tripRef.contents) : undefined;
}
/** How the customer will pay, or has paid. */
function paymentOf({ paymentMethod, status }: DeliveryJob): string {
  if (status.tag !== "Delivered") return paymentMethod.tag;
  return status.paidInCash > 0 ? "Cash" : "Card";
}

export const dispatch: Workplace<DeliveryJob> = {
  async open(page) {
    await runDebugAction(page, "syncNow"); // else a terminal looks for deliveries only now and then
    await go(page, "DeliveryJobs?mode=UnassignedJobs");
  },
  actions: {
    assign: {
      offer: (page, { id }) => byId(page, `DeliveryJobs.unassigned.${id}.select`),
      async start({ button, dice, page, world }, { id }) {
        await button.click();
        await byId(page, "DeliveryJobs.openDriverDialog").click();
        const what = pick(dice, ["Kasia Lewandowska", "Tomasz Kamiński"]);
        await dialog(page).locator("li", { hasText: what }).click();
        const isSo = (): boolean => {
          const driverId = tripOf(world, jobNow(world, id))?.driverId;
          return driverId !== undefined && world.drivers.get(driverId)?.name === what;
        };
        return () => ({ press: confirm(page), about: `driver of ${id}`, what, isSo });
      },
    },
  },
};
export const jobPage: Workplace<DeliveryJob> = {
  async open(page, { id }) {
    await runDebugAction(page, "syncNow");
    await go(page, `DeliveryJobDetails?id=${id}`);
    await page.locator(".delivery-facts").waitFor();
  },
  actions: {
    pay: {
      offer: fieldId("DeliveryJobDetails.changePaymentMethod"),
      async start(moment, { deliveryRef, id }) {
        const what = await choosePayment(moment);
        const isSo = (): boolean => paymentOf(jobNow(moment.world, id)) === what;
        const about = `payment of ${deliveryRef.tag === "OrderDelivery" ? deliveryRef.orderId : id}`;
        return () => ({ press: confirm(moment.page), about, what, isSo });
      },
    },
    deliver: {
      offer: fieldId("DeliveryJobDetails.complete"),
      async start({ button, dice, page, world }, { id }) {
        await button.click();
        const what = pick(dice, ["Delivered", "Delivered", "NotDelivered"]);
        await dialog(page).locator(`[data-option-id=${what}]`).click();
        const isSo = (): boolean => jobNow(world, id).status.tag === what;
        return () => ({ press: confirm(page), about: `delivery ${id}`, what, isSo });
      },
    },
  },
};
export const tripPage: Workplace<Trip> = {
  async open(page, { id }) {
    await runDebugAction(page, "syncNow");
    await go(page, `TripDetails?id=${id}`);
    await page.locator(".delivery-facts").first().waitFor();
  },
  actions: {
    start: {
      offer: (page) => page.getByRole("button", { name: "Start trip" }),
      async start({ button, world }, { id }) {
        const isSo = (): boolean => world.trips.get(id)!.startedAt !== undefined;
        return () => ({ press: button, about: `start of trip ${id}`, what: "started", isSo });
      },
    },
    finish: {
      offer: (page) => page.getByRole("button", { name: "Finish trip" }),
      async start({ button, page, world }, { id }) {
        await button.click();
        const isSo = (): boolean => world.trips.get(id)!.status === "Finished";
        return () => ({ press: confirm(page), about: `trip ${id}`, what: "finished", isSo });
      },
    },
  },
};
export const account: Workplace<StaffId> = {
  async open(page, driverId) {
    await go(page, `DriverSettlements?driverId=${driverId}`);
    await byId(page, "DriverSettlements.add").waitFor();
  },
  actions: {
    settle: {
      offer: (page) => page.getByText("Driver owes the restaurant"),
      async start({ page, world }, driverId) {
        await byId(page, "DriverSettlements.add").click();
        await dialog(page).locator("li", { hasText: "Settlement" }).click();
        await dialog(page).getByText("Next").click();
        const due = await dialog(page).getByText("Kierowca ma wpłacić").innerText();
        await inputOf(page, "NewTransactionDialog.amount").fill(due.replace(/[^\d,]/g, ""));
        const entries = (): number => world.driverAccounts.get(driverId)!.transactions.length;
        return () => {
          const before = entries();
          return {
            press: confirm(page),
            about: `account of ${driverId}`,
            what: "settled",
            isSo: () => entries() > before,
          };
        };
      },
    },
  },
};
