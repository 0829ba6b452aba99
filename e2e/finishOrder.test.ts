import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Device } from "../sim/printers/device.ts";
import { startElzabPrinter } from "../sim/printers/elzab.ts";
import { hold } from "../sim/rules.ts";
import { dishes, drinks, pizzas } from "../sim/sampleIds.ts";
import { acceptedIn, decideOrder, invalidateOrder } from "../sim/subjects/orders.ts";
import { placeOrder } from "../sim/subjects/placeOrder.ts";
import { StaffId } from "../src/model/ids.ts";
import type { OrderInfo } from "../src/model/orders/orderInfo.ts";
import type { PaymentMethod } from "../src/model/orders/payment.ts";
import { openTerminals } from "./terminal.ts";
import type { Terminals } from "./terminal.ts";
import { byId, dialog, go, inputOf } from "./page.ts";
import { connectFiscalPrinter } from "./steps.ts";

let terminal: Terminals;
let printer: Device;
/** The account that several people share, and one person's own. */
let [till, manager]: Page[] = [];

const button = (page: Page, name: string) => dialog(page).getByRole("button", { name, exact: true });
const message = (page: Page, text: string) => page.locator(".mdc-snackbar--open").getByText(text);
const enterPin = (page: Page, pin: string) => inputOf(page, "PinDialog.pin").fill(pin);

/** Finished orders get their receipt from the fiscal printer. */
async function openTill(name: string): Promise<Page> {
  const page = await terminal.openAs(name, { viewport: { width: 768, height: 900 } });
  await connectFiscalPrinter(page, "ElZab", printer.port);
  await page.getByText("Automatic receipt printing").click();
  return page;
}
beforeAll(async () => {
  terminal = await openTerminals();
  printer = terminal.plugIn(await startElzabPrinter(terminal.world));
  [till, manager] = [await openTill("till"), await openTill("manager")];
});
afterAll(() => terminal.close());

/** An accepted order, and its page. */
async function openOrder(page: Page, paymentMethod: PaymentMethod): Promise<OrderInfo> {
  const { world } = terminal;
  const placed = placeOrder(world, {
    fulfillment: "Takeaway",
    dishes: [{ dish: [pizzas.margherita] }, { dish: [dishes.tiramisu] }, { dish: [drinks.cola], quantity: 2 }],
    fields: { paymentMethod },
  });
  const order = decideOrder(world, placed, { status: acceptedIn(world, 30), source: { tag: "PosBistro" } });
  await go(page, `IncomingOrderDetails?orderId=${order.id}&restaurantId=${order.restaurantId}`);
  await page.getByRole("row", { name: `${order.id}` }).waitFor();
  return order;
}
const stored = ({ id }: OrderInfo): OrderInfo => terminal.world.orders.get(id)!;
/** How each receipt of the order was paid. */
const receipts = ({ id }: OrderInfo) =>
  terminal.world.paper.elzab.flatMap((strip) =>
    strip.tag === "Receipt" && !strip.isCancelled && strip.footer.join().includes(`${id}`)
      ? strip.payments.map(({ name }) => name).join()
      : [],
  );
/** How often the backend has put the order away. */
const archived = ({ id }: OrderInfo): number =>
  terminal.world.calls.filter(
    ({ name, outcome, params }) =>
      name === "archiveOrder" && outcome === "ok" && JSON.stringify(params).includes(`"orderId":${id}`),
  ).length;
const finishWithReceipt = async (page: Page): Promise<void> => {
  await page.getByText("Finish and fiscalize").click();
  await dialog(page).getByText("Print receipt?").waitFor();
};

test("PIN, payment, receipt, archive: wrong PIN and empty printer are told, and everything comes once", async () => {
  const page = till!;
  const order = await openOrder(page, "Offline");
  await printer.setFaults({ noPaper: true });
  await page.getByText("Finish and fiscalize").click();
  await enterPin(page, "999");
  await dialog(page).locator("[data-option-id=Card]").click();
  await button(page, "Confirm").click();
  await dialog(page).getByText("Print receipt?").waitFor();
  await button(page, "OK").click();
  await dialog(page).getByText("Authorization failed").waitFor();
  await enterPin(page, "042");
  await message(page, "The order has been moved to archive").waitFor();
  await button(page, "Try again").waitFor();
  expect([page.url(), receipts(order)]).toEqual([expect.stringMatching(/#CurrentOrders$/), []]);
  await printer.setFaults({});
  await button(page, "Try again").click();
  await dialog(page).waitFor({ state: "detached" });
  expect([receipts(order), archived(order)]).toEqual([["karta"], 1]);
  await expect.poll(() => stored(order)).toMatchObject({ paymentMethod: "Card", receiptInfo: { preparedOnly: false } });
});

test("a payment that the backend refuses isn't on the receipt", async () => {
  const page = manager!;
  const order = await openOrder(page, "Cash");
  const refusal = { Left: [{ message: "The card terminal is closed", path: [] }] };
  const answer = hold(terminal.world, { on: "changeOrderPaymentMethod", times: 1, answer: { json: refusal } });
  await byId(page, "OrderDetails.changePaymentMethod").click();
  await dialog(page).locator("[data-option-id=Card]").click();
  await button(page, "Confirm").click();
  await page.getByText("Finish and fiscalize").click(); // before the answer: it must wait for that
  answer();
  await message(page, "The card terminal is closed").waitFor();
  await page.getByRole("row", { name: "Payment method Cash" }).waitFor();
  await expect.poll(() => dialog(page).count()).toBe(0);
  await page.waitForTimeout(1000); // a tap right after the last one would be meant for what was there before
  await finishWithReceipt(page);
  await button(page, "OK").click();
  await expect.poll(() => receipts(order)).toEqual(["gotówka"]);
  expect(archived(order)).toBe(1);
});

test("who moves on at once finds the order finished, or hears that it isn't", async () => {
  const { world } = terminal;
  const page = manager!;
  const lost = await openOrder(page, "Card");
  const loseAnswer = hold(world, { on: "archiveOrder", times: 1, fail: "answerLost" });
  await page.getByText("Finish", { exact: true }).click();
  await go(page, "Kitchen");
  loseAnswer();
  await expect.poll(() => stored(lost).lifecycle).toBe("Archived");
  await message(page, "The order has been moved to archive").waitFor();
  expect(page.url()).toMatch(/#Kitchen$/);

  const failed = await openOrder(page, "Card");
  const fail = hold(world, { on: "archiveOrder", times: 1, fail: 503 });
  await page.getByText("Finish", { exact: true }).click();
  await go(page, "Kitchen");
  fail();
  await message(page, `${failed.shortId}: Finish`).waitFor();
  await message(page, "See the order").click();
  await page.getByText("Finish", { exact: true }).click();
  await expect.poll(() => archived(failed)).toBe(1);
});

test("an order that is cancelled while staff are asked about its receipt gets none", async () => {
  const { world } = terminal;
  const page = manager!;
  const order = await openOrder(page, "Card");
  await finishWithReceipt(page);
  const originator = { tag: "RestaurantStaff", contents: StaffId(2) } as const;
  invalidateOrder(world, order, { originator, message: "Gość zrezygnował" });
  await page.getByRole("row", { name: "Gość zrezygnował" }).waitFor();
  await button(page, "OK").click();
  await message(page, "The order has already been cancelled.").waitFor();
  await page.waitForTimeout(500);
  expect([receipts(order), archived(order)]).toEqual([[], 0]);
  expect(terminal.errors).toEqual([]);
});
